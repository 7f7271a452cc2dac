/*
 * Draws an image through PGPLOT at a place given by six numbers, which may scale, shift and turn
 * it. xpgsitf_ keeps the transfer function that later calls of xpgimag_ use. xpgimag_ checks its
 * arguments, converts the place to device pixels and calls xgrimg0_, which picks a way by the
 * device's abilities. xgrimg1_ sends the image's own pixels along with the inverse mapping,
 * whereas xgrimg2_ finds the image pixel under each device pixel and sends finished lines. Both
 * take their colours from a Colouring and send through sendImage.
 */
#include <cpgplot.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "colours.h"
#include "plotdevices/plotdevices.h"
#include "zentrob.h"

namespace {

/// The package takes one too, but doesn't tell it.
int transferFunction = zentrob::linear;

void warn(std::string_view text) { grwarn_(text.data(), static_cast<int>(text.size())); }

bool isNotOpen(std::string_view routine) {
    return pgnoto_(routine.data(), static_cast<int>(routine.size())) != 0;
}

zentrob::Colouring colouring(float lowest, float highest, int first, int last, int transfer) {
    // The count comes from a shared block, so it is held to the array's size. The span is no copy:
    // the levels mustn't change while the Colouring is in use.
    const std::size_t levels = std::clamp<int>(level_.count, 0, std::size(level_.values));
    return {lowest, highest, first, last, transfer, {level_.values, levels}, coldefn_.null};
}

// Takes a copy, since grexec_ wants values it may write to; xgrimg1_ can thus go on using its
// vector after a call.
void sendImage(std::vector<float> values) {
    constexpr int image = 26, device = 1;
    int count = static_cast<int>(values.size()), length = 0;
    char none = ' ';
    grexec_(&device, &image, values.data(), &count, &none, &length, 1);
}

/// From device pixels to an image's columns and rows, counted from 1.
class ImagePlace {
public:
    // Keeps only the pointer, so the six numbers must outlive the object. The determinant must not
    // be 0, or the methods divide by it; its products are made in double to lose fewer digits.
    explicit ImagePlace(const float* p)
        : p_(p), det_(static_cast<double>(p[1]) * p[5] - static_cast<double>(p[2]) * p[4]) {}
    // Solves x = p0 + p1 * column + p2 * row and y = p3 + p4 * column + p5 * row for the column.
    // With {300, 40, -30, 100, 30, 40} the determinant is 2500, and the point 310, 170 gives (40 *
    // 10 + 30 * 70) / 2500 = 1; rowAt gives 1 there too.
    double columnAt(double x, double y) const {
        return (p_[5] * (x - p_[0]) - p_[2] * (y - p_[3])) / det_;
    }
    double rowAt(double x, double y) const {
        return (p_[1] * (y - p_[3]) - p_[4] * (x - p_[0])) / det_;
    }
    /// Steps in x and y, of the column and of the row.
    std::vector<float> steps() const {
        const auto share = [&](float value) { return static_cast<float>(value / det_); };
        return {share(p_[5]), share(-p_[4]), share(-p_[2]), share(p_[1])};
    }

private:
    const float* p_;
    double det_;
};

}  // namespace

void xpgsitf_(const int* function) {
    if (isNotOpen("XPGSITF")) return;
    const bool isKnown = (*function >= 0 && *function <= 2) || *function == zentrob::byLevels;
    if (!isKnown) warn("XPGSITF: argument must be 0, 1, or 2");
    // An unknown function falls back to linear, so what is kept is one that colourOf has a case
    // for.
    transferFunction = isKnown ? *function : static_cast<int>(zentrob::linear);
}

void xpgimag_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place) {
    if (isNotOpen("XPGIMAG")) return;
    // The drawing routines index the image with this range and don't check it again, so it must
    // lie inside and hold at least one pixel.
    if (*i1 < 1 || *i2 > *columns || *i1 > *i2 || *j1 < 1 || *j2 > *rows || *j1 > *j2)
        return warn("XPGIMAG: invalid range I1:I2, J1:J2");
    int first = 0, last = 0;
    cpgqcir(&first, &last);
    if (last < first) return warn("XPGIMAG: not enough colors available");
    const plotdevices::Geometry page = plotdevices::geometry();
    // The origins are added only to the two constant terms; the other four are steps from pixel to
    // pixel and are just scaled.
    const float pixels[] = {
        place[0] * page.x.scale + page.x.origin, place[1] * page.x.scale, place[2] * page.x.scale,
        place[3] * page.y.scale + page.y.origin, place[4] * page.y.scale, place[5] * page.y.scale};
    // Holds the output back until cpgebuf; the two must stay paired, so no return may come between
    // them.
    cpgbbuf();
    xgrimg0_(image, columns, rows, i1, i2, j1, j2, lowest, highest, pixels, &first, &last,
             &transferFunction);
    cpgebuf();
}

