// Every dispatched export, once. The public header spells the signatures.
#pragma once

#include "zep.h"

#define ZEP_EXPORTS(X) \
  X(zepiCopy_16u_C1R) \
  X(zepiCopy_32f_C1MR) \
  X(zepiCopy_32f_C1R) \
  X(zepiCopy_8u_C1R) \
  X(zepiGetLibVersion) \
  X(zepiMirror_16u_C1IR) \
  X(zepiMirror_16u_C1R) \
  X(zepiMirror_32f_C1IR) \
  X(zepiMirror_32f_C1R) \
  X(zepiMirror_8u_C1IR) \
  X(zepiMirror_8u_C1R) \
  X(zepiSet_16u_C1MR) \
  X(zepiSet_16u_C1R) \
  X(zepiSet_32f_C1MR) \
  X(zepiSet_32f_C1R) \
  X(zepiSet_8u_C1MR) \
  X(zepiSet_8u_C1R) \
  X(zepiTranspose_16u_C1R) \
  X(zepiTranspose_32f_C1R) \
  X(zepiTranspose_8u_C1R) \
  X(zepsGetLibVersion) \
  X(zepsSet_32f)

#define ZEP_DECLARE(name) decltype(::name) name;
