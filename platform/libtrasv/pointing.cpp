#include "pointing.h"

#include <cmath>

#include "allocate.h"
#include "arithmetic/angles.h"

ALIGN* allocateDefaultAlign() { return allocate(ALIGN{{{0, 0, 0, 1}}, {{0, 0, 0, 1}}, 1, 0}); }
void destroyAlign(ALIGN* align) { std::free(align); }
void copyAlign(ALIGN* copy, const ALIGN* align) { *copy = *align; }

int setAlignMatrix(ALIGN* align, const ROTMATRIX* matrix) {
    QUAT quat;
    convertRotMatrixToQuat(&quat, matrix);
    forceRenormalizeQuat(&quat);
    ROTMATRIX rotation;
    convertQuatToRotMatrix(&rotation, &quat);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)  // calibration files round their elements to a few digits
            if (!(std::abs(rotation.elem[i][j] - matrix->elem[i][j]) < 1e-4)) return 1;
    align->quat = quat;
    invertQuat(&align->inverse, &quat);
    return 0;
}

void printAlign(const ALIGN* align, FILE* stream) {
    ROTMATRIX m;
    convertQuatToRotMatrix(&m, &align->quat);
    std::fprintf(stream, "alignment matrix:\n");
    for (const auto& row : m.elem)
        std::fprintf(stream, "  %18.15f %18.15f %18.15f\n", row[0], row[1], row[2]);
    std::fprintf(stream, "roll sign: %d\nroll offset: %.15g deg\n", align->roll_sign,
                 align->roll_offset);
}

POINTING* allocatePointing() { return allocate(POINTING{}); }
void destroyPointing(POINTING* pointing) { std::free(pointing); }
void setPointing(POINTING* pointing, double ra, double dec, double roll) {
    *pointing = {ra, dec, roll};
}
void printPointing(const POINTING* pointing, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g", pointing->ra, pointing->dec, pointing->roll);
}

void convertQuatToPointing(POINTING* pointing, const QUAT* q, const ALIGN* align) {
    QUAT plane;
    productOfQuats(&plane, q, &align->quat);
    EULER e;
    convertQuatToEuler(&e, &plane);
    const double positionAngle = 90 - angles::degrees(e.psi);  // of the plane's y axis
    const double roll = -align->roll_sign * positionAngle - align->roll_offset;
    *pointing = {angles::wrapped(angles::degrees(e.phi), 360), 90 - angles::degrees(e.theta),
                 angles::wrapped(roll, 360)};
}

void convertPointingToQuat(QUAT* q, const POINTING* pointing, const ALIGN* align) {
    const double positionAngle = -align->roll_sign * (pointing->roll + align->roll_offset);
    const EULER e{angles::radians(pointing->ra), angles::radians(90 - pointing->dec),
                  angles::radians(90 - positionAngle)};
    QUAT plane;
    convertEulerToQuat(&plane, &e);
    productOfQuats(q, &plane, &align->inverse);
}

void convertEulerToPointing(POINTING* pointing, const EULER* e, const ALIGN* align) {
    QUAT q;
    convertEulerToQuat(&q, e);
    convertQuatToPointing(pointing, &q, align);
}

void convertPointingToEuler(EULER* e, const POINTING* pointing, const ALIGN* align) {
    QUAT q;
    convertPointingToQuat(&q, pointing, align);
    convertQuatToEuler(e, &q);
}

void convertQuatToRADecRoll(const ALIGN* align, double* ra, double* dec, double* roll,
                            const QUAT* q) {
    POINTING pointing;
    convertQuatToPointing(&pointing, q, align);
    *ra = pointing.ra;
    *dec = pointing.dec;
    *roll = pointing.roll;
}

void convertRADecRollToQuat(const ALIGN* align, QUAT* q, double ra, double dec, double roll) {
    const POINTING pointing{ra, dec, roll};
    convertPointingToQuat(q, &pointing, align);
}
