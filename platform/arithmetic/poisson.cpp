#include "poisson.h"

#include <cmath>
#include <numbers>

namespace {

// From here on it takes fewer random numbers to reject than to count.
constexpr double largeMean = 12;

}  // namespace

double poisson::Deviates::draw(double mean, const Uniform& uniform) {
    if (!std::isfinite(mean)) return mean;
    const bool isLarge = mean >= largeMean;
    if (mean != mean_) {
        mean_ = mean;
        if (isLarge) {
            width_ = std::sqrt(2 * mean);
            logMean_ = std::log(mean);
            logProbabilityPart_ = mean * logMean_ - std::lgamma(mean + 1);
        } else {
            noneExpected_ = std::exp(-mean);
        }
    }
    return isLarge ? drawLarge(uniform) : drawSmall(uniform);
}

/// Counts the events before their exponential waiting times exceed the mean; multiplying uniform
/// numbers adds such times.
double poisson::Deviates::drawSmall(const Uniform& uniform) const {
    double count = 0;
    for (double product = uniform(); product > noneExpected_; product *= uniform()) ++count;
    return count;
}

/// Draws from a Lorentzian that lies above the distribution everywhere, and keeps as many as the
/// distribution has there.
double poisson::Deviates::drawLarge(const Uniform& uniform) const {
    for (;;) {
        const double place = std::tan(std::numbers::pi * uniform());
        const double count = std::floor(width_ * place + mean_);
        if (count < 0) continue;
        constexpr double scale = 0.9;  // keeps the ratio below 1
        const double logRatio = count * logMean_ - std::lgamma(count + 1) - logProbabilityPart_;
        if (uniform() <= scale * (1 + place * place) * std::exp(logRatio)) return count;
    }
}
