/*
 * Tests the parts of a profile fit and the fit as a whole: the derivative, the shifting of a
 * curve, the search for shift, scale and offset, and the measures of how good a fit is. The data
 * are built from a known model as offset + scale * model(x - shift), so the fit has to give those
 * numbers back. The search halves a range of shifts, which is why many cases choose where the root
 * lies in that range.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "qormath.h"

using namespace qormath;
using testing::ElementsAre;
using testing::EndsWith;
using testing::ThrowsMessage;

namespace {

struct Profile {
    std::vector<double> x, data, model, deriv;
};

struct Result {
    double shift = 0, scale = 0, offset = 0;
    std::vector<double> fitted;
};

// The profile is taken by value, so the caller's arrays stay as they were for the comparison with
// the fitted curve.
Result fit(Profile profile, double lo, double hi) {
    Result result;
    result.fitted.resize(profile.x.size());
    fitProfile(profile.x.data(), profile.data.data(), profile.model.data(), profile.deriv.data(),
               profile.x.size(), lo, hi, result.shift, result.scale, result.offset,
               result.fitted.data());
    return result;
}

/// A Gaussian at 0, and 3 of it at the given place above a level of 2.
Profile shiftedGaussian(double shift) {
    Profile profile;
    for (int i = -60; i <= 60; ++i) {
        const double x = 0.1 * i;
        profile.x.push_back(x);
        profile.model.push_back(std::exp(-0.5 * x * x));
        // The derivative of exp(-x^2 / 2) belongs to the unshifted model, not to the data.
        profile.deriv.push_back(-x * std::exp(-0.5 * x * x));
        profile.data.push_back(2 + 3 * std::exp(-0.5 * (x - shift) * (x - shift)));
    }
    return profile;
}

}  // namespace

TEST(FirstDerivative, IsExactForAParabola) {
    double x[] = {1, 1.5, 2, 2.5, 3}, y[5], derivative[5];
    for (int i = 0; i < 5; ++i) y[i] = x[i] * x[i];
    calcFirstDerivative(x, y, 5, derivative);
    // The ends must be exact too: a plain difference of the first two points would give (2.25 - 1)
    // / 0.5 = 2.5 and not 2. That takes a third point, so a table of two is refused.
    EXPECT_THAT(derivative, ElementsAre(2, 3, 4, 5, 6));
    EXPECT_THROW(calcFirstDerivative(x, y, 2, derivative), std::runtime_error);
}

TEST(ShiftData, MovesTheProfileAndKeepsItsEnds) {
    double x[] = {0, 1, 2, 4}, y[] = {10, 20, 40, 0}, out[4];
    // The new value at x is the old one at x - shift, interpolated. For 0.5 the point x = 4 takes
    // the value at 3.5, which is 10, a quarter of the way up from 0 to 40. Beyond the table the
    // nearest end value is held.
    const struct {
        double shift;
        std::vector<double> moved;
    } cases[] = {{0, {10, 20, 40, 0}},
                 {0.5, {10, 15, 30, 10}},
                 {-1, {20, 40, 20, 0}},
                 {5, {10, 10, 10, 10}},
                 {-5, {0, 0, 0, 0}}};
    for (const auto& [shift, moved] : cases) {
        shiftData(x, y, 4, shift, out);
        EXPECT_THAT(out, testing::ElementsAreArray(moved)) << "shift " << shift;
    }
}

TEST(FitProfile, FindsShiftScaleAndOffset) {
    const Profile profile = shiftedGaussian(0.83);
    const Result result = fit(profile, 0, 2);
    // The shift falls between grid points 0.1 apart, so interpolation leaves a small error and
    // exact equality can't be asked for.
    EXPECT_NEAR(result.shift, 0.83, 0.025);
    EXPECT_NEAR(result.scale, 3, 0.02);
    EXPECT_NEAR(result.offset, 2, 0.01);
    for (size_t i = 0; i < profile.x.size(); ++i)
        ASSERT_NEAR(result.fitted[i], profile.data[i], 0.06) << "at " << profile.x[i];
}

TEST(FitProfile, StopsAtAnExactFit) {
    // A triangle of whole numbers, so that the residual at shift 1 is exactly 0.
    const Profile triangle{{0, 1, 2, 3, 4, 5, 6, 7},
                           {3, 3, 3, 5, 7, 5, 3, 3},
                           {0, 0, 1, 2, 1, 0, 0, 0},
                           {0, 1, 1, 0, -1, -1, 0, 0}};
    // Shift 1 is the lower limit, the first midpoint or the upper limit, so the exact zero turns
    // up at each place where the halving can meet it at once.
    const struct {
        const char* place;
        double lo, hi;
    } cases[] = {{"the lower end", 1, 3}, {"the middle", 0, 2}, {"the upper end", -1, 1}};
    for (const auto& [place, lo, hi] : cases) {
        const Result result = fit(triangle, lo, hi);
        EXPECT_EQ(result.shift, 1) << place;
        EXPECT_EQ(result.scale, 2) << place;
        EXPECT_EQ(result.offset, 3) << place;
        EXPECT_THAT(result.fitted, testing::ElementsAreArray(triangle.data)) << place;
    }
}

TEST(FitProfile, TakesTheMiddleOfAVeryNarrowRange) {
    // The range is a tenth of a grid step wide, and its middle is (0.825 + 0.835) / 2 = 0.83.
    const Result result = fit(shiftedGaussian(0.83), 0.825, 0.835);
    EXPECT_DOUBLE_EQ(result.shift, 0.83);
    EXPECT_NEAR(result.scale, 3, 0.01);
}

TEST(FitProfile, FailsWithoutARoot) {
    const auto noRoot = ThrowsMessage<std::runtime_error>(
        EndsWith("fitProfile() -> bisection method failure; either zero or an even number of roots "
                 "exist"));
    // The true shift 0.83 lies outside 1 to 2, so there is no change of sign to halve towards.
    EXPECT_THAT([] { fit(shiftedGaussian(0.83), 1, 2); }, noRoot);
    Profile flat = shiftedGaussian(0.83);
    // A constant model looks the same at any shift and can't be told from the offset.
    flat.model.assign(flat.model.size(), 1);
    EXPECT_THAT([&] { fit(flat, 0, 2); }, noRoot);

    Profile fine = shiftedGaussian(0.83);
    // The grid now spans 1.2e-5 while the range of shifts is about 8 wide, so halving doesn't get
    // close enough and the other error is expected.
    for (double& x : fine.x) x *= 1e-6;
    EXPECT_THAT([&] { fit(fine, -4, 4.000002); },
                ThrowsMessage<std::runtime_error>(EndsWith("bisection method does not converge")));
}

TEST(GoodnessOfFit, FollowsItsDefinitions) {
    double observed[] = {4, 0, 8, 16, 0, 4}, model[] = {2, 5, 8, 12, 0, 4};
    // Points with an observed 0 are left out, as they would divide by zero; the 5 against 0 adds
    // nothing.
    EXPECT_DOUBLE_EQ(calcChi2(observed, model, 6), 2);            // 4/4 + 0 + 16/16 + 0
    // Besides the one fit parameter another 1 is taken off: 2 / (4 - 1 - 1) = 1.
    EXPECT_DOUBLE_EQ(calcReducedChi2(observed, model, 6, 1), 1);  // 4 points count
    double line[] = {1, 2, 3, 4}, fitted[] = {1, 2, 3, 5};
    // The mean is 2.5, so the squares about it add up to 5, and the misfit of the last point is 1.
    EXPECT_DOUBLE_EQ(calcR2(line, fitted, 4), 0.8);  // 1 - 1/5
}
