/*
 * Converts mm from the optical axis into DET pixels by flipping, turning, scaling and shifting, in
 * that order.
 */
#include "detposition.h"

#include <cmath>

#include "arithmetic/angles.h"

namespace photonhistory {

DetTransform::DetTransform(const FocalPlane& plane)
    : plane_(plane),
      sine_(std::sin(angles::radians(plane.rotation))),
      cosine_(std::cos(angles::radians(plane.rotation))) {}

DetPosition DetTransform::operator()(double x, double y) const {
    // With just one axis flipped, flipping after the turn would reverse its sense.
    const double flippedX = plane_.optxflip * x, flippedY = plane_.optyflip * y;
    return {plane_.optaxisx + (cosine_ * flippedX - sine_ * flippedY) / plane_.detxscl,
            plane_.optaxisy + (sine_ * flippedX + cosine_ * flippedY) / plane_.detyscl};
}

}  // namespace photonhistory
