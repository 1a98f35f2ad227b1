// Transforms of 2^order real samples, and of half as many complex points, for other families. fft.cpp has
// them compiled, fft_engine.h tells how they go, and fft_radices.h with which radices.
#pragma once

#include "primitives/workspace.h"
#include "transforms/fft_tables.h"

namespace zep::ZEP_VARIANT {

// The record of transforms of 2^order numbers, in as little memory as it gets by with
template <class T>
FftRecord<T>* takeRecord(Workspace& buffer, int order, int flag) {
  const s64 table = order > 10 ? tableLength<T>(order - 1, kFewTwiddles) : 0;
  auto* const record = buffer.take<FftRecord<T>>(1, 64);
  buffer.take<T>(table);  // right behind it, where the record looks for it
  putRecord(record, order, flag, kFewTwiddles);
  return record;
}

// 2^order samples to the points X(0) to X(N / 2) of their spectrum, and back. src and dst may be the same;
// from order kBufferless + 1 on `work` has room for 2^order numbers and 64 bytes.
template <class T>
void forward(const FftRecord<T>* record, const T* src, T* dst, void* work);
template <class T>
void inverse(const FftRecord<T>* record, const T* src, T* dst, void* work);

// X(k) = scale * the sum of x(j) e^(-+2 pi i j k / 2^m), with the record of real transforms of 2^(m + 1)
template <bool kInverse, class T>
void transformPoints(const FftRecord<T>* record, const T* src, T* dst, void* work, T scale);

}  // namespace zep::ZEP_VARIANT
