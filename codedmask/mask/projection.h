/// Cells of one plane as a source projects them onto another.
#pragma once

#include "detectorplane/detectorplane.h"
#include "gridfill.h"
#include "quastor.h"

namespace quastor {

struct CellPlane {
    double corner[2];  ///< of the first cell
    double pitch[2], face[2];
    int count[2];
};

/// Takes points of one height to another, along the line through the source.
class Projection {
public:
    Projection(const double src[3], double from, double to)
        : source_{src[0], src[1]}, part_((to - from) / (src[2] - from)) {}
    double operator()(int axis, double place) const {
        return place + (source_[axis] - place) * part_;
    }

private:
    double source_[2], part_;
};

/// Where the source projects a cell.
inline Rectangle projected(const Projection& projection, const CellPlane& plane, int column,
                           int row) {
    const double x = plane.corner[0] + column * plane.pitch[0];
    const double y = plane.corner[1] + row * plane.pitch[1];
    return {projection(0, x), projection(0, x + plane.face[0]), projection(1, y),
            projection(1, y + plane.face[1])};
}

/// Calls action(column, row) for the cells at one height that a window at another needs.
template <typename Action>
void forEachSeen(const double src[3], const CellPlane& plane, double height,
                 const Rectangle& window, double windowHeight, Action action) {
    const Projection upwards(src, windowHeight, height);
    // One cell more than the window reaches, lest rounding leaves one out.
    const auto cellsBetween = [&](int axis, double low, double high) {
        return Stretch(upwards(axis, low), upwards(axis, high) + plane.pitch[axis],
                       plane.corner[axis], plane.pitch[axis], plane.count[axis]);
    };
    const Stretch columns = cellsBetween(0, window.left, window.right);
    const Stretch rows = cellsBetween(1, window.bottom, window.top);
    for (int i = rows.first; i <= rows.last; ++i)
        for (int k = columns.first; k <= columns.last; ++k) action(k, i);
}

/// Calls action(rectangle, value, weight) for each contributing mask cell that a window needs on
/// the plane of the detectors; value is that of the aperture. zoff is the depth in the mask.
template <typename Action>
void forEachMaskCell(const double src[3], const mask_geometry& mask,
                     const maskwt_corrections* corrections, const Rectangle& window, double zoff,
                     double zdet, Action action) {
    const double height = mask.top_z + mask.offset_z + zoff;
    const CellPlane plane{{mask.corner_x + mask.center_x + mask.offset_x,
                           mask.corner_y + mask.center_y + mask.offset_y},
                          {mask.cell_x, mask.cell_y},
                          {mask.cell_x, mask.cell_y},
                          {mask.nx, mask.ny}};
    const Projection projection(src, height, zdet);
    forEachSeen(src, plane, height, window, zdet, [&](int column, int row) {
        const int value = mask.aperture[static_cast<long>(row) * mask.nx + column];
        if (value == 0) return;
        const Rectangle cell = projected(projection, plane, column, row);
        const double centre[3] = {(cell.left + cell.right) / 2, (cell.bottom + cell.top) / 2, zdet};
        const bool isKept = corrections && corrections->keep_negative && value < 0;
        action(cell, value, isKept ? value : value * maskwtcorrs(centre, src, corrections));
    });
}

/// The same for the top faces of a block's detectors, which cast their shadows onto a lower plane:
/// action(rectangle).
template <typename Action>
void forEachFace(const double src[3], const shadow_record& block, const Rectangle& window,
                 double zplane, Action action) {
    const double frame = 0.02;  // between neighbouring faces
    const double height = block.top_z + block.offset_z;
    const CellPlane plane{{block.block_x + block.center_x + block.offset_x,
                           block.block_y + block.center_y + block.offset_y},
                          {block.pitch_x, block.pitch_y},
                          {block.pitch_x - frame, block.pitch_y - frame},
                          {block.nx, block.ny}};
    const Projection projection(src, height, zplane);
    forEachSeen(src, plane, height, window, zplane, [&](int column, int row) {
        if (!detectorplane::isGap(column, row)) action(projected(projection, plane, column, row));
    });
}

}  // namespace quastor
