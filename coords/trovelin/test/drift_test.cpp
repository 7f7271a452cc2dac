#include "drift.h"

#include <gmock/gmock.h>

using namespace trovelin;

namespace {

constexpr double nominal = 1.000197;

TEST(Drift, FollowsThePointsAndWhatIsWantedOutside) {
    const std::vector<GainPoint> points{{100, nominal}, {200, nominal + 0.1}, {300, nominal}};
    const struct {
        OutsideRange outside;
        double time;
        std::optional<double> drift;
    } cases[] = {
        {OutsideRange::null, 100, 0.0},
        {OutsideRange::null, 150, 0.05},
        {OutsideRange::null, 200, 0.1},
        {OutsideRange::null, 225, 0.075},
        {OutsideRange::null, 300, 0.0},
        {OutsideRange::null, 99, {}},
        {OutsideRange::null, 301, {}},
        {OutsideRange::constant, 0, 0.0},
        {OutsideRange::constant, 1000, 0.0},
        {OutsideRange::extrapolated, 90, -0.01},
        {OutsideRange::extrapolated, 310, -0.01},
    };
    for (const auto& [outside, time, expected] : cases) {
        Drift drift(points, outside);
        const std::optional<double> found = drift.at(time);
        ASSERT_EQ(found.has_value(), expected.has_value()) << time;
        EXPECT_NEAR(found.value_or(0), expected.value_or(0), 1e-12) << time;
    }
    const Drift anyOrder(points, OutsideRange::extrapolated);
    for (const auto& [time, expected] :
         {std::pair{310, -0.01}, {110, 0.01}, {225, 0.075}, {150, 0.05}, {90, -0.01}})
        EXPECT_NEAR(*anyOrder.at(time), expected, 1e-12) << time;
}

TEST(Drift, NeedsTwoTimesOnlyWhereItInterpolates) {
    Drift single({{100, nominal + 0.1}}, OutsideRange::constant);
    EXPECT_NEAR(*single.at(200), 0.1, 1e-12);
    EXPECT_THROW(single.at(100), std::runtime_error);
    Drift twice({{100, 1}, {100, 1}, {200, 1}}, OutsideRange::constant);
    EXPECT_NO_THROW(twice.at(150));
    Drift late({{100, 1}, {200, 1}, {200, 1}}, OutsideRange::extrapolated);
    EXPECT_NO_THROW(late.at(200));
    EXPECT_THROW(late.at(201), EqualTimes);
}

TEST(Energy, IsScaledAtTheReferenceLines) {
    EXPECT_DOUBLE_EQ(correctEnergy(6582.93, 10, 0), 6572.93);
    EXPECT_DOUBLE_EQ(correctEnergy(5894.57, 0, 2), 5892.57);
}

}  // namespace
