/// Makes images of the calorimeter's events, in which each event covers what its pixel covers.
#pragma once

#include <fitsio.h>

#include <string>

#include "footprintimage.h"
#include "pranzel.h"

struct ImageMakerParams {
    std::string image_type;
    bool is_det, is_foc, is_sky;
    std::string eventext, eventfile, teldef, outfile;
    std::string timecol = "TIME";
    double crpix[2], crval[2], cdelt[2];  ///< of the axes, as the event table tells them
    double crota = 0;                     ///< the same of the sky's rotation, in degrees
};

/// What an image of the sky is made of.
struct ImageInfo {
    const ImageMakerParams* params;
    teldef_coord_record* teldef;
    FootprintImage* image;
};

#pragma GCC visibility push(default)
extern "C" {

/// The program: reads the parameters and writes the image. Returns 0, 101 for an unknown kind of
/// image, 100 for a telescope definition that can't be read, or CFITSIO's status.
int zhvimage();

// The parts of zhvimage. They tell what fails, and put one of these numbers into status, or return
// it. What they return is the caller's, with releaseInfo, releaseImage and delete.

ImageMakerParams* readParam(int* status);
int readImageScaleParams(ImageMakerParams* params, fitsfile* events,
                         const teldef_coord_record* teldef);
ImageInfo* createInfo(const ImageMakerParams* params, fitsfile* events, int* status);
void releaseInfo(ImageInfo* info);

// Footprints: x and y get five values each, as the first corner is repeated. They are in the
// image's coordinates, in which pixels count from 1.
/// In detector (mode 0) or focal-plane coordinates (mode 1).
void zhv_cornercoord(const teldef_coord_record* teldef, int pixel, int mode, double* x, double* y);
/// Around a place on the sky, turned by an angle in degrees.
void zhv_skycornercoord(const teldef_coord_record* teldef, int pixel, double* x, double* y,
                        double skyX, double skyY, double angle);

FootprintImage* zhv_det_image(ImageMakerParams* params, fitsfile* events, int* status);
FootprintImage* zhv_sky_image(ImageMakerParams* params, fitsfile* events, int* status);

// For CFITSIO's iterator.
int accumulate_histogram(long rows, long offset, long first, long count, int columns,
                         iteratorCol* table, void* histogram);
int paint_sky_pixels(long rows, long offset, long first, long count, int columns,
                     iteratorCol* table, void* info);

/// A new file with the image, the keywords that describe the events and their good-time intervals.
int writeImageToFITSfile(const FootprintImage* image, const char* filename, fitsfile* events,
                         const ImageMakerParams* params);
}
#pragma GCC visibility pop
