/// The points of one spectrum in a plot.
#pragma once

#include <array>
#include <vector>

namespace zirvo {

/// A channel of a spectrum, which may stand for several of its file's.
struct PlotChannel {
    double low, high;                     ///< its place along x
    double width;                         ///< how many of the file's channels it has
    double counts, countsError;           ///< of the data
    double y, yError, model, background;  ///< sums over the file's channels
};

struct PlotBins {
    std::vector<double> x, xError, y, yError, model, background;
    std::vector<std::vector<double>> components = {};  ///< of the model
};

/// How the errors of joined channels are found: quad adds their squares; the others take N counts,
/// as the square root, as the upper or lower limit for a Poisson distribution, or as their mean.
enum class JoinedError { quad, sqrt, poissonUpper, poissonLower, poissonMean };
inline constexpr std::array<const char*, 5> joinedErrorNames = {"quad", "sqrt", "poiss-1",
                                                                "poiss-2", "poiss-3"};

struct Rebinning {
    double significance =
        0;         ///< channels are joined until the counts are so many times their error,
    int most = 1;  ///< or so many are joined
    JoinedError error = JoinedError::quad;
};

/// Values are the means of the file's channels.
PlotBins joined(const std::vector<PlotChannel>& channels, const Rebinning& rebinning);

}  // namespace zirvo
