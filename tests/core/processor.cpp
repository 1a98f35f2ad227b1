// Simulated processors: what is detected, which variant is chosen, which caches are found.
#include "core/processor.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <utility>

#include "core/cache.h"

namespace zep {
namespace {

// The processor that is simulated: its answers by leaf and subleaf; all others are zero.
std::map<std::pair<std::uint32_t, std::uint32_t>, CpuidRegisters> answers;
std::uint64_t state;

// Both functions read the globals above, so a test must set answers and state before it calls
// anything with this source.
const ProcessorSource kSimulated = {[](std::uint32_t leaf, std::uint32_t subleaf) {
                                      const auto answer = answers.find({leaf, subleaf});
                                      return answer == answers.end() ? CpuidRegisters{} : answer->second;
                                    },
                                    [] { return state; }};

// CPUID gives the maker's twelve letters in ebx, edx and ecx, in this order and not in that of the
// structure.
CpuidRegisters firstLeaf(std::uint32_t lastLeaf, const char* maker = "GenuineTavik") {
  CpuidRegisters r{lastLeaf, 0, 0, 0};
  std::memcpy(&r.ebx, maker, 4);
  std::memcpy(&r.edx, maker + 4, 4);
  std::memcpy(&r.ecx, maker + 8, 4);
  return r;
}

constexpr std::uint32_t kSseToFma = 1 << 0 | 1 << 9 | 1 << 12 | 1 << 19 | 1 << 20, kOsxsave = 1 << 27,
                        kHasAvx = 1 << 28;
// Bits of ebx in leaf 7. They are unsigned from bit 16 on, because bit 31 does not fit a signed
// int.
constexpr std::uint32_t kHasAvx2 = 1 << 3 | 1 << 5 | 1 << 8,
                        kHasAvx512 = 1u << 16 | 1u << 17 | 1u << 28 | 1u << 30 | 1u << 31;

TEST(Processor, ChoosesWhatProcessorAndSystemAllow) {
  struct Case {
    const char* what;
    std::uint32_t lastLeaf, leaf1Ecx, leaf7Ebx;
    std::uint64_t state;
    int variant;
    ZepStatus status;
  };
  const std::uint32_t all = kSseToFma | kOsxsave | kHasAvx;
  // State 0x3 lacks the bit 0x4 that AVX needs, and 0x7 lacks the 0xE0 of AVX-512: the choice
  // falls to a lower variant and the status says so. A last leaf of 4 hides the bits of leaf 7,
  // which is no error.
  const Case cases[] = {
      {"SSE2 only", 1, 0, 0, 0, 0, zepStsNoErr},
      {"SSSE3", 1, 1 << 0 | 1 << 9, 0, 0, 1, zepStsNoErr},
      {"AVX-512", 7, all, kHasAvx2 | kHasAvx512, 0xE7, 5, zepStsNoErr},
      {"AVX2", 7, all, kHasAvx2, 0x7, 4, zepStsNoErr},
      {"AVX2 that leaf 7 cannot tell of", 4, all, kHasAvx2, 0x7, 3, zepStsNoErr},
      {"AVX2 without its state", 7, all, kHasAvx2, 0x3, 2, zepStsFeatureNotSupported},
      {"AVX2 on a system that saves nothing", 7, kSseToFma | kHasAvx, kHasAvx2, 0x7, 2,
       zepStsFeatureNotSupported},
      {"AVX-512 without its state", 7, all, kHasAvx2 | kHasAvx512, 0x7, 4, zepStsFeatureNotSupported},
      {"AVX-512 without AVX2", 7, all, kHasAvx512, 0xE7, 3, zepStsFeaturesCombination},
  };
  for (const Case& c : cases) {
    answers = {{{0, 0}, firstLeaf(c.lastLeaf)},
               {{1, 0}, {0, 0, c.leaf1Ecx, 1 << 23 | 1 << 25 | 1 << 26}},
               {{7, 0}, {0, c.leaf7Ebx, 0, 0}}};
    state = c.state;
    const FeatureMask features = detectFeatures(kSimulated);
    // Request and processor are the same here, so what lowers the choice lies in the features
    // themselves and not in a wish for more.
    const Choice choice = chooseVariant(features, features);
    EXPECT_EQ(choice.variant, c.variant) << c.what;
    EXPECT_EQ(choice.status, c.status) << c.what;
  }
}

TEST(Processor, ChoosesWhatIsRequested) {
  const FeatureMask everything = ~FeatureMask{0} >> 1;
  struct Case {
    FeatureMask request;
    int variant;
    ZepStatus status;
    FeatureMask enabled;
  };
  // A request with a gap is filled up: 0x4 becomes 0x7. One that ends too low, 0x3, stays as it is
  // and still gets variant 0, but with an error.
  const Case cases[] = {
      {0x7, 0, zepStsNoErr, 0x7},
      {0x4, 0, zepStsFeaturesCombination, 0x7},
      {0x3, 0, zepStsNotSupportedCpu, 0x3},
      {0xDF, 2, zepStsNoErr, 0xDF},
  };
  for (const Case& c : cases) {
    const Choice choice = chooseVariant(c.request, everything);
    EXPECT_EQ(choice.variant, c.variant) << c.request;
    EXPECT_EQ(choice.status, c.status) << c.request;
    EXPECT_EQ(choice.enabled, c.enabled) << c.request;
  }
  EXPECT_EQ(chooseVariant(0xDF, 0x7).status, zepStsFeatureNotSupported);
  EXPECT_EQ(chooseVariant(0xDF, 0x7).variant, 0);
}

// A description of a cache as CPUID leaf 4 gives it, with lines of 64 bytes and 16 ways.
CpuidRegisters cache(std::uint32_t type, std::uint32_t bytes) {
  // Ways and line length are stored less one in ebx, the sets less one in ecx. 16 ways of 64 bytes
  // make 1024 bytes a set, so 32 KB are 32 sets and ecx is 31.
  return {type, 15 << 22 | 63, bytes / 1024 - 1, 0};
}

TEST(Cache, IsTheLargestOneForData) {
  // The instruction cache is the largest of the four, so that counting it would show.
  const CpuidRegisters data = cache(1, 32 << 10), instructions = cache(2, 64 << 20);
  const CpuidRegisters second = cache(3, 1 << 20), third = cache(3, 16 << 20);

  // Subleaf 4 is not listed and so answers zero: type 0, which ends the list of caches.
  answers = {
      {{0, 0}, firstLeaf(4)}, {{4, 0}, data}, {{4, 1}, instructions}, {{4, 2}, second}, {{4, 3}, third}};
  CacheInfo info = readCaches(kSimulated);
  EXPECT_EQ(info.size, 16777216);
  EXPECT_EQ(info.status, zepStsNoErr);
  EXPECT_EQ(info.largest, 16777216u);

  // 2^31 bytes and more do not fit the answer.
  answers[{4, 3}] = {3, 1023u << 22 | 1023 << 12 | 63, 63, 0};
  // 1024 ways, 1024 partitions, lines of 64 bytes and 64 sets make 2^32 bytes: size stops at the
  // largest int, while largest keeps the whole number.
  info = readCaches(kSimulated);
  EXPECT_EQ(info.size, 2147483647);
  EXPECT_EQ(info.largest, std::uint64_t{1} << 32);

  // Another maker's: no answer, but the library knows.
  answers = {{{0, 0}, firstLeaf(13, "AnotherMaker")},
             {{0x80000000, 0}, {0x8000001D, 0, 0, 0}},
             {{0x80000001, 0}, {0, 0, 1 << 22, 0}},
             {{0x8000001D, 0}, data},
             {{0x8000001D, 1}, third}};
  info = readCaches(kSimulated);
  EXPECT_EQ(info.size, -1);
  EXPECT_EQ(info.status, zepStsNotSupportedCpu);
  EXPECT_EQ(info.largest, 16777216u);
}

TEST(Cache, OfOldProcessorsHasAName) {
  // Leaf 2 names caches by single bytes. The 0x49 in edx counts as 4 MB; the one in ebx does not,
  // because bit 31 is set there.
  answers = {{{0, 0}, firstLeaf(2)}, {{2, 0}, {0x2C << 24 | 1, 0x80000049, 0, 0x49 << 8}}};
  CacheInfo info = readCaches(kSimulated);
  EXPECT_EQ(info.size, 4194304);
  EXPECT_EQ(info.status, zepStsNoErr);

  answers[{2, 0}] = {0x2C << 24 | 1, 0x80000049, 0, 0};  // bit 31: nothing to be read there
  info = readCaches(kSimulated);
  EXPECT_EQ(info.size, 0);
  EXPECT_EQ(info.status, zepStsUnknownCacheSize);
}

}  // namespace
}  // namespace zep
