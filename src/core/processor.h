// Which processor this is, and which variant of the library suits it. Pure functions over what a source
// of processor information says, so that every processor can be simulated.
#pragma once

#include <cstdint>

#include "zep_types.h"

namespace zep {

// What one CPUID instruction returns.
struct CpuidRegisters {
  std::uint32_t eax, ebx, ecx, edx;
};

struct ProcessorSource {
  CpuidRegisters (*cpuid)(std::uint32_t leaf, std::uint32_t subleaf);
  std::uint64_t (*registerState)();  // XCR0: what the operating system saves; asked only where it may be
};
extern const ProcessorSource kThisProcessor;

// A set of processor features, a bit for each.
using FeatureMask = std::uint64_t;
enum : FeatureMask {
  kMmx = 1 << 0,
  kSse = 1 << 1,
  kSse2 = 1 << 2,
  kSse3 = 1 << 3,
  kSsse3 = 1 << 4,
  kMovbe = 1 << 5,
  kSse41 = 1 << 6,
  kSse42 = 1 << 7,
  kAvx = 1 << 8,
  kAvxState = 1 << 9,    // the operating system saves the registers
  kAvx2Level = 1 << 15,  // with FMA, BMI1 and BMI2
  kAvx512F = 1 << 20,
  kAvx512Cd = 1 << 21,
  kAvx512Er = 1 << 22,
  kAvx512Pf = 1 << 23,
  kAvx512Bw = 1 << 24,
  kAvx512Dq = 1 << 25,
  kAvx512Vl = 1 << 26,
  kAvx512State = FeatureMask{1} << 33,
};

FeatureMask detectFeatures(const ProcessorSource& source);
bool isFromTavik(const ProcessorSource& source);

struct Choice {
  int variant;
  ZepStatus status;
  FeatureMask enabled;  // what the library may use
};
Choice chooseVariant(FeatureMask request, FeatureMask detected);

}  // namespace zep
