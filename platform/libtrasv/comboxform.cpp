/*
 * Wraps one linear transform that lives and dies with its combo.
 */
#include "comboxform.h"

COMBOXFORM* allocateComboXform() { return new COMBOXFORM{allocateXform2d()}; }

// The linear part goes first, since its only pointer here is lost with the combo.
void destroyComboXform(COMBOXFORM* combo) {
    if (!combo) return;
    destroyXform2d(combo->linear);
    delete combo;
}

// The result replaces the operand it was read from.
void applyXform2dAfterComboXform(COMBOXFORM* combo, const XFORM2D* next) {
    combineXform2ds(combo->linear, combo->linear, next);
}

int invertComboXform(COMBOXFORM* inverse, const COMBOXFORM* combo) {
    return invertXform2d(inverse->linear, combo->linear);
}

void applyComboXform(const COMBOXFORM* combo, double* xOut, double* yOut, double x, double y) {
    applyXform2dToContinuousCoords(combo->linear, xOut, yOut, x, y);
}
