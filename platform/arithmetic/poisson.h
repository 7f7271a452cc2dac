/// Random whole numbers around an expected one.
#pragma once

#include <functional>

namespace poisson {

class Deviates {
public:
    /// Gives random numbers between 0 and 1.
    using Uniform = std::function<double()>;

    /// A Poisson deviate; a mean that isn't finite comes back as it is. Successive calls with one
    /// mean are the quickest.
    double draw(double mean, const Uniform& uniform);

private:
    double drawSmall(const Uniform& uniform) const;
    double drawLarge(const Uniform& uniform) const;

    double mean_ = -1;
    double noneExpected_ = 0;  // the probability of 0, for small means
    double width_ = 0, logMean_ = 0, logProbabilityPart_ = 0;  // for large ones
};

}  // namespace poisson
