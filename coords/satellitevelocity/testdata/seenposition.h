#pragma once

#include <array>

struct Position {
    double ra, dec;  ///< degrees
};

/// How fast a satellite moves: factor 1 of the Earth's velocity at a date, or another one, and its
/// own about the Earth.
struct Motion {
    double mjd;
    int annual;
    std::array<double, 3> orbital;  ///< km/s
};

/// Where the satellite sees what is at a position.
Position seenFrom(const Motion& motion, const Position& position);
/// In seconds of arc.
double distance(const Position& one, const Position& other);
