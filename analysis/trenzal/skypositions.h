/// Right ascensions and declinations as texts, and their aberration.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The offsets that the Earth's motion gives a position, and the Sun's ecliptic longitude, all in
/// radians. t is in seconds since 1993-01-01.
void Aberration(double t, double ra, double dec, double* dra, double* ddec, double* lon);

// Degrees as texts, in a buffer that the next call changes.
const char* AlphaStr(double ra);   ///< 12h00m00.0s
const char* DeltaStr(double dec);  ///< +45o30'00"

// The reverse; degrees with a decimal point are understood too. *ok becomes 1, or 0 for another
// form.
double Alpha2DecimalDeg(const char* text, int* ok);
double Delta2DecimalDeg(const char* text, int* ok);
}
#pragma GCC visibility pop
