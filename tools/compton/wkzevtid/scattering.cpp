/*
 * Computes the cosine of a scattering angle from three positions, the uncertainty of such cosines,
 * and the position errors that go into it. The uncertainty by positions comes in two forms with
 * the same arguments: one tries the corners of the error boxes, the other propagates the errors by
 * derivatives. Coinciding neighbouring points have no angle, and the division by a zero length
 * then gives NaN.
 */
#include "scattering.h"

#include <algorithm>
#include <cmath>

#include "jvdwkzevtid.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace wkzevtidlib {
namespace {

// Keeps the length beside the vector, so that a leg used in many angles needs one square root.
struct Leg {
    Vector way;
    double length;
};

Leg leg(const Vector& from, const Vector& to) {
    const Vector way = to - from;
    return {way, length(way)};
}

// Gives 1 for a way straight on, 0 for a right angle and -1 for a way straight back.
double cosine(const Leg& in, const Leg& out) {
    return dot(in.way, out.way) / (in.length * out.length);
}

/// The corners of the box around a point.
std::array<Vector, 8> corners(const Vector& point, const Vector& error) {
    std::array<Vector, 8> result;
    for (int corner = 0; corner < 8; ++corner) {
        // Bit 0 of the number chooses the side in x, bit 1 in y and bit 2 in z: corner 5 lies at
        // +x, -y, +z.
        const auto side = [corner](int axis) { return corner >> axis & 1 ? 1 : -1; };
        result[corner] = point + Vector{side(0) * error.x, side(1) * error.y, side(2) * error.z};
    }
    return result;
}

}  // namespace

double computeCosThetaG(const Vector& a, const Vector& b, const Vector& c) {
    return cosine(leg(a, b), leg(b, c));
}

double computeDeltaCosThetaG_corner(const Vector& a, const Vector& b, const Vector& c,
                                    const Vector& ea, const Vector& eb, const Vector& ec) {
    const double nominal = computeCosThetaG(a, b, c);
    const auto starts = corners(a, ea), ends = corners(c, ec);
    double largest = -9.999e11;  // what remains when no corner has an angle
    for (const Vector& middle : corners(b, eb)) {
        // The 512 ways share 64 legs on either side, whose lengths take the time.
        std::array<Leg, 8> outgoing;
        std::ranges::transform(ends, outgoing.begin(),
                               [&middle](const Vector& end) { return leg(middle, end); });
        for (const Vector& start : starts) {
            const Leg in = leg(start, middle);
            for (const Leg& out : outgoing) {
                // A NaN fails the comparison and so leaves largest alone. If the nominal angle is
                // NaN, every change is, and the negative start value is returned.
                const double change = std::abs(cosine(in, out) - nominal);
                if (change > largest) largest = change;
            }
        }
    }
    return largest;
}

// Adds the errors in quadrature, as independent ones. For a = (0, 0, 0), b = (0, 0, 1) and c = (0,
// 1, 1) the product is 0, and the squares of ta, tb and tc sum to 1, 2 and 1. With each error 0.1,
// the sum is 0.04 and the result 0.2.
double computeDeltaCosThetaG_analytic(const Vector& a, const Vector& b, const Vector& c,
                                      const Vector& ea, const Vector& eb, const Vector& ec) {
    const Vector in = b - a, out = c - b;
    const double product = dot(in, out), inSquared = dot(in, in), outSquared = dot(out, out);
    double sum = 0;
    for (int q = 0; q < 3; ++q) {
        const double byIn = in[q] * product / inSquared, byOut = out[q] * product / outSquared;
        // The derivatives for a, b and c, times the lengths of both legs
        const double ta = -out[q] + byIn, tb = out[q] - in[q] - byIn + byOut, tc = in[q] - byOut;
        sum += ea[q] * ea[q] * ta * ta + eb[q] * eb[q] * tb * tb + ec[q] * ec[q] * tc * tc;
    }
    // The lengths left out of the derivatives are divided out here, once for the whole sum.
    return std::sqrt(sum) / std::sqrt(inSquared) / std::sqrt(outSquared);
}

double cosThetaKError(double takenVariance, double before, double after, double afterError) {
    const double beforeSquared = before * before;
    const double rest = afterError / (after * after) - 1 / beforeSquared;
    return electronRestEnergy *
           std::sqrt(takenVariance / (beforeSquared * beforeSquared) + rest * rest);
}

Vector camCoordErrors(int layer, int layerType, const jvdwkzevtid::remap::GeomKeywords& geometry) {
    const double plane = geometry.planeError, depth = geometry.cdteDepthError;
    // Each entry of geometry.layers stands for two layers, itself and the next number.
    const auto isIn = [&](int pair) {
        return layer == geometry.layers[pair] || layer == geometry.layers[pair] + 1;
    };
    switch (layerType) {
        case jvdwkzevtid::silicon:
            return {plane, plane, geometry.siliconDepthError};
        case jvdwkzevtid::cdteBottom:
            return {plane, plane, depth};
        case jvdwkzevtid::cdteSide:
            // Side layers have their depth along y for pairs 1 and 3 and along x for pairs 0 and
            // 2, unlike the silicon and bottom layers, where it is along z. A side layer in none
            // of the pairs is an error.
            if (isIn(1) || isIn(3)) return {plane, depth, plane};
            if (isIn(0) || isIn(2)) return {depth, plane, plane};
            fail("Bad layer number while arranging CAMERAXYZ errors.");
        default:
            fail("Bad layer type while arranging CAMERAXYZ errors.");
    }
}

}  // namespace wkzevtidlib
