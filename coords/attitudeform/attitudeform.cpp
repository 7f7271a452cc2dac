/*
 * Converts attitudes between their forms by way of a quaternion, so that a form needs just one
 * conversion in each direction. convertAttitude first has isNullAttitude sort out null input and
 * then chains toQuat and fromQuat. The names of the forms are looked up through nameOf in both
 * directions.
 */
#include "attitudeform.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <limits>

#include "arithmetic/angles.h"
#include "text/text.h"

namespace attitudeform {
namespace {

/// Files have -999 and the like for an unknown one. That of a pole may have been rounded in single
/// precision.
bool isDeclination(double degrees) { return std::abs(degrees) <= 90 + 1e-5; }

QUAT toQuat(const AttitudeValues& values, AttitudeForm form, const ALIGN& align) {
    const auto& [first, second, third, last] = values;
    if (form == AttitudeForm::quat) return QUAT{{first, second, third, last}}.normalized();
    if (form == AttitudeForm::pointing) return trasv::toQuaternion({first, second, third}, align);
    return toQuaternion(
        EULER{angles::radians(first), angles::radians(second), angles::radians(third)});
}

AttitudeValues fromQuat(const QUAT& q, AttitudeForm form, const ALIGN& align) {
    if (form == AttitudeForm::quat) return {q.p[0], q.p[1], q.p[2], q.p[3]};
    if (form == AttitudeForm::euler) {
        const auto [phi, theta, psi] = toEulerAngles(q);
        // The array's fourth value isn't given here, nor for a pointing, and so becomes 0.
        return {angles::degrees(phi), angles::degrees(theta), angles::degrees(psi)};
    }
    const auto [ra, dec, roll] = trasv::toPointing(q, align);
    return {ra, dec, roll};
}

}  // namespace

std::optional<AttitudeForm> findAttitudeForm(const std::string& name) {
    for (const AttitudeForm form : attitudeForms)
        if (text::isEqualNoCase(name, nameOf(form))) return form;
    return {};
}

const char* nameOf(AttitudeForm form) {
    constexpr const char* names[] = {"QUAT", "EULER", "POINTING"};
    // The enum starts at 1, so quat finds entry 0. The names must keep the order of the enum.
    return names[static_cast<int>(form) - 1];
}

int elementCount(AttitudeForm form) { return form == AttitudeForm::quat ? 4 : 3; }

bool isNullAttitude(AttitudeForm form, const AttitudeValues& values) {
    // Leaves out the fourth value of the forms with three elements, which may hold anything.
    const auto end = values.begin() + elementCount(form);
    if (std::any_of(values.begin(), end, [](double value) { return !std::isfinite(value); }))
        return true;
    if (form == AttitudeForm::pointing) return !isDeclination(values[1]);
    // FLT_MIN is about 1.2e-38, so a quaternion with 1e-30 as its only element is not null.
    return form == AttitudeForm::quat &&
           std::all_of(values.begin(), end, [](double value) { return std::abs(value) < FLT_MIN; });
}

AttitudeValues convertAttitude(const AttitudeValues& values, AttitudeForm from, AttitudeForm to,
                               const ALIGN& align) {
    if (isNullAttitude(from, values)) {
        AttitudeValues null;
        null.fill(std::numeric_limits<double>::quiet_NaN());
        return null;
    }
    // A pointing that stays one skips the quaternion, so a roll of 370 comes back as 370.
    const bool isSame = from == AttitudeForm::pointing && to == from;
    return isSame ? values : fromQuat(toQuat(values, from, align), to, align);
}

}  // namespace attitudeform
