/*
 * Finds the transmission ratios at a source from the nearest grid points around it. add() widens
 * the bounds with each point but keeps the point itself only if it beats the one already held for
 * its quadrant. Once the grid is complete, atSource() checks the bounds, then the corners, and
 * only then interpolates, because interpolate() dereferences corners that these checks have
 * established.
 */
#include "ratiogrid.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace wkzarfgen {
namespace {

double squaredDistance(const FocalPosition& a, const FocalPosition& b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

}  // namespace

void RatioGrid::add(const GridPoint& point) {
    const auto& [x, y] = point.place;
    if (isEmpty_) lowest_ = highest_ = point.place;
    isEmpty_ = false;
    lowest_ = {std::min(lowest_.x, x), std::min(lowest_.y, y)};
    highest_ = {std::max(highest_.x, x), std::max(highest_.y, y)};

    // A point level with the source counts as right or upper, so one exactly at the source lands
    // in upperRight.
    const bool isRight = x >= source_.x, isUpper = y >= source_.y;
    Corner& corner =
        corners_[isRight ? (isUpper ? upperRight : lowerRight) : (isUpper ? upperLeft : lowerLeft)];
    if (!corner || squaredDistance(point.place, source_) < squaredDistance(corner->place, source_))
        corner = point;
}

std::vector<RatioAtSource> RatioGrid::atSource() const {
    if (qorlog::get_debug()) logCorners();
    checkBounds();
    checkCorners();
    std::vector<RatioAtSource> result;
    // The energies are counted at one corner; the others are indexed alike and need as many
    // ratios.
    for (std::size_t energy = 0; energy < corners_[upperRight]->ratios.size(); ++energy)
        result.push_back(interpolate(energy));
    return result;
}

void RatioGrid::logCorners() const {
    for (int quadrant = 0; quadrant < cornerCount; ++quadrant) {
        const Corner& corner = corners_[quadrant];
        if (corner)
            logDebug() << "Quadrant " << quadrant << ": point is at FOCX=" << corner->place.x
                       << " FOCY=" << corner->place.y << " (row " << corner->row << ")"
                       << std::endl;
        else
            logDebug() << "Quadrant " << quadrant << ": no point in quadrant" << std::endl;
    }
}

void RatioGrid::checkBounds() const {
    if (isEmpty_) fail("The transmission ratio file has no positions for this camera unit");
    if (source_.x >= lowest_.x && source_.x <= highest_.x && source_.y >= lowest_.y &&
        source_.y <= highest_.y)
        return;
    logInfo(2) << "FOCX_SRC, FOCY_SRC = " << source_.x << ", " << source_.y << std::endl;
    fail("Source position is outside of the boundaries defined in the transmission ratio file");
}

void RatioGrid::checkCorners() const {
    // On the grid's lowest edges nothing lies beyond the source, and nothing needs to.
    const bool needsLeft = source_.x > lowest_.x, needsLower = source_.y > lowest_.y;
    if (!corners_[upperRight] || (needsLower && !corners_[lowerRight]) ||
        (needsLeft && !corners_[upperLeft]) || (needsLeft && needsLower && !corners_[lowerLeft]))
        fail("The positions in the transmission ratio file don't surround the source");
}

// Goes along x first, then along y. For a source at (0.3, 1.2) between x = 0 and 1 and y = 0 and
// 3, ratios of 0.5 and 0.53 below give 0.509, those of 0.44 and 0.5 above give 0.458, and 0.4 of
// the way up the result is 0.4886.
RatioAtSource RatioGrid::interpolate(std::size_t energy) const {
    const auto between = [&](const Corner& left, const Corner& right) {
        const double atRight = right->ratios[energy];
        if (!left) return atRight;
        const double atLeft = left->ratios[energy];
        // Left points have an x below the source's and right ones don't, so the divisor is
        // positive.
        const double share = (source_.x - left->place.x) / (right->place.x - left->place.x);
        return atLeft + share * (atRight - atLeft);
    };
    const double above = between(corners_[upperLeft], corners_[upperRight]);
    // After checkCorners(), a missing lower right point means that the source is on the lowest
    // edge, where the upper points suffice.
    if (!corners_[lowerRight]) return {above, above, above};
    const double below = between(corners_[lowerLeft], corners_[lowerRight]);
    const bool hasLeft = corners_[lowerLeft].has_value();
    const double lowerY = corners_[hasLeft ? lowerLeft : lowerRight]->place.y;
    const double upperY = corners_[hasLeft ? upperLeft : upperRight]->place.y;
    return {below, above, below + (source_.y - lowerY) / (upperY - lowerY) * (above - below)};
}

}  // namespace wkzarfgen
