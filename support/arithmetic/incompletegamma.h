/// The regularised incomplete gamma functions P(a, x) and Q(a, x) = 1 - P(a, x), for a > 0 and
/// x >= 0. Q(n / 2, c / 2) is the probability that chi-square of n degrees of freedom exceeds c.
/// The logarithm of the whole gamma function is std::lgamma.
#pragma once

namespace incompletegamma {

/// To a relative accuracy of 3e-7; without it if 100 terms didn't suffice, as for large a near x.
struct Result {
    double value;
    bool converged;
};

/// Q by whichever of the two below converges.
Result upper(double a, double x);

/// P by its series, quick for x < a + 1. 0 for a negative x.
Result lowerBySeries(double a, double x);
/// Q by its continued fraction, quick for larger x.
Result upperByFraction(double a, double x);

}  // namespace incompletegamma
