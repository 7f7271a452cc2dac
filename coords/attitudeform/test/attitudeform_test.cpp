/*
 * Checks the conversions against one attitude written in all three forms, and checks which inputs
 * count as null. Both tests run through every target form, so a fault in either half of a
 * conversion shows up in several pairs, which the failure message names.
 */
#include "attitudeform.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "testdata/attitudetable.h"

using attitudeform::AttitudeForm, attitudeform::attitudeForms, attitudeform::AttitudeValues,
    attitudeform::nameOf;
using testing::DoubleNear;
using testing::Pointwise;

namespace {

// Cuts off the unused fourth value, which would otherwise be compared too.
std::vector<double> elementsOf(AttitudeForm form, const AttitudeValues& values) {
    return {values.begin(), values.begin() + attitudeform::elementCount(form)};
}

TEST(AttitudeForm, EachLeadsToTheOthers) {
    // A telescope turned about its axis by 10 degrees against the satellite.
    ALIGN align{{{0, 0, 0, 1}}, {{0, 0, 0, 1}}, -1, 0};
    // A quaternion holds the sine and cosine of half the angle, so 10 degrees enter as 5.
    const double half = 5 * std::numbers::pi / 180;
    align.quat = {{0, 0, std::sin(half), std::cos(half)}};
    invertQuat(&align.inverse, &align.quat);
    const std::vector<double> q = quaternionOf({80, -20, 33});
    // These agree by hand: theta is 90 + 20 = 110, psi is 90 - 33 = 57, and the telescope's own
    // turn takes the roll from 33 to 23.
    const AttitudeValues values[] = {{q[0], q[1], q[2], q[3]}, {80, 110, 57}, {80, -20, 23}};
    for (const AttitudeForm from : attitudeForms)
        for (const AttitudeForm to : attitudeForms) {
            // The forms count from 1, and the values stand in their order.
            const auto& given = values[static_cast<int>(from) - 1];
            const auto& expected = values[static_cast<int>(to) - 1];
            EXPECT_THAT(elementsOf(to, attitudeform::convertAttitude(given, from, to, align)),
                        Pointwise(DoubleNear(1e-9), elementsOf(to, expected)))
                << nameOf(from) << " to " << nameOf(to);
        }
}

TEST(AttitudeForm, ANullAttitudeStaysNull) {
    const ALIGN align{{{0, 0, 0, 1}}, {{0, 0, 0, 1}}, 1, 0};
    const struct {
        AttitudeForm form;
        AttitudeValues values;
        bool isNull;
    } cases[] = {
        {AttitudeForm::quat, {0, 0, 0, 0}, true},
        {AttitudeForm::quat, {0, 0, 0, 1e-30}, false},
        {AttitudeForm::quat, {0, NAN, 0, 1}, true},
        {AttitudeForm::euler, {0, 0, 0, NAN}, false},
        {AttitudeForm::euler, {NAN, 0, 0, 0}, true},
        {AttitudeForm::pointing, {0, 0, NAN, 0}, true},
        {AttitudeForm::pointing, {-999, -999, -999, 0}, true},
        {AttitudeForm::pointing, {0, 90.000001, 0, 0}, false},
    };
    for (const auto& [form, values, isNull] : cases)
        for (const AttitudeForm to : attitudeForms)
            EXPECT_EQ(std::isnan(attitudeform::convertAttitude(values, form, to, align)[0]), isNull)
                << nameOf(form) << " " << testing::PrintToString(values);
}

}  // namespace
