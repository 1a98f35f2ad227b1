// What the core can tell and do beyond what the operations of the library need.
#pragma once

#include <cstdint>

#include "core/processor.h"

namespace zep {

// ---- The processor

// Writes the detected features to *pMask. Fills the record, if there is one, from CPUID: the leaf and subleaf
// in its EAX and ECX where *pMask held the characters "getinfoa", else leaf 1.
ZepStatus zepQueryCpuFeatures(FeatureMask* pMask, CpuidRegisters* pRecord);

struct ZepCpuInfo {
  std::int32_t family, stepping, model, type;
  std::int32_t leaf1Edx, leaf2Eax, leaf2Edx;
  std::int32_t mmx, reserved, sse, sse2, severalLogicalProcessors, sse3, mode64Bit, ssse3, coresPerPackage;
  std::int32_t sse41, sse42, extendedFamily, extendedModel, movbe, avx, osxsave;
};
void zepCpuGetInfo(const ProcessorSource& source, ZepCpuInfo* pInfo);  // leaves `reserved` alone

bool hasTimeStampCounter(const ProcessorSource& source);
bool has64BitMode(const ProcessorSource& source);
bool hasSeveralLogicalProcessors(const ProcessorSource& source);
int coresPerPackage(const ProcessorSource& source);

// The time-stamp counter. CPUID before it waits for what came earlier, CPUID after it holds back what
// follows; the ordered read itself waits for earlier loads.
std::uint64_t readTimeStamp();
std::uint64_t readTimeStampAfterCpuid();
std::uint64_t readTimeStampBeforeCpuid();
std::uint64_t readTimeStampOrderedAfterCpuid();
std::uint64_t readTimeStampOrderedBeforeCpuid();

// Sets all bits of the vector registers 0 to 5, in their full AVX width where the system saves it.
void fillVectorRegisters();

// ---- The floating-point units

std::uint32_t zepResetMxcsr();                          // to the defaults; returns what it was
std::uint32_t zepSetMxcsrRounding(std::uint32_t mode);  // bits 13 and 14; returns what MXCSR was
std::uint32_t zepSetMxcsrMasked(std::uint32_t value, std::uint32_t mask);
bool zepCpuHasDaz();

std::uint32_t zepGetX87Status();
std::uint32_t zepGetClearX87Status();
std::uint32_t zepSetX87ControlMasked(std::uint32_t value, std::uint32_t mask);
std::uint32_t zepSetX87ControlIfChanged(std::uint32_t value, std::uint32_t mask);

// The same in the format of the C runtime's portable functions: exceptions 0x8001F, rounding 0x300, precision
// 0x30000, infinity 0x40000.
std::uint32_t zepControlX87Abstract(std::uint32_t value, std::uint32_t mask);
std::uint32_t zepGetX87StatusAbstract();
std::uint32_t zepGetClearX87StatusAbstract();

int zepIsNan_64f(double value);
int zepIsFinite_64f(double value);

}  // namespace zep
