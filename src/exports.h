// Every dispatched export, once. The public header spells the signatures.
#pragma once

#include "zep.h"

// Applies the macro X to the name of each exported function, so that declarations, tables or stubs
// can be generated from a single list. Nothing separates the expansions, so X has to bring its own
// semicolon or comma.
#define ZEP_EXPORTS(X) \
  X(zepiAddC_16u_C1IRSfs) \
  X(zepiAddC_16u_C1RSfs) \
  X(zepiAddC_32f_C1IR) \
  X(zepiAddC_32f_C1R) \
  X(zepiAddC_8u_C1IRSfs) \
  X(zepiAddC_8u_C1RSfs) \
  X(zepiAdd_16u_C1IRSfs) \
  X(zepiAdd_16u_C1RSfs) \
  X(zepiAdd_32f_C1IR) \
  X(zepiAdd_32f_C1R) \
  X(zepiAdd_8u_C1IRSfs) \
  X(zepiAdd_8u_C1RSfs) \
  X(zepiCopy_16u_C1R) \
  X(zepiCopy_32f_C1MR) \
  X(zepiCopy_32f_C1R) \
  X(zepiCopy_8u_C1R) \
  X(zepiDivC_32f_C1IR) \
  X(zepiDivC_32f_C1R) \
  X(zepiDiv_32f_C1IR) \
  X(zepiDiv_32f_C1R) \
  X(zepiGetLibVersion) \
  X(zepiMirror_16u_C1IR) \
  X(zepiMirror_16u_C1R) \
  X(zepiMirror_32f_C1IR) \
  X(zepiMirror_32f_C1R) \
  X(zepiMirror_8u_C1IR) \
  X(zepiMirror_8u_C1R) \
  X(zepiMulC_32f_C1IR) \
  X(zepiMulC_32f_C1R) \
  X(zepiMulC_8u_C1RSfs) \
  X(zepiMul_16u_C1IRSfs) \
  X(zepiMul_32f_C1IR) \
  X(zepiMul_32f_C1R) \
  X(zepiSet_16u_C1MR) \
  X(zepiSet_16u_C1R) \
  X(zepiSet_32f_C1MR) \
  X(zepiSet_32f_C1R) \
  X(zepiSet_8u_C1MR) \
  X(zepiSet_8u_C1R) \
  X(zepiSqr_32f_C1IR) \
  X(zepiSqrt_32f_C1IR) \
  X(zepiSubC_16u_C1IRSfs) \
  X(zepiSubC_16u_C1RSfs) \
  X(zepiSubC_32f_C1IR) \
  X(zepiSubC_32f_C1R) \
  X(zepiSubC_8u_C1IRSfs) \
  X(zepiSubC_8u_C1RSfs) \
  X(zepiSub_16u_C1IRSfs) \
  X(zepiSub_16u_C1RSfs) \
  X(zepiSub_32f_C1IR) \
  X(zepiSub_32f_C1R) \
  X(zepiSub_8u_C1IRSfs) \
  X(zepiSub_8u_C1RSfs) \
  X(zepiTranspose_16u_C1R) \
  X(zepiTranspose_32f_C1R) \
  X(zepiTranspose_8u_C1R) \
  X(zepiXorC_16u_C1R) \
  X(zepsGetLibVersion) \
  X(zepsSet_32f)

// Used as X inside a namespace, this declares a function there with the type of the global one. As
// the type comes from decltype, the signature follows the public header. The global name must
// already be declared and must not be overloaded, or decltype could not resolve it.
#define ZEP_DECLARE(name) decltype(::name) name;
