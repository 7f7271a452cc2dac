/*
 * Finds the outlines of detector pixels in detector, focal-plane or sky coordinates. Each outline
 * starts from the points that the telescope definition gives on the detector, is carried to the
 * focal plane where needed, and for the sky is turned about the pixel's centre and moved to the
 * given place.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "imagemaker.h"

namespace {

constexpr int corners = 4, centre = 0;

struct Point {
    double x = 0, y = 0;
};

Point detectorPoint(const teldef_coord_record* teldef, int pixel, int corner) {
    Point point;
    zhv_pixel2det(teldef, pixel, corner, &point.x, &point.y);
    return point;
}

Point focalPoint(const teldef_coord_record* teldef, int pixel, int corner) {
    const Point onDetector = detectorPoint(teldef, pixel, corner);
    Point point;
    norv_det2foc(teldef, onDetector.x, onDetector.y, &point.x, &point.y);
    return point;
}

}  // namespace

void zhv_cornercoord(const teldef_coord_record* teldef, int pixel, int mode, double* x, double* y) {
    const auto pointOf = mode == 1 ? focalPoint : detectorPoint;
    for (int corner = 0; corner <= corners; ++corner) {
        // Corners are numbered from 1, so steps 0 to 4 ask for 1, 2, 3, 4 and again 1, which
        // closes the outline.
        const Point point = pointOf(teldef, pixel, corner % corners + 1);
        x[corner] = point.x;
        y[corner] = point.y;
    }
}

void zhv_skycornercoord(const teldef_coord_record* teldef, int pixel, double* x, double* y,
                        double skyX, double skyY, double angle) {
    const double turn = angles::radians(angle), cosine = std::cos(turn), sine = std::sin(turn);
    const Point middle = focalPoint(teldef, pixel, centre);
    for (int corner = 0; corner <= corners; ++corner) {
        const Point point = focalPoint(teldef, pixel, corner % corners + 1);
        const double dx = point.x - middle.x, dy = point.y - middle.y;
        // At 90 degrees an offset of (1, 0) becomes (0, 1): positive angles turn from x towards y.
        x[corner] = skyX + dx * cosine - dy * sine;
        y[corner] = skyY + dx * sine + dy * cosine;
    }
}
