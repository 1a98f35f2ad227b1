// The sizes of buffers and specifications that callers are told.
#pragma once

#include "zep_types.h"

namespace zep::ZEP_VARIANT {

// Holds every sum and every product of four arguments, so that no formula wraps, whatever a caller asks for.
using Bytes = __int128;

constexpr Bytes roundUp(Bytes size, int multiple) { return (size + multiple - 1) / multiple * multiple; }

constexpr int bytesOf(ZepDataType type) {
  return type == zepType8u ? 1 : type == zepType32f ? 4 : type == zepType64f ? 8 : 2;
}
// The types of pixels that most filters know.
constexpr bool isPixelType(ZepDataType type) {
  return type == zepType8u || type == zepType16u || type == zepType16s || type == zepType32f;
}

// Tells the caller a size, or 0 where it does not fit.
inline ZepStatus reportSize(Bytes size, int* reported) {
  const bool fits = size <= INT32_MAX;
  *reported = fits ? int(size) : 0;
  return fits ? zepStsNoErr : zepStsExceededSizeErr;
}

}  // namespace zep::ZEP_VARIANT
