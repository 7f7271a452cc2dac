/// Images of the coded-mask telescope: their FITS files, rebinning, convolution, distortion maps.
///
/// Status values are those of CFITSIO; functions that find a non-zero one return it at once. Errors
/// are also written to the standard error stream. The program that loads this library supplies
/// srdft2d.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

// --- Images ---

/* Pixels are stored row after row. Undefined times, in seconds, are -1e307. */
typedef struct image_record {
    int naxis;
    long nx, ny;  /* columns, rows */
    int datatype; /* of its source: BITPIX, or the column's type; 0 for one made in memory */
    int flags;    /* 1: it owns the pixels; 2: they hold a Fourier transform */
    float* data;
    float** rows;
    float *fft_work, *fft_table;
    int nfft_index;
    int* fft_index;
    char bunit[80];
    float nullval;
    double tstart, tstop, telapse, ontime, exposure;
} image_record;

/* An image on the caller's pixels, or with its own, which are 0. Null when it can't be made. */
image_record* image_init(int nx, int ny, float* buffer);
void image_free(image_record* image);
/* Copies unit, null value and times. Returns 0, or -1 for a null argument. */
int image_copyinfo(image_record* dest, const image_record* src);
image_record* image_copy(const image_record* src);

// --- Files ---

/* Reads the imgnum-th image of a file, or for -1 the next one from the present HDU on. Where a
   table stands before all images, its rows are the images, in colname or else the last column of
   images. Undefined pixels become *nulval, without it NaN. Null without an error: there is no such
   image. */
image_record* image_read_i(fitsfile* fptr, int imgnum, const char* colname, float* nulval,
                           int* anynul, int* status);
image_record* image_read(fitsfile* fptr, int* status);
/* How many there are to choose from. hdutype may be null. */
int image_nimages(fitsfile* fptr, int* hdutype, int* status);

/* Opens a file to append images to, or creates it. */
int image_append(fitsfile** fptr, const char* filename, int append, int* status);
/* Appends the pixels; those equal to the null value are stored as undefined. */
int image_write(fitsfile* fptr, const image_record* image, int* status);
/* Writes unit and times, as far as they are known. */
int image_writeinfo(fitsfile* fptr, const image_record* image, int* status);
/* Copies the cards of CFITSIO's classes from minclass on, but for those that CFITSIO refuses. */
int image_copykeyclasses(fitsfile* dest, fitsfile* src, int minclass, int copycomments,
                         int* status);
int image_copykeys(fitsfile* dest, fitsfile* src, int* status);

/* The keywords of one axis; alt is the letter of an alternate coordinate system, or "". Texts may
   be null. */
int write_wcsaxis(fitsfile* fptr, int axis, const char* alt, const char* wcsname, const char* wcsty,
                  const char* ctype, double crpix, double cdelt, double crval, const char* cunit,
                  int* status);
int read_wcsaxis(fitsfile* fptr, int axis, const char* alt, char* wcsname, char* wcsty, char* ctype,
                 double* crpix, double* cdelt, double* crval, int* status);
/* Whether a unit is that of a count rate. */
int is_units_rate(const char* units);

// --- Operations ---

/* Distributes pixels on a grid of other pixels, by the part of each that they cover. A pixel's left
   edge, i, comes to i xscale + xoff. What lies outside is lost. Returns 0. */
int rescalearr(const float* src, int nx, int ny, int stride, int nrows_src, float* dst,
               float xscale, float yscale, float xoff, float yoff, int nx_out, int ny_out);
image_record* image_rescale(const image_record* src, int nx_out, int ny_out, float xscale,
                            float yscale, float xoff, float yoff);
/* Takes their mean from the pixels whose mask isn't 0. */
void image_balance(image_record* image, const image_record* mask);

/* A power of two that is greater than n, but for 2; 0 when there is none. */
unsigned image_next2pown(unsigned n);
/* Transforms an image whose sides are powers of two, or transforms it back. */
void image_fft(image_record* image);
/* Multiplies transforms: out = a conj(b). */
void image_cmult(image_record* out, const image_record* a, const image_record* b);
/* The image convolved with a kernel. *kcache, which begins as null, keeps the kernel's transform
   for images of the same size; the caller frees it. */
image_record* image_convolve(const image_record* image, const image_record* kernel,
                             image_record** kcache);

/* Mark the gaps of the detector plane. */
void image_mkdetgaps_val(image_record* image, float value);
void image_mkdetgaps(image_record* image);
/* An image, as large as like or of the given size, with 1 for each detector and 0 in the gaps. */
image_record* image_mkdetmask(const image_record* like, int nx, int ny);
/* Rounds pixels to nbits significant bits (method 2) or to nbits below their errors (method 1), so
   that they compress better. errors may be null. Returns 0, or -1 for another method. */
int image_stripbits(int nbits, image_record* image, const image_record* errors, int method,
                    float nullval);

// --- Interpolation ---

typedef struct imageinterp_state {
    long npts;
    int method;
    long nslots; /* pixels for each position */
    long nvalid;
    long *index, *valid;
    float* weight;
} imageinterp_state;

/* Prepares for npts pairs of coordinates, which count pixels from 1: the nearest pixel (method 1)
   or between four (method 2). The last column and row can't be used. Returns a status. */
int imageinterp_init(long nx, long ny, const double* xy, long npts, int method, int, double,
                     imageinterp_state* state);
/* The null value stands for positions outside the image or beside an undefined pixel. */
int imageinterp_apply(const float* image, float* out, const imageinterp_state* state,
                      float nullval);
int imageinterp_free(imageinterp_state* state);

typedef struct distortion_map {
    int naxis;
    long naxes[10];
    char ctype1[80], ctype2[80];
    double crpix1, cdelt1, crval1;
    double crpix2, cdelt2, crval2;
    float nullval;
    float *xshift, *yshift;
} distortion_map;

/* The caller frees the map with free(). */
int read_distortmap(const char* filename, distortion_map** map, int* status);
/* Adds the map's shifts to a point (direction 1) or subtracts them. Where they aren't known, the
   result is off by 1e37. */
int distortmap_coco1(const distortion_map* map, double* xout, double* yout, int direction, double x,
                     double y);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
