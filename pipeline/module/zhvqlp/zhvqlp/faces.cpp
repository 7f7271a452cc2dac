/*
 * Translates between callers that pass every argument by address and the typed functions of the
 * quicklook namespace. The helpers in the unnamed namespace build angles, corners, pixel values
 * and images from bare arrays, whose lengths the caller must guarantee, since nothing here can
 * check them. The exported functions then mostly make one quicklook call and write its result back
 * through the output pointers. Nothing is kept between calls. Some arguments are both input and
 * output, and some outputs stay untouched on failure, so callers should set them beforehand.
 */
#include <algorithm>

#include "cfaces/cfaces.h"
#include "countpage.h"
#include "detectorpage.h"
#include "drawing.h"
#include "eventimages.h"
#include "messages.h"
#include "quicklook.h"

using quicklook::CountImage;
using quicklook::CountRange;
using quicklook::EulerAngles;
using quicklook::Window;

namespace {

// Used only for the coordinate grid, which is why that window must be in millimetres. The other
// projections take the focal length from their caller and work in its unit.
constexpr double focalLength = 4500;  // mm

EulerAngles anglesAt(const double* euler) { return {euler[0], euler[1], euler[2]}; }

void store(const vector3::Vector& from, double* to) {
    for (int axis = 0; axis < 3; ++axis) to[axis] = from[axis];
}

quicklook::Corners cornersAt(const float* x, const float* y) {
    quicklook::Corners corners;
    std::copy_n(x, 4, corners.x.begin());
    std::copy_n(y, 4, corners.y.begin());
    return corners;
}

// The values of pixel p are elements 4p to 4p + 3, so pixel 5 starts at element 20. Both arrays
// need 128 values, also for the pixels that aren't in use.
quicklook::PixelCorners allCornersAt(const float* x, const float* y) {
    quicklook::PixelCorners corners;
    for (int pixel = 0; pixel < quicklook::pixels; ++pixel)
        corners[pixel] = cornersAt(x + 4 * pixel, y + 4 * pixel);
    return corners;
}

// The number of values read is the size of PixelValues, so the caller's array must be at least
// that long.
quicklook::PixelValues valuesAt(const float* counts) {
    quicklook::PixelValues values;
    std::copy_n(counts, values.size(), values.begin());
    return values;
}

/// An image that is only read.
CountImage detectorImage(const float* cells) {
    // The cast is needed because the image takes a pointer to writable cells. Hand the result only
    // to code that reads it, as the caller's array is declared constant.
    return {const_cast<float*>(cells), quicklook::detectorSide, quicklook::detectorSide};
}

}  // namespace

void calmat_(const double* v, const double* m, double* out) {
    const cfaces::ColumnMajor<const double> matrix(m, 3);
    // The vector is taken before the first element is written, so out may be the same array as v.
    // It must not overlap m, which is read again for each row.
    const vector3::Vector from = vector3::fromArray(v);
    for (int row = 1; row <= 3; ++row)
        out[row - 1] = vector3::dot({matrix(row, 1), matrix(row, 2), matrix(row, 3)}, from);
}

void rot_z_(const double* v, const double* angle, double* out) {
    store(quicklook::turnAroundZ(vector3::fromArray(v), *angle), out);
}

void rot_y_(const double* v, const double* angle, double* out) {
    store(quicklook::turnAroundY(vector3::fromArray(v), *angle), out);
}

void radec2detxy_(const double* ra, const double* dec, const double* euler, const double* focal,
                  double* x, double* y) {
    // The place comes in the unit of the focal length. An empty result must return before the
    // assignments below, which would otherwise read a place that doesn't exist.
    const auto place = quicklook::placeOf({*ra, *dec}, anglesAt(euler), *focal);
    if (!place) {
        quicklook::reportError("X-rays from behind the detector??");
        quicklook::reportError("Cannot determine the detXY position");
        return;
    }
    *x = place->x;
    *y = place->y;
}

void detxy2radec_(const double* x, const double* y, const double* euler, const double* focal,
                  double* ra, double* dec) {
    const auto direction = quicklook::directionOf({*x, *y}, anglesAt(euler), *focal);
    *ra = direction.ra;
    *dec = direction.dec;
}

void get_angle_(const float* x1, const float* y1, const float* x2, const float* y2, float* angle) {
    *angle = quicklook::segmentAngle(*x1, *y1, *x2, *y2);
}

void get_ra_dec_border_(const double* euler, const double* focal, double* ra, double* dec,
                        const float* xmin, const float* xmax, const float* ymin,
                        const float* ymax) {
    const auto border = quicklook::borderOf({*xmin, *xmax, *ymin, *ymax}, anglesAt(euler), *focal);
    // The border runs through y fastest, which makes y the row of a column-major 3 by 3 array.
    // Element 5, for instance, is the middle x with the largest y: row 3 of column 2.
    for (std::size_t i = 0; i < border.size(); ++i) {
        ra[i] = border[i].ra;
        dec[i] = border[i].dec;
    }
}

void getminmaxradec_(const double* ra, const double* dec, double* ramin, double* ramax,
                     double* decmin, double* decmax) {
    quicklook::Border border;
    // The range depends only on the set of nine directions, not on their order, so a transposed
    // array gives the same result.
    for (std::size_t i = 0; i < border.size(); ++i) border[i] = {ra[i], dec[i]};
    const quicklook::SkyRange range = quicklook::rangeOf(border);
    *ramin = range.ramin;
    *ramax = range.ramax;
    *decmin = range.decmin;
    *decmax = range.decmax;
}

