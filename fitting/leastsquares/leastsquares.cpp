#include "leastsquares.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <optional>
#include <stdexcept>

namespace leastsquares {
namespace {

double sumOfSquares(const std::valarray<double>& residuals) {
    const double sum = (residuals * residuals).sum();
    if (std::isnan(sum))
        throw std::domain_error("The data or the model have values that are no numbers.");
    return sum;
}

std::vector<double> valuesOf(const std::vector<Variable>& variables) {
    std::vector<double> values;
    for (const Variable& variable : variables) values.push_back(variable.value);
    return values;
}

/// The sum's second-order form around a point: half of its gradient, and curvature.
struct Form {
    std::vector<double> gradient;
    Matrix curvature;
};

std::valarray<double> derivative(const std::vector<Variable>& variables, std::size_t i,
                                 const Residuals& residuals, const std::valarray<double>& here) {
    const Variable& variable = variables[i];
    const double step =
        variable.value + variable.step > variable.high ? -variable.step : variable.step;
    std::vector<double> values = valuesOf(variables);
    values[i] += step;
    return (residuals(values) - here) / step;
}

double lengthOf(const std::valarray<double>& residuals) {
    return std::sqrt(sumOfSquares(residuals));
}

constexpr double noChange = 1e-6;  ///< of the residuals: rounding alone makes as much

/// For a variable whose step changes nothing, as that of a width that begins at 0. Such a one acts
/// by its square, so its slope grows with the step. That of the first step with an effect would be
/// far too small, and the way to the minimum far too long.
std::valarray<double> derivativeByWiderStep(std::vector<Variable> variables, std::size_t i,
                                            const Residuals& residuals,
                                            const std::valarray<double>& here) {
    constexpr double wider = 10, widest = 1e5, largeChange = 0.5;
    auto& [value, low, high, step] = variables[i];
    const double last = std::min(widest * step, (high - low) / 2);
    std::valarray<double> best(here.size());
    double steepness = 0, change = 0;
    while (step < last && change < largeChange) {
        step = std::min(wider * step, last);
        std::valarray<double> next = derivative(variables, i, residuals, here);
        const double nextSteepness = lengthOf(next);
        change = nextSteepness * step;
        if (change <= noChange) continue;
        if (nextSteepness < 2 * steepness) break;
        best = std::move(next);
        steepness = nextSteepness;
    }
    return best;
}

/// The variable's step becomes smaller until it is small beside what changes the sum by 1.
std::valarray<double> derivativeBySmallStep(std::vector<Variable>& variables, std::size_t i,
                                            const Residuals& residuals,
                                            const std::valarray<double>& here) {
    constexpr double largest = 2e-3;
    std::valarray<double> best = derivative(variables, i, residuals, here);
    double change = lengthOf(best) * variables[i].step;
    while (change > largest) {
        const double step = variables[i].step;
        variables[i].step *= largest / change / 2;
        std::valarray<double> next = derivative(variables, i, residuals, here);
        const double nextChange = lengthOf(next) * variables[i].step;
        if (nextChange > change / 2) {
            // The model jumps, so a smaller step only makes its derivative worse.
            variables[i].step = step;
            break;
        }
        best = std::move(next);
        change = nextChange;
    }
    return change > noChange ? best : derivativeByWiderStep(variables, i, residuals, here);
}

Form formAt(std::vector<Variable>& variables, const Residuals& residuals,
            const std::valarray<double>& here) {
    std::vector<std::valarray<double>> derivatives;
    for (std::size_t i = 0; i < variables.size(); ++i)
        derivatives.push_back(derivativeBySmallStep(variables, i, residuals, here));
    Form form;
    for (const auto& derivative : derivatives) {
        form.gradient.push_back((derivative * here).sum());
        form.curvature.emplace_back();
        for (const auto& other : derivatives)
            form.curvature.back().push_back((derivative * other).sum());
    }
    return form;
}

std::vector<double> solve(const Matrix& factor, std::vector<double> right) {
    const std::size_t size = right.size();
    for (std::size_t i = 0; i < size; ++i) {
        for (std::size_t k = 0; k < i; ++k) right[i] -= factor[i][k] * right[k];
        right[i] = factor[i][i] > 0 ? right[i] / factor[i][i] : 0;
    }
    for (std::size_t i = size; i-- > 0;) {
        for (std::size_t k = i + 1; k < size; ++k) right[i] -= factor[k][i] * right[k];
        right[i] = factor[i][i] > 0 ? right[i] / factor[i][i] : 0;
    }
    return right;
}

/// The best steps for those that aren't fixed, given the steps of those that are.
std::vector<double> solveFree(const Form& form, const std::vector<bool>& isFixed,
                              const std::vector<double>& fixedSteps, double damping) {
    Matrix matrix = form.curvature;
    std::vector<double> right(form.gradient.size());
    for (std::size_t i = 0; i < right.size(); ++i) {
        right[i] = -form.gradient[i];
        matrix[i][i] *= 1 + damping;
        for (std::size_t k = 0; k < right.size(); ++k) {
            if (!isFixed[i] && !isFixed[k]) continue;
            if (isFixed[k] && !isFixed[i]) right[i] -= form.curvature[i][k] * fixedSteps[k];
            matrix[i][k] = i == k ? 1 : 0;
        }
        if (isFixed[i]) right[i] = fixedSteps[i];
    }
    return solve(choleskyFactor(matrix, roundingShare), right);
}

/// Whether it is at a limit, and the sum falls beyond.
std::vector<bool> heldAtLimits(const std::vector<Variable>& variables, const Form& form) {
    std::vector<bool> isHeld;
    for (std::size_t i = 0; i < variables.size(); ++i)
        isHeld.push_back((variables[i].value <= variables[i].low && form.gradient[i] > 0) ||
                         (variables[i].value >= variables[i].high && form.gradient[i] < 0));
    return isHeld;
}

/// The factor of the curvature, with zeros for what is held.
Matrix factorOfFree(Matrix curvature, const std::vector<bool>& isHeld, double leastShare) {
    for (std::size_t i = 0; i < isHeld.size(); ++i)
        for (std::size_t k = 0; k < isHeld.size(); ++k)
            if (isHeld[i] || isHeld[k]) curvature[i][k] = 0;
    return choleskyFactor(curvature, leastShare);
}

/// Which variables are held or, beside the others, have no effect of their own.
std::vector<bool> withoutOwnEffect(const Form& form, const std::vector<bool>& isHeld) {
    const Matrix factor = factorOfFree(form.curvature, isHeld, roundingShare);
    std::vector<bool> isWithout;
    for (std::size_t i = 0; i < factor.size(); ++i) isWithout.push_back(factor[i][i] == 0);
    return isWithout;
}

/// A step that would cross a limit goes half of the way, and the others are solved anew. The first
/// steps are long, and from a limit there may be no way back: a line without flux has the same
/// effect wherever it lies. What has no effect of its own waits, or components that begin alike
/// would stay so.
std::vector<double> stepWithinLimits(const std::vector<Variable>& variables, const Form& form,
                                     double damping) {
    std::vector<bool> isFixed = heldAtLimits(variables, form);
    std::vector<double> steps(variables.size());
    for (bool isCut = true; isCut;) {
        isCut = false;
        const std::vector<bool> isWaiting = withoutOwnEffect(form, isFixed);
        const std::vector<double> solved = solveFree(form, isWaiting, steps, damping);
        for (std::size_t i = 0; i < steps.size(); ++i) {
            if (isWaiting[i]) continue;
            const auto& variable = variables[i];
            const double room = (solved[i] < 0 ? variable.low : variable.high) - variable.value;
            steps[i] = solved[i];
            if (std::abs(solved[i]) <= std::abs(room)) continue;
            // Halves never arrive, but the others' errors depend on whether it is at its limit. So
            // it goes all the way where the sum hardly changes beside the 1 of an error.
            const double change = room * (2 * form.gradient[i] + form.curvature[i][i] * room);
            steps[i] = std::abs(change) < 0.1 ? room : room / 2;
            isCut = isFixed[i] = true;
        }
    }
    return steps;
}

/// With the steps added or, for what is positive by its nature, as factors that begin alike: the
/// flux of a model may have to grow by as much again for each step of a slope.
std::vector<Variable> moved(std::vector<Variable> variables, const std::vector<double>& steps,
                            bool areFactors) {
    for (std::size_t i = 0; i < steps.size(); ++i) {
        auto& [value, low, high, step] = variables[i];
        const bool isPositive = low >= 0 && value > 0;
        const double next =
            areFactors && isPositive ? value * std::exp(steps[i] / value) : value + steps[i];
        value = std::clamp(next, low, high);
    }
    return variables;
}

/// By how much the sum falls if it has this form.
double expectedGain(const Form& form, const std::vector<double>& steps) {
    double gain = 0;
    for (std::size_t i = 0; i < steps.size(); ++i) {
        gain -= 2 * form.gradient[i] * steps[i];
        for (std::size_t k = 0; k < steps.size(); ++k)
            gain -= form.curvature[i][k] * steps[i] * steps[k];
    }
    return gain;
}

/// To the minimum that the slope leads to.
Minimum descendOnce(std::vector<Variable> variables, const Residuals& residuals, int iterations,
                    double precision, double damping) {
    std::valarray<double> here = residuals(valuesOf(variables));
    double sum = sumOfSquares(here);
    bool isReached = false;
    Form form = formAt(variables, residuals, here);
    while (true) {
        const std::vector<double> steps = stepWithinLimits(variables, form, damping);
        // A strongly damped step gains little wherever it starts, and even the smallest ones end in
        // rounding. One that was cut at a limit may also lose.
        isReached =
            (damping < 1 && std::abs(expectedGain(form, steps)) < precision) || damping > 1e12;
        if (isReached || iterations-- <= 0) break;
        double gain = 0;
        for (const bool areFactors : {false, true}) {
            const std::vector<Variable> next = moved(variables, steps, areFactors);
            const std::valarray<double> there = residuals(valuesOf(next));
            const double newSum = sumOfSquares(there);
            gain = sum - newSum;
            if (!(gain > 0)) continue;
            variables = next;
            here = there;
            sum = newSum;
            break;
        }
        // One that gains much less than expected went too far. The next would go back as far, and
        // so on.
        const bool isGood = gain > std::max(expectedGain(form, steps) / 4, 0.0);
        damping = isGood ? std::max(damping / 10, 1e-9) : damping * 10;
        if (gain > 0) form = formAt(variables, residuals, here);
    }
    const std::vector<bool> isHeld = withoutOwnEffect(form, heldAtLimits(variables, form));
    return {valuesOf(variables), sum, isHeld, isReached, damping};
}

/// Where searches begin: the factor is for what is positive over more than a decade, as
/// temperatures are. From one start alone, a soft component beside a stronger one is often missed.
/// Without damping it goes far at once, with much it takes the nearest valley. What may be 0, as
/// a line's energy, stays where it was told to begin.
constexpr struct {
    double factor, damping;
} starts[] = {{1, 0.1}, {1, 10}, {1, 1e4}, {0.1, 100}, {5, 1}};

}  // namespace

Matrix choleskyFactor(const Matrix& matrix, double leastShare) {
    Matrix factor(matrix.size(), std::vector<double>(matrix.size()));
    for (std::size_t i = 0; i < matrix.size(); ++i)
        for (std::size_t k = 0; k <= i; ++k) {
            double rest = matrix[i][k];
            for (std::size_t j = 0; j < k; ++j) rest -= factor[i][j] * factor[k][j];
            if (i == k)
                factor[i][i] = rest > leastShare * matrix[i][i] ? std::sqrt(rest) : 0;
            else
                factor[i][k] = factor[k][k] > 0 ? rest / factor[k][k] : 0;
        }
    return factor;
}

Minimum descend(std::vector<Variable> variables, const Residuals& residuals, int iterations,
                double precision, double damping) {
    const Minimum first = descendOnce(variables, residuals, iterations, precision, damping);
    if (!first.isReached || std::ranges::count(first.isHeld, true) == 0) return first;
    // What has lost its effect on the way, as the energy of a line whose flux became 0, may have
    // got anywhere. It begins anew beside the others, which are about right by now.
    for (std::size_t i = 0; i < variables.size(); ++i)
        if (!first.isHeld[i]) variables[i].value = first.values[i];
    const Minimum second = descendOnce(variables, residuals, iterations, precision, damping);
    return second.sum < first.sum - precision ? second : first;
}

Minimum minimise(const std::vector<Variable>& variables, const Residuals& residuals, int iterations,
                 double precision, const std::vector<Variable>& others) {
    std::optional<Minimum> lowest;
    std::exception_ptr failure;
    const auto search = [&](const std::vector<Variable>& begin, double damping) {
        try {
            const Minimum next = descend(begin, residuals, iterations, precision, damping);
            if (!lowest || next.sum < lowest->sum - precision) lowest = next;
        } catch (const std::domain_error&) {
            // A model may overflow far from the values that it was told to begin with.
            failure = std::current_exception();
        }
    };
    for (const auto& [factor, damping] : starts) {
        std::vector<Variable> begin = variables;
        for (auto& [value, low, high, step] : begin)
            if (low > 0 && high > 10 * low) value = std::clamp(factor * value, low, high);
        search(begin, damping);
    }
    if (!others.empty()) search(others, starts[0].damping);
    if (!lowest) std::rethrow_exception(failure);
    return *lowest;
}

Matrix covarianceAt(std::vector<Variable> variables, const std::vector<bool>& isHeld,
                    const Residuals& residuals) {
    const std::size_t size = isHeld.size();
    const Form form = formAt(variables, residuals, residuals(valuesOf(variables)));
    // What has less effect of its own than this gets an error of any size, and gives it to all that
    // is calculated from it.
    constexpr double leastShare = 1e-7;
    const Matrix factor = factorOfFree(form.curvature, isHeld, leastShare);
    Matrix covariance;
    for (std::size_t i = 0; i < size; ++i) {
        std::vector<double> unit(size);
        unit[i] = factor[i][i] > 0 ? 1 : 0;
        covariance.push_back(solve(factor, unit));
    }
    return covariance;
}

}  // namespace leastsquares
