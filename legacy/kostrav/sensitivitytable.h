/// How tables of sensitivities are laid out, by the kind of calibration (caltbl). A cell holds a
/// value for each energy interval.
#pragma once

#include <cstddef>

namespace kostrav {

constexpr int typeModes = 74, inclinations = 9;

inline int azimuthCount(int caltbl) { return caltbl > 4 ? 16 : 3; }

/// The first type mode that a calibration holds; the last one is always typeModes.
inline int firstMode(int caltbl) { return caltbl == 5 ? typeModes : caltbl > 14 ? 63 : 2; }

/// Type modes count from 1, the others from 0.
inline std::size_t cellOf(int mode, int inclination, int azimuth) {
    return (mode - 1) + typeModes * (inclination + inclinations * azimuth);
}

}  // namespace kostrav
