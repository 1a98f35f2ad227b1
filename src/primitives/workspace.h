// The work buffer of a caller.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// Handed out from its start. What a copy of this hands out is free again when the copy is gone. It may begin
// at any byte. The sizes that callers of transforms are told have room to align each part of it; those of
// most filters have none, which read and write it as vectors, or with memcpy.
struct Workspace {
  std::uintptr_t next;
  explicit Workspace(void* buffer) : next(reinterpret_cast<std::uintptr_t>(buffer)) {}

  template <class T>
  T* take(std::ptrdiff_t count, std::size_t alignment = 1) {
    T* const taken = reinterpret_cast<T*>((next + alignment - 1) & -alignment);
    next = reinterpret_cast<std::uintptr_t>(taken + count);
    return taken;
  }
  template <class T>
  Image<T> takeImage(Size size) {
    return {take<T>(size.width * size.height), size.width * std::ptrdiff_t(sizeof(T))};
  }
};

}  // namespace zep::ZEP_VARIANT
