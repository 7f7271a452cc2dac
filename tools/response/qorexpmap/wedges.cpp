/*
 * Turns the directions of a target and of the optical axis into an angle off the axis and one
 * around it, and numbers the wedge that the pair falls into. The way back, from a number to the
 * wedge's bounds, walks outwards through the annuli. Both ways must count alike: annulus by
 * annulus, and by rising phi within one.
 */
#include "wedges.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"

using qorlog::debugLine;

namespace qorexpmap {
namespace {

constexpr double arcminPerRadian = 10800 / angles::pi;

/// From a to b on the shorter way round, in radians.
double difference(double a, double b) { return angles::radians(angles::centred(b - a, 360)); }

/// Wedges in all annuli below this one.
long long wedgesBelow(long long annulus, long long numphi) {
    // Closed form of 1 + numphi * (1 + 2 + ...). With numphi 4, annuli 0 to 2 hold 1 + 4 + 8 = 13
    // wedges, and annulus 3 gives 1 + 3 * 2 * 4 / 2 = 13.
    return annulus <= 0 ? 0 : 1 + annulus * (annulus - 1) * numphi / 2;
}

long long sectors(long long annulus, long long numphi) {
    return annulus == 0 ? 1 : annulus * numphi;
}

}  // namespace

// The haversine form stays accurate for small separations, where an arc cosine would lose digits.
double computeTheta(double targetRa, double axisRa, double targetDec, double axisDec) {
    const double alongRa = std::sin(difference(axisRa, targetRa) / 2);
    const double alongDec = std::sin(angles::radians(targetDec - axisDec) / 2);
    // Rounding must not carry opposite directions past 1.
    const double haversine = std::min(
        1.0, alongDec * alongDec + std::cos(angles::radians(targetDec)) *
                                       std::cos(angles::radians(axisDec)) * alongRa * alongRa);
    return 2 * std::asin(std::sqrt(haversine)) * arcminPerRadian;
}

OffAxis computeThetaPhi(double targetRa, double axisRa, double targetDec, double axisDec,
                        double roll) {
    const double theta = computeTheta(targetRa, axisRa, targetDec, axisDec);
    // Phi is worked out on a flat sky, with the step in right ascension shrunk by the cosine of
    // the declination, whereas theta follows the sphere.
    const double east = difference(axisRa, targetRa) * std::cos(angles::radians(targetDec));
    const double north = angles::radians(targetDec - axisDec);
    const double sine = std::sin(angles::radians(roll)), cosine = std::cos(angles::radians(roll));
    const double x = cosine * east - sine * north, y = sine * east + cosine * north;
    if (x == 0 || y == 0) return {theta, 0};
    const double phi = angles::degrees(std::atan2(y, x));
    return {theta, phi < 0 ? phi + 360 : phi};
}

long long WedgeGrid::wedgeCount(long long num_theta_bins) const {
    return wedgesBelow(min_theta_bin + num_theta_bins, numphi) - wedgesBelow(min_theta_bin, numphi);
}

long long getIndexFromWedge(const OffAxis& target, const WedgeGrid& grid) {
    const long long annulus = grid.annulus(target.theta);
    if (annulus == 0) return 0;
    const long long count = sectors(annulus, grid.numphi);
    const double width = 360 / static_cast<double>(count);
    // An angle barely below 360 degrees may be rounded up to them.
    const long long sector = std::min(static_cast<long long>((target.phi + width) / width), count);
    const long long below = wedgesBelow(annulus, grid.numphi);
    // Sectors count from 1 here, hence the - 1. With delta 1, numphi 4 and min_theta_bin 0, theta
    // 2.5 and phi 100 lie in sector 3 of annulus 2: 5 + 3 - 0 - 1 = 7.
    const long long index = below + sector - wedgesBelow(grid.min_theta_bin, grid.numphi) - 1;
    debugLine("From getIndexFromWedge: delta=", grid.delta, ", numphi=", grid.numphi);
    debugLine("From getIndexFromWedge: theta=", target.theta, ", phi=", target.phi,
              ", theta_bin=", annulus, ", min_theta_bin=", grid.min_theta_bin,
              ", num_through_prev_annulus=", below, ", num_this_annulus=", sector,
              ", index=", index);
    return index;
}

WedgeBounds getWedgeFromIndex(long long index, const WedgeGrid& grid) {
    long long annulus = grid.min_theta_bin, first = 0;
    // For index 7 with numphi 4, from annulus 0 on, first goes 0, 1, 5 and stops in annulus 2, so
    // phi runs from 90 to 135. The index must not be negative.
    while (index >= first + sectors(annulus, grid.numphi)) {
        first += sectors(annulus, grid.numphi);
        ++annulus;
    }
    const double width = 360 / static_cast<double>(sectors(annulus, grid.numphi));
    const double low = static_cast<double>(annulus) * grid.delta;
    const double phiLow = static_cast<double>(index - first) * width;
    return {low, low + grid.delta, phiLow, phiLow + width};
}

}  // namespace qorexpmap
