/*
 * Gives callers attitude matrices from quaternions, turns vectors with them, and tells where their
 * axes point. Callers hold a matrix as nine floats in column order, while attitudeMatrix gives
 * rows; ColumnMajor, with indices from 1, stands between the two. ck_quats_ measures how far a
 * spread of quaternions moves the first axis.
 */
#include "attitudes.h"

#include <algorithm>
#include <cmath>

#include "attitudematrix.h"
#include "cfaces/cfaces.h"

using cfaces::ColumnMajor;

void qvzamat_(const float* quaternion, float* matrix) {
    const qvz::Matrix<float> found =
        qvz::attitudeMatrix<float>({quaternion[0], quaternion[1], quaternion[2], quaternion[3]});
    const ColumnMajor out(matrix, 3);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) out(i + 1, j + 1) = found[i][j];
}

void qvztoirf_(const float* matrix, const float* vector, float* result, const int* direction) {
    if (*direction != 1 && *direction != -1) return;
    const ColumnMajor in(matrix, 3);
    // Gathered apart, so vector and result may be the same array. Direction 1 applies the matrix,
    // -1 its transpose, which undoes a rotation.
    float rotated[3] = {};
    for (int i = 1; i <= 3; ++i)
        for (int j = 1; j <= 3; ++j)
            rotated[i - 1] += (*direction == 1 ? in(i, j) : in(j, i)) * vector[j - 1];
    std::copy_n(rotated, 3, result);
}

void qvzpnt_rd_(const float* matrix, float* pointing) {
    const ColumnMajor in(matrix, 3);
    for (int i = 1; i <= 3; ++i) {
        const std::array<float, 3> axis{in(i, 1), in(i, 2), in(i, 3)};
        // Axis 1 goes to places 0 and 3, axis 3 to places 2 and 5.
        pointing[i - 1] = qvz::rightAscension(axis);
        pointing[i + 2] = qvz::declination(axis);
    }
}

void qvzpnt_xyz_(const float* matrix, float* copy) { std::copy_n(matrix, 9, copy); }

void ck_quats_(const float* mean, const double* spread, float* angle) {
    // In single precision, less than 50 arcseconds would be nothing.
    using Axis = std::array<double, 3>;
    const auto axisAt = [&](int sign) {
        qvz::Quaternion<double> end;
        for (int i = 0; i < 4; ++i) end[i] = mean[i] + sign * spread[i];
        return qvz::attitudeMatrix(end)[0];
    };
    const Axis above = axisAt(1), below = axisAt(-1);
    constexpr double unit = qvz::degreesPerRadian;
    const double dec1 = qvz::declination(above) / unit, dec2 = qvz::declination(below) / unit;
    const double apart = (qvz::rightAscension(above) - qvz::rightAscension(below)) / unit;
    // Rounding can push the cosine of nearly equal directions just past 1, where acos would give
    // NaN; hence the clamp below.
    const double cosine =
        std::cos(dec1) * std::cos(dec2) * std::cos(apart) + std::sin(dec1) * std::sin(dec2);
    *angle = static_cast<float>(unit * std::acos(std::clamp(cosine, -1.0, 1.0)));
}
