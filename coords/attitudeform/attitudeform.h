/// Attitudes as tables and parameters hold them: a quaternion with its scalar part last, z-y-z
/// Euler angles, or a pointing with right ascension, declination and roll. Angles are in degrees.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "pointing.h"

namespace attitudeform {

enum class AttitudeForm { quat = 1, euler = 2, pointing = 3 };
inline constexpr AttitudeForm attitudeForms[] = {AttitudeForm::quat, AttitudeForm::euler,
                                                 AttitudeForm::pointing};

/// QUAT, EULER or POINTING, in any letter case; nothing for another name.
std::optional<AttitudeForm> findAttitudeForm(const std::string& name);
const char* nameOf(AttitudeForm form);
int elementCount(AttitudeForm form);

/// As many values as the form has elements.
using AttitudeValues = std::array<double, 4>;

/// A quaternion of zeros, a declination beyond the poles or a missing value.
bool isNullAttitude(AttitudeForm form, const AttitudeValues& values);
/// The same attitude in another form; NaN for a null one. Only pointings depend on the alignment.
/// In its own form a quaternion gets unit length, Euler angles come into their ranges, and a
/// pointing stays as it is.
AttitudeValues convertAttitude(const AttitudeValues& values, AttitudeForm from, AttitudeForm to,
                               const ALIGN& align);

}  // namespace attitudeform
