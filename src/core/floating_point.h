// The control registers of the floating-point units. They belong to the thread, so nothing here locks.
#pragma once

#include <cstdint>

#include "core/inline.h"

namespace zep {

// MXCSR, the register of the vector unit: flags in bits 0 to 5, denormals are zero in 6, exceptions masked
// in 7 to 12, rounding in 13 and 14, flush to zero in 15.
inline constexpr std::uint32_t kInvalidFlag = 1, kDefaultMxcsr = 0x1F80, kMxcsrControl = 0xFFC0;

ZEP_INLINE std::uint32_t getMxcsr() {
  std::uint32_t value;
  asm volatile("stmxcsr %0" : "=m"(value) : : "memory");  // after what is stored before
  return value;
}
ZEP_INLINE void loadMxcsr(std::uint32_t value) { asm volatile("ldmxcsr %0" : : "m"(value) : "memory"); }
ZEP_INLINE void clearX87Flags() { asm volatile("fnclex" : : : "memory"); }

// While it lives, the vector unit rounds to the nearest, keeps denormal numbers and never traps, whatever the
// caller has set. Then the caller's settings are back, and its invalid-operation flag as it was. What is
// calculated in between has to pass through memory: the compiler may move the rest past the border.
class DefaultFloatingPoint {
 public:
  ZEP_INLINE DefaultFloatingPoint() : callers(getMxcsr()) {
    if ((callers & kMxcsrControl) != kDefaultMxcsr) loadMxcsr(kDefaultMxcsr);
  }
  ZEP_INLINE ~DefaultFloatingPoint() {
    if ((getMxcsr() ^ callers) & (kMxcsrControl | kInvalidFlag)) loadMxcsr(callers);
  }
  DefaultFloatingPoint(const DefaultFloatingPoint&) = delete;

 private:
  const std::uint32_t callers;
};

// The same settings, for calculations that raise flags without a meaning. A caller with other settings gets
// its register back as it was; one with these finds all flags clear but that of inexact results.
class PrivateFloatingPoint {
 public:
  ZEP_INLINE PrivateFloatingPoint() : callers(getMxcsr()) {
    if (isChanged()) loadMxcsr((callers & ~kMxcsrControl) | kDefaultMxcsr);
  }
  ZEP_INLINE ~PrivateFloatingPoint() {
    constexpr std::uint32_t kFlags = 0x1F;
    clearX87Flags();
    if (isChanged())
      loadMxcsr(callers);
    else if (const std::uint32_t now = getMxcsr(); now & kFlags)
      loadMxcsr(now & ~kFlags);
  }
  PrivateFloatingPoint(const PrivateFloatingPoint&) = delete;

 private:
  ZEP_INLINE bool isChanged() const { return (callers & kMxcsrControl) != kDefaultMxcsr; }
  const std::uint32_t callers;
};

// While it lives, no exception traps; rounding and denormal numbers stay as the caller has set them. The
// caller does not see the invalid and divide-by-zero flags that are raised meanwhile.
class NoTraps {
 public:
  ZEP_INLINE NoTraps() : callers(getMxcsr()) {
    if ((callers & kAllMasked) != kAllMasked) loadMxcsr(callers | kAllMasked);
  }
  ZEP_INLINE ~NoTraps() {
    const std::uint32_t raised = getMxcsr() & kOtherFlags, wanted = callers | raised;
    if (getMxcsr() != wanted) loadMxcsr(wanted);
  }
  NoTraps(const NoTraps&) = delete;

 private:
  static constexpr std::uint32_t kAllMasked = 0x1F80, kOtherFlags = 0x3A;
  const std::uint32_t callers;
};

// The control word of the x87 unit: exceptions masked in bits 0 to 5, precision in 8 and 9, rounding in 10
// and 11.
ZEP_INLINE std::uint16_t getX87Control() {
  std::uint16_t value;
  asm volatile("fnstcw %0" : "=m"(value));
  return value;
}
ZEP_INLINE void loadX87Control(std::uint16_t value) { asm volatile("fldcw %0" : : "m"(value) : "memory"); }

// While it lives, long double has its 64 bits of precision, of which a process may have fewer, and never
// traps.
class ExtendedPrecision {
 public:
  ZEP_INLINE ExtendedPrecision() : callers(getX87Control()) {
    clearX87Flags();  // or what is pending could trap now
    loadX87Control(callers | 0x33F);
  }
  ZEP_INLINE ~ExtendedPrecision() {
    clearX87Flags();  // or it could trap later
    loadX87Control(callers);
  }
  ExtendedPrecision(const ExtendedPrecision&) = delete;

 private:
  const std::uint16_t callers;
};

}  // namespace zep
