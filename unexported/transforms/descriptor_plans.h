// What descriptors run: a transform of any length there and back. Each kind of numbers has a plan, which
// knows what memory it takes, and stands at the beginning of it.
#pragma once

#include "unexported/transforms/complex_dft.h"
#include "unexported/transforms/real_fft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT::dft {

// Lets a descriptor run transforms forward and back, with one plan for each kind of numbers.
// findSizes() tells what memory the tables and the work buffer take; the descriptor puts the plan,
// with its scales, at the beginning of that memory, and makeTables() builds the tables behind it.
// Assigning the plan must come first, since it sets the table pointers to null. run() then goes by
// which pointer is set: powers of two have an FFT record, other lengths the general transform.
// Answers are 0 on success.
enum Answer { kDone = 0, kNoMemory = 1, kBadArgument = 3, kFailed = 7 };

template <class T>
struct ComplexPlan {
  static constexpr Sizes kOwnSize{64, 0, 0};

  ScalesOfFlag<T> scales;
  // Set where findSizes() asked for work memory; otherwise run() accepts a null `work`.
  bool needsWork;
  FftRecord<T>* fft = nullptr;   // of a power of two
  ComplexDft<T>* dft = nullptr;  // of all others

  static ZepStatus findSizes(s64 n, Sizes& sizes) {
    Method method;
    if (!isPowerOfTwo(n)) return complexDftSizes<T>(n, sizes, method);
    const int order = orderOf(n);
    if (!kComplexFft<T>.makes(order)) return zepStsFftOrderErr;
    sizes = complexRecordSizes<T>(order);
    return zepStsNoErr;
  }

  void makeTables(int n, int flag, void* scratch) {
    if (isPowerOfTwo(n))
      putComplexRecord(fft = up64(reinterpret_cast<FftRecord<T>*>(this + 1)), orderOf(n), flag);
    else
      prepareComplex(*(dft = up64(reinterpret_cast<ComplexDft<T>*>(this + 1))), n, flag, scratch);
  }

  template <bool kInverse>
  Answer run(const T* src, T* dst, int, void* work) const {
    if (!work && needsWork) return kBadArgument;
    const T scale = kInverse ? scales.inverse : scales.forward;
    if (fft)
      transformPoints<kInverse>(fft, src, dst, work, scale);
    else
      transformComplex<kInverse>(*dft, src, dst, up64(static_cast<T*>(work)), scale);
    return kDone;
  }
};

// The exports, which make a transform for any number of real samples
inline ZepStatus prepareReal(int n, float*, u8* spec, u8* scratch) {
  // The pointer only picks the overload by its type. Nothing is divided here, as toPacked() and
  // fromPacked() multiply by the plan's scale.
  return ZEP_VARIANT::zepsDFTInit_R_32f(n, zepDivideNothing, 0, spec, scratch);
}
inline ZepStatus prepareReal(int n, double*, u8* spec, u8* scratch) {
  return ZEP_VARIANT::zepsDFTInit_R_64f(n, zepDivideNothing, 0, spec, scratch);
}
inline void transformInPlace(float* x, const u8* spec, u8* work) {
  ZEP_VARIANT::zepsDFTFwd_RToCCS_32f(x, x, reinterpret_cast<const ZepsDFTSpec_R_32f*>(spec), work);
}
inline void transformInPlace(double* x, const u8* spec, u8* work) {
  ZEP_VARIANT::zepsDFTFwd_RToCCS_64f(x, x, reinterpret_cast<const ZepsDFTSpec_R_64f*>(spec), work);
}

template <class T>
struct RealPlan {
  static constexpr Sizes kOwnSize{128, 0, 0};
  static constexpr int kOnStack = 512;  // numbers of a spectrum; longer ones take a part of the work buffer

  ScalesOfFlag<T> scales;  // the transforms of `spec` have none
  bool needsWork;
  int length = 0;
  FftRecord<T>* fft = nullptr;  // of a power of two
  u8* spec = nullptr;           // of all others

  static ZepStatus findSizes(s64 n, Sizes& sizes) {
    if (isPowerOfTwo(n)) {
      // Floats go up to 2^29 and doubles up to 2^28; in variant 5, up to 2^27 and 2^26.
      constexpr int kLastOrder = (kSingle<T> ? 29 : 28) - 2 * (kVariant == 5);
      if (orderOf(n) > kLastOrder) return zepStsFftOrderErr;
      sizes = realSizes<T>(orderOf(n));
      return zepStsNoErr;
    }
    Method method;
    if (const ZepStatus error = dftSizes<T>(n, sizes, method)) return error;
    // Must agree with the test in runAnyLength(): 510 samples need 512 numbers and stay on the
    // stack, while 511 need 513 and add 2052 bytes of work memory for floats.
    if (n + 2 > kOnStack) sizes = sizes + Sizes{0, 0, (n + 2) * s64(sizeof(T))};
    return zepStsNoErr;
  }

  void makeTables(int n, int flag, void* scratch) {
    length = n;
    if (isPowerOfTwo(n))
      putRecord(fft = up64(reinterpret_cast<FftRecord<T>*>(this + 1)), orderOf(n), flag, kFewTwiddles);
    else
      prepareReal(n, static_cast<T*>(nullptr), spec = up64(reinterpret_cast<u8*>(this + 1)),
                  static_cast<u8*>(scratch));
  }

  template <bool kInverse>
  Answer run(const T* src, T* dst, int code, void* work) const {
    // Only codes 54 to 56 are packings. Powers of two are held to this as well.
    if (code < int(Packing::ccs) || code > int(Packing::dcNyq)) return kFailed;
    if (!work && needsWork) return kBadArgument;
    const auto packing = Packing(code);
    if (fft)
      transformPacked<kInverse>(fft, src, dst, packing, work);
    else
      runAnyLength<kInverse>(src, dst, packing, static_cast<T*>(work));
    return kDone;
  }

 private:
  template <bool kInverse>
  void runAnyLength(const T* src, T* dst, Packing packing, T* work) const {
    alignas(64) T stack[kOnStack];
    T *spectrum = stack, *buffer = up64(work);
    if (length + 2 > kOnStack) spectrum = buffer, buffer = up64(buffer + length + 2);
    // Both directions use the forward transform: fromPacked() combines the numbers before and
    // after it, so `spec` needs no inverse.
    const auto transform = [&](T* x) { transformInPlace(x, spec, reinterpret_cast<u8*>(buffer)); };
    if constexpr (kInverse)
      fromPacked(src, dst, length, packing, scales.inverse, spectrum, transform);
    else
      toPacked(src, dst, length, packing, scales.forward, spectrum, transform);
  }
};

}  // namespace zep::ZEP_VARIANT::dft
