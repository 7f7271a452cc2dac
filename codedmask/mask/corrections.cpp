/*
 * Computes the factor that corrects a detector's weight for the source's distance and direction,
 * and a norm that follows from the sizes of detectors and mask cells.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/vector3.h"
#include "quastor.h"

using vector3::Vector;

namespace {

/// The part of a detector's side that light from a direction reaches, relative to its top.
double illuminatedSide(double height, double aside) {
    // At height 100 and 50 aside this gives 0.1; at 20 aside, 0.25 is held to 0.15. The tiny
    // divisor avoids a division by 0 and leads to the limit too.
    return std::min(0.15, 0.05 * std::abs(height / (aside == 0 ? 1e-20 : aside)));
}

}  // namespace

double maskwtcorrs(const double pos[3], const double src[3],
                   const maskwt_corrections* corrections) {
    if (!corrections) return 1;
    const Vector source = vector3::fromArray(src), ray = source - vector3::fromArray(pos);
    const double sourceDistance = vector3::length(source), distance = vector3::length(ray);
    const double approach = sourceDistance * sourceDistance / (distance * distance);
    const double cosine = ray.z / distance;
    double factor = corrections->cosine ? cosine : 1;
    if (corrections->inverse_square) factor *= approach;
    if (corrections->side_corr || corrections->side_norm) {
        const double sideX = illuminatedSide(ray.z, ray.x), sideY = illuminatedSide(ray.z, ray.y);
        factor *= cosine + sideX * std::abs(ray.x / distance) + sideY * std::abs(ray.y / distance);
        if (corrections->side_norm)
            factor *= approach * sourceDistance /
                      (ray.z + sideX * std::abs(source.x) + sideY * std::abs(source.y));
    }
    // Unless forward is 1 the reciprocal is returned, but a factor of 0 stays 0 instead of
    // becoming infinite.
    return corrections->forward == 1 || factor == 0 ? factor : 1 / factor;
}

double maskwtnorm(const double src[3], const mask_geometry* mask,
                  const detplane_geometry* detplane) {
    if (!src || !mask || !detplane) return 0;
    const double maskHeight = mask->top_z + mask->offset_z - mask->cell_z / 2;
    const double distance = maskHeight - (detplane->top_z + detplane->offset_z);
    // Shadows are larger than cells by 1 / shrinking. With src[2] = 1000 and a distance of 100 it
    // is 0.9, so a detector of 0.4 spans 0.72 shadows of cells of 0.5.
    const double shrinking = (src[2] - distance) / src[2];
    // Detectors in units of the mask cells' shadows.
    const double x = detplane->size_x / mask->cell_x * shrinking;
    const double y = detplane->size_y / mask->cell_y * shrinking;
    // For x and y up to 1, these are the shares of positions where a detector lies within one
    // shadow or across one edge; x * y, across a corner, completes the sum to 1.
    const double inside = (1 - x) * (1 - y), onEdge = (1 - x) * y + (1 - y) * x;
    return (1 + 2 * (inside + onEdge / 2 + x * y / 8)) / 6;
}
