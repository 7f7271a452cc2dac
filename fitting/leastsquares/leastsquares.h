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

/// By Levenberg and Marquardt's method. Ends when the next iteration would gain less than
/// precision; where variables are held then, they begin once more, and the lower minimum counts.
/// Where components begin alike, it is the lowest of several searches. To go on after the last
/// iteration, begin with its damping.
Minimum minimise(const std::vector<Variable>& variables, const Residuals& residuals, int iterations,
                 double precision, double damping = 10);

/// The covariance of variables at the minimum, for residuals in standard deviations; 0 for what is
/// held or has no effect.
Matrix covarianceAt(std::vector<Variable> variables, const std::vector<bool>& isHeld,
                    const Residuals& residuals);

/// The lower triangle L with L times its transpose = the matrix; where a row depends on others, it
/// is 0.
Matrix choleskyFactor(const Matrix& matrix);

}  // namespace leastsquares
