#pragma once
#include <cstdint>
namespace zep { inline bool streamsCopy(std::uint64_t bytes) { return bytes >= (32u << 20); } inline bool streamsFill(std::uint64_t bytes) { return bytes >= (128u << 20); } }
