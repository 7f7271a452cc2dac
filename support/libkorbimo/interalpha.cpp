/*
 * Gives each output cell within the input's mapped outline a distance-weighted mean of input
 * values near it. transform_by_interalpha sends the input's border through the transform to build
 * the Outline, puts the input's values into the cells of KnownPoints where their mapped centres
 * fall, and last asks Interpolation for a value at each cell that the outline holds. Interpolation
 * refers to the known points and the transform without copying them, so both must outlive it.
 * Output pixels outside the outline keep what they held.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <optional>
#include <tuple>
#include <vector>

#include "korbimo.h"
#include "mapping.h"
#include "tessvar.h"
#include "zwio.h"

namespace {
struct Size {
    int width, height;
};

struct Cell {
    int column, row;
};

/// The output cells within the input's outline: of each row from the first to the last column that
/// the outline touches, and of each column likewise.
class Outline {
public:
    explicit Outline(Size output) : rows_(output.height), columns_(output.width) {}

    /// Follows the outline to the next cell. Where that isn't a neighbour, all cells between the
    /// two count as touched.
    void moveTo(Cell cell) {
        // The first cell has no predecessor and touches just itself.
        const Cell from = previous_.value_or(cell);
        // A step from column 2, row 3 to column 7, row 5 makes rows 3 to 5 take in columns 2 to 7,
        // and columns 2 to 7 take in rows 3 to 5: the whole box around the step counts.
        touch(rows_, from.row, cell.row, from.column, cell.column);
        touch(columns_, from.column, cell.column, from.row, cell.row);
        previous_ = cell;
    }

    // Needs a column and row within the output, since neither is checked. A notch open at the top
    // is filled by the row spans but cut out by the column spans, hence both are asked.
    bool holds(int column, int row) const {
        return rows_[row].holds(column) && columns_[column].holds(row);
    }

private:
    struct Span {
        // The inverted ends make an untouched line hold nothing, and the first touch replaces
        // both.
        int first = INT_MAX, last = INT_MIN;

        bool holds(int place) const { return first <= place && place <= last; }
    };

    // Cells may lie far outside the output, so the lines are clamped to those that exist, while
    // start and end are merely compared and stay as they are. With no lines the upper limit
    // becomes -1 and the loop doesn't run.
    static void touch(std::vector<Span>& lines, int from, int to, int start, int end) {
        const int last = std::min<int>(std::max(from, to), lines.size() - 1);
        for (int line = std::max(std::min(from, to), 0); line <= last; ++line) {
            lines[line].first = std::min({lines[line].first, start, end});
            lines[line].last = std::max({lines[line].last, start, end});
        }
    }

    std::vector<Span> rows_, columns_;
    std::optional<Cell> previous_;
};

/// Walks once round the input's outer pixel edges.
Outline traceOutline(const PixelImage& input, const COMBOXFORM* combo, Size output) {
    Outline outline(output);
    const auto visit = [&](double x, double y) {
        const PixelCorner place = korbimo::mapPoint(combo, x, y);
        outline.moveTo({korbimo::pixelAt(place.x), korbimo::pixelAt(place.y)});
    };
    const double right = input.width - 0.5, top = input.height - 0.5;
    // Each side stops one step short of its corner, where the next side begins: a width of 3 gives
    // -0.5, 0.5 and 1.5 here, then 2.5 as the x of the right side.
    for (double x = -0.5; x < right; ++x) visit(x, -0.5);
    for (double y = -0.5; y < top; ++y) visit(right, y);
    for (double x = right; x > -0.5; --x) visit(x, top);
    for (double y = top; y > -0.5; --y) visit(-0.5, y);
    // Closes the ring, so that the last step down the left side is touched too.
    visit(-0.5, -0.5);
    zovtaq_chat(4, "established border\n");
    return outline;
}

/// The input's values where their pixels' centres fall on the output grid. Of several in one cell
/// the last counts.
class KnownPoints {
public:
    KnownPoints(const PixelImage& input, const COMBOXFORM* combo, Size output)
        : size_(output), values_(static_cast<std::size_t>(output.width) * output.height) {
        for (int row = 0; row < input.height; ++row)
            for (int column = 0; column < input.width; ++column) {
                const auto [x, y] = korbimo::mapPoint(combo, column, row);
                const Cell cell{korbimo::cellNumber(x), korbimo::cellNumber(y)};
                // A null pixel arrives as NaN and is stored as such. It thus counts as a known
                // point, unlike a cell that stays empty.
                if (holds(cell))
                    values_[index(cell)] = static_cast<float>(getImagePixel(&input, column, row));
            }
        zovtaq_chat(4, "built known grid\n");
    }

    // A cell off the grid reads as empty, which lets the search run past the edges.
    std::optional<float> at(Cell cell) const {
        return holds(cell) ? values_[index(cell)] : std::nullopt;
    }

private:
    bool holds(Cell cell) const {
        return cell.column >= 0 && cell.column < size_.width && cell.row >= 0 &&
               cell.row < size_.height;
    }
    // Valid for cells that holds() accepts. The row is widened before multiplying, as a large grid
    // can have more cells than an int counts.
    std::size_t index(Cell cell) const {
        return static_cast<std::size_t>(cell.row) * size_.width + cell.column;
    }

    Size size_;
    std::vector<std::optional<float>> values_;
};

struct Offset {
    int dx, dy;

    // Computed in double, because the square of an int above 46340 overflows.
    double squared() const { return double(dx) * dx + double(dy) * dy; }
};

// Ties in distance go by dx, then dy, which fixes the order of equally near offsets: (-1, 0), (0,
// -1), (0, 1), (1, 0).
bool compare(const Offset& a, const Offset& b) {
    return std::tuple(a.squared(), a.dx, a.dy) < std::tuple(b.squared(), b.dx, b.dy);
}

/// All offsets up to the radius, nearest first.
std::vector<Offset> neighbourOffsets(int radius) {
    std::vector<Offset> offsets;
    for (int dx = -radius; dx <= radius; ++dx)
        for (int dy = -radius; dy <= radius; ++dy)
            if (const Offset offset{dx, dy}; offset.squared() <= double(radius) * radius)
                offsets.push_back(offset);
    std::sort(offsets.begin(), offsets.end(), compare);
    zovtaq_chat(4, "checking up to %d neighbors\n", static_cast<int>(offsets.size()));
    return offsets;
}

struct Neighbour {
    double distance, value;
};

/// The nearest known point of each quadrant: upper left, upper right, lower right, lower left. The
/// cell's own column and row belong to the left and lower ones.
using Quadrants = std::array<std::optional<Neighbour>, 4>;

class Interpolation {
public:
    Interpolation(const KnownPoints& known, double scale, int radius,
                  const ImageTransform& transform)
        : known_(known), scale_(scale), offsets_(neighbourOffsets(radius)), transform_(transform) {}

    double at(Cell cell) const { return mean(findNeighbours(cell)); }

private:
    Quadrants findNeighbours(Cell cell) const {
        Quadrants found;
        int count = 0;
        // Squares of the distances at which the search ends: with all quadrants filled, and anyway.
        double enough = INFINITY, limit = INFINITY;
        for (const Offset& offset : offsets_) {
            // The offsets come nearest first, so those after this one are no nearer. A first point
            // at distance 2 with a scale of 3 sets limit to 36: points farther than 6 don't count.
            if (offset.squared() > (count == 4 ? enough : limit)) break;
            const auto value = known_.at({cell.column + offset.dx, cell.row + offset.dy});
            // A dy above 0 gives 0 on the left and 1 on the right, otherwise it is 3 and 2. The
            // cell itself, offset (0, 0), falls to 3.
            auto& place = found[offset.dy > 0 ? offset.dx > 0 : 3 - (offset.dx > 0)];
            // The first point found in a quadrant is its nearest, so later ones are passed over.
            if (!value || place) continue;
            const double distance = std::sqrt(offset.squared());
            place = {distance, *value};
            if (count++ == 0) {
                enough = std::pow(distance + 1.5, 2);
                limit = std::pow(distance + 1 + scale_, 2);
            }
        }
        return found;
    }

    double mean(const Quadrants& neighbours) const {
        double sum = 0, weights = 0;
        for (const auto& neighbour : neighbours) {
            if (!neighbour) continue;
            const auto& [distance, value] = *neighbour;
            // A null neighbour makes the result 0, not null. The quadrants are taken in order, so
            // this decides if it comes before a point that returns its value directly.
            if (std::isnan(value)) return 0;
            // With a power of -2, values 10 at distance 1 and 20 at distance 2 weigh 1 and 0.25,
            // which gives 15 / 1.25 = 12. At distance 0 a negative power gives infinity, and the
            // quotient would become NaN without the return below.
            const double weight = std::pow(distance, transform_.power);
            // A point right here outweighs all others.
            if (distance < transform_.minDistance || std::isinf(weight)) return value;
            sum += weight * value;
            weights += weight;
        }
        // Without neighbours both sums are 0, and so is the result.
        return weights == 0 ? 0 : sum / weights;
    }

    const KnownPoints& known_;
    double scale_;
    std::vector<Offset> offsets_;
    const ImageTransform& transform_;
};

/// How many output pixels an input pixel extends over.
double largestScale(const XFORM2D& linear) {
    const auto& [x, y] = linear.rot;
    // The 0.0 comes first so that a NaN sum, which compares as false, doesn't replace it.
    const double scale =
        std::max({0.0, std::abs(x[0]) + std::abs(x[1]), std::abs(y[0]) + std::abs(y[1])});
    zovtaq_chat(4, "scale=%f\n", scale);
    return scale;
}

/// Beyond the grid's diagonal there are no neighbours.
int searchRadius(double scale, Size output) {
    const double diagonal = std::hypot(output.width, output.height);
    // A scale of 4 gives 6.5 and thus a radius of 6. The inner max keeps the upper bound from
    // falling below the lower one, which std::clamp requires, on grids as small as 1 x 1.
    return static_cast<int>(std::clamp(2.5 + scale, 3.0, std::max(3.0, diagonal)));
}

Size outputSize(const PixelImage& output, const ImageTransform& transform) {
    const Size size{static_cast<int>(output.width), static_cast<int>(output.height)};
    // Width and height are checked separately, so a 0 in one leaves the other checked.
    if ((transform.outputWidth != 0 && transform.outputWidth != size.width) ||
        (transform.outputHeight != 0 && transform.outputHeight != size.height)) {
        std::fprintf(stderr, "The transform is for an output of %d x %d pixels, not %d x %d\n",
                     transform.outputWidth, transform.outputHeight, size.width, size.height);
        att_fatal(1);
    }
    return size;
}
}  // namespace

void transform_by_interalpha(const PixelImage* input, PixelImage* output,
                             const ImageTransform* transform) {
    const Size size = outputSize(*output, *transform);
    zovtaq_chat(3, "initializing interpolation\n");
    const Outline outline = traceOutline(*input, transform->combo, size);
    const KnownPoints known(*input, transform->combo, size);
    // The linear part is read without a check, so the combo must have one.
    const double scale = largestScale(*transform->combo->linear);
    const Interpolation interpolation(known, scale, searchRadius(scale, size), *transform);

    zovtaq_chat(3, "interpolating each output pixel\n");
    for (int row = 0; row < size.height; ++row) {
        zovtaq_chat(5, "Transforming row %d\n", row);
        for (int column = 0; column < size.width; ++column)
            if (outline.holds(column, row))
                setImagePixel(output, column, row, interpolation.at({column, row}));
    }
    zovtaq_chat(5, "destroyInterTable: not fully implemented\n");
}
