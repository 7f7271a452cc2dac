#include "plotbins.h"

#include <cmath>
#include <numeric>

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

double meanOf(const std::vector<double>& values, std::size_t first, std::size_t last) {
    const auto begin = values.begin();
    return std::accumulate(begin + static_cast<long>(first), begin + static_cast<long>(last), 0.0) /
           static_cast<double>(last - first);
}

}  // namespace

PlotBins rebinned(const PlotBins& bins, const Rebinning& rebinning, double countsPerY) {
    if (rebinning.most <= 1) return bins;
    PlotBins joined;
    for (std::size_t first = 0, last = 0; first < bins.y.size(); first = last) {
        double sum = 0, squares = 0, error = 0;
        do {
            sum += bins.y[last];
            squares += bins.yError[last] * bins.yError[last];
            error =
                joinedError(sum * countsPerY, std::sqrt(squares) * countsPerY, rebinning.error) /
                countsPerY;
            ++last;
        } while (last < bins.y.size() && static_cast<int>(last - first) < rebinning.most &&
                 sum < rebinning.significance * error);
        const double count = static_cast<double>(last - first);
        const double low = bins.x[first] - bins.xError[first];
        const double high = bins.x[last - 1] + bins.xError[last - 1];
        joined.x.push_back((low + high) / 2);
        joined.xError.push_back((high - low) / 2);
        joined.y.push_back(sum / count);
        joined.yError.push_back(error / count);
        joined.model.push_back(meanOf(bins.model, first, last));
        joined.background.push_back(meanOf(bins.background, first, last));
    }
    return joined;
}

}  // namespace zirvo
