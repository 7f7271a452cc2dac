/*
 * Adds up the counts of the map's pixels that lie in a four-cornered subregion. A pixel is treated
 * as a point at its lowest coordinates, so it counts whole or not at all.
 */
#include "subregionweights.h"

namespace zrprmf {
namespace {

/// The point is on the same side of all four edges, or on them.
bool isWithin(const std::vector<double>& cornersX, const std::vector<double>& cornersY, double x,
              double y) {
    // The sign of an inner point depends on which way round the corners run, so both signs are
    // followed. A zero, on an edge's line, rules out neither.
    bool isLeft = true, isRight = true;
    for (size_t corner = 0; corner < 4; ++corner) {
        const size_t next = (corner + 1) % 4;
        const double side = (cornersY[next] - cornersY[corner]) * (x - cornersX[corner]) -
                            (y - cornersY[corner]) * (cornersX[next] - cornersX[corner]);
        isLeft = isLeft && side <= 0;
        isRight = isRight && side >= 0;
    }
    return isLeft || isRight;
}

}  // namespace

double countsWithin(const std::vector<double>& cornersX, const std::vector<double>& cornersY,
                    const WeightMap& map) {
    double sum = 0;
    for (size_t row = 0; row < map.counts.size(); ++row) {
        const double y = static_cast<double>(map.lowerY + static_cast<long long>(row) * map.rebin);
        for (size_t column = 0; column < map.counts[row].size(); ++column) {
            const double counts = map.counts[row][column];
            // Written this way, the test skips NaN as well as zero and negative pixels.
            if (!(counts > 0)) continue;
            // With lowerX 17 and a rebin of 8, column 1 is at 25.
            const long long x = map.lowerX + static_cast<long long>(column) * map.rebin;
            if (isWithin(cornersX, cornersY, static_cast<double>(x), y)) sum += counts;
        }
    }
    return sum;
}

}  // namespace zrprmf
