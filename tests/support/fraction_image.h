// A float image to test the order of additions with.
#pragma once

#include <cstdint>
#include <cstring>

// Fractions show in which order a variant adds up: one number stands for all bits of an image.
class FractionImage {
 public:
  FractionImage() {
    for (int y = -2; y < kHeight + 2; ++y)
      for (int x = -2; x < kWidth + 2; ++x)
        src()[y * kStride + x] =
            float(unsigned(7919 * x + 104729 * y + 31 * x * x * y + 9000000) % 10007) / 97;
  }
  float* src() { return pixels + 2 * kStride + 16; }

  static std::uint32_t hash(const float* results, int width, int height) {
    std::uint32_t hash = 2166136261;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        const float result = results[y * kStride + x] + 0.0f;  // zeros have no sign
        std::uint32_t bits;
        std::memcpy(&bits, &result, sizeof(bits));
        hash = (hash ^ bits) * 16777619;
      }
    return hash;
  }

  static constexpr int kWidth = 45, kHeight = 9, kStride = 64, kStep = 4 * kStride;
  alignas(64) float results[kStride * kHeight] = {};

 private:
  alignas(64) float pixels[kStride * (kHeight + 4)] = {};
};
