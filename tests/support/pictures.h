// Images to test with.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "support/numbers.h"
#include "zep_types.h"

// Pixels with a gap behind each row, in memory that may begin at any byte. What stands in the gaps, before
// and behind shows whether anything else was written.
template <class T>
class Picture {
 public:
  Picture(int width, int height, int offset = 0, int gap = 5)
      : size{width, height},
        step(int(width * sizeof(T)) + gap),
        offset(64 + offset),
        bytes(128 + offset + std::size_t(step) * height, 0xEE) {}

  T* data() { return reinterpret_cast<T*>(bytes.data() + offset); }
  T get(int x, int y) const {
    T value;
    std::memcpy(&value, at(x, y), sizeof(T));
    return value;
  }
  void set(int x, int y, T value) { std::memcpy(const_cast<std::uint8_t*>(at(x, y)), &value, sizeof(T)); }

  // Fills it from f(x, y).
  template <class F>
  Picture& draw(F f) {
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) set(x, y, f(x, y));
    return *this;
  }
  Picture& draw(Numbers& numbers) {
    return draw([&](int, int) { return numbers.any<T>(); });
  }
  // A failing test tells where they differ first.
  friend testing::AssertionResult operator==(const Picture& a, const Picture& b) {
    if (a.bytes == b.bytes) return testing::AssertionSuccess();
    for (int y = 0; y < a.size.height; ++y)
      for (int x = 0; x < a.size.width; ++x)
        if (std::memcmp(a.at(x, y), b.at(x, y), sizeof(T)) != 0)
          return testing::AssertionFailure()
                 << "pixel " << x << " of row " << y << ": " << testing::PrintToString(a.get(x, y))
                 << ", not " << testing::PrintToString(b.get(x, y));
    return testing::AssertionFailure() << "something beside the pixels was written";
  }

  const ZepRoiSize size;
  const int step;

 private:
  const std::uint8_t* at(int x, int y) const {
    return bytes.data() + offset + std::ptrdiff_t(step) * y + x * sizeof(T);
  }

  const int offset;
  std::vector<std::uint8_t> bytes;
};
