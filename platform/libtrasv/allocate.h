#pragma once

#include <cstdlib>
#include <new>

namespace trasv {

/// Memory that callers may release with free(), as some do.
template <typename Record>
Record* allocate(const Record& value) {
    void* memory = std::malloc(sizeof(Record));
    if (!memory) throw std::bad_alloc();
    return new (memory) Record(value);
}

}  // namespace trasv
