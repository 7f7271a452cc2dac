/// CFITSIO's functions for regions of an image: shapes that include or exclude what lies in them.
/// CFITSIO exports them, but Debian installs no header for them.
///
/// Positions are image pixels, of which the first one's centre is (1, 1); angles are degrees. A
/// function with a status does nothing when it finds one other than 0, and returns it.
#pragma once

#include <fitsio.h>

extern "C" {

/// How an image lies on the sky, as fits_read_img_coord gives it.
struct WCSdata {
    int exists;  ///< 0 when there is nothing else here
    double xrefval, yrefval;
    double xrefpix, yrefpix;
    double xinc, yinc;
    double rot;
    char type[6];  ///< the projection, such as "-TAN"
};

enum RgnShapeType {
    point_rgn,
    line_rgn,
    circle_rgn,
    annulus_rgn,
    ellipse_rgn,
    elliptannulus_rgn,
    box_rgn,
    boxannulus_rgn,
    rectangle_rgn,
    diamond_rgn,
    sector_rgn,
    poly_rgn,
    panda_rgn,
    epanda_rgn,
    bpanda_rgn
};

/// fits_setup_shape fills in the members that follow from others.
struct RgnShape {
    char sign;  ///< 1 includes the shape, 0 excludes it
    RgnShapeType shape;
    int comp;  ///< excluded shapes count for the included ones of the same component

    double xmin, xmax, ymin, ymax;  ///< follow

    union {
        struct {
            double p[11];             ///< as a region file lists them
            double sinT, cosT, a, b;  ///< follow
        } gen;
        struct {
            int nPts;     ///< values in the list
            double* Pts;  ///< x, y of each vertex; from malloc
        } poly;
    } param;
};

struct SAORegion {
    int nShapes;
    RgnShape* Shapes;  ///< from malloc
    WCSdata wcs;
};

/// Reads a region file, text or FITS. Positions on the sky need the image's coordinates; a region
/// in pixels does with a null or absent record. The caller frees the region.
int fits_read_rgnfile(const char* filename, WCSdata* wcs, SAORegion** region, int* status);
int fits_read_ascii_region(const char* filename, WCSdata* wcs, SAORegion** region, int* status);
int fits_read_fits_region(fitsfile* file, WCSdata* wcs, SAORegion** region, int* status);

/// Whether a point lies in the region; 1 or 0.
int fits_in_region(double x, double y, SAORegion* region);

/// Frees the region with its shapes, all of which must come from malloc.
void fits_free_region(SAORegion* region);

/// Works out a shape's derived members after its parameters were set.
void fits_setup_shape(RgnShape* shape);
/// Gives the shapes their component numbers. Needed when shapes were added or moved.
void fits_set_region_components(SAORegion* region);
}
