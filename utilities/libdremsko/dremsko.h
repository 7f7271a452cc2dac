/// Keywords and pixel values of images for the oldest tools, by their calling convention.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Takes the names of the columns that an image was made from, and its coordinates, which go to the
/// block cvalues_ of imagevalues.h, from the header of the image so named. What the header lacks
/// stays as it was, as does everything for a blank name or "-".
void gimgkey_(const char* infile, char* xcolname, char* ycolname, int* status, int infileLength,
              int xcolnameLength, int ycolnameLength);

/// Limits values to what pixels of the type can hold, but for the lowest whole number. Where nulls
/// isn't 0, the value stays.
void ouflow_(double* values, const int* nulls, const int* n, const int* bitpix);
}
#pragma GCC visibility pop
