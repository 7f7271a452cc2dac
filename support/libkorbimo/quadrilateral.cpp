/*
 * Finds how much of a quadrilateral lies on each pixel and acts on the pixels it overlaps.
 * forEachOverlap narrows the ranges to the bounding box, has boxer measure the shared area and
 * passes it on as a fraction of the whole; the public functions differ in the ranges and the
 * action they give it. boxer in turn adds up sgarea over the four sides. A quadrilateral without a
 * finite area other than 0 reaches no pixel, though quadValue or quadFlags is recorded beforehand.
 */
#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>
#include <utility>

#include "korbimo.h"

namespace {
/// Pixels of one axis.
struct PixelRange {
    // Both ends belong to the range.
    int first, last;
};

/// The pixels of the range that the stretch touches. The last is below the first when there are
/// none.
PixelRange touchedPixels(std::pair<double, double> stretch, PixelRange range) {
    // Pixel 1 reaches from 0.5 to 1.5, so a stretch from 0.6 to 2.4 touches pixels 1 and 2.
    // Clipping happens in double, before the casts, as a far coordinate wouldn't fit an int.
    const double first = std::max<double>(std::floor(stretch.first + 0.5), range.first);
    const double last = std::min<double>(std::floor(stretch.second + 0.5), range.last);
    // Written as a negation so that NaN gives no pixels either.
    if (!(first <= last)) return {0, -1};
    return {static_cast<int>(first), static_cast<int>(last)};
}

/// Calls action(column, row, fraction) for every pixel of the ranges that the quadrilateral
/// overlaps. fraction is the part of the quadrilateral that lies on the pixel.
template <typename Action>
void forEachOverlap(const PixelQuad& quad, PixelRange columns, PixelRange rows,
                    const Action& action) {
    const double area = quad_area(&quad);
    if (area == 0 || !std::isfinite(area)) return;
    double x[4], y[4];
    for (int i = 0; i < 4; ++i) {
        // boxer wants the corners in clockwise order.
        const PixelCorner& corner = quad.corners[area > 0 ? (4 - i) % 4 : i];
        x[i] = corner.x;
        y[i] = corner.y;
    }
    const auto [left, right] = std::minmax_element(x, x + 4);
    const auto [bottom, top] = std::minmax_element(y, y + 4);
    columns = touchedPixels({*left, *right}, columns);
    rows = touchedPixels({*bottom, *top}, rows);
    for (int row = rows.first; row <= rows.last; ++row)
        for (int column = columns.first; column <= columns.last; ++column) {
            double overlap = 0;
            // The bounding box also holds pixels that the quadrilateral misses, and these are left
            // out here.
            if (boxer(column, row, x, y, &overlap) > 0)
                action(column, row, overlap / std::abs(area));
        }
}

template <typename Action>
void forEachOverlap(const PixelQuad& quad, const PixelImage& image, const Action& action) {
    // An empty image gives a last pixel of -1 and thus no calls.
    forEachOverlap(quad, {0, static_cast<int>(image.width - 1)},
                   {0, static_cast<int>(image.height - 1)}, action);
}

void warnOfNegative(int column, int row, double increment) {
    // Counts for the whole process, not for each image: after ten warnings the rest are dropped.
    static int warningsLeft = 10;
    if (warningsLeft == 0) return;
    --warningsLeft;
    std::printf("warning: delta at %d, %d => %e\n", column, row, increment);
}

struct Line {
    double x, y, slope;  // a point on it

