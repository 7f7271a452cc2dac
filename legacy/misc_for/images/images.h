/// Images of the older tools: their pixels, coordinates and keywords.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Correlates an image with a kernel, whose sizes must be odd. What lies beyond the border is, by
/// the word border, the "CONSTANT", the "NEAREST" pixel, or the image mirrored ("REFLECT") or
/// repeated ("WRAP"). Any other word, like an even size, is an error that leaves result as it was.
/// The work array isn't needed.
void convolve_(const double* image, const int* columns, const int* rows, const double* kernel,
               double* work, const int* kernelColumns, const int* kernelRows, const char* border,
               const double* constant, double* result, int borderLength);

/// Makes the current HDU an image of these sizes and writes its pixels, scaled as its header then
/// tells. An HDU that has a header keeps its other keywords.
void putimage_(const int* unit, const int* bitpix, const int* groupParameters, const int* groups,
               const double* scale, const double* zero, const int* columns, const int* rows,
               const double* image, int* status);

// Between coordinates and pixels, along axis 1 or 2 of the block cvalues_. With isPosition 0 they
// convert lengths.
double datatopix_(const double* value, const int* axis, const int* isPosition);
double pixtodata_(const double* pixel, const int* axis, const int* isPosition);

/// Whether a keyword describes coordinates or optics, by its first five letters.
int goodwcs_(const char* keyword, int length);
/// The BITPIX of a data type such as "REAL" or "16". A blank and "-" leave it as it was. status is
/// 0, or 1 for an unknown type.
void dataty_(const char* type, int* bitpix, int* status, int length);

/// Takes value apart when direction is 1, and else puts it together. A value that is too large for
/// an int stays whole in fraction.
void d2if_(double* value, int* integer, double* fraction, const int* direction);

void initdoublearray_(double* values, const int* count);
void initintarray_(int* values, const int* count);
void initrealarray_(float* values, const int* count);
}
#pragma GCC visibility pop
