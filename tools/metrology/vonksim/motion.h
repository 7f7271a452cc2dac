#pragma once

#include "arithmetic/plane.h"

namespace vonksim {

/// One periodic part of the motion.
struct MotionTerm {
    double omega = 0;           ///< radians a second
    plane::Vector amplitude;    ///< mm
    double twistAmplitude = 0;  ///< thousandths of a radian
};

struct MotionModel {
    int type = 0;  ///< 1 to 3; others don't move
    MotionTerm first, second;
};

/// Where the optical bench is against its place at rest.
struct Motion {
    plane::Vector shift;  ///< mm
    double twist = 0;     ///< radians
};

Motion EOBmotion(const MotionModel& model, double time);

}  // namespace vonksim
