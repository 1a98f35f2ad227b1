// One number for the bits of many, for results that may never change.
#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

template <class T>
std::uint32_t hashOf(const std::vector<T>& numbers, std::uint32_t hash = 0) {
  for (const T& x : numbers) {
    std::uint32_t words[sizeof(T) / 4];
    std::memcpy(words, &x, sizeof(T));
    for (const std::uint32_t word : words) hash = (hash ^ word) * 16777619;
  }
  return hash;
}
