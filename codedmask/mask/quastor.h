/// Geometry of the coded-mask telescope: its mask, the detector plane below it, and how much of
/// each detector a source illuminates through the mask.
///
/// Lengths are in cm, angles in degrees. The instrument's z axis points from the detectors to the
/// mask. A source is a position in this frame, also a distant one. Status values are those of
/// CFITSIO; functions that find a non-zero one return it at once.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

// --- Geometry in FITS headers ---

typedef struct mask_geometry {
    double center_x, center_y, top_z;
    double offset_x, offset_y, offset_z;
    double euler_x, euler_y, euler_z; /* kept, not used */
    double reserved[3];
    double cell_x, cell_y, cell_z;
    double corner_x, corner_y; /* relative to the centre */
    int nx, ny;                /* cells in a row, and rows */
    int unused[2];
    int* aperture; /* row after row; 0 contributes nothing */
} mask_geometry;

typedef struct detplane_geometry {
    double center_x, center_y, top_z;
    double offset_x, offset_y, offset_z;
    double pitch_x, pitch_y, pitch_z;
    double size_x, size_y, size_z; /* of the sensitive detector */
    double origin_x, origin_y;     /* corner of the image's first pixel */
    double reserved;
    int nx, ny;
} detplane_geometry;

/* Missing keywords leave the defaults. */
int mask_readkey(fitsfile* fits, mask_geometry* mask, int* status);
int detplane_readkey(fitsfile* fits, detplane_geometry* detplane, int* status);
int mask_writekey(fitsfile* fits, const mask_geometry* mask, int* status);
int detplane_writekey(fitsfile* fits, const detplane_geometry* detplane, int* status);
/* Reads the aperture, which the caller frees. */
int mask_image(fitsfile* fits, mask_geometry* mask, int* status);

// --- Positions of sources ---

/* The number of a coordinate type, 0 for an unknown one: cartesian, unit, fswlonlat, grmclonlat,
   sky, tanxy. out_name may be null or receives the name, of at most 10 letters. */
int znq_coordtype(const char* name, char* out_name);
/* Turns a position of that type into a vector: v holds Cartesian, unit or tangent coordinates, ang
   longitude and latitude. A positive v[2] is the source's height, without which the vector has
   length 1. Returns 0, or -1 for what is no position. */
int znq_coordver(int type, double v[3], const double ang[2], double* dist);

// --- Projection onto the detector plane ---

typedef struct maskwt_corrections {
    double subpixel; /* size of the samples */
    int cosine;
    int use_open_fraction_method;
    int nlayers; /* out */
    int rebalance;
    int pcode_norm;
    int inverse_square;
    int side_corr;
    int per_detector;
    int forward;       /* 1: the corrections themselves, not their inverse */
    int open_fraction; /* closed cells count 0, partly coded detectors keep their mean */
    int* detmask;      /* 1 for each enabled detector; may be null */
    int detmask_stride, detmask_rows;
    int top_shadow;
    double shadow_depth;
    int fast; /* one sample a detector */
    int side_norm;
    int ndetson;         /* out: enabled detectors */
    double pcodefr;      /* out: coded fraction of them */
    double wtcorr_total; /* out: the factor that the map leaves to be applied */
    int mwf_norm;
    double mwf_add;
    int keep_negative;
} maskwt_corrections;

typedef struct shadow_record {
    double center_x, center_y, top_z;
    double offset_x, offset_y, offset_z;
    double pitch_x, pitch_y, pitch_z;
    double block_x, block_y;
    double reserved;
    int nx, ny;
} shadow_record;

/* Project the mask's cells, or the top faces of a block's detectors, onto the plane at height zdet,
   those that a window there needs. Each gives corners four x, then four y: left bottom, left top,
   right top, right bottom. Return the number of cells, -1 when there are more than maxcells. */
int forwmask(const double src[3], const mask_geometry* mask, double* corners, double* weights,
             int maxcells, const maskwt_corrections* corrections, double xmin, double xmax,
             double ymin, double ymax, double zoff, double zdet);
int forwdettop(const double src[3], const shadow_record* shadow, double* corners, int maxcells,
               const maskwt_corrections* corrections, double xmin, double xmax, double ymin,
               double ymax, double zplane);

/* Add w times the covered part to each cell of a grid of nx columns; pix is a cell's size, origin
   the grid's corner. Return 0. */
int detbresimg(const double xc[4], const double yc[4], float* grid, int nx, int ny,
               const double pix[2], float w, const double origin[2]);
/* The same for detectors, of whose sensitive parts the quadrilateral's bounding box is taken. */
int fastcell(const double xc[4], const double yc[4], float* grid, int nx, int ny,
             const detplane_geometry* detplane, float w, const double origin[2]);
/* Multiplies each cell by the part that isn't covered. */
int dettop_shad(const double xc[4], const double yc[4], float* grid, int nx, int ny,
                const double pix[2], const double origin[2]);
/* The layers, 1 to 8, that stand for the thickness of a mask with such cells. */
int est_masklayers(const double src[3], const double cell[3], maskwt_corrections* corrections);
/* The mean of a detector's samples, the first of which is *grid. While current is 0, it is 0 if one
   of them is, unless open_fraction is set. */
double maskaddsub(const detplane_geometry* detplane, const maskwt_corrections* corrections,
                  const float* grid, int stride, double current);

// --- Weighting maps ---

/* Add the weights of the detectors for a source to a map whose rows are stride values apart, and
   scale it. Return 0, or 113 without enough memory. */
int maskwtimg(const double src[3], const mask_geometry* mask, const detplane_geometry* detplane,
              maskwt_corrections* corrections, double* map, int stride, int reserved);
int maskwtimg_op(const double src[3], const mask_geometry* mask, const detplane_geometry* detplane,
                 maskwt_corrections* corrections, double* map, int stride, int reserved);
/* The correction at a position on the detectors; 1 without corrections. */
double maskwtcorrs(const double pos[3], const double src[3], const maskwt_corrections* corrections);
double maskwtnorm(const double src[3], const mask_geometry* mask,
                  const detplane_geometry* detplane);

// --- The detector image ---

/* Column and row of each of the 16 blocks that a map is made of. */
extern const double blockox[16], blockoy[16], blockox_op[16], blockoy_op[16];

void mkdetgaps_val(double* img, int nx, int ny, float value);
void mkdetgaps_intval(int* img, int nx, int ny, int value);
/* An image with 1 where the file's has the good value, which its keyword GOODVAL may tell, and 0
   elsewhere. The caller frees it; null after an error. */
int* read_detmask(const char* file, long naxes[2], int goodval, int* status);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
