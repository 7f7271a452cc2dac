/*
 * Turns attitudes into pointings in degrees and back, under a given alignment. The arithmetic sits
 * in trasv::toPointing and trasv::toQuaternion, and the C functions hand their arguments on to
 * these two. One direction applies the alignment's quat and the other its inverse, so a round trip
 * holds only while the two members match.
 */
#include "pointing.h"

#include <cmath>

#include "allocate.h"
#include "arithmetic/angles.h"

ALIGN* allocateDefaultAlign() {
    return trasv::allocate(ALIGN{rotation::identity, rotation::identity, 1, 0});
}
// Matches the malloc in trasv::allocate.
void destroyAlign(ALIGN* align) { std::free(align); }
void copyAlign(ALIGN* copy, const ALIGN* align) { *copy = *align; }

// Going through a unit quaternion and back gives a true rotation. A matrix that differs from it by
// 1e-4 or more in some element, such as a scaled or mirrored one, is refused before align is
// touched.
int setAlignMatrix(ALIGN* align, const ROTMATRIX* matrix) {
    const QUAT quat = toQuaternion(*matrix).normalized();
    const ROTMATRIX rotation = toMatrix(quat);
    // The comparison is negated so that NaN, which fails every comparison, is refused too.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)  // calibration files round their elements to a few digits
            if (!(std::abs(rotation[i][j] - (*matrix)[i][j]) < 1e-4)) return 1;
    align->quat = quat;
    align->inverse = quat.inverse();
    return 0;
}

void printAlign(const ALIGN* align, FILE* stream) {
    const ROTMATRIX matrix = toMatrix(align->quat);
    std::fprintf(stream, "alignment matrix:\n");
    for (const auto& row : matrix.elem)
        std::fprintf(stream, "  %18.15f %18.15f %18.15f\n", row[0], row[1], row[2]);
    std::fprintf(stream, "roll sign: %d\nroll offset: %.15g deg\n", align->roll_sign,
                 align->roll_offset);
}

POINTING* allocatePointing() { return trasv::allocate(POINTING{}); }
void destroyPointing(POINTING* pointing) { std::free(pointing); }
void setPointing(POINTING* pointing, double ra, double dec, double roll) {
    *pointing = {ra, dec, roll};
}
void printPointing(const POINTING* pointing, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g", pointing->ra, pointing->dec, pointing->roll);
}

// The alignment follows the attitude, which gives the focal plane's axes. Theta is the angle of
// the z axis from the north pole, hence the 90 - theta for the declination.
POINTING trasv::toPointing(const QUAT& q, const ALIGN& align) {
    const EULER e = toEulerAngles(q.then(align.quat));
    const double positionAngle = 90 - angles::degrees(e.psi);  // of the plane's y axis
    // With psi at 60 degrees the position angle is 30. Without an offset, roll sign -1 gives roll
    // 30, while roll sign 1 gives -30, which is wrapped to 330.
    const double roll = -align.roll_sign * positionAngle - align.roll_offset;
    return {angles::wrapped(angles::degrees(e.phi), 360), 90 - angles::degrees(e.theta),
            angles::wrapped(roll, 360)};
}

QUAT trasv::toQuaternion(const POINTING& pointing, const ALIGN& align) {
    // Solves the roll equation of toPointing for the position angle. This works because roll_sign
    // is 1 or -1 and so is its own reciprocal.
    const double positionAngle = -align.roll_sign * (pointing.roll + align.roll_offset);
    const EULER e{angles::radians(pointing.ra), angles::radians(90 - pointing.dec),
                  angles::radians(90 - positionAngle)};
    // Takes off the alignment that toPointing puts on, leaving the satellite's attitude.
    return toQuaternion(e).then(align.inverse);
}

void convertQuatToPointing(POINTING* pointing, const QUAT* q, const ALIGN* align) {
    *pointing = trasv::toPointing(*q, *align);
}
void convertEulerToPointing(POINTING* pointing, const EULER* e, const ALIGN* align) {
    *pointing = trasv::toPointing(toQuaternion(*e), *align);
}
void convertPointingToQuat(QUAT* q, const POINTING* pointing, const ALIGN* align) {
    *q = trasv::toQuaternion(*pointing, *align);
}
void convertPointingToEuler(EULER* e, const POINTING* pointing, const ALIGN* align) {
    *e = toEulerAngles(trasv::toQuaternion(*pointing, *align));
}
void convertQuatToRADecRoll(const ALIGN* align, double* ra, double* dec, double* roll,
                            const QUAT* q) {
    const POINTING pointing = trasv::toPointing(*q, *align);
    *ra = pointing.ra;
    *dec = pointing.dec;
    *roll = pointing.roll;
}
void convertRADecRollToQuat(const ALIGN* align, QUAT* q, double ra, double dec, double roll) {
    *q = trasv::toQuaternion({ra, dec, roll}, *align);
}
