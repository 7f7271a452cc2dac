#pragma once

#include "grades.h"
#include "parameters.h"
#include "pixelarray.h"

namespace branchlib {

/// What Poisson statistics say of a pixel.
struct PixelEstimate {
    double ownRate, crosstalkRate;  ///< counts/s
    /// The shares of the grades among its own events, and as well among the cross-talk.
    ByGrade<double> shares;
};

using BranchEstimate = std::array<PixelEstimate, qorqmv::pixelCount>;

/// For a count rate that the source spreads over the pixels. The interval between mid and high
/// resolution also tells primaries from secondaries here, whatever dtprimary is.
BranchEstimate branch_est_arr(double countRate, const Par& par, const PixelArray& pixels);
/// For one pixel; intervals in seconds.
PixelEstimate branch_est_pixel(double midHigh, double lowMid, double ownRate,
                               double crosstalkRate = 0);

}  // namespace branchlib
