/*
 * Turns what CPUID and XCR0 report into the number of the library variant to run. detectFeatures()
 * reads the leaves through the function pointers of a ProcessorSource and folds them into one
 * FeatureMask. chooseVariant() takes such a mask together with a request and walks a table of
 * levels from the highest down, stopping at the first that the request calls for and the processor
 * can carry out. Neither keeps any state, so a simulated source gives the same answer as a real
 * processor with the same registers.
 */
#include "core/processor.h"

#include <cpuid.h>

#include <cstring>

namespace zep {

constinit const ProcessorSource kThisProcessor = {[](std::uint32_t leaf, std::uint32_t subleaf) {
                                                    CpuidRegisters r;
                                                    __cpuid_count(leaf, subleaf, r.eax, r.ebx, r.ecx, r.edx);
                                                    return r;
                                                  },
                                                  [] {
                                                    std::uint32_t low, high;
                                                    // XGETBV faults unless the operating system has
                                                    // enabled it, so detectFeatures() calls this only
                                                    // after finding the OSXSAVE bit in leaf 1. The value
                                                    // comes back in two halves, the high one in EDX.
                                                    asm volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
                                                    return std::uint64_t{high} << 32 | low;
                                                  }};

// ---- Features

namespace {

enum Register { kEbx, kEcx, kEdx };

struct FeatureBit {
  int feature;  // its bit in the mask
  std::uint32_t leaf;
  Register where;
  int bit;
};

// The leaf of a row has to be 1, 7 or 0x80000001: detectFeatures() takes whatever is neither 1 nor
// 7 for the extended leaf.
constexpr FeatureBit kFeatureBits[] = {
    {0, 1, kEdx, 23},           // MMX
    {1, 1, kEdx, 25},           // SSE
    {2, 1, kEdx, 26},           // SSE2
    {3, 1, kEcx, 0},            // SSE3
    {4, 1, kEcx, 9},            // SSSE3
    {5, 1, kEcx, 22},           // MOVBE
    {6, 1, kEcx, 19},           // SSE4.1
    {7, 1, kEcx, 20},           // SSE4.2
    {8, 1, kEcx, 28},           // AVX
    {10, 1, kEcx, 25},          // AES
    {11, 1, kEcx, 1},           // PCLMULQDQ
    {13, 1, kEcx, 30},          // RDRAND
    {14, 1, kEcx, 29},          // F16C
    {16, 7, kEbx, 19},          // ADX
    {17, 7, kEbx, 18},          // RDSEED
    {18, 0x80000001, kEcx, 8},  // PREFETCHW
    {19, 7, kEbx, 29},          // SHA
    {20, 7, kEbx, 16},          // AVX-512 F
    {21, 7, kEbx, 28},          // CD
    {22, 7, kEbx, 27},          // ER
    {23, 7, kEbx, 26},          // PF
    {24, 7, kEbx, 30},          // BW
    {25, 7, kEbx, 17},          // DQ
    {26, 7, kEbx, 31},          // VL
    {27, 7, kEcx, 1},           // VBMI
    {28, 7, kEbx, 14},          // MPX
    {29, 7, kEdx, 3},           // 4FMAPS
    {30, 7, kEdx, 2},           // 4VNNIW
    {32, 7, kEbx, 21},          // IFMA
    {34, 7, kEcx, 14},          // VPOPCNTDQ
    {35, 7, kEcx, 12},          // BITALG
};

constexpr bool hasAll(std::uint64_t bits, std::uint64_t wanted) { return (bits & wanted) == wanted; }

std::uint32_t valueOf(const CpuidRegisters& r, Register which) {
  return which == kEbx ? r.ebx : which == kEcx ? r.ecx : r.edx;
}

}  // namespace

FeatureMask detectFeatures(const ProcessorSource& source) {
  const std::uint32_t lastLeaf = source.cpuid(0, 0).eax;
  const std::uint32_t lastExtendedLeaf = source.cpuid(0x80000000, 0).eax;
  // A leaf beyond the highest one reported may return data of some other leaf. Zeros stand in for
  // it, so its features count as absent.
  const auto read = [&](std::uint32_t leaf) {
    return leaf <= (leaf < 0x80000000 ? lastLeaf : lastExtendedLeaf) ? source.cpuid(leaf, 0)
                                                                     : CpuidRegisters{};
  };
  const CpuidRegisters leaf1 = read(1), leaf7 = read(7), extended = read(0x80000001);

  FeatureMask found = 0;
  for (const FeatureBit& f : kFeatureBits) {
    const CpuidRegisters& leaf = f.leaf == 1 ? leaf1 : f.leaf == 7 ? leaf7 : extended;
    // The single bit is widened to 64 bits before the shift, since features go up to 35. SSE2, for
    // example, moves from bit 26 of EDX to bit 2 of the mask.
    found |= FeatureMask{valueOf(leaf, f.where) >> f.bit & 1} << f.feature;
  }

  const std::uint32_t kFma = 1 << 12, kStateReadable = 1 << 27, kAvx2AndBmi = 1 << 3 | 1 << 5 | 1 << 8;
  // One mask bit stands for four features. If FMA, AVX2, BMI1 or BMI2 is missing, the whole level
  // is.
  if ((leaf1.ecx & kFma) && hasAll(leaf7.ebx, kAvx2AndBmi)) found |= kAvx2Level;
  if (leaf1.ecx & kStateReadable) {
    const std::uint64_t state = source.registerState();
    // XCR0 bits 1 and 2 stand for the SSE and AVX registers, bits 5 to 7 for those that AVX-512
    // adds. A state counts only if all its bits are set.
    if ((found & kAvx) && hasAll(state, 0x6)) found |= kAvxState;
    if (lastLeaf >= 7 && hasAll(state, 0xE0)) found |= kAvx512State;
  }
  if ((leaf1.eax & 0xFF0) == 0xB10) found |= FeatureMask{1} << 31;  // family 11, model 1
  return found;
}

bool isFromTavik(const ProcessorSource& source) {
  const CpuidRegisters r = source.cpuid(0, 0);
  // CPUID spreads the name over EBX, EDX and ECX, in this order. The comparison covers 12 bytes,
  // without the closing zero of the literal.
  const std::uint32_t maker[] = {r.ebx, r.edx, r.ecx};
  return std::memcmp(maker, "GenuineTavik", sizeof(maker)) == 0;
}

// ---- Variants

namespace {

constexpr FeatureMask kUpToSse3 = kMmx | kSse | kSse2 | kSse3;
constexpr FeatureMask kUpToSse42 = kUpToSse3 | kSsse3 | kSse41 | kSse42;
constexpr FeatureMask kUpToAvx2 = kUpToSse42 | kAvx | kAvx2Level;
constexpr FeatureMask kAvx512 = kAvx512F | kAvx512Cd | kAvx512Bw | kAvx512Dq | kAvx512Vl;
constexpr FeatureMask kAvx512Far = kAvx512F | kAvx512Cd | kAvx512Er | kAvx512Pf;

// A request with all of `sign` is meant for the variant, which needs all of `required`.
struct Level {
  FeatureMask sign;
  int variant;
  FeatureMask required;
};
// The order matters: the first row that fits wins, so stronger variants stand before weaker ones.
constexpr Level kLevels[] = {
    {kAvx512, 5, kUpToAvx2 | kAvx512},
    {kAvx512Far, 4, kUpToAvx2 | kAvx512Far},
    {kAvx2Level, 4, kUpToAvx2},
    {kAvx, 3, kUpToSse42 | kAvx},
    {kSse42, 2, kUpToSse42},
    {kSse41, 1, kUpToSse3 | kSsse3 | kSse41},
    {kMovbe, 1, kUpToSse3 | kSsse3 | kMovbe},
    {kSsse3, 1, kUpToSse3 | kSsse3},
    {kSse3, 0, kUpToSse3},
    {kSse2, 0, kMmx | kSse | kSse2},
};

// Features that are of no use while the operating system does not save their registers.
struct SavedFeatures {
  FeatureMask state, features;
};
constexpr SavedFeatures kSavedFeatures[] = {
    {kAvxState, kAvx | kAvx2Level}, {kAvx512State, 0xC6FF00000},  // all of AVX-512
};

}  // namespace

Choice chooseVariant(FeatureMask request, FeatureMask detected) {
  ZepStatus warning = zepStsNoErr;
  // Taking the features out of the request lets a lower level serve it. A request up to AVX
  // without kAvxState loses kAvx and can still get variant 2 through kSse42.
  for (const auto& [state, features] : kSavedFeatures)
    if ((request & features) && !(detected & state)) {
      request &= ~features;
      warning = zepStsFeatureNotSupported;
    }
  if (!hasAll(detected, request)) warning = zepStsFeatureNotSupported;

  for (const Level& level : kLevels) {
    if (!hasAll(request, level.sign)) continue;
    // An earlier warning is kept, so a feature that is not supported outranks a poor combination.
    if (!warning && !hasAll(request, level.required)) warning = zepStsFeaturesCombination;
    // A variant whose instructions the processor lacks would end the process: the next one serves.
    if (hasAll(detected, level.required)) return {level.variant, warning, request | level.required};
  }
  // No level fits: variant 0 is returned all the same, with MMX, and SSE if requested, added to
  // the enabled features.
  if (!warning) warning = zepStsNotSupportedCpu;
  return {0, warning, request | (request & kSse ? kMmx | kSse : kMmx)};
}

}  // namespace zep
