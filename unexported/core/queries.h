// What can be told of the processor and set in it, beyond what the operations of the library need.
#pragma once

#include <cstdint>
#include <cstring>

#include "core/floating_point.h"
#include "core/processor.h"
#include "unexported/core/features.h"

namespace zep {

// ---- The processor

// Writes the detected features to *pMask. Fills the record, if there is one, from CPUID: the leaf and subleaf
// in its EAX and ECX where *pMask held the characters "getinfoa", else leaf 1.
inline ZepStatus zepQueryCpuFeatures(FeatureMask* pMask, CpuidRegisters* pRecord) {
  if (!pMask) return zepStsNullPtrErr;
  // Has to be read before the next statement overwrites *pMask.
  const bool asksForLeaf = std::memcmp(pMask, "getinfoa", sizeof(*pMask)) == 0;
  *pMask = detectedFeatures();
  if (pRecord)
    *pRecord = asksForLeaf ? kThisProcessor.cpuid(pRecord->eax, pRecord->ecx) : kThisProcessor.cpuid(1, 0);
  return zepStsNoErr;
}

// The shift binds tighter than the &, so this is (bits >> i) & 1; i must be below 32.
inline bool bitOf(std::uint32_t bits, int i) { return bits >> i & 1; }

inline bool hasTimeStampCounter(const ProcessorSource& source) { return bitOf(source.cpuid(1, 0).edx, 4); }

inline bool has64BitMode(const ProcessorSource& source) {
  // The highest extended leaf is asked for first, because a leaf beyond it returns nothing
  // meaningful. Bit 29 of EDX stands for 64-bit mode.
  return source.cpuid(0x80000000, 0).eax >= 0x80000001 && bitOf(source.cpuid(0x80000001, 0).edx, 29);
}

inline bool hasSeveralLogicalProcessors(const ProcessorSource& source) {
  const CpuidRegisters r = source.cpuid(1, 0);
  // Bit 28 of EDX tells that bits 16 to 23 of EBX hold a count of logical processors. The count
  // must be checked too, as the bit can be set with a count of 1.
  return bitOf(r.edx, 28) && (r.ebx >> 16 & 0xFF) > 1;
}

inline int coresPerPackage(const ProcessorSource& source) {
  // Leaf 4 can only be asked where leaf 0 reports it. Its top six bits hold the number of cores
  // less one: 0x1C004121 >> 26 is 7, so 8 cores.
  return source.cpuid(0, 0).eax < 4 ? 1 : int(source.cpuid(4, 0).eax >> 26) + 1;
}

// A flat record of 32-bit integers, with flags as 0 or 1. zepCpuGetInfo fills it with designated
// initializers, which C++ wants in the order of declaration, so moving a field means moving it
// there as well.
struct ZepCpuInfo {
  std::int32_t family, stepping, model, type;
  std::int32_t leaf1Edx, leaf2Eax, leaf2Edx;
  std::int32_t mmx, reserved, sse, sse2, severalLogicalProcessors, sse3, mode64Bit, ssse3, coresPerPackage;
  std::int32_t sse41, sse42, extendedFamily, extendedModel, movbe, avx, osxsave;
};
// Leaves `reserved` alone.
inline void zepCpuGetInfo(const ProcessorSource& source, ZepCpuInfo* pInfo) {
  // The new record is built completely before it is assigned, which is how `reserved` can be read
  // from the old one. *pInfo must therefore hold a value already.
  const CpuidRegisters leaf1 = source.cpuid(1, 0), leaf2 = source.cpuid(2, 0);
  const FeatureMask features = detectFeatures(source);
  // Compares with 0 before narrowing, since a feature bit above 31 would be lost in the cast.
  const auto has = [&](FeatureMask feature) { return std::int32_t((features & feature) != 0); };
  // Cuts a field out of the processor signature as it stands: 0x906EA gives stepping 10, model 14,
  // family 6 and extended model 9. The extended parts are not added to the others, so callers
  // combine them.
  const auto signature = [&](int first, int bits) {
    return std::int32_t(leaf1.eax >> first & ((1 << bits) - 1));
  };
  *pInfo = {.family = signature(8, 4),
            .stepping = signature(0, 4),
            .model = signature(4, 4),
            .type = signature(12, 2),
            .leaf1Edx = std::int32_t(leaf1.edx),
            .leaf2Eax = std::int32_t(leaf2.eax),
            .leaf2Edx = std::int32_t(leaf2.edx),
            .mmx = has(kMmx),
            .reserved = pInfo->reserved,
            .sse = has(kSse),
            .sse2 = has(kSse2),
            .severalLogicalProcessors = hasSeveralLogicalProcessors(source),
            .sse3 = has(kSse3),
            .mode64Bit = has64BitMode(source),
            .ssse3 = has(kSsse3),
            .coresPerPackage = coresPerPackage(source),
            .sse41 = has(kSse41),
            .sse42 = has(kSse42),
            .extendedFamily = signature(20, 8),
            .extendedModel = signature(16, 4),
            .movbe = has(kMovbe),
            .avx = has(kAvx),
            .osxsave = bitOf(leaf1.ecx, 27)};
}

// The time-stamp counter. CPUID before it waits for what came earlier, CPUID after it holds back what
// follows; the ordered read itself waits for earlier loads.
inline std::uint64_t readTimeStamp() { return __builtin_ia32_rdtsc(); }

inline std::uint64_t readTimeStampOrdered() {
  // The instruction also delivers a number for the processor it ran on, which is dropped.
  std::uint32_t processor;
  return __builtin_ia32_rdtscp(&processor);
}

// CPUID, which lets no instruction pass, before or after the reading.
template <class Read>
std::uint64_t afterCpuid(Read read) {
  // Only the waiting counts; the registers it returns are ignored.
  kThisProcessor.cpuid(0, 0);
  return read();
}
template <class Read>
std::uint64_t beforeCpuid(Read read) {
  // Kept in a variable because CPUID has to run between the reading and the return.
  const std::uint64_t time = read();
  kThisProcessor.cpuid(0, 0);
  return time;
}

// To time a stretch of code, read after CPUID at its start and ordered before CPUID at its end:
// then earlier work stays out, and the cost of both CPUIDs lies outside the two readings.
inline std::uint64_t readTimeStampAfterCpuid() { return afterCpuid(readTimeStamp); }
inline std::uint64_t readTimeStampBeforeCpuid() { return beforeCpuid(readTimeStamp); }
inline std::uint64_t readTimeStampOrderedAfterCpuid() { return afterCpuid(readTimeStampOrdered); }
inline std::uint64_t readTimeStampOrderedBeforeCpuid() { return beforeCpuid(readTimeStampOrdered); }

// Sets all bits of the vector registers 0 to 5, in their full AVX width where the system saves it.
inline void fillVectorRegisters() {
  // AVX instructions fault where the system has not enabled their registers, hence the test. ymm0
  // is zeroed first because comparing leftover bits as floats could raise exception flags in
  // MXCSR; the integer comparison in the other branch raises none.
  if (detectedFeatures() & kAvxState)
    asm volatile(
        "vxorps %%ymm0, %%ymm0, %%ymm0\n\t"
        "vcmptrueps %%ymm0, %%ymm0, %%ymm0\n\t"
        "vmovaps %%ymm0, %%ymm1\n\t"
        "vmovaps %%ymm0, %%ymm2\n\t"
        "vmovaps %%ymm0, %%ymm3\n\t"
        "vmovaps %%ymm0, %%ymm4\n\t"
        "vmovaps %%ymm0, %%ymm5\n\t"
        "vzeroupper" ::
            : "xmm0", "xmm1", "xmm2", "xmm3", "xmm4", "xmm5");
  else
    asm volatile(
        "pcmpeqd %%xmm0, %%xmm0\n\t"
        "movaps %%xmm0, %%xmm1\n\t"
        "movaps %%xmm0, %%xmm2\n\t"
        "movaps %%xmm0, %%xmm3\n\t"
        "movaps %%xmm0, %%xmm4\n\t"
        "movaps %%xmm0, %%xmm5" ::
            : "xmm0", "xmm1", "xmm2", "xmm3", "xmm4", "xmm5");
}

// ---- The floating-point units

// All that set a control register return what it was.
inline std::uint32_t zepSetMxcsrMasked(std::uint32_t value, std::uint32_t mask) {
  const std::uint32_t before = getMxcsr();
  // Bits of value outside the mask are ignored: 0x1F80 with value 0x8040 and mask 0x8000 becomes
  // 0x9F80.
  loadMxcsr((before & ~mask) | (value & mask));
  return before;
}

// The full mask replaces the sticky exception flags along with the control bits.
inline std::uint32_t zepResetMxcsr() { return zepSetMxcsrMasked(kDefaultMxcsr, ~0u); }

inline std::uint32_t zepSetMxcsrRounding(std::uint32_t mode) {
  constexpr std::uint32_t kRounding = 0x6000;
  const std::uint32_t before = getMxcsr();
  // Skips the load if the mode is set already. The mode must have no bits outside 0x6000, as it is
  // put in without a mask.
  if ((before & kRounding) != mode) loadMxcsr((before & ~kRounding) | mode);
  return before;
}

inline bool zepCpuHasDaz() {
  // FXSAVE needs 512 bytes aligned to 16 and faults otherwise. The mask of writable MXCSR bits
  // lies at byte 28, and its bit 6 is DAZ; setting that bit where it is not writable would fault.
  alignas(16) std::uint8_t state[512] = {};
  asm volatile("fxsave %0" : "+m"(state));
  std::uint32_t writableBits;  // 0 on processors that are too old to say
  std::memcpy(&writableBits, state + 28, sizeof(writableBits));
  return bitOf(writableBits, 6);
}

inline std::uint32_t zepGetX87Status() {
  std::uint16_t status;
  // The form without wait, so a pending x87 exception is not raised by reading the status.
  asm volatile("fnstsw %0" : "=m"(status));
  return status;
}

inline std::uint32_t zepGetClearX87Status() {
  // Read first, since the next instruction clears the exception flags.
  const std::uint32_t status = zepGetX87Status();
  asm volatile("fnclex");
  return status;
}

inline std::uint32_t zepSetX87ControlMasked(std::uint32_t value, std::uint32_t mask) {
  const std::uint32_t before = getX87Control();
  // The control word has 16 bits, so higher bits of value and mask have no effect.
  loadX87Control(std::uint16_t((before & ~mask) | (value & mask)));
  return before;
}

inline std::uint32_t zepSetX87ControlIfChanged(std::uint32_t value, std::uint32_t mask) {
  const std::uint32_t before = getX87Control();
  // Value must lie within the mask, or it never compares equal and its other bits are set as well.
  // With 0x37F and mask 0x300, value 0x300 loads nothing and 0x200 loads 0x27F.
  if ((before & mask) != value) loadX87Control(std::uint16_t((before & ~mask) | value));
  return before;
}

// What follows uses the format of the C runtime's portable functions: exceptions 0x8001F, rounding 0x300,
// precision 0x30000, infinity 0x40000.
struct BitPair {
  std::uint32_t x87, abstract;
};
// Read in both directions, so each bit may stand here only once on either side. The order of the
// bits is reversed, except for 0x02, the denormal exception, which has a place of its own.
inline constexpr BitPair kExceptions[] = {{0x01, 0x10}, {0x02, 0x80000}, {0x04, 0x08},
                                          {0x08, 0x04}, {0x10, 0x02},    {0x20, 0x01}};
// 0x100 is reserved in the x87 control word and is reported like full precision, 0x300.
inline constexpr BitPair kPrecisions[] = {{0x000, 0x20000}, {0x200, 0x10000}, {0x300, 0}, {0x100, 0}};

// Serves control and status words alike, because the masks and the flags of the exceptions share
// the bits 0 to 5. Other bits are ignored.
inline std::uint32_t abstractExceptions(std::uint32_t x87) {
  std::uint32_t abstract = 0;
  for (const BitPair& e : kExceptions)
    if (x87 & e.x87) abstract |= e.abstract;
  return abstract;
}

inline std::uint32_t abstractControl(std::uint32_t x87) {
  // The x87 rounding field, 0xC00, only moves down by two bits. 0x27F becomes 0x8001F for the
  // exceptions plus 0x10000 for the precision, 0x9001F.
  std::uint32_t abstract = abstractExceptions(x87) | (x87 >> 2 & 0x300) | (x87 & 0x1000 ? 0x40000 : 0);
  for (const BitPair& p : kPrecisions)
    if ((x87 & 0x300) == p.x87) abstract |= p.abstract;
  return abstract;
}

inline std::uint32_t x87Control(std::uint32_t abstract) {
  // The way back from abstractControl, except for bits that the format does not have: 0x27F
  // returns as 0x23F, without 0x40.
  std::uint32_t x87 = (abstract & 0x300) << 2 | (abstract & 0x40000 ? 0x1000 : 0);
  for (const BitPair& e : kExceptions)
    if (abstract & e.abstract) x87 |= e.x87;
  // No bits mean full precision, so 0x300 has to be put in. 0x20000 ends in the default, the
  // shortest precision, and so does 0x30000.
  switch (abstract & 0x30000) {
    case 0:
      return x87 | 0x300;
    case 0x10000:
      return x87 | 0x200;
    default:
      return x87;
  }
}

inline std::uint32_t zepControlX87Abstract(std::uint32_t value, std::uint32_t mask) {
  // Merges in the portable format, since value and mask are given in it, and only then translates
  // back. From 0x37F, value 0x10000 with mask 0x30000 gives 0x9001F.
  const std::uint32_t wanted = (abstractControl(getX87Control()) & ~mask) | (value & mask);
  loadX87Control(std::uint16_t(x87Control(wanted)));
  // Reads the register again, so the result is the setting now in force and not the one before.
  return abstractControl(getX87Control());
}

inline std::uint32_t zepGetX87StatusAbstract() { return abstractExceptions(zepGetX87Status()); }
// The flags are cleared in the unit but still returned, translated from the status read before.
inline std::uint32_t zepGetClearX87StatusAbstract() { return abstractExceptions(zepGetClearX87Status()); }

inline int zepIsFinite_64f(double value) {
  constexpr std::uint64_t kExponent = 0x7FF0000000000000;
  std::uint64_t bits;
  std::memcpy(&bits, &value, sizeof(bits));
  // Infinities and NaNs are the values whose exponent bits are all set. Testing the bits needs no
  // floating-point operation, so even a signalling NaN raises no flag.
  return (bits & kExponent) != kExponent;
}

// Only a NaN differs from itself. This needs IEEE comparisons: a build that lets the compiler
// assume there are no NaNs may turn it into 0.
inline int zepIsNan_64f(double value) { return value != value; }

}  // namespace zep