void xgrimg0_(const float* image, const int* columns, const int* rows, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function) {
    const std::string abilities = plotdevices::capabilities();
    // The seventh letter decides how images are sent, so the text must have at least seven.
    switch (abilities[6]) {
        case 'Q':
            return xgrimg1_(image, columns, rows, i1, i2, j1, j2, lowest, highest, place,
                            firstColour, lastColour, function);
        case 'P':
            return xgrimg2_(image, columns, rows, i1, i2, j1, j2, lowest, highest, place,
                            firstColour, lastColour, function);
        case 'N':
            return warn("images cannot be displayed on the selected device");
        default:
            break;
    }
    std::printf("device code:%s\n", abilities.c_str());
    warn("unexpected error in routine XGRIMG0");
}

void xgrimg1_(const float* image, const int* columns, const int*, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function) {
    const cfaces::ColumnMajor pixels(image, *columns);
    const auto colours = colouring(*lowest, *highest, *firstColour, *lastColour, *function);
    const plotdevices::Geometry page = plotdevices::geometry();
    const ImagePlace inverse(place);
    // The order is fixed: 0, the size of the chosen part, the clip limits, the four steps, and
    // last the column and row offsets. The blocks differ in their first number: 0 here, the count
    // of pixels in those that follow, -1 at the end.
    std::vector<float> start = {0,
                                static_cast<float>(*i2 - *i1 + 1),
                                static_cast<float>(*j2 - *j1 + 1),
                                page.x.clipLow,
                                page.x.clipHigh,
                                page.y.clipLow,
                                page.y.clipHigh};
    for (const float step : inverse.steps()) start.push_back(step);
    // The first pixel's centre is half a pixel behind the image's corner.
    start.push_back(static_cast<float>(inverse.columnAt(0, 0) - (*i1 - 0.5)));
    // Device points over the part then run from 0 to its height. For j1 = 2, the centre of row 2
    // becomes 2 - 1.5 = 0.5.
    start.push_back(static_cast<float>(inverse.rowAt(0, 0) - (*j1 - 0.5)));
    sendImage(start);

    constexpr std::size_t group = 20;
    std::vector<float> values = {0};
    const auto sendGroup = [&] {
        values[0] = static_cast<float>(values.size() - 1);
        // An empty group would begin with 0, as the start block does, so it isn't sent. This
        // happens at the end when the pixels fill their groups exactly.
        if (values.size() > 1) sendImage(values);
        values.resize(1);
    };
    for (int j = *j1; j <= *j2; ++j)
        for (int i = *i1; i <= *i2; ++i) {
            values.push_back(static_cast<float>(colours.colourOf(pixels(i, j))));
            // The count in front is one of the values, so a group goes out at 21 numbers with 20
            // pixels. Groups run on over the ends of rows: 45 pixels go as 20, 20 and 5.
            if (values.size() > group) sendGroup();
        }
    sendGroup();
    sendImage({-1});
}

void xgrimg2_(const float* image, const int* columns, const int*, const int* i1, const int* i2,
              const int* j1, const int* j2, const float* lowest, const float* highest,
              const float* place, const int* firstColour, const int* lastColour,
              const int* function) {
    const cfaces::ColumnMajor pixels(image, *columns);
    const auto colours = colouring(*lowest, *highest, *firstColour, *lastColour, *function);
    const plotdevices::Geometry page = plotdevices::geometry();
    const ImagePlace inverse(place);
    const auto inside = [](double value, int first, int last) {
        // Open at the upper end so that what passes rounds to an index in the range: for 2 to 4,
        // 1.5 rounds to 2, while 4.5 would round to 5 and is left out.
        return value >= first - 0.5 && value < last + 0.5;
    };
    // Stays one pixel inside the clip limits: 100 to 200 gives 101 to 199.
    const long xFirst = std::lround(page.x.clipLow) + 1, xLast = std::lround(page.x.clipHigh) - 1;
    const long yFirst = std::lround(page.y.clipLow) + 1, yLast = std::lround(page.y.clipHigh) - 1;
    for (long y = yFirst; y <= yLast; ++y) {
        std::vector<float> line;
        for (long x = xFirst; x <= xLast; ++x) {
            const double column = inverse.columnAt(x, y), row = inverse.rowAt(x, y);
            // Column and row change evenly along the line, so the pixels inside form one run and
            // those skipped lie before or after it. That is why sending the first pixel's x and y
            // is enough to place the line.
            if (!inside(column, *i1, *i2) || !inside(row, *j1, *j2)) continue;
            if (line.empty()) line = {static_cast<float>(x), static_cast<float>(y)};
            const float value = pixels(std::lround(column), std::lround(row));
            line.push_back(static_cast<float>(colours.colourOf(value)));
        }
        if (!line.empty()) sendImage(std::move(line));
    }
}
