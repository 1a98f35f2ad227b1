// One line measures a routine:
//
//   ROUTINE(zepiAdd_32f_C1R, (In<float> a, In<float> b, Out<float> sum),
//           a.data, a.step, b.data, b.step, sum.data, sum.step, sum.size);
//
// The parameters say what the routine reads and writes. It runs on a small part of a picture, on one that
// fits the first-level cache, on full HD and on 64 MB, each time beside a plain copy of as many bytes: both
// suffer from the same noise, so their ratio holds on a busy machine. FILTER takes the same, and runs on
// pictures of three sizes.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <string>
#include <tuple>
#include <vector>

#include "zep.h"

enum class Use { read, written, both };

// An image of T that a routine gets. A signal is an image of one row: data and length.
template <class T, Use kUse>
struct Operand {
  using Pixel = T;
  static constexpr int kBytesMoved = sizeof(T) * (kUse == Use::both ? 2 : 1);

  T* data;
  int step;
  ZepRoiSize size;
  int length;  // all pixels
};
template <class T>
using In = Operand<T, Use::read>;
template <class T>
using Out = Operand<T, Use::written>;
template <class T>
using InOut = Operand<T, Use::both>;

// Memory for images that do not lie at the same place of their pages, as those of a program would not.
class Pictures {
 public:
  ~Pictures() {
    for (void* picture : pictures) std::free(picture);
  }
  template <class O>
  O make(ZepRoiSize size, int pitch) {
    using T = typename O::Pixel;
    const std::size_t bytes = sizeof(T) * pitch * size.height, shift = 64 * 5 * (pictures.size() + 1);
    auto* const memory = static_cast<char*>(std::aligned_alloc(4096, (bytes + shift + 4095) / 4096 * 4096));
    pictures.push_back(memory);
    auto* const data = reinterpret_cast<T*>(memory + shift);
    for (int i = 0; i < pitch * size.height; ++i) data[i] = T(i % 251);
    return {data, int(pitch * sizeof(T)), size, size.width * size.height};
  }

 private:
  std::vector<void*> pictures;
};

inline double secondsOf(const auto& f, int times) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < times; ++i) f();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <class... O>
void measure(benchmark::State& state, void (*routine)(O...), ZepRoiSize size, int pitch) {
  Pictures pictures;
  const std::tuple<O...> operands{pictures.make<O>(size, pitch)...};
  const std::size_t bytes = std::size_t(size.width) * size.height * (O::kBytesMoved + ...);
  std::vector<char> from(bytes / 2 + 1, 1), to(bytes / 2 + 1);
  const auto run = [&] { std::apply(routine, operands); };
  const auto copy = [&] {
    std::memcpy(to.data(), from.data(), bytes / 2);
    benchmark::ClobberMemory();
  };

  run();  // to have the pages and the caches ready
  const int times = int(1 + 1e-5 / secondsOf(run, 1)), copies = int(1 + 1e-5 / secondsOf(copy, 1));
  double routineSeconds = 1, copySeconds = 1;  // the best that was seen: noise only ever adds
  for (auto _ : state) {
    copySeconds = std::min(copySeconds, secondsOf(copy, copies) / copies);
    routineSeconds = std::min(routineSeconds, secondsOf(run, times) / times);
  }
  state.counters["GB/s"] = 1e-9 * double(bytes) / routineSeconds;
  state.counters["copy"] = copySeconds / routineSeconds;  // 1: as fast as the copy
}

struct Setting {
  const char* label;
  ZepRoiSize size;
  int rounds;
  int pitch = size.width;  // of the picture that the pixels are in
};

template <class... O>
bool registerSettings(const char* name, void (*routine)(O...), const std::vector<Setting>& settings) {
  for (const Setting& s : settings)
    benchmark::RegisterBenchmark((std::string(name) + "/" + s.label).c_str(), [=](benchmark::State& state) {
      measure(state, routine, s.size, s.pitch);
    })->Iterations(s.rounds);
  return true;
}

template <class... O>
bool registerRoutine(const char* name, void (*routine)(O...)) {
  constexpr int kWidest = std::max({int(sizeof(typename O::Pixel))...});
  return registerSettings(name, routine,
                          {{"part", {20, 32}, 300, 640},
                           {"L1", {64, 64 / kWidest}, 300},
                           {"HD", {1920, 1080}, 30},
                           {"64MB", {8192, 8192 / kWidest}, 5}});
}

// Filters do more for a pixel than memory does, and borders count most in small images.
template <class... O>
bool registerFilter(const char* name, void (*filter)(O...)) {
  return registerSettings(name, filter,
                          {{"64x64", {64, 64}, 300}, {"640x480", {640, 480}, 60}, {"HD", {1920, 1080}, 15}});
}

// For signals whose length decides how a routine works: a line for each.
template <class... O>
bool registerLengths(const char* name, void (*routine)(O...), std::initializer_list<int> lengths) {
  for (const int length : lengths)
    benchmark::RegisterBenchmark((std::string(name) + "/" + std::to_string(length)).c_str(),
                                 [=](benchmark::State& state) {
                                   measure(state, routine, {length, 1}, length);
                                 })
        ->Iterations(length < 100000 ? 300 : 20);
  return true;
}

#define ROUTINE(name, operands, ...)                   \
  static const bool measures_##name = registerRoutine( \
      #name, +[] operands { name(__VA_ARGS__); })
#define FILTER(name, operands, ...)                   \
  static const bool measures_##name = registerFilter( \
      #name, +[] operands { name(__VA_ARGS__); })
