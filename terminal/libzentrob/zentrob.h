/// Images on the plot package's devices, with one transfer function more than the package has: by a
/// table of levels. Arguments go by address; lengths of texts follow by value.
#pragma once

#pragma GCC visibility push(default)

/// The levels between which the colours change, rising or falling.
struct LevelBlock {
    int count;
    float values[256];
};
struct ColourBlock {
    int unused;
    int null;  ///< colour index of pixels without a value, when levels give the colours
};

extern "C" {
__attribute__((weak)) LevelBlock level_;
__attribute__((weak)) ColourBlock coldefn_;
/// The last message about levels and colours.
__attribute__((weak)) char zwritebuf_[255];

// The open device; 1 for yes.

int isdisplay_();
int ishardcopy_();
int ismouse_();
/// World coordinates of a place on the page, whose sides run from 0 to 1.
void ndc2wor_(const float* xPage, const float* yPage, float* x, float* y);

/// After how many of the table's values x comes, in the table's direction.
int location_(const float* table, const int* count, const float* x);
/// Keeps colours for so many levels, fewer where the device lacks them.
void pg_setcir_(int* levelCount);
/// Gives the first image colour to the count after it.
void pgfillbg_(const int* count);
void pgsetlevs_(const int* count, const float* levels);
/// status is 1 where there are none.
void pggetlevs_(int* count, float* levels, int* status);

/// 0 linear, 1 logarithmic, 2 square root, 10 by levels.
void xpgsitf_(const int* function);
/// Draws columns i1 to i2 of rows j1 to j2, counted from 1. Column i of row j has its centre at
/// x = place[0] + place[1] i + place[2] j and y = place[3] + place[4] i + place[5] j. lowest and
/// highest get the first and the last image colour.
void xpgimag_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place);

// The same with the place in device pixels, the colour range and the transfer function: on any
// device, on one that takes images, and on one that takes lines of pixels.

void xgrimg0_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function);
void xgrimg1_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function);
void xgrimg2_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function);
}
#pragma GCC visibility pop
