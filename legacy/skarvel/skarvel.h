/// An archive of sky data from a collimated detector on a spinning satellite: its numbered boxes of
/// galactic coordinates, the collimator's response, dates and frames. Angles are in degrees where
/// nothing else is said.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// --- Boxes. They are numbered from the galactic south pole to the north one, and in each band of
// two degrees from longitude 180 downwards. ---

/// 0 for a position that isn't a number.
void getboxnum_(const float* l, const float* b, int* box);
/// Also the box's centre, for latitudes from -48 up to 48. Elsewhere it writes an error, the box is
/// 0 and the centre stays as it was.
void boxnumbers_(const float* l, const float* b, int* box, float* centreL, float* centreB);
/// The numbers of all boxes in a square that reaches size to each side, in rising order.
void finddata_(const float* l, const float* b, const float* size, int* count, int* boxes);
/// The boxes at the points of a grid of two degrees between two corners, which are put in rising
/// order. boxes, centresL and centresB have room for 400 points; a larger grid writes an error and
/// gives as many whole rows as fit.
void findmaps_(float* l1, float* b1, float* l2, float* b2, int* count, int* boxes, float* centresL,
               float* centresB, int* pointsPerRow, int* rows);

/// In rising order.
void sortbox_(int* boxes, const int* count);
/// Puts four columns of 4-byte values into the rising order of their keys.
void sortdata_(double* keys, void* a, void* b, void* c, void* d, const int* count);
void swapint_(int* x, int* y);
void swapreal_(float* x, float* y);
void swapdouble_(double* x, double* y);

// --- Collimator ---

/// The angle between two directions, and the position angle of the second seen from the first, from
/// north towards rising right ascension.
void azim_(const float* ra0, const float* dec0, const float* ra, const float* dec, float* azimuth,
           float* distance);
/// The satellite's spin pole on a modified Julian date. Before and after the years that it was
/// measured it stays where it was on the first and last day.
void pole_(const double* mjd, float* ra, float* dec);
/// The response, from 0 to 1, to a source at (ras, decs) while the detector points to (rap, decp)
/// and scans across 360 / n degrees. poleAzimuth is the spin pole's position angle seen from the
/// source. With check other than 0 a source farther away than rmax gives 0.
void colcalc_(const float* rmax, const int* check, float* response, const float* ras,
              const float* decs, const float* rap, const float* decp, const float* poleAzimuth,
              const float* poleDistance, const float* n);
/// The same on a date, with the check.
void colresp_(const double* mjd, const float* rmax, float* response, const float* ras,
              const float* decs, const float* rap, const float* decp, const float* n);
/// Takes the background off a rate and gives its variance: a constant one (mode 1), or one that
/// also varies with the period (mode 2). Others change nothing.
void background_(float* rate, const float* model, const float* variances, float* variance,
                 const int* mode, const int* day, const float* period);

// --- Dates. A year below 100 counts from 1900. ---

/// The Julian date at the day's begin.
double dmy2jdsub_(const int* year, const int* month, const int* day, double* jd);
/// Year, month, day, hour, minute and second, to the nearest second. Zeros where the year doesn't
/// fit.
void jd2dmysub_(const double* jd, short* date);
void ut2jd_(double* jd, const int* year, const int* month, const int* day, const int* hour,
            const int* minute, const float* second);
void jd2ut_(const double* jd, int* year, int* month, int* day, int* hour, int* minute,
            float* second);
/// From the day of the year, from 1 on, and the second of the day.
double julian_(const int* year, const int* dayOfYear, const float* seconds);

// --- Frames. Directions are cosines; matrices have their rows one after the other. ---

/// The turn Rz(a) Rx(b) Rz(c), with angles in radians.
void matrix_(const double* a, const double* b, const double* c, double* matrix);
/// To the equator of 1950.
void gal2cel_(const double* x, const double* y, const double* z, double* xe, double* ye,
              double* ze);
/// Between the equators of two years.
void pmatrix_(const double* fromYear, const double* toYear, double* matrix);
void precs_(const double* x, const double* y, const double* z, const double* fromYear,
            const double* toYear, double* xp, double* yp, double* zp);
}
#pragma GCC visibility pop
