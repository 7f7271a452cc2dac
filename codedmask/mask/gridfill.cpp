/*
 * Finds what part of each grid cell a quadrilateral covers and changes the cells in proportion.
 * Shapes whose sides follow the axes take the shared rectangle routine; for others, coveredPart
 * cuts each edge to the cell's height and adds up the signed areas beside the edges. detbresimg
 * adds to cells and dettop_shad dims them, while fastcell works on whole detectors and maskaddsub
 * reduces samples to one value for a detector.
 */
#include "gridfill.h"

#include "arithmetic/plane.h"
#include "quastor.h"

namespace {

using plane::Vector;
using quastor::Grid, quastor::Rectangle, quastor::Stretch;

// The corners must follow one another around the shape, in either direction, since neighbours in
// the array are taken as its edges.
struct Quadrilateral {
    Quadrilateral(const double xc[4], const double yc[4]) {
        for (int i = 0; i < 4; ++i) corners[i] = {xc[i], yc[i]};
    }
    Rectangle bounds() const {
        const auto [left, right] = std::ranges::minmax(corners, {}, &Vector::x);
        const auto [bottom, top] = std::ranges::minmax(corners, {}, &Vector::y);
        return {left.x, right.x, bottom.y, top.y};
    }
    // The comparison is exact, so a shape turned by the slightest angle is treated as a general
    // one. The two cases differ in whether the first side is upright or level.
    bool isRectangle() const {
        const auto& [a, b, c, d] = corners;
        return (a.x == b.x && b.y == c.y && c.x == d.x && d.y == a.y) ||
               (a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x);
    }
    Vector corners[4];
};

/// What of the edge from a to b lies between two heights; a point when nothing does.
void cutToHeights(Vector& a, Vector& b, double low, double high) {
    const auto at = [a, b](double y) {
        // Held to the edge's own heights, both ends of an edge outside the range meet in one
        // point: from y = 2 to 3, with limits 0 and 1, both become 2. Such an edge adds no area.
        const double height = std::clamp(y, std::min(a.y, b.y), std::max(a.y, b.y));
        return Vector{a.y == b.y ? a.x : a.x + (height - a.y) / (b.y - a.y) * (b.x - a.x), height};
    };
    const Vector start = at(std::clamp(a.y, low, high)), end = at(std::clamp(b.y, low, high));
    a = start;
    b = end;
}

/// The area between the y axis and the edge, for which x is held in the range from 0 to 1.
double areaBeside(Vector a, Vector b) {
    double area = 0;
    // Between the places where the edge enters and leaves the range, x changes evenly.
    double places[4] = {0, 0, 1, 1};
    if (a.x != b.x) {
        // For an edge from (-1, 0) to (1, 1) the places are 0, 0.5, 1 and 1. The held x is 0 up to
        // the middle and then rises to 1, so the area is 0.5 * (0 + 1) / 2 = 0.25.
        places[1] = std::clamp(-a.x / (b.x - a.x), 0.0, 1.0);
        places[2] = std::clamp((1 - a.x) / (b.x - a.x), 0.0, 1.0);
        // An edge running to the left reaches 1 before 0, which leaves the two places in reverse
        // order.
        std::sort(places, places + 4);
    }
    const auto heldX = [&](double place) {
        return std::clamp(a.x + place * (b.x - a.x), 0.0, 1.0);
    };
    for (int i = 0; i < 3; ++i)
        area += (places[i + 1] - places[i]) * (heldX(places[i]) + heldX(places[i + 1])) / 2;
    // The sign tells whether the edge runs up or down. Summed around the shape, the areas beside
    // opposite edges cancel except for what lies between them.
    return area * (b.y - a.y);
}

/// The part of the grid's cell that the shape covers.
double coveredPart(const Quadrilateral& shape, const Grid& grid, int column, int row) {
    // In these units the cell reaches from 0 to 1 on both axes, so an area is directly a part of
    // the cell. With origin 0 and steps of 0.5, x = 1.75 is 0.5 in column 3.
    const auto inCell = [&](Vector corner) {
        return Vector{(corner.x - grid.origin[0]) / grid.step[0] - column,
                      (corner.y - grid.origin[1]) / grid.step[1] - row};
    };
    double area = 0;
    for (int i = 0; i < 4; ++i) {
        Vector a = inCell(shape.corners[i]), b = inCell(shape.corners[(i + 1) % 4]);
        cutToHeights(a, b, 0, 1);
        area += areaBeside(a, b);
    }
    // The sum is negative for corners that run clockwise.
    return std::abs(area);
}

template <typename Change>
void forEachCovered(const Quadrilateral& shape, const Grid& grid, Change change) {
    const Rectangle bounds = shape.bounds();
    if (shape.isRectangle()) return quastor::forEachCovered(bounds, grid, change);
    const Stretch columns = grid.columnsOf(bounds), rows = grid.rowsOf(bounds);
    for (int i = rows.first; i <= rows.last; ++i)
        for (int j = columns.first; j <= columns.last; ++j)
            change(grid.row(i)[j], coveredPart(shape, grid, j, i));
}

}  // namespace

// Adds to what the grid already holds, so the caller clears it before a new sum.
int detbresimg(const double xc[4], const double yc[4], float* grid, int nx, int ny,
               const double pix[2], float w, const double origin[2]) {
    forEachCovered(Quadrilateral(xc, yc),
                   Grid{grid, nx, ny, {pix[0], pix[1]}, {origin[0], origin[1]}},
                   [=](float& cell, double covered) { cell += w * static_cast<float>(covered); });
    return 0;
}

// Shadows multiply: a cell of 1 that is a quarter covered keeps 0.75, and after a second such
// shadow 0.5625.
int dettop_shad(const double xc[4], const double yc[4], float* grid, int nx, int ny,
                const double pix[2], const double origin[2]) {
    forEachCovered(Quadrilateral(xc, yc),
                   Grid{grid, nx, ny, {pix[0], pix[1]}, {origin[0], origin[1]}},
                   [](float& cell, double covered) { cell *= static_cast<float>(1 - covered); });
    return 0;
}

// Only the bounds of the four corners count, so a turned shape is treated as the upright rectangle
// around it.
int fastcell(const double xc[4], const double yc[4], float* grid, int nx, int ny,
             const detplane_geometry* detplane, float w, const double origin[2]) {
    const Grid pixels{grid, nx, ny, {detplane->pitch_x, detplane->pitch_y}, {origin[0], origin[1]}};
    // The detector's part of its pixel: for a size of 0.4 and a pitch of 0.42, about 0.95.
    const double size[] = {detplane->size_x / detplane->pitch_x,
                           detplane->size_y / detplane->pitch_y};
    quastor::addToDetectors(Quadrilateral(xc, yc).bounds(), w, pixels, size);
    return 0;
}

double maskaddsub(const detplane_geometry* detplane, const maskwt_corrections* corrections,
                  const float* grid, int stride, double current) {
    // Samples along the detector: a size of 0.4 with a subpixel of 0.02 gives 20.
    const int columns = static_cast<int>(std::rint(detplane->size_x / corrections->subpixel));
    const int rows = static_cast<int>(std::rint(detplane->size_y / corrections->subpixel));
    const quastor::SampleMean mean(grid, stride, columns, rows);
    // A detector whose current value isn't 0 gets the mean in any case; with open_fraction set, so
    // does every other.
    return current == 0 && mean.haveZero && !corrections->open_fraction ? 0 : mean.value;
}
