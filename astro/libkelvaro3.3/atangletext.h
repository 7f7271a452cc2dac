/// Sky angles as catalogues write them: hours and degrees with minutes and seconds, as records and
/// as text. The conventions of all functions are in kelvaro.h.
#pragma once

#include "atvector.h"

struct AtRightAscension {
    unsigned hour, min;
    double sec;
};

/// The sign, 1 or -1, counts for all three magnitudes.
struct AtDeclination {
    int sign;
    unsigned deg, min;
    double sec;
};

struct AtPolVect60 {
    AtRightAscension ra;
    AtDeclination dec;
};

#pragma GCC visibility push(default)
extern "C" {

// Right ascensions must lie in [0, 360) degrees. Seconds are the exact rest, up to just under 60;
// they are never rounded into the minutes.
void atDegToRA(double degrees, AtRightAscension* ra);
void atRadianToRA(double radians, AtRightAscension* ra);
void atDegToDec(double degrees, AtDeclination* dec);
void atRadianToDec(double radians, AtDeclination* dec);
double atRAToRadian(AtRightAscension ra);
double atDecToRadian(AtDeclination dec);

/// Reads "12h34m56.7s", of which any part may be missing, or a plain number of degrees. What can't
/// be read counts as 0.
double atParseRAToRadian(const char* text);
/// The same with "-12d34m56.7s"; a minus sign counts only as the first character.
double atParseDecToRadian(const char* text);

/// Leaves the radius as it is.
int atConvPol(const AtPolVect60* p, AtPolVect* polar);
int atPol60ToVect(const AtPolVect60* p, AtVect* x);
/// -1 for the zero vector, whose angles are 0.
int atVectToPol60(const AtVect* x, AtPolVect60* p);
}
#pragma GCC visibility pop
