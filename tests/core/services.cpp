// Memory, statuses, version records, and the floating-point environment.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstring>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "unexported/core/queries.h"
#include "zep.h"

TEST(Memory, BeginsAtACacheLine) {
  for (int length : {1, 63, 64, 65, 1000000}) {
    auto* const block = static_cast<unsigned char*>(zepMalloc(length));
    ASSERT_TRUE(block);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 64, 0u);
    std::memset(block, 0xAB, length);
    zepFree(block);
  }
  zepFree(nullptr);
}

TEST(Memory, RefusesWhatCannotBe) {
  for (int length : {0, -1, 2147483576, 2147483647}) EXPECT_FALSE(zepMalloc(length)) << length;
  // Their bytes are 2^32 + 8, which is 8 in 32 bits.
  EXPECT_FALSE(zepsMalloc_32fc(536870913));
  EXPECT_FALSE(zepsMalloc_32fc(-536870911));
  // Its 2147483640 bytes fit an int, but lie above the 2147483576 that zepMalloc refuses already.
  EXPECT_FALSE(zepsMalloc_32fc(268435455));
  ZepComplex32f* const numbers = zepsMalloc_32fc(3);
  ASSERT_TRUE(numbers);
  numbers[2] = {1, 2};
  zepsFree(numbers);
}

TEST(Status, HasAText) {
  EXPECT_STREQ(zepGetStatusString(zepStsNoErr), "zepStsNoErr: No errors");
  EXPECT_STREQ(zepGetStatusString(20), "zepStsNonTavikCpu: The target CPU is not Genuine Tavik");
  // The text is handed out as it stands, with its %s not filled in.
  EXPECT_STREQ(zepGetStatusString(-9700), "Error at loading of %s library");
  for (int unknown : {-1, 6, 54, -2147483647})
    EXPECT_STREQ(zepGetStatusString(unknown), zepGetStatusString(-216));
}

TEST(Version, NamesTheVariantThatRuns) {
  const char* const levels[] = {"SSE3 (v0)", "Lumo (v1)", "SSE4.2 (v2)",
                                "AVX (v3)",  "AVX2 (v4)", "AVX-512F/CD/BW/DQ/VL (v5)"};
  const ZepLibVersion *const image = zepiGetLibVersion(), *const signal = zepsGetLibVersion();
  EXPECT_EQ(std::string("zepIP ") + levels[zep::variant], image->name);
  EXPECT_EQ(std::string("zepSP ") + levels[zep::variant], signal->name);
  EXPECT_EQ(std::string("v") + char('0' + zep::variant), image->targetCpu);
  // Compares addresses, as these are pointers to characters: both records share one text.
  EXPECT_EQ(image->version, signal->version);

  char text[40];
  std::snprintf(text, sizeof(text), "%d.%d (r0x%08x)", image->major, image->minor, image->build);
  EXPECT_STREQ(text, image->version);
}

