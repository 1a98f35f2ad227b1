/*
 * Holds the plain loops that zep is compared with, gathered in one table of function pointers.
 * Their rounding and limits matter, as speeds.cpp demands equal results.
 */
#include "plain_loops.h"

using std::uint16_t, std::uint8_t;

static void subtract(const uint16_t* dark, const uint16_t* frame, uint16_t* out, int n) {
  for (int i = 0; i < n; ++i) out[i] = frame[i] > dark[i] ? frame[i] - dark[i] : 0;
}

// The limits come before the cast, which is undefined for values that a byte cannot hold.
static void toBytes(const float* in, uint8_t* out, int n) {
  for (int i = 0; i < n; ++i) out[i] = in[i] < 0 ? 0 : in[i] > 255 ? 255 : uint8_t(in[i] + 0.5f);
}

static void means(const uint8_t* in, uint8_t* out, int step, int width, int height) {
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      int sum = 0;
      for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx) sum += in[(y + dy) * step + x + dx];
      // Adding 12 rounds to nearest: 37 gives 49 / 25 = 1 and 38 gives 50 / 25 = 2.
      out[y * step + x] = uint8_t((sum + 12) / 25);
    }
}

static void medians(const uint8_t* in, uint8_t* out, int step, int width, int height) {
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      uint8_t sorted[25];
      int n = 0;
      for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx) {
          const uint8_t pixel = in[(y + dy) * step + x + dx];
          int i = n++;
          // Insertion sort: greater pixels move up.
          for (; i > 0 && sorted[i - 1] > pixel; --i) sorted[i] = sorted[i - 1];
          sorted[i] = pixel;
        }
      out[y * step + x] = sorted[12];
    }
}

// The order has to follow the struct: means and medians have the same type, so a swap would
// compile.
const PlainLoops PLAIN_LOOPS = {subtract, toBytes, means, medians};
