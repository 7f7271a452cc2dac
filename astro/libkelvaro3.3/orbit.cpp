/*
 * Finds a satellite's position from its orbital elements. The elements are advanced by the days
 * since their epoch, Kepler's equation gives the place in the orbit's plane, and atOrbPlane turns
 * that into the frame of the elements. One template serves both the process-wide atElement and a
 * caller's own record.
 */
#include <cmath>

#include "atorbit.h"

namespace {

void turn(double angle, double& x, double& y) {
    const double sine = std::sin(angle), cosine = std::cos(angle), oldX = x;
    x = oldX * cosine - y * sine;
    y = oldX * sine + y * cosine;
}

/// For both kinds of records.
template <typename Elements>
int findPosition(const Elements& elements, double mjd, AtVect* position) {
    const double days = mjd - elements.epochMjd;
    const double axis = elements.semiMajorAxis + elements.semiMajorAxisRate * days;
    // The mean motion is in radians per minute, hence the 1440. Its rate is per day and counts
    // half, as the motion grows evenly from the epoch on.
    const double meanAnomaly =
        elements.meanAnomaly +
        1440 * days * (elements.meanMotion + 0.5 * elements.meanMotionRate * days);
    const double e = elements.eccentricity;
    double anomaly = 0;
    atKepler(meanAnomaly, e, &anomaly);
    const AtVect inPlane{axis * (std::cos(anomaly) - e),
                         axis * std::sqrt(1 - e * e) * std::sin(anomaly), 0};
    return atOrbPlane(&inPlane, elements.perigee + elements.perigeeRate * days,
                      elements.ascNode + elements.ascNodeRate * days, elements.inclination,
                      position);
}

}  // namespace

int atOrbPlane(const AtVect* x, double perigee, double ascNode, double inclination, AtVect* y) {
    *y = *x;
    // Turns don't commute: perigee, inclination, node is the only order that fits these angles.
    turn(perigee, y->x, y->y);
    turn(inclination, y->y, y->z);
    turn(ascNode, y->x, y->y);
    return 0;
}

int atSatPos(double mjd, AtVect* position) { return findPosition(atElement, mjd, position); }

int atSatPos3(const AtOrbElem3* elements, double mjd, AtVect* position) {
    return findPosition(*elements, mjd, position);
}

int atElementTime3(const AtOrbElem3* elements, double* epoch, double* nextEpoch) {
    *epoch = elements->epochMjd;
    *nextEpoch = elements->nextEpochMjd;
    return 0;
}
