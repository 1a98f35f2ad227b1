// Canny's edges from derivatives of 16 bits, which no export takes: by way of those from floats.
#pragma once

#include "filters/filter.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// A gradient has to lie above the lower threshold here, not only on it. The buffer holds 8 bytes for each
// pixel, and what zepiCannyGetSize says.
inline ZepStatus findEdges(Image<const s16> dx, Image<const s16> dy, Image<u8> edges, ZepRoiSize size,
                           int low, int high, u8* buffer) {
  Workspace work(buffer);
  const Image<float> x = work.takeImage<float>(size), y = work.takeImage<float>(size);
  // Their strength, the sum of both sizes, is 65535 at most: beside -32768, another one counts as -32767.
  const auto limit = [](auto across, auto down) {
    return max(convert<float>(across), abs(convert<float>(down)) - 65535);
  };
  mapImage(size, limit, x, dx, dy);
  mapImage(
      size, [](auto down) { return convert<float>(down); }, y, dy);
  return ZEP_VARIANT::zepiCanny_32f8u_C1R(x.first, int(x.step), y.first, int(y.step), edges.first,
                                          int(edges.step), size, float(low) + 0.5f, float(high) + 0.5f,
                                          work.take<u8>(0));
}

}  // namespace zep::ZEP_VARIANT