void draw_grid_(const char* kind, const double* euler, const double* focal, const double* value,
                const int* points, const double* low, const double* high, const float* xmin,
                const float* xmax, const float* ymin, const float* ymax, int kindLength) {
    // The text "ra" anywhere in kind, in small letters, chooses a meridian. Whatever else comes in
    // is drawn as a line of declination.
    const bool isMeridian = cfaces::fromPadded(kind, kindLength).find("ra") != std::string::npos;
    quicklook::drawGridLine(
        isMeridian ? quicklook::GridLine::rightAscension : quicklook::GridLine::declination,
        anglesAt(euler), *focal, *value, *points, *low, *high, {*xmin, *xmax, *ymin, *ymax});
}

void draw_coordinate_grids_(const double* euler, const float* xmin, const float* xmax,
                            const float* ymin, const float* ymax) {
    quicklook::drawCoordinateGrid(anglesAt(euler), focalLength, {*xmin, *xmax, *ymin, *ymax});
}

void read_teldef_(const char* file, float* xc, float* yc, int* status, int fileLength) {
    // Corners are read into a local array first, so a failure halfway through the file leaves the
    // caller's arrays as they were.
    quicklook::PixelCorners corners;
    *status = quicklook::readPixelCorners(cfaces::fromPadded(file, fileLength), corners);
    if (*status) return;
    for (const quicklook::Corners& pixel : corners) {
        // The copy returns the position behind the last value written. Each pixel thus advances
        // both pointers by four, giving the layout that allCornersAt reads.
        xc = std::copy(pixel.x.begin(), pixel.x.end(), xc);
        yc = std::copy(pixel.y.begin(), pixel.y.end(), yc);
    }
}

void geteuler_(const char* card, double* euler, int cardLength) {
    if (const auto angles = quicklook::parseEulerAngles(cfaces::fromPadded(card, cardLength)))
        std::ranges::copy(*angles, euler);
}

void geterror_(const char* message, int* result, int messageLength) {
    quicklook::reportError(cfaces::fromPadded(message, messageLength));
    *result = 1;
}

void pixel2position_(float* x, float* y) {
    for (int pixel = 0; pixel < quicklook::pixels; ++pixel) {
        // Elements of the pixels that aren't in use keep what the caller had in them.
        if (!quicklook::isInUse(pixel)) continue;
        x[pixel] = quicklook::boxPlaces()[pixel].x;
        y[pixel] = quicklook::boxPlaces()[pixel].y;
    }
}

void pixel_boundaries_() { quicklook::drawBoxes(); }

void write_nevents_(const int* count, const int* binning, const int* width) {
    quicklook::drawCaption(*count, *binning, *width);
}

void fill_zhv_pixel_(const float* counts, const float* xc, const float* yc) {
    quicklook::fillPixels(valuesAt(counts), allCornersAt(xc, yc));
}

void sort_pixel_(const float* values, int* rank, int* order) {
    constexpr int count = 30;
    std::ranges::copy(quicklook::orderOf({values, values + count}), order);
    // Turns the order round into its inverse: if order[0] is 7, the largest value is element 7 and
    // rank[7] becomes 0. This works because order holds each number from 0 to 29 once.
    for (int place = 0; place < count; ++place) rank[order[place]] = place;
}

void plotdetimage_(const float* counts, const float* xc, const float* yc, const double* euler,
                   const float* det, const int* width, const int* contours, const float* dmin,
                   const float* dmax, const int* isLogarithmic, const int* isSimulated,
                   const int* hasEuler) {
    // The overlay holds only a pointer to this image, so the image has to live until drawDetector
    // returns.
    const CountImage image = detectorImage(det);
    quicklook::DetectorOverlay overlay;
    // Without angles or a simulation the overlay keeps its initial members. The flags count as set
    // for any value but 0.
    if (*hasEuler) overlay.euler = anglesAt(euler);
    if (*isSimulated) overlay.image = &image;
    overlay.smoothWidth = *width;
    overlay.levels = quicklook::levelsOf({*dmin, *dmax}, *contours, *isLogarithmic != 0);
    quicklook::drawDetector(valuesAt(counts), allCornersAt(xc, yc), overlay);
}

// The unnamed arguments, the dimension and the window, aren't read. The image is taken to have 256
// rows and columns whatever the caller passes there.
void plot_contour_(const int*, const float* image, const float* centre, const float* scale,
                   const float*, const float*, const float*, const float*, const int* width,
                   const int* isLogarithmic, const int* levels, const float* low,
                   const float* high) {
    quicklook::drawDetectorContours(
        detectorImage(image), *centre, *scale, *width,
        quicklook::levelsOf({*low, *high}, *levels, *isLogarithmic != 0));
}

void smooth_(float* image, const int* dim, const int* binning, const int* width, float* low,
             float* high) {
    // The second argument is the side in use, the third the distance between rows in the array.
    // With dim 1536 and binning 4, 384 cells of each row are smoothed, while the rows stay 1536
    // elements apart.
    const CountRange range = CountImage(image, *dim / *binning, *dim).smooth(*width);
    *low = range.low;
    *high = range.high;
}

void fillzhvimage_(const int* binning, float* image, const float* xc, const float* yc, float* low,
                   float* high) {
    // The range starts from the caller's values and goes back widened, so that repeated calls
    // gather the range of all footprints. Set low and high before the first call.
    CountRange range{*low, *high};
    // Here xc and yc hold the four corners of a single footprint, not those of all pixels.
    CountImage(image, quicklook::skySide, quicklook::skySide)
        .addFootprint(cornersAt(xc, yc), quicklook::footprintArea(*binning), range);
    *low = range.low;
    *high = range.high;
}

// The z component of the cross product of two plane vectors. It is positive where b lies
// counterclockwise from a: (1, 0) and (0, 1) give 1. Parallel vectors give 0.
float outer_product_(const float* a, const float* b) { return a[0] * b[1] - a[1] * b[0]; }
