/// Names for stretches of an orbit: the day and a count within it. The conventions of all functions
/// are in kelvaro.h.
#pragma once

#include "atorbit.h"

#pragma GCC visibility push(default)
extern "C" {

// The day as yymmdd, and how often the satellite has passed its ascending node since midnight, in 9
// bytes. Status -3 when the count doesn't fit; the text is cut then. The place of the day's first
// node is kept for the process: other elements count from another day on.
int atPathNum(double mjd, char* text);
int atPathNum3(const AtOrbElem3* elements, double mjd, char* text);

// The day as yymmdd, the number of the ground station's pass nearest to the time, and 00, in 11
// bytes. A pass belongs to the day in which it begins; 00 on a day without any, and for a satellite
// that never sets. Always 0.
int atPathNumRVD(double mjd, char* text);
int atPathNumRVD3(const AtOrbElem3* elements, double mjd, char* text);
}
#pragma GCC visibility pop
