/// The points of one spectrum in a plot.
#pragma once

#include <array>
#include <vector>

namespace zirvo {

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
    double significance = 0;  ///< channels are joined until y is so many times its error,
    int most = 1;             ///< or so many are joined
    JoinedError error = JoinedError::quad;
};

/// The values of joined points are their means; countsPerY is how many counts a y of 1 stands for.
PlotBins rebinned(const PlotBins& bins, const Rebinning& rebinning, double countsPerY);

}  // namespace zirvo
