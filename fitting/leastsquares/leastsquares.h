/// Least squares within limits.
#pragma once

#include <functional>
#include <valarray>
#include <vector>

namespace leastsquares {

struct Variable {
    double value, low, high;
    double step;  ///< of the numerical derivative
};

/// Symmetric, row after row.
using Matrix = std::vector<std::vector<double>>;

struct Minimum {
    std::vector<double> values;
    double sum;  ///< of the squares
    /// At its limit, beyond which the sum would fall, or without an effect of its own.
    std::vector<bool> isHeld;
    bool isReached;  ///< false when the iterations ran out
    double damping;  ///< of the last step
};

/// The terms whose squares are summed. NaN makes all functions throw std::domain_error.
using Residuals = std::function<std::valarray<double>(const std::vector<double>&)>;

/// To the minimum near the variables' values, by Levenberg and Marquardt's method. Ends when the
/// next iteration would gain less than precision; where variables are held then, they begin once
/// more, and the lower minimum counts. The more damping, the shorter the first steps.
Minimum descend(std::vector<Variable> variables, const Residuals& residuals, int iterations,
                double precision, double damping);

/// The lowest of the minima that several searches find; it throws only if all of them do. To go on
/// after the last iteration, descend from there with its damping. One more search begins with the
/// other variables, if there are any.
Minimum minimise(const std::vector<Variable>& variables, const Residuals& residuals, int iterations,
                 double precision, const std::vector<Variable>& others = {});

/// The covariance of variables at the minimum, for residuals in standard deviations; 0 for what is
/// held or has hardly an effect of its own.
Matrix covarianceAt(std::vector<Variable> variables, const std::vector<bool>& isHeld,
                    const Residuals& residuals);

/// Rounding leaves about this much of a row that depends on the others.
constexpr double roundingShare = 1e-14;

/// The lower triangle L with L times its transpose = the matrix. Where the rows before leave less
/// than this share of a row's diagonal, it is 0 there.
Matrix choleskyFactor(const Matrix& matrix, double leastShare);

}  // namespace leastsquares
