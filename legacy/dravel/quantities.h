/// What the filter file tells about each time of the ephemeris: where the detector points, where
/// the satellite is, and what it counts.
#pragma once

#include <optional>
#include <vector>

#include "arithmetic/vector3.h"

namespace dravel {

/// Times are seconds since the reference date; they are equal within 1 ms.
struct EphemRow {
    double time;
    int day;                     ///< MJD
    vector3::Vector a, b;        ///< two directions, in the frame that turns with the Earth
    double longitude, latitude;  ///< geographic, degrees
    vector3::Vector position;    ///< of the satellite, in that frame
    double rotation;             ///< what longitudes there need to become right ascensions, degrees
    double altitude;             ///< metres
};
struct AspectRow {
    double time, ra, dec;
};
struct EvrateRow {
    double time;
    double first, second, third, sa, fourth, a1al, a1ah;  ///< rates; NaN where undefined
};

/// Each but the rates in the order of its times.
struct Tables {
    std::vector<EphemRow> ephem;
    std::vector<AspectRow> aspect;
    std::vector<EvrateRow> evrate;
    std::vector<double> hkpTimes, hkstaTimes;
};

/// Angles are degrees. Without a pointing within a minute, those with it and the field's are 0.
struct FilterRow {
    double time = 0;
    double pointingToField = 0, lValue = 0;
    double pointingToZenith = 0, aToZenith = 0, pointingToB = 0, pointingToA = 0;
    double longitude = 0, latitude = 0;
    double pointingToMotion = 0;
    double satelliteRa = 0, satelliteDec = 0;
    double ra = 0, dec = 0;                                               ///< the last pointing
    double first = 0, fourth = 0, third = 0, sa = 0, a1al = 0, a1ah = 0;  ///< rates over a minute
    double ratio = 0;                     ///< of the second to the third rate, negative
    std::optional<double> liveShare = 0;  ///< nothing when the rates are too high for one
    long long hkpRow = 0, hkstaRow = 0;   ///< from 1 on
};

std::vector<FilterRow> computeRows(const Tables& tables);

}  // namespace dravel
