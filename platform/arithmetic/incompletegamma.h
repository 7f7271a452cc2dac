/// The regularised incomplete gamma functions P(a, x) and Q(a, x) = 1 - P(a, x), for a > 0 and
/// x >= 0. Q(n / 2, c / 2) is the probability that chi-square of n degrees of freedom exceeds c.
/// The logarithm of the whole gamma function is std::lgamma.
#pragma once

namespace incompletegamma {

/// An expansion ends when a term changes it by less than this share, or when the terms are used up.
struct Effort {
    double accuracy;
    int mostTerms;
};
inline constexpr Effort published{3e-7, 100};  ///< enough for tests of significance
inline constexpr Effort full{1e-15, 1'000'000};

struct Result {
    double value;
    bool converged;  ///< false if the terms didn't suffice, as for large a near x
};

/// Q by whichever of the two below converges.
Result upper(double a, double x, Effort effort = published);

/// P by its series, quick for x < a + 1. 0 for a negative x.
Result lowerBySeries(double a, double x, Effort effort = published);
/// Q by its continued fraction, quick for larger x.
Result upperByFraction(double a, double x, Effort effort = published);

}  // namespace incompletegamma
