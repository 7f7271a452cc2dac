#include "leastsquares/leastsquares.h"

#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

using Values = std::vector<double>;
using namespace leastsquares;

// Each full step leads to the other side of the minimum, hardly lower.
TEST(LeastSquares, ADescentThatGoesBackAndForthArrives) {
    const auto residuals = [](const Values& x) -> std::valarray<double> {
        return {30 * std::pow(std::abs(x[0]), 0.5025)};
    };
    const Minimum minimum = descend({{5, -10, 10, 1e-5}}, residuals, 100, 1e-5, 10);
    EXPECT_TRUE(minimum.isReached);
    EXPECT_NEAR(minimum.values[0], 0, 1e-3);
}

TEST(LeastSquares, SearchesThatFailAreLeftOutUnlessAllDo) {
    const auto minimumOfModelFrom = [](double lowest) {
        const auto residuals = [&](const Values& x) -> std::valarray<double> {
            return {x[0] < lowest ? NAN : x[0] - 2};
        };
        return minimise({{1, 0.01, 100, 1e-5}}, residuals, 100, 1e-5).values[0];
    };
    EXPECT_NEAR(minimumOfModelFrom(0.5), 2, 1e-3);
    EXPECT_THROW(minimumOfModelFrom(200), std::domain_error);
}

TEST(LeastSquares, OneSearchBeginsWithTheOtherVariables) {
    const auto residuals = [](const Values& x) -> std::valarray<double> {
        return {std::abs(x[0]) - 3, x[0] > 0 ? 1.0 : 0.0};
    };
    const auto minimumFrom = [&](double other) {
        return minimise({{2, -10, 10, 1e-5}}, residuals, 100, 1e-5, {{other, -10, 10, 1e-5}});
    };
    EXPECT_NEAR(minimumFrom(-2).values[0], -3, 1e-3);
    EXPECT_NEAR(minimumFrom(2).values[0], 3, 1e-3);
}

TEST(LeastSquares, ErrorsDontDependOnTheStep) {
    const auto residuals = [](const Values& x) -> std::valarray<double> {
        return {100 * (std::exp(x[0]) - 2)};
    };
    for (const double step : {1e-6, 0.01, 0.5})
        EXPECT_NEAR(
            std::sqrt(covarianceAt({{std::log(2), -10, 10, step}}, {false}, residuals)[0][0]),
            0.005, 2e-5)
            << step;
}

TEST(LeastSquares, OnlyWhatHasAnEffectOfItsOwnHasAnError) {
    const auto varianceOfSecond = [](double effect) {
        const auto residuals = [&](const Values& x) -> std::valarray<double> {
            return {x[0] + x[1], effect * x[1]};
        };
        return covarianceAt({{0, -10, 10, 1e-5}, {0, -10, 10, 1e-5}}, {false, false},
                            residuals)[1][1];
    };
    EXPECT_NEAR(varianceOfSecond(1e-2), 1e4, 1);
    EXPECT_EQ(varianceOfSecond(1e-4), 0);
}
