#pragma once

#include <array>

#include "testing/fitstable.h"

/// A circular orbit about the Earth. Lengths are in km, angles in degrees, times in s.
struct CircularOrbit {
    double radius = 6950;
    double inclination = 31;
    double ascendingNode = 40;
    double angleAtZero = 0;  ///< from the ascending node to where the satellite is at time 0

    double angularSpeed() const;  ///< degrees a second
    std::array<double, 3> position(double time) const;
    std::array<double, 3> velocity(double time) const;  ///< km/s
};

/// A table ORBIT with the orbit in every form, a row each interval from start to stop:
///
///     POSITION, VELOCITY      vectors
///     X, Y, Z, VX, VY, VZ     their components
///     A, E, I, AN, AP, MA     elements, semi-major axis to mean anomaly
FitsTable orbitTable(const CircularOrbit& orbit, double start, double stop, double interval);
