// The processor's caches, and when data go past them.
#pragma once

#include <cstdint>

#include "core/inline.h"
#include "core/processor.h"

namespace zep {

struct CacheInfo {
  std::int32_t size;  // the answer of zepGetMaxCacheSizeB, with its status
  ZepStatus status;
  std::uint64_t largest;  // in bytes, on processors of every maker
};
CacheInfo readCaches(const ProcessorSource& source);

// Of this processor, as zepInit() found it.
extern CacheInfo cacheInfo;

// The library's one policy. Data that fit the caches are needed again soon, so they go there; a copy that
// fills them, or a fill of twice their size, runs up to 1.7 times as fast past them.
ZEP_INLINE bool streamsCopy(std::uint64_t bytesReadAndWritten) {
  constexpr std::uint64_t kNeverBelow = 1 << 20;  // spares small operations the question
  return bytesReadAndWritten >= kNeverBelow && bytesReadAndWritten >= cacheInfo.largest;
}
ZEP_INLINE bool streamsFill(std::uint64_t bytes) {
  constexpr std::uint64_t kNeverBelow = 1 << 20;
  return bytes >= kNeverBelow && bytes / 2 >= cacheInfo.largest;
}

}  // namespace zep
