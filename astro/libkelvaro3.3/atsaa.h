/// Outlines of the South Atlantic Anomaly, where trapped particles disturb the instruments. The
/// conventions of all functions are in kelvaro.h.
#pragma once

#include "atvector.h"

#pragma GCC visibility push(default)
extern "C" {

// inside becomes 1 or 0 for a longitude from -pi up to 3 pi; the result is 0.
int atBrazil(int* inside, double longitude, double latitude);
int atWQJBrazil(int* inside, double longitude, double latitude);
int atSTTBrazil(int* inside, double longitude, double latitude);
int atJQTBrazil(int* inside, double longitude, double latitude);

/// One of the outlines above, numbered from 0 in their order. -1, and outside, for another number.
int atSAA(int outline, const AtPolVect* position, int* inside);
}
#pragma GCC visibility pop
