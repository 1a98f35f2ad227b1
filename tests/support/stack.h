// How much stack something takes, as threads of callers may have little.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>

#if !defined(_WIN32) && !defined(__SANITIZE_ADDRESS__)
#include <pthread.h>

// Runs f in a thread, and looks how much of its stack has changed.
inline std::ptrdiff_t stackFor(std::function<void()> f) {
  alignas(4096) static char stack[1 << 18];
  std::fill(std::begin(stack), std::end(stack), 'x');
  const auto run = [](void* f) -> void* { return (*static_cast<std::function<void()>*>(f))(), nullptr; };
  pthread_attr_t attributes;
  pthread_t thread;
  pthread_attr_init(&attributes);
  pthread_attr_setstack(&attributes, stack, sizeof(stack));
  if (pthread_create(&thread, &attributes, run, &f) != 0) return PTRDIFF_MAX;
  pthread_join(thread, nullptr);
  return std::end(stack) - std::find_if(std::begin(stack), std::end(stack), [](char c) { return c != 'x'; });
}

#else  // where it can't be told, or says nothing
inline std::ptrdiff_t stackFor(std::function<void()>) { return 0; }
#endif