namespace zep {

TEST(FloatingPoint, IsTheCallersAgainAfterwards) {
  const std::uint32_t ours = getMxcsr();
  const std::uint32_t callers =
      0x6041;  // toward zero, denormals are zero, exceptions unmasked and one raised
  loadMxcsr(callers);
  // Volatile, so that the division happens at run time and inside the block below, under the
  // environment that is tested.
  volatile float zero = 0;
  volatile float result;
  {
    const DefaultFloatingPoint environment;
    EXPECT_EQ(getMxcsr(), kDefaultMxcsr);
    // The default masks exceptions, so that 0 / 0 gives a NaN. Under the caller's register it
    // would trap.
    result = zero / zero;
  }
  const std::uint32_t after = getMxcsr();
  // Comes before the first check on the results, as the test framework must not run with
  // exceptions unmasked.
  loadMxcsr(ours);
  EXPECT_EQ(after, callers);
  EXPECT_NE(result, result);

  // 0x27F asks for 53 bits of precision, 0x37F for 64.
  loadX87Control(0x27F);
  {
    const ExtendedPrecision precision;
    EXPECT_EQ(getX87Control(), 0x37F);
  }
  EXPECT_EQ(getX87Control(), 0x27F);
  loadX87Control(0x37F);
}

TEST(FloatingPoint, ControlRegistersAreSetInParts) {
  const std::uint32_t ours = zepResetMxcsr();
  // The call returns the register as it was before, so its effect shows only in the next result:
  // 0x1F80 | 0x6000 = 0x7F80.
  EXPECT_EQ(zepSetMxcsrRounding(0x6000), 0x1F80u);
  EXPECT_EQ(zepSetMxcsrRounding(0x6000), 0x7F80u);
  // Only the bits of the mask change: 0x7F80 without 0x6081 is 0x1F00, and with 0x80 it is 0x1F80.
  EXPECT_EQ(zepSetMxcsrMasked(0x80, 0x6081), 0x7F80u);
  EXPECT_EQ(getMxcsr(), 0x1F80u);
  loadMxcsr(ours);

  const std::uint32_t control = zepSetX87ControlMasked(0x400, 0xF00);  // down, in 24 bits
  // With a mask of 0 nothing is set and the register is only read, in portable bits that differ
  // from those of the processor: rounding down is 0x100 here and 0x400 there.
  EXPECT_EQ(zepControlX87Abstract(0, 0), 0x20000u | 0x100u | 0x8001Fu);
  EXPECT_EQ(zepControlX87Abstract(0x10000 | 0x300, 0x30000 | 0x300), 0x10000u | 0x300u | 0x8001Fu);
  // Toward zero is 0xC00, 53 bits are 0x200 and the masked exceptions 0x3F: together 0xE3F.
  EXPECT_EQ(getX87Control() & 0xF3F, 0xE3F);
  zepSetX87ControlIfChanged(control, 0xFFFF);
  EXPECT_EQ(getX87Control(), control);
}

TEST(Queries, AgreeWithTheProcessor) {
  FeatureMask mask;
  // The mask holds these letters before the call and the detected features after it.
  std::memcpy(&mask, "getinfoa", sizeof(mask));
  CpuidRegisters record{0, 0, 0, 0};
  EXPECT_EQ(zepQueryCpuFeatures(&mask, &record), zepStsNoErr);
  EXPECT_EQ(mask, detectFeatures(kThisProcessor));
  EXPECT_EQ(record.ebx, kThisProcessor.cpuid(0, 0).ebx);
  EXPECT_EQ(zepQueryCpuFeatures(nullptr, nullptr), zepStsNullPtrErr);

  ZepCpuInfo info{};
  zepCpuGetInfo(kThisProcessor, &info);
  EXPECT_EQ(info.sse2, 1);
  EXPECT_EQ(info.mode64Bit, 1);
  EXPECT_EQ(info.avx, (mask & kAvx) != 0);
  const std::uint64_t before = readTimeStampBeforeCpuid();
  EXPECT_LT(before, readTimeStampAfterCpuid());
  EXPECT_GE(coresPerPackage(kThisProcessor), 1);

  if (kThisProcessor.cpuid(0x80000001, 0).edx >> 27 & 1) {  // the oldest cannot read it in order
    const std::uint64_t ordered = readTimeStampOrderedBeforeCpuid();
    EXPECT_LT(ordered, readTimeStampOrderedAfterCpuid());
  }
}

TEST(Queries, TellWhatIsSet) {
  std::uint8_t lanes[16];
  // The register has to be read at once, before other code uses xmm5.
  fillVectorRegisters();
  asm volatile("movups %%xmm5, %0" : "=m"(lanes));
  // Drops what earlier code raised, so that the division below is the only cause of a flag.
  zepGetClearX87Status();
  volatile long double number = 0;
  number = 1 / number;
  constexpr std::uint32_t kExceptions = 0x3F, kDivisionByZero = 4;
  // The elements of a braced list are evaluated in order, and the rows rely on it: the x87 status
  // is read twice, then read and cleared, and after that it must be empty.
  const struct {
    const char* what;
    std::uint32_t is, expected;
  } answers[] = {
      {"time stamps", hasTimeStampCounter(kThisProcessor), 1},
      {"a filled register", lanes[15], 0xFF},
      {"denormals as zero", zepCpuHasDaz(), 1},
      {"x87 status", zepGetX87Status() & kExceptions, kDivisionByZero},
      {"its portable form", zepGetX87StatusAbstract(), 8},
      {"cleared", zepGetClearX87StatusAbstract(), 8},
      {"no status", zepGetClearX87Status() & kExceptions, 0},
      {"finite", std::uint32_t(zepIsFinite_64f(-1e308)), 1},
      {"infinite", std::uint32_t(zepIsFinite_64f(-INFINITY)), 0},
      {"a number", std::uint32_t(zepIsNan_64f(INFINITY)), 0},
      {"not a number", std::uint32_t(zepIsNan_64f(NAN)), 1},
  };
  for (const auto& answer : answers) EXPECT_EQ(answer.is, answer.expected) << answer.what;
}

}  // namespace zep
