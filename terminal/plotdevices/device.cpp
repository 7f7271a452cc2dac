/*
 * Gives one way to draw, whether the open device is the widget or one of the plotting package. For
 * the widget, the package's null device is opened behind it and holds viewport, window and pen.
 * Widget asks for that state, converts world coordinates to pixels with geometry, clips, and sends
 * requests to the driver zkdriv_. Device opens one of the two kinds and closes it again before its
 * files are finished. Drawing begins a picture by itself when none is under way.
 */
#include "device.h"

#include <cpgplot.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <stdexcept>

#include "plotfiles.h"
#include "text/text.h"
#include "zkdriv.h"

namespace plotdevices {
namespace {

/// The driver's opcodes.
enum Request {
    pageSize = 6,
    openDevice = 9,
    closeDevice = 10,
    begin = 11,
    line = 12,
    dot = 13,
    end = 14,
    selectColour = 15,
    show = 16,
    cursor = 17,
    lineStyle = 19,
    setColour = 21,
    lineWidth = 22,
    scaling = 27
};

constexpr int widgetColours = 256;

// The driver may write its answer into values, so the array needs room for what the opcode
// returns: four floats for pageSize. The character returned is a space unless the driver sets it.
char request(Request opcode, float* values) {
    const int code = opcode;
    int count = 0, length = 0;
    char text = ' ';
    zkdriv_(&code, values, &count, &text, &length, 1);
    return text;
}
void request(Request opcode, float value = 0) { request(opcode, &value); }

// Finds origin and scale such that pixel = origin + scale * world. A view of 100 to 500 over a
// window of 0 to 10 gives scale 40 and origin 100, so 5 lands on 300. The window's ends must
// differ; reversed ones give a negative scale.
Axis axisOf(float viewLow, float viewHigh, float windowLow, float windowHigh) {
    const float scale = (viewHigh - viewLow) / (windowHigh - windowLow);
    return {viewLow - windowLow * scale, scale, viewLow, viewHigh};
}

struct Segment {
    float x1, y1, x2, y2;
};

/// Cuts the share [from, to] of a line down to what lies between the limits in one direction.
bool cut(float start, float end, const Axis& axis, float& from, float& to) {
    // From 0 to 10 with limits 2 and 8, the shares are 0.2 and 0.8. Run backwards they come out as
    // 0.8 and 0.2, which min and max put in order.
    const float step = end - start;
    // A line that runs along the limits is wholly in or out, and dividing by its step would fail.
    if (step == 0) return start >= axis.clipLow && start <= axis.clipHigh;
    const float a = (axis.clipLow - start) / step, b = (axis.clipHigh - start) / step;
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
    return from <= to;
}

std::optional<Segment> clipped(const Segment& all, const Geometry& place) {
    float from = 0, to = 1;
    // The sum is finite only if all four are, so one test refuses NaN and infinity. The second cut
    // narrows the share that the first has left.
    if (!std::isfinite(all.x1 + all.y1 + all.x2 + all.y2) ||
        !cut(all.x1, all.x2, place.x, from, to) || !cut(all.y1, all.y2, place.y, from, to))
        return {};
    const float dx = all.x2 - all.x1, dy = all.y2 - all.y1;
    // Whole ends stay exactly as they are, so that the next line joins.
    return Segment{from > 0 ? all.x1 + from * dx : all.x1, from > 0 ? all.y1 + from * dy : all.y1,
                   to < 1 ? all.x1 + to * dx : all.x2, to < 1 ? all.y1 + to * dy : all.y2};
}

/// Lines along the viewport's edge belong to it, though rounding moves them.
Geometry withEdge(Geometry place) {
    constexpr float edge = 0.01F;
    for (Axis* axis : {&place.x, &place.y}) {
        axis->clipLow -= edge;
        axis->clipHigh += edge;
    }
    return place;
}

// A NaN fails both comparisons and so counts as outside.
bool isInside(float place, const Axis& axis) {
    return place >= axis.clipLow && place <= axis.clipHigh;
}

// The widget needs two closings, its driver's and that of the null device behind it.
void closePackage() {
    if (Widget::instance().isOpen()) Widget::instance().close();
    cpgclos();
}

}  // namespace

// Scales the viewport, which comes as shares of the surface, to pixels.
Geometry geometry() {
    float view[4], window[4], size[4];
    cpgqvp(0, &view[0], &view[1], &view[2], &view[3]);
    cpgqwin(&window[0], &window[1], &window[2], &window[3]);
    const Widget& widget = Widget::instance();
    float shift = 0;
    if (widget.isOpen()) {
        size[1] = widget.width();
        size[3] = widget.height();
    } else {
        cpgqvsz(3, &size[0], &size[1], &size[2], &size[3]);
        // Puts whole numbers at pixel centres for the package's devices. A view from 0.1 to 0.9 of
        // 800 pixels becomes 79.5 to 719.5.
        shift = 0.5F;
    }
    return {axisOf(view[0] * size[1] - shift, view[1] * size[1] - shift, window[0], window[1]),
            axisOf(view[2] * size[3] - shift, view[3] * size[3] - shift, window[2], window[3])};
}

std::string capabilities() {
    if (!Widget::instance().isOpen()) return "HNNNNNPNNNN";
    const int code = 4;
    float value = 0;
    int count = 0, length = 0;
    // There is no room for an end mark; all eleven characters make up the result, so the driver
    // has to fill them.
    char text[11];
    zkdriv_(&code, &value, &count, text, &length, sizeof text);
    return std::string(text, sizeof text);
}

std::string inquire(std::string_view item) {
    // The package would answer for the null device here, so these items are settled before it is
    // asked.
    if (Widget::instance().isOpen()) {
        if (item == "TYPE") return "ZUK";
        if (item == "HARDCOPY") return "NO";
        if (item == "CURSOR") return "YES";
    }
    char answer[256] = "";
    int length = sizeof answer;
    cpgqinf(std::string(item).c_str(), answer, &length);
    std::string text = answer;
    // If the answer is all blanks, npos + 1 is 0 and the whole text goes.
    text.erase(text.find_last_not_of(' ') + 1);
    if (item == "TYPE" && text.starts_with('/')) text.erase(0, 1);
    return text::upperCase(text);
}

ColourRange colours() {
    ColourRange range{};
    cpgqcol(&range.first, &range.last);
    // The widget has indices 0 to 255, however many the package reports.
    if (Widget::instance().isOpen()) range.last = std::min(range.last, widgetColours - 1);
    return range;
}

bool isWidget(std::string_view device) {
    constexpr std::string_view type = "/ZUK";
    // The length test comes first, as the subtraction would wrap round for a shorter name.
    // "plot/zuk" counts as the widget too.
    return device.size() >= type.size() &&
           text::isEqualNoCase(device.substr(device.size() - type.size()), type);
}

namespace {

std::string reasonAgainst(const std::string& device) {
    if (isWidget(device) && !std::getenv("DISPLAY"))
        return "There is no display for the plot. It can go to a file, as with \"device "
               "plot.png/png\"";
    return "The plot device " + device + " can't be opened";
}

}  // namespace

Device::Device(const std::string& name) : files_(std::make_unique<PlotFiles>(name)) {
    // The package would go on asking for ever.
    if (files_->device().starts_with('?') && !isatty(STDIN_FILENO))
        throw std::runtime_error("There is no terminal to choose a plot device at");
    // When this fails the constructor throws, so the destructor doesn't run and nothing is closed
    // that never opened.
    const bool isOpen =
        isWidget(name) ? Widget::instance().open() : cpgopen(files_->device().c_str()) > 0;
    if (!isOpen) throw std::runtime_error(reasonAgainst(name));
}

// After close the files are gone, and the package isn't closed a second time.
Device::~Device() {
    if (files_) closePackage();
}

void Device::close() {
    closePackage();
    // Moving the files out first marks the device as closed, even if finish throws.
    const auto files = std::move(files_);
    files->finish();
}

Widget& Widget::instance() {
    static Widget only;
    return only;
}

bool Widget::open() {
    float answer[2] = {0, 0};
    request(openDevice, answer);
    // A zero in the second value is the driver's sign that it couldn't open.
    if (answer[1] == 0) {
        request(closeDevice);
        return false;
    }
    if (cpgopen("/null") <= 0) return false;
    // The -1 values equal no real pen, so the first prepare sends every setting.
    pen_ = {};
    isOpen_ = true;
    float size[4];
    request(pageSize, size);
    width_ = size[1];
    height_ = size[3];
    return true;
}

void Widget::close() {
    endPicture();
    request(closeDevice);
    isOpen_ = false;
}

void Widget::beginPicture() {
    endPicture();
    float size[] = {width_, height_};
    request(begin, size);
    const Geometry place = geometry();
    // The driver gets origin and scale once for each picture begun, so a changed window needs a
    // new picture to take effect.
    float world[] = {place.x.origin, place.x.scale, place.y.origin, place.y.scale};
    request(scaling, world);
    hasPicture_ = true;
}

void Widget::endPicture() {
    // Makes the call harmless without a picture, so callers needn't ask.
    if (!hasPicture_) return;
    // Curves that still wait would land on the next page.
    request(show);
    request(end);
    hasPicture_ = false;
}

void Widget::flush() { request(show); }

/// Hands on how the package draws now. False for the background's colour, which the widget lacks.
bool Widget::prepare() {
    if (!hasPicture_) beginPicture();
    Pen now;
    cpgqci(&now.colour);
    cpgqls(&now.style);
    cpgqlw(&now.width);
    // The components are part of the comparison, so a redefined colour is sent again though its
    // index is the same.
    cpgqcr(now.colour, &now.red, &now.green, &now.blue);
    if (now == pen_) return now.colour != 0;
    pen_ = now;
    // The first of these sends what was drawn in the old colour.
    request(selectColour, static_cast<float>(now.colour));
    float colour[] = {static_cast<float>(now.colour), now.red, now.green, now.blue};
    request(setColour, colour);
    request(lineStyle, static_cast<float>(now.style));
    request(lineWidth, static_cast<float>(now.width));
    return now.colour != 0;
}

// Takes the starting place in world coordinates, hands it over in pixels, and converts the answer
// back with the inverse of the same mapping.
char Widget::askCursor(float& x, float& y) {
    const Geometry place = geometry();
    float at[] = {place.x.origin + place.x.scale * x, place.y.origin + place.y.scale * y};
    const char key = request(cursor, at);
    x = (at[0] - place.x.origin) / place.x.scale;
    y = (at[1] - place.y.origin) / place.y.scale;
    return key;
}

void Widget::drawLine(int count, const float* x, const float* y) {
    if (!prepare()) return;
    const Geometry place = withEdge(geometry());
    const auto xOf = [&](int i) { return place.x.origin + place.x.scale * x[i]; };
    const auto yOf = [&](int i) { return place.y.origin + place.y.scale * y[i]; };
    for (int i = 1; i < count; ++i) {
        // Each piece is clipped by itself, so a bad or distant point loses only the lines that
        // touch it.
        const auto part = clipped({xOf(i - 1), yOf(i - 1), xOf(i), yOf(i)}, place);
        if (!part) continue;
        float ends[] = {part->x1, part->y1, part->x2, part->y2};
        request(line, ends);
    }
}

void Widget::drawDots(int count, const float* x, const float* y) {
    if (!prepare()) return;
    const Geometry place = withEdge(geometry());
    for (int i = 0; i < count; ++i) {
        float at[] = {place.x.origin + place.x.scale * x[i], place.y.origin + place.y.scale * y[i]};
        if (isInside(at[0], place.x) && isInside(at[1], place.y)) request(dot, at);
    }
}

void Widget::beginImage() {
    if (!hasPicture_) beginPicture();
    // What still waits has to go out before the colours change.
    request(show);
    for (int i = 0; i < widgetColours; ++i) {
        float colour[4] = {static_cast<float>(i)};
        cpgqcr(i, &colour[1], &colour[2], &colour[3]);
        request(setColour, colour);
    }
}

}  // namespace plotdevices
