// The only memory that the library allocates. The 8 bytes before a block tell where the heap's block begins.
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "zep.h"

static constexpr int kAlignment = 64;
static constexpr int kSlack = kAlignment + sizeof(void*);  // room to align, and for the address

void* zepMalloc(int32_t length) {
  if (length <= 0 || length > std::numeric_limits<int32_t>::max() - kSlack) return nullptr;
  void* const raw = std::malloc(length + kSlack);
  if (!raw) return nullptr;
  const auto last = reinterpret_cast<std::uintptr_t>(raw) + kSlack - 1;
  const auto block = reinterpret_cast<void**>(last & -std::uintptr_t{kAlignment});
  block[-1] = raw;
  return block;
}

void zepFree(void* pointer) {
  if (pointer) std::free(static_cast<void**>(pointer)[-1]);
}

template <class T>
static T* allocate(int32_t len) {
  const std::int64_t most = std::numeric_limits<int32_t>::max() / sizeof(T);
  return len > most ? nullptr : static_cast<T*>(zepMalloc(len < 0 ? 0 : len * int32_t{sizeof(T)}));
}

uint8_t* zepsMalloc_8u(int32_t len) { return allocate<uint8_t>(len); }
uint16_t* zepsMalloc_16u(int32_t len) { return allocate<uint16_t>(len); }
float* zepsMalloc_32f(int32_t len) { return allocate<float>(len); }
ZepComplex32f* zepsMalloc_32fc(int32_t len) { return allocate<ZepComplex32f>(len); }
void zepsFree(void* pointer) { zepFree(pointer); }
