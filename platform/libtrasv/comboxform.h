/// Transforms made of several.
#pragma once

#include "xform2d.h"

#pragma GCC visibility push(default)
extern "C" {

/// The library alone makes and releases them.
struct COMBOXFORM {
    XFORM2D* linear;  ///< the caller may fill it in place
};

COMBOXFORM* allocateComboXform();  ///< the identity
void destroyComboXform(COMBOXFORM* combo);

void applyXform2dAfterComboXform(COMBOXFORM* combo, const XFORM2D* next);
/// Non-zero, with the result unchanged, where a transform has no inverse.
int invertComboXform(COMBOXFORM* inverse, const COMBOXFORM* combo);
void applyComboXform(const COMBOXFORM* combo, double* xOut, double* yOut, double x, double y);
}
#pragma GCC visibility pop
