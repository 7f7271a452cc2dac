/// The attitude as the library's own loops use it.
#pragma once

#include "arithmetic/rotation.h"
#include "arithmetic/vector3.h"

namespace morquet {

struct Direction {
    double ra, dec;

    vector3::Vector vector() const;
};
/// The right ascension is in [0, 2 pi), and 0 at a pole.
Direction directionOf(const vector3::Vector& vector);
double separation(const Direction& a, const Direction& b);

/// The telescope's axes in the sky at a moment.
class TelescopeFrame {
public:
    explicit TelescopeFrame(const double* quaternion);

    /// From the axis, and around it from x towards y.
    struct PolarAngles {
        double theta, phi;
        bool isDegenerate;
    };
    PolarAngles polarAngles(const Direction& direction) const;
    /// Where the telescope looks.
    Direction axis() const { return directionOf({fromSky_[2][0], fromSky_[2][1], fromSky_[2][2]}); }

    double roll = 0;  ///< from -pi to pi
    bool isDegenerate = false;

private:
    rotation::Matrix fromSky_;
};

/// The attitude matrix. A quaternion of another length than 1 gives a matrix of another length.
rotation::Matrix directionCosines(const double* quaternion);

struct FlaggedAngles : rotation::EulerAngles {
    bool isDegenerate;
};
FlaggedAngles eulerAngles(const rotation::Matrix& matrix);

}  // namespace morquet
