/*
 * Projects mask cells or detector faces onto a plane and hands their corners to C callers in flat
 * arrays, and estimates how many layers stand for a mask's thickness. The templates of the header
 * find the cells; a list that knows the array's room stores them and goes on counting when it is
 * full, so that the caller learns of the overflow from the result -1.
 */
#include "projection.h"

#include <algorithm>
#include <cmath>

using quastor::Rectangle;

namespace {

/// Fills a caller's array with the corners of cells, and counts also those without room.
class CornerList {
public:
    CornerList(double* corners, int room) : corners_(corners), room_(room) {}
    bool hasRoom() const { return count_ < room_; }
    void append(const Rectangle& cell) {
        if (hasRoom()) {
            const double values[] = {cell.left,   cell.left, cell.right, cell.right,
                                     cell.bottom, cell.top,  cell.top,   cell.bottom};
            std::copy_n(values, 8, corners_ + 8L * count_);
        }
        ++count_;
    }
    // Exactly room_ cells still fit; one more turns the count into -1.
    int count() const { return count_ > room_ ? -1 : count_; }

private:
    double* corners_;
    int room_, count_ = 0;
};

}  // namespace

int forwmask(const double src[3], const mask_geometry* mask, double* corners, double* weights,
             int maxcells, const maskwt_corrections* corrections, double xmin, double xmax,
             double ymin, double ymax, double zoff, double zdet) {
    if (maxcells < 1) return -1;
    CornerList cells(corners, maxcells);
    quastor::forEachMaskCell(src, *mask, corrections, {xmin, xmax, ymin, ymax}, zoff, zdet,
                             [&](const Rectangle& cell, int, double weight) {
                                 // The weight must be stored before append() raises the count, or
                                 // it would land one place after its corners.
                                 if (cells.hasRoom()) weights[cells.count()] = weight;
                                 cells.append(cell);
                             });
    return cells.count();
}

int forwdettop(const double src[3], const shadow_record* shadow, double* corners, int maxcells,
               const maskwt_corrections*, double xmin, double xmax, double ymin, double ymax,
               double zplane) {
    if (maxcells < 1) return -1;
    CornerList cells(corners, maxcells);
    quastor::forEachFace(src, *shadow, {xmin, xmax, ymin, ymax}, zplane,
                         [&](const Rectangle& face) { cells.append(face); });
    return cells.count();
}

int est_masklayers(const double src[3], const double cell[3], maskwt_corrections* corrections) {
    // A distant source's rays cross the mask at an angle; the 50 cm allow for the detectors' edge.
    const double slope = (50 + std::hypot(src[0], src[1])) / (src[2] - 100);
    // With a slope of 1, a thickness of 0.1 and samples of 0.04 this is 3.5, cut to 3 layers. The
    // limit of 8 applies before the conversion, since a double too large for an int has no defined
    // result. Values below 1 and NaN give 1.
    const double layers = slope * cell[2] / corrections->subpixel + 1;
    corrections->nlayers = layers >= 1 ? static_cast<int>(std::min(layers, 8.0)) : 1;
    return corrections->nlayers;
}
