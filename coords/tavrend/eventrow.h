#pragma once

#include <vector>

namespace tavrend {

/// An event's cells for one coordinate system.
struct SystemCells {
    long long x = 0, y = 0;  ///< pixels
    char xIsNull = 0, yIsNull = 0;
    double exactX = 0, exactY = 0;  ///< the same unrounded
    char exactXIsNull = 0, exactYIsNull = 0;
    int segment = 0;
    std::vector<int> properties;
};

struct EventRow {
    double time = 0;
    char timeIsNull = 0;
    std::vector<SystemCells> systems;
};

}  // namespace tavrend
