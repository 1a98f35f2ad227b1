// Pixels whose rows begin or end at an unreadable page: any access outside of a row faults, also above
// the first one and below the last one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>

#ifdef _WIN32
#include <windows.h>
#else
#include <sys/mman.h>
#endif

enum class Edge { left, right };  // the side on which the rows touch their unreadable pages

template <class T>
class Guarded {
 public:
  Guarded(int width, int height, Edge edge) : width(width), height(height) {
    const std::size_t row = (width * sizeof(T) + kPage - 1) / kPage * kPage;
    step = int(row + kPage);
    size = std::size_t(step) * (height + 2);
    memory = reserve(size);
    char* const first = memory + step;
    for (int y = 0; y < height; ++y) unlock(first + std::size_t(step) * y, row);
    data = reinterpret_cast<T*>(first + (edge == Edge::right ? row - width * sizeof(T) : 0));
  }
  ~Guarded() { release(memory, size); }
  Guarded(const Guarded&) = delete;

  T* operator[](int y) const {
    return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(data) + std::ptrdiff_t(step) * y);
  }

  T* data;
  int step;  // in bytes
  const int width, height;

 private:
  static constexpr std::size_t kPage = 4096;
  static void require(bool ok) {
    if (!ok) std::abort();
  }
#ifdef _WIN32
  static char* reserve(std::size_t n) {
    void* const p = VirtualAlloc(nullptr, n, MEM_RESERVE, PAGE_NOACCESS);
    require(p);
    return static_cast<char*>(p);
  }
  static void unlock(char* p, std::size_t n) { require(VirtualAlloc(p, n, MEM_COMMIT, PAGE_READWRITE)); }
  static void release(char* p, std::size_t) { VirtualFree(p, 0, MEM_RELEASE); }
#else
  static char* reserve(std::size_t n) {
    void* const p = mmap(nullptr, n, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    require(p != MAP_FAILED);
    return static_cast<char*>(p);
  }
  static void unlock(char* p, std::size_t n) { require(mprotect(p, n, PROT_READ | PROT_WRITE) == 0); }
  static void release(char* p, std::size_t n) { munmap(p, n); }
#endif
  char* memory;
  std::size_t size;
};
