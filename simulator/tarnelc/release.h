#pragma once

#include <cstdio>

namespace tarnelc {

/// Gives memory back before the run ends, and says so.
template <typename Data>
void release(const char* name, Data& data) {
    std::printf("Deallocating %s data...\n", name);
    data = Data();
    std::puts("...done.");
}

}  // namespace tarnelc
