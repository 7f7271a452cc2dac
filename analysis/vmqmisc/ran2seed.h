#pragma once

#include <cstdint>
#include <cstdlib>
#include <ctime>

namespace vmqmisc {

/// 0 or less, so that a new sequence starts.
inline std::int64_t ran2SeedFromClock() {
    std::srand(static_cast<unsigned>(std::time(nullptr)));
    return -std::int64_t{std::rand()};
}

}  // namespace vmqmisc