    double heightAt(double place) const { return y + slope * (place - x); }
    // Needs a slope other than 0. areaUnder calls it just where the line's ends lie on different
    // sides of the height.
    double crossing(double height) const { return x + (height - y) / slope; }
};

/// The area between the line and y = 0 from left to right, as far as y is from 0 to 1.
double areaUnder(const Line& line, double left, double right, int column, int row) {
    // For a line from (0, 0) to (1, 2) the heights are 0 and 2 and the line reaches 1 at 0.5: a
    // triangle of 0.25 and a full strip of 0.5 make 0.75.
    double atLeft = line.heightAt(left), atRight = line.heightAt(right);
    if (atLeft <= 0 && atRight <= 0) return 0;
    if (atLeft >= 1 && atRight >= 1) return right - left;
    // The part below 0 has no area, so the end moves to where the line crosses 0.
    if (atLeft < 0) {
        left = line.crossing(0);
        atLeft = 0;
    }
    if (atRight < 0) {
        right = line.crossing(0);
        atRight = 0;
    }
    if (atLeft <= 1 && atRight <= 1) return 0.5 * (right - left) * (atLeft + atRight);

    const double top = line.crossing(1);
    // Rounding may put the crossing slightly outside. Beyond the tolerance there is a message, but
    // the result is still computed.
    constexpr double tolerance = 1e-5;
    if (top < left - tolerance || top > right + tolerance)
        std::fprintf(stderr, "Warning: box overlap calculation problem %d %d\n", column, row);
    if (atLeft < 1) return 0.5 * (top - left) * (atLeft + 1) + (right - top);
    return (top - left) + 0.5 * (right - top) * (1 + atRight);
}
}  // namespace

double point_area2(const PixelQuad* quad, const PixelCorner* a, const PixelCorner* b) {
    const PixelCorner& origin = quad->corners[0];
    return (b->x - a->x) * (origin.y - a->y) - (origin.x - a->x) * (b->y - a->y);
}

// Splits along the diagonal from corner 0 to corner 2. The triangles are signed, so that at a
// concave corner one is subtracted from the other.
double quad_area(const PixelQuad* quad) {
    const auto& corners = quad->corners;
    return 0.5 * (point_area2(quad, &corners[1], &corners[2]) +
                  point_area2(quad, &corners[2], &corners[3]));
}

double sgarea(int column, int row, double x1, double y1, double x2, double y2) {
    // A vertical side has no area below it, and its slope would divide by 0.
    if (x1 == x2) return 0;
    const double left = std::max(std::min(x1, x2), 0.0), right = std::min(std::max(x1, x2), 1.0);
    if (left >= right) return 0;
    const Line line{x1, y1, (y2 - y1) / (x2 - x1)};
    // Sides that run to the right count as positive, those to the left as negative.
    return std::copysign(areaUnder(line, left, right, column, row), x2 - x1);
}

double boxer(int column, int row, const double x[4], const double y[4], double* area) {
    // Shifts the pixel onto the unit square that sgarea works in. If the top side runs right above
    // the pixel and the bottom side runs left through its middle, the sum is 1 - 0.5 = 0.5.
    const double left = column - 0.5, bottom = row - 0.5;
    *area = 0;
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        *area += sgarea(column, row, x[i] - left, y[i] - bottom, x[next] - left, y[next] - bottom);
    }
    return *area;
}

void iterate_overlap(const PixelQuad* quad, OverlapAction action, void* data) {
    // The last pixel stays below INT_MAX, since a loop up to INT_MAX itself would overflow its
    // counter.
    const PixelRange everywhere{-INT_MAX, INT_MAX - 1};
    forEachOverlap(*quad, everywhere, everywhere, [&](int column, int row, double fraction) {
        action(column, row, data, fraction);
    });
}

void incrementQuadOnImage(PixelImage* image, const PixelQuad* quad, double value) {
    image->quadValue = value;
    forEachOverlap(*quad, *image, [&](int column, int row, double fraction) {
        // The fraction is of the whole quadrilateral, so what lies off the image is lost. A value
        // of 10 with a quarter on this pixel adds 2.5 here and 0.25 to the weight image.
        const double increment = value * fraction;
        if (increment < 0) warnOfNegative(column, row, increment);
        incrementImagePixel(image, column, row, increment);
        if (image->weightImage) incrementImagePixel(image->weightImage, column, row, fraction);
    });
}

void setQuadOnImage(PixelImage* image, const PixelQuad* quad, double value) {
    image->quadValue = value;
    forEachOverlap(*quad, *image,
                   [&](int column, int row, double) { setImagePixel(image, column, row, value); });
}

void setQuadOnImageNull(PixelImage* image, const PixelQuad* quad) {
    forEachOverlap(*quad, *image,
                   [&](int column, int row, double) { setImageNull(image, column, row); });
}

void applyFlagsToImage(PixelImage* image, const PixelQuad* quad, long flags) {
    image->quadFlags = flags;
    forEachOverlap(*quad, *image,
                   [&](int column, int row, double) { flagImagePixel(image, column, row, flags); });
}
