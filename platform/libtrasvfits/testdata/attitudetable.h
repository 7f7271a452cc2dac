#pragma once

#include <vector>

#include "testing/fitstable.h"

/// Where the satellite's z axis points and the position angle of its y axis, from north through
/// east; degrees.
struct Direction {
    double ra, dec, roll = 0;
};

/// The quaternion of the rotation from the celestial to the satellite frame, scalar part last.
std::vector<double> quaternionOf(const Direction& direction);

struct Attitude {
    double time;
    Direction direction;
};

/// A table ATTITUDE with the columns QPARAM, EULER and POINTING, all for the same attitudes.
/// POINTING is for an alignment that turns nothing and has roll sign -1. Keywords can be replaced
/// with key().
FitsTable attitudeTable(const std::vector<Attitude>& attitudes);
