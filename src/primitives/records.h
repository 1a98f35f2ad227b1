// Specifications that begin at the first multiple of 64 in memory of the caller. C++ copies that memory
// without being asked, and elsewhere the first multiple may be another byte of it. What stands there must not
// pass for a specification: so a record begins with its kind, no number up to byte 64 is like it, and no gap
// there keeps what the memory held before.
#pragma once

#include <cstdint>

namespace zep::ZEP_VARIANT {

template <class Record>
Record& recordIn(const void* memory) {
  return *reinterpret_cast<Record*>((reinterpret_cast<std::uintptr_t>(memory) + 63) & -64);
}

// Where to make one. Clears what is before it: a copy could find an older record there.
template <class Record>
Record& newRecordIn(void* memory) {
  Record& record = recordIn<Record>(memory);
  __builtin_memset(memory, 0, reinterpret_cast<char*>(&record) - static_cast<char*>(memory));
  return record;
}

}  // namespace zep::ZEP_VARIANT
