// Memory of exactly the size that was asked for.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <vector>

// Bytes at an odd address, or none. What stands around them shows whether anything else was written.
class Buffer {
 public:
  explicit Buffer(int size) : size(size), bytes(1 + size + 64, kUntouched) {}
  ~Buffer() {
    const auto isTouched = [](std::uint8_t byte) { return byte != kUntouched; };
    EXPECT_FALSE(isTouched(bytes[0]) || std::any_of(bytes.end() - 64, bytes.end(), isTouched));
  }
  std::uint8_t* data() { return size ? &bytes[1] : nullptr; }

 private:
  static constexpr std::uint8_t kUntouched = 0xA5;
  const int size;
  std::vector<std::uint8_t> bytes;
};
