/*
 * Turns a spectrum's channels into the points of a plot, joining neighbours whose counts are too
 * weak. Each point starts as one channel and takes in the next ones until its counts are
 * significant, the limit is reached or the channels end. The counts and their error decide about
 * joining; the plotted values are summed alongside and divided by the width at the end.
 */
#include "plotbins.h"

#include <algorithm>
#include <cmath>

namespace zirvo {
namespace {

double joinedError(double counts, double quadratic, JoinedError kind) {
    // The limits of a Poisson distribution's mean are those of Gehrels (1986).
    const double upper = 1 + std::sqrt(std::max(counts, 0.0) + 0.75);
    const double lower = std::sqrt(std::max(counts - 0.25, 0.0));
    switch (kind) {
        case JoinedError::sqrt:
            return std::sqrt(std::max(counts, 0.0));
        case JoinedError::poissonUpper:
            return upper;
        case JoinedError::poissonLower:
            return lower;
        case JoinedError::poissonMean:
            return (upper + lower) / 2;
        case JoinedError::quad:
            break;
    }
    return quadratic;
}

void add(PlotChannel& sum, const PlotChannel& next) {
    // Along wavelengths a later channel may lie lower, so both ends are compared.
    sum.low = std::min(sum.low, next.low);
    sum.high = std::max(sum.high, next.high);
    sum.width += next.width;
    sum.counts += next.counts;
    sum.countsError = std::hypot(sum.countsError, next.countsError);
    sum.y += next.y;
    sum.yError = std::hypot(sum.yError, next.yError);
    sum.model += next.model;
    sum.background += next.background;
}

}  // namespace

PlotBins joined(const std::vector<PlotChannel>& channels, const Rebinning& rebinning) {
    const JoinedError kind = rebinning.most > 1 ? rebinning.error : JoinedError::quad;
    PlotBins bins;
    for (auto next = channels.begin(); next != channels.end();) {
        PlotChannel sum = *next++;
        double error = joinedError(sum.counts, sum.countsError, kind);
        // Without counts the error may be 0, too.
        const auto isTooWeak = [&] {
            return sum.counts < rebinning.significance * error ||
                   (sum.counts == 0 && rebinning.significance > 0);
        };
        // With a significance of 3 and sqrt errors, channels of 4 counts join by threes: 4 < 6 and
        // 8 < 8.49, but 12 > 10.39. The last point may stay weak.
        for (int count = 1; next != channels.end() && count < rebinning.most && isTooWeak();
             ++count) {
            add(sum, *next++);
            error = joinedError(sum.counts, sum.countsError, kind);
        }
        bins.x.push_back((sum.low + sum.high) / 2);
        bins.xError.push_back((sum.high - sum.low) / 2);
        bins.y.push_back(sum.y / sum.width);
        // The error of y changes in the same ratio as that of the counts: when 16 counts have an
        // error of 5 and sqrt makes it 4, yError shrinks to 0.8 of its sum.
        bins.yError.push_back(sum.yError * (error / sum.countsError) / sum.width);
        bins.model.push_back(sum.model / sum.width);
        bins.background.push_back(sum.background / sum.width);
    }
    return bins;
}

}  // namespace zirvo
