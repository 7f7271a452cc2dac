/*
 * Fills one EhkRow for each call of compute from inputs and a flight that it refers to but doesn't
 * own, so both must outlive it; calls go in row order.
 */
#pragma once

#include "daynight.h"
#include "ehktable.h"
#include "flight.h"

/// Computes the rows of the table, one after the other.
class Housekeeping {
public:
    Housekeeping(const Param& par, Inputs& inputs, const Flight& flight)
        : par_(par), inputs_(inputs), flight_(flight) {}

    void compute(const RowTime& rowTime, EhkRow& row);

private:
    void addPointing(const QUAT& quaternion, EhkRow& row);
    void addOpticalAxes(const QUAT& quaternion, EhkRow& row);
    void addRigidities(const AtVect& position, const AtPolVect& earthFixed, double mjd,
                       EhkRow& row);

    const Param& par_;
    // Not const: compute updates the SAA records and moves the TelDef's sky centre.
    Inputs& inputs_;
    const Flight& flight_;
    DayNightTransitions dayNight_;
};

/// a - b within (-180, 180]; degrees.
double angleDifference(double a, double b);
