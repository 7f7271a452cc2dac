/// The coordinate library: transforms between pixel grids.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// x' = rot[0][0] x + rot[0][1] y + xshift, y' = rot[1][0] x + rot[1][1] y + yshift.
struct XFORM2D {
    double rot[2][2];
    double xshift, yshift;
};

/// A transform made of several; the library alone makes and releases them.
struct COMBOXFORM {
    XFORM2D* linear;  ///< the caller fills it in place
};

/// The identity, until the caller changes its linear part.
COMBOXFORM* allocateComboXform();
/// Releases the linear part too; accepts a null pointer.
void destroyComboXform(COMBOXFORM* combo);
/// The outputs may be the variables that the inputs came from.
void applyComboXform(const COMBOXFORM* combo, double* xOut, double* yOut, double x, double y);
}
#pragma GCC visibility pop
