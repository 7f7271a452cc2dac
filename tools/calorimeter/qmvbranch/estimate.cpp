/*
 * Turns a total count rate into expected grade shares for each pixel, without drawing or counting
 * events. branch_est_arr first settles the own rate of every pixel, then sums the rates of its
 * neighbours as cross-talk and hands both to branch_est_pixel. There the gaps before and after an
 * event count as independent and exponential, so the shares depend on the sum of both rates alone.
 */
#include "estimate.h"

#include <cmath>

#include "libqorlog_1.0/report.h"

using qorlog::logOut;
using qorqmv::pixelCount;

namespace branchlib {

PixelEstimate branch_est_pixel(double midHigh, double lowMid, double ownRate,
                               double crosstalkRate) {
    const double rate = ownRate + crosstalkRate;
    const double noneInMidHigh = std::exp(-rate * midHigh);
    const double noneInLowMid = std::exp(-rate * lowMid);
    const double firstBetween = noneInLowMid - noneInMidHigh;
    PixelEstimate estimate{ownRate, crosstalkRate, {}};
    // The five shares add up to 1 and the primaries to noneInMidHigh, provided that lowMid doesn't
    // exceed midHigh. With noneInMidHigh 0.5 and noneInLowMid 0.8 they are 0.25, 0.15, 0.24, 0.1
    // and 0.26.
    estimate.shares[highPrimary] = noneInMidHigh * noneInMidHigh;
    estimate.shares[midPrimary] = noneInMidHigh * firstBetween;
    estimate.shares[midSecondary] = noneInLowMid * firstBetween;
    estimate.shares[lowPrimary] = noneInMidHigh * (1 - noneInLowMid);
    // Either the event before is within lowMid, or it lies between the limits and the next one is
    // within lowMid: 0.2 + 0.3 * 0.2 = 0.26.
    estimate.shares[lowSecondary] = (1 - noneInLowMid) * (1 + firstBetween);
    return estimate;
}

BranchEstimate branch_est_arr(double countRate, const Par& par, const PixelArray& pixels) {
    logOut() << "Calculate branching ratios per pixel estimates based on Poisson statistics "
                "assuming count rate "
             << countRate << " distributed as specified in " << par.pixfrac
             << ".  Grades based on dtprimary = dtmidhigh = " << par.dtmidhighSec
             << " dtlowmid = " << par.dtlowmidSec << " and rate in calibration pixel 12 of "
             << par.calpixrate << "." << std::endl;
    PixelValues ownRates;
    for (int pixel = 0; pixel < pixelCount; ++pixel)
        ownRates[pixel] = pixels.pixFrac[pixel] * countRate;
    // Has to come before the loop below, which reads this rate for the neighbours of the
    // calibration pixel too.
    ownRates[calibrationPixel] = par.calpixrate;

    BranchEstimate estimate;
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        double crosstalkRate = 0;
        for (int i = 0; i < 4; ++i) {
            const int neighbour = pixels.proxMat[pixel][i];
            // The share only switches a pair of neighbours on or off; their full rate counts.
            const double energyShare = i < 2 ? par.ctphafrac1 : par.ctphafrac2;
            if (neighbour != noNeighbour && energyShare != 0)
                crosstalkRate += ownRates[std::abs(neighbour)];
        }
        estimate[pixel] =
            branch_est_pixel(par.dtmidhighSec, par.dtlowmidSec, ownRates[pixel], crosstalkRate);
    }
    return estimate;
}

}  // namespace branchlib
