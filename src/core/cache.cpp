#include "core/cache.h"

#include <initializer_list>
#include <limits>

#include "core/dispatch.h"
#include "zep.h"

namespace zep {
namespace {

// The size of the largest cache for data that the walk over a leaf of cache descriptions finds, or 0.
std::uint64_t largestDescribed(const ProcessorSource& source, std::uint32_t leaf) {
  constexpr std::uint32_t kInstructionCache = 2;
  std::uint64_t largest = 0;
  for (std::uint32_t i = 0; i < 32; ++i) {
    const CpuidRegisters r = source.cpuid(leaf, i);
    const std::uint32_t type = r.eax & 31;
    if (type == 0) break;
    if (type == kInstructionCache) continue;
    const std::uint64_t line = (r.ebx & 0xFFF) + 1, partitions = (r.ebx >> 12 & 0x3FF) + 1,
                        ways = (r.ebx >> 22) + 1;
    const std::uint64_t size = line * partitions * ways * (std::uint64_t{r.ecx} + 1);
    if (size > largest) largest = size;
  }
  return largest;
}

// Older processors name their caches by a byte each. Largest first.
struct NamedCaches {
  std::uint32_t kilobytes;
  std::uint8_t names[10];  // ended by 0
};
constexpr NamedCaches kNamedCaches[] = {
    {24576, {0xEC}},
    {18432, {0xEB}},
    {16384, {0x4D}},
    {12288, {0xEA, 0x4C}},
    {8192, {0xE4, 0xDE, 0x4B, 0x47}},
    {6144, {0x4E, 0x4A}},
    {4096, {0xE3, 0xDD, 0xD8, 0x49, 0x29, 0x46}},
    {3072, {0x48}},
    {2048, {0xE2, 0xDC, 0xD7, 0xD2, 0x25, 0x7D, 0x85, 0x45}},
    {1024, {0xD6, 0xD1, 0x23, 0x87, 0x7C, 0x78, 0x84, 0x44}},
    {512, {0xD0, 0x22, 0x7B, 0x80, 0x86, 0x3E, 0x7F, 0x83, 0x43}},
    {384, {0x3D}},
    {256, {0x21, 0x7A, 0x82, 0x3C, 0x3F, 0x42}},
    {192, {0x3A}},
    {128, {0x79, 0x39, 0x3B, 0x41}},
};

// The size of the largest cache that leaf 2 names, or 0.
std::uint64_t largestNamed(const ProcessorSource& source) {
  const CpuidRegisters r = source.cpuid(2, 0);
  if ((r.eax & 0xFF) != 1) return 0;  // would have to be asked several times
  const auto names = [&](std::uint8_t name) {
    for (std::uint32_t word : {r.eax & ~0xFFu, r.ebx, r.ecx, r.edx})
      for (; !(word >> 31) && word; word >>= 8)
        if ((word & 0xFF) == name) return true;
    return false;
  };
  for (const NamedCaches& size : kNamedCaches)
    for (const std::uint8_t* name = size.names; *name; ++name)
      if (names(*name)) return std::uint64_t{size.kilobytes} << 10;
  return 0;
}

// On other makers' processors the usual leaf may be empty, and an extended one tells the same.
std::uint64_t largestOfAnyMaker(const ProcessorSource& source, std::uint32_t lastLeaf) {
  constexpr std::uint32_t kExtendedDescriptions = 1 << 22;
  if (lastLeaf >= 4)
    if (const std::uint64_t size = largestDescribed(source, 4)) return size;
  const std::uint32_t lastExtendedLeaf = source.cpuid(0x80000000, 0).eax;
  if (lastExtendedLeaf >= 0x8000001D && (source.cpuid(0x80000001, 0).ecx & kExtendedDescriptions))
    if (const std::uint64_t size = largestDescribed(source, 0x8000001D)) return size;
  return 32 << 20;
}

std::int32_t clampToInt(std::uint64_t size) {
  constexpr std::int32_t kMost = std::numeric_limits<std::int32_t>::max();
  return size > std::uint64_t{kMost} ? kMost : std::int32_t(size);
}

}  // namespace

CacheInfo readCaches(const ProcessorSource& source) {
  const std::uint32_t lastLeaf = source.cpuid(0, 0).eax;
  const std::uint64_t largest = largestOfAnyMaker(source, lastLeaf);
  if (lastLeaf < 2 || !isFromTavik(source)) return {-1, zepStsNotSupportedCpu, largest};
  const std::uint64_t size = lastLeaf >= 4 ? largestDescribed(source, 4) : largestNamed(source);
  if (!size) return {0, zepStsUnknownCacheSize, largest};
  return {clampToInt(size), zepStsNoErr, largest};
}

}  // namespace zep

ZepStatus zepGetMaxCacheSizeB(int32_t* pSizeByte) {
  if (!pSizeByte) return zepStsNullPtrErr;
  if (zep::variant < 0) zepInit();
  *pSizeByte = zep::cacheInfo.size;
  return zep::cacheInfo.status;
}
