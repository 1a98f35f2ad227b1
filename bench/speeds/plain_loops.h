// What a program would do without zep. Compiled twice, see ../CMakeLists.txt.
#pragma once

#include <cstdint>

struct PlainLoops {
  void (*subtract)(const std::uint16_t* dark, const std::uint16_t* frame, std::uint16_t* out, int n);
  void (*toBytes)(const float* in, std::uint8_t* out, int n);
  // Of 5 x 5 pixels, also of those around the image; `step` leads from one row to the next.
  void (*means)(const std::uint8_t* in, std::uint8_t* out, int step, int width, int height);
  void (*medians)(const std::uint8_t* in, std::uint8_t* out, int step, int width, int height);
};

extern const PlainLoops kUsualLoops, kNativeLoops;
