/*
 * Offers the plotting package's entry points under their Fortran names and sends each call where
 * it belongs. While the widget is open, Widget draws; otherwise the package does, with long lines
 * and large sets of dots thinned first. The device in use is held in openDevice, which pgopen_
 * replaces and pgclos_ empties. Exceptions from opening and closing end in isDone as a warning,
 * since Fortran and C callers can't catch them.
 */
#include <cpgplot.h>

#include <algorithm>
#include <cstdio>
#include <exception>
#include <optional>
#include <vector>

#include "cfaces/cfaces.h"
#include "device.h"
#include "thinning/thinning.h"
#include "zkdriv.h"

using plotdevices::Widget;

namespace {

/// The package takes quadratic time for a line, so that it gets short pieces.
constexpr int pieceLength = 100;

/// From this many points on, those that can't be seen are left out.
constexpr int manyPoints = 10000;

/// Points as the package takes them.
struct Points {
    std::vector<float> x, y;
    int count() const { return static_cast<int>(x.size()); }
};

// Only the column is worked out in pixels; the points themselves keep their world coordinates,
// which the package expects.
Points thinnedLine(int count, const float* x, const float* y) {
    const plotdevices::Axis across = plotdevices::geometry().x;
    thinning::Line<float> line;
    for (int i = 0; i < count; ++i) line.add(across.origin + across.scale * x[i], {x[i], y[i]});
    Points points;
    for (const auto& point : line.take()) {
        points.x.push_back(point.x);
        points.y.push_back(point.y);
    }
    return points;
}

Points thinnedDots(int count, const float* x, const float* y) {
    const auto [across, up] = plotdevices::geometry();
    // Places are counted from the viewport's lower left corner. Limits of 79.5 and 719.5 make a
    // width of 641, and a dot at 79.5 falls on column 0.
    thinning::Dots dots(across.clipHigh - across.clipLow + 1, up.clipHigh - up.clipLow + 1);
    Points points;
    for (int i = 0; i < count; ++i) {
        const float column = across.origin + across.scale * x[i] - across.clipLow;
        const float row = up.origin + up.scale * y[i] - up.clipLow;
        if (!dots.add(column, row)) continue;
        points.x.push_back(x[i]);
        points.y.push_back(y[i]);
    }
    return points;
}

void drawPieces(int count, const float* x, const float* y) {
    // Neighbouring pieces share a point, or gaps would show between them. 250 points go out as 0
    // to 99, 99 to 198 and 198 to 249. A single point draws nothing.
    for (int first = 0; first + 1 < count; first += pieceLength - 1)
        cpgline(std::min(pieceLength, count - first), x + first, y + first);
}

std::optional<plotdevices::Device> openDevice;

// The answer becomes the integer that pgopen_ returns: 1 for success, 0 after a failure.
template <typename Action>
bool isDone(Action action) {
    try {
        action();
        return true;
    } catch (const std::exception& error) {
        const std::string_view reason = error.what();
        grwarn_(reason.data(), static_cast<int>(reason.size()));
        return false;
    }
}

/// values: where the line begins, x and y, then the colour indices.
void drawPixels(const float* values, int count) {
    // Two values give only the place, with no pixel to draw.
    if (count < 3) return;
    std::vector<int> colours;
    std::transform(values + 2, values + count, std::back_inserter(colours),
                   [](float value) { return static_cast<int>(value + 0.5F); });
    const int length = static_cast<int>(colours.size());
    const plotdevices::Geometry place = plotdevices::geometry();
    float old[4];
    cpgqwin(&old[0], &old[1], &old[2], &old[3]);
    // A window in pixels hits them exactly, which world coordinates needn't.
    cpgswin(place.x.clipLow, place.x.clipHigh, place.y.clipLow, place.y.clipHigh);
    // A pixel reaches half a unit to each side of its whole number. Three colours from (10, 20)
    // fill 9.5 to 12.5 across and 19.5 to 20.5 up.
    cpgpixl(colours.data(), length, 1, 1, length, 1, 1, values[0] - 0.5F,
            values[0] - 0.5F + static_cast<float>(length), values[1] - 0.5F, values[1] + 0.5F);
    // The caller's window must come back, or later drawing would be taken as pixels.
    cpgswin(old[0], old[1], old[2], old[3]);
}

}  // namespace

int pgopen_(const char* device, int length) {
    // The old device is closed before the new one opens, as both may use the same Widget. If
    // opening fails, none is left.
    openDevice.reset();
    return isDone([&] { openDevice.emplace(cfaces::fromPadded(device, length)); });
}

void pgclos_() {
    // Closing explicitly finishes the files and reports errors; the destructor alone would not
    // call finish.
    if (openDevice) isDone([] { openDevice->close(); });
    openDevice.reset();
}

void pgpage_() {
    // The page in the widget ends here, and the next drawing begins a new one with the scaling
    // then valid.
    Widget::instance().endPicture();
    cpgpage();
}

void pgenv_(const float* xLow, const float* xHigh, const float* yLow, const float* yHigh,
            const int* hasEqualScales, const int* axes) {
    Widget::instance().endPicture();
    cpgenv(*xLow, *xHigh, *yLow, *yHigh, *hasEqualScales, *axes);
}

void pgupdt_() { grterm_(); }

void pgline_(const int* count, const float* x, const float* y) {
    if (Widget::instance().isOpen()) return Widget::instance().drawLine(*count, x, y);
    // 9999 points are still drawn in full; thinning starts at 10000.
    if (*count < manyPoints) return drawPieces(*count, x, y);
    const Points points = thinnedLine(*count, x, y);
    drawPieces(points.count(), points.x.data(), points.y.data());
}

void pgpt_(const int* count, const float* x, const float* y, const int* symbol) {
    if (Widget::instance().isOpen()) return Widget::instance().drawDots(*count, x, y);
    if (*count < manyPoints) return cpgpt(*count, x, y, *symbol);
    const Points points = thinnedDots(*count, x, y);
    cpgpt(points.count(), points.x.data(), points.y.data(), *symbol);
}

int pgcurs_(float* x, float* y, char* key, int room) {
    // Without room for a character, the key couldn't be stored.
    if (room < 1) return 0;
    if (!Widget::instance().isOpen()) return cpgcurs(x, y, key);
    *key = Widget::instance().askCursor(*x, *y);
    return 1;
}

void grexec_(const int*, const int* opcode, float* values, int* valueCount, char* text,
             int* textLength, int textRoom) {
    constexpr int image = 26;
    if (Widget::instance().isOpen()) {
        // An image request with a zero first value gets the palette sent ahead of it.
        if (*opcode == image && values[0] == 0) Widget::instance().beginImage();
        return zkdriv_(opcode, values, valueCount, text, textLength, textRoom);
    }
    if (*opcode == image) return drawPixels(values, *valueCount);
    *valueCount = -1;
}

void grbpic_() {
    if (Widget::instance().isOpen()) Widget::instance().beginPicture();
}

void grterm_() {
    if (Widget::instance().isOpen())
        Widget::instance().flush();
    else
        cpgupdt();
}

void grwarn_(const char* text, int length) {
    std::fprintf(stderr, "%%PGPLOT, %s\n", cfaces::fromPadded(text, length).c_str());
}

// Returns 1, after a warning, when no device is open, so that the caller can stop.
int pgnoto_(const char* routine, int length) {
    if (plotdevices::inquire("STATE") == "OPEN") return 0;
    const std::string text =
        cfaces::fromPadded(routine, length) + ": no graphics device has been selected";
    grwarn_(text.data(), static_cast<int>(text.size()));
    return 1;
}
