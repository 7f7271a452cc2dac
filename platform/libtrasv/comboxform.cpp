#include "trasv.h"

COMBOXFORM* allocateComboXform() { return new COMBOXFORM{new XFORM2D{{{1, 0}, {0, 1}}, 0, 0}}; }

void destroyComboXform(COMBOXFORM* combo) {
    if (!combo) return;
    delete combo->linear;
    delete combo;
}

void applyComboXform(const COMBOXFORM* combo, double* xOut, double* yOut, double x, double y) {
    const XFORM2D& linear = *combo->linear;
    *xOut = linear.rot[0][0] * x + linear.rot[0][1] * y + linear.xshift;
    *yOut = linear.rot[1][0] * x + linear.rot[1][1] * y + linear.yshift;
}
