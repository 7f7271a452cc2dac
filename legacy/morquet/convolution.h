/// Blurring images as the gas imager does, by Fourier transforms.
///
/// Matrices are those of arrays.h, with indices from 1 on. Sides are powers of 2 from 2 on; the
/// convolutions end the process for others.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Turns nn[1] x ... x nn[ndim] complex values into their sums of exp(isign 2 pi i j k / nn),
/// without a factor. The last index runs fastest.
void fourn_dbl(double* data, const unsigned long* nn, int ndim, int isign);
/// With isign = 1, real data become the complex values of all row frequencies and of the column
/// frequencies below ncols / 2; those of ncols / 2 go to speq. With -1, these become the data times
/// nrows * ncols / 2.
void fft2d(double** data, double* speq, unsigned long nrows, unsigned long ncols, int isign);

/// Both images go on at the opposite edge. With a centre of b at nrows / 2 and ncols / 2, a stays
/// in its place.
void fftcnv(double** a, double** b, int nrows, int ncols, double** out);
/// Blurs an image whose row index runs fastest, by what the imager does to photons in its centre.
/// Ends the process for energies that have no image.
void kzhcnv(int nrows, int ncols, double* image, double energy, double pixel, double unused);
void kzhcnv_(const double* energy, const int* nrows, const int* ncols, double* image,
             const double* pixel, const double* unused);
}
#pragma GCC visibility pop
