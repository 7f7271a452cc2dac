#pragma once

#include <fitsio.h>

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace zhvticks {

constexpr int pixels = 32;

/// How far a pixel's tick counter and the TI were apart at a time.
struct TickEntry {
    double time;
    std::uint32_t ti, tick;
    std::int32_t offset;  ///< TICK2TI
    int pixel, quality;   ///< the quality's last digit counts

    int grade() const { return quality % 10; }
};

/// Each pixel's entries in the order of time.
using TickTable = std::array<std::vector<TickEntry>, pixels>;

// These throw a cfaces::Failure.

/// Moves from the primary HDU to the table.
void selectTable(fitsfile* file);
TickTable readTicks(const std::string& file);

/// Sorts those that have a time. Of several for one moment the best stays; where there are any,
/// offsets of poor quality take over the pixel's first when they are close to it.
TickTable sortTicks(std::vector<TickEntry> entries);

}  // namespace zhvticks
