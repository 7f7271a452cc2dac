/// The quick-look plotter and its parts, for callers whose arguments go by address, as
/// platform/cfaces describes them.
///
/// Pixel p of the calorimeter is element p + 1. Corners have four values a pixel, from the
/// detector's centre in detector pixels. Angles are degrees, euler holds three.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The program. Returns 0, or 1 after a failure, which was told.
int zhvqlp_();

// --- Sky and detector ---

/// out = m v, where m has three rows.
void calmat_(const double* v, const double* m, double* out);
void rot_z_(const double* v, const double* angle, double* out);
void rot_y_(const double* v, const double* angle, double* out);
/// A direction from behind the detector is told, and leaves x and y as they were.
void radec2detxy_(const double* ra, const double* dec, const double* euler, const double* focal,
                  double* x, double* y);
void detxy2radec_(const double* x, const double* y, const double* euler, const double* focal,
                  double* ra, double* dec);
void get_angle_(const float* x1, const float* y1, const float* x2, const float* y2, float* angle);
/// The directions of nine places: ra and dec have three rows, for y, and three columns, for x.
void get_ra_dec_border_(const double* euler, const double* focal, double* ra, double* dec,
                        const float* xmin, const float* xmax, const float* ymin, const float* ymax);
void getminmaxradec_(const double* ra, const double* dec, double* ramin, double* ramax,
                     double* decmin, double* decmax);
/// kind is "ra" or "dec".
void draw_grid_(const char* kind, const double* euler, const double* focal, const double* value,
                const int* points, const double* low, const double* high, const float* xmin,
                const float* xmax, const float* ymin, const float* ymax, int kindLength);
/// The window is in millimetres.
void draw_coordinate_grids_(const double* euler, const float* xmin, const float* xmax,
                            const float* ymin, const float* ymax);

// --- Files ---

void read_teldef_(const char* file, float* xc, float* yc, int* status, int fileLength);
/// A line without angles leaves them as they were.
void geteuler_(const char* card, double* euler, int cardLength);
/// Tells the error and sets result to 1.
void geterror_(const char* message, int* result, int messageLength);

// --- Images and plots ---

void pixel2position_(float* x, float* y);
void pixel_boundaries_();
void write_nevents_(const int* count, const int* binning, const int* width);
void fill_zhv_pixel_(const float* counts, const float* xc, const float* yc);
/// Sorts 30 values: order lists them from 0, largest first; rank is the place of each in it.
void sort_pixel_(const float* values, int* rank, int* order);
/// det has 256 rows and columns.
void plotdetimage_(const float* counts, const float* xc, const float* yc, const double* euler,
                   const float* det, const int* width, const int* contours, const float* dmin,
                   const float* dmax, const int* isLogarithmic, const int* isSimulated,
                   const int* hasEuler);
void plot_contour_(const int* dim, const float* image, const float* centre, const float* scale,
                   const float* xmin, const float* xmax, const float* ymin, const float* ymax,
                   const int* width, const int* isLogarithmic, const int* levels, const float* low,
                   const float* high);
/// Smooths the first dim / binning rows and columns of an image with dim of them.
void smooth_(float* image, const int* dim, const int* binning, const int* width, float* low,
             float* high);
/// image has 1536 rows and columns; low and high are widened by the cells that are painted.
void fillzhvimage_(const int* binning, float* image, const float* xc, const float* yc, float* low,
                   float* high);
float outer_product_(const float* a, const float* b);
}
#pragma GCC visibility pop
