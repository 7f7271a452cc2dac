#include "plotter.h"

#include <cpgplot.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "plotdevices/plotdevices.h"

namespace vkb {
namespace {

constexpr float none = std::numeric_limits<float>::quiet_NaN();
constexpr float left = 0.12F, right = 0.95F, bottom = 0.12F, top = 0.92F;  // of the page

/// A value's place on its axis.
float placeOn(const Axis& axis, float value) {
    if (!axis.isLog) return std::isfinite(value) ? value : none;
    return value > 0 && std::isfinite(value) ? std::log10(value) : none;
}

float errorAt(const std::vector<float>& errors, std::size_t i) {
    return errors.empty() || !std::isfinite(errors[i]) ? 0 : std::abs(errors[i]);
}

void include(Range& range, float place) {
    // A comparison with NaN is false.
    if (place < range.low) range.low = place;
    if (place > range.high) range.high = place;
}

void include(Range& range, const Axis& axis, const std::vector<float>& values,
             const std::vector<float>& errors) {
    constexpr float decade = 10;
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (std::isnan(placeOn(axis, values[i]))) continue;  // it isn't drawn
        const float error = errorAt(errors, i), low = values[i] - error, high = values[i] + error;
        include(range, placeOn(axis, high));
        // What may as well be 0 would stretch a logarithmic axis by any number of decades.
        const bool mayBeZero = axis.isLog && low <= 0;
        include(range, placeOn(axis, mayBeZero ? std::max(values[i], high / decade) : low));
    }
}

Range withMargin(Range range) {
    if (range.low > range.high) return {0, 1};
    const float smallest = std::max(std::abs(range.low), std::abs(range.high)) * 1e-5F;
    const float margin = 0.05F * (range.high - range.low);
    const float extra = margin > smallest ? margin : std::max(smallest, 1e-30F) * 10;
    return {range.low - extra, range.high + extra};
}

using Side = std::vector<float> Curve::*;

/// What the axis shows, in places on it.
Range shown(const Axis& axis, const std::vector<const Panel*>& panels, Side values, Side errors) {
    if (axis.range) {
        const Range range = {placeOn(axis, axis.range->low), placeOn(axis, axis.range->high)};
        // The package would number a falling axis as if it rose.
        if (std::isfinite(range.low) && std::isfinite(range.high) && range.low < range.high)
            return range;
        throw std::runtime_error("The axis has no room from " + std::to_string(axis.range->low) +
                                 " to " + std::to_string(axis.range->high));
    }
    constexpr float all = std::numeric_limits<float>::infinity();
    Range range = {all, -all};
    for (const Panel* panel : panels)
        for (const Curve& curve : panel->curves) include(range, axis, curve.*values, curve.*errors);
    return withMargin(range);
}

/// Points that are joined up to the next gap.
class Path {
public:
    void add(float x, float y) {
        if (std::isnan(x) || std::isnan(y)) return draw();
        x_.push_back(x);
        y_.push_back(y);
    }
    void draw() {
        const int count = static_cast<int>(x_.size());
        if (count > 1) pgline_(&count, x_.data(), y_.data());
        // A point between two gaps would be lost.
        constexpr int smallDot = -1;
        if (count == 1) pgpt_(&count, x_.data(), y_.data(), &smallDot);
        x_.clear();
        y_.clear();
    }

private:
    std::vector<float> x_, y_;
};

/// Where a value's step begins and ends: at its errors, or halfway to its neighbours. A curve may
/// run from high to low, as a spectrum over its wavelengths.
Range stepAt(const Curve& curve, std::size_t i) {
    const std::vector<float>& x = curve.x;
    const bool hasOld = i > 0 && std::isfinite(x[i - 1]);
    const bool hasNext = i + 1 < x.size() && std::isfinite(x[i + 1]);
    const float before = hasOld ? (x[i] - x[i - 1]) / 2 : hasNext ? (x[i + 1] - x[i]) / 2 : 0;
    const float after = hasNext ? (x[i + 1] - x[i]) / 2 : before;
    if (curve.xError.empty()) return {x[i] - before, x[i] + after};
    const float error = std::copysign(errorAt(curve.xError, i), after);
    return {x[i] - error, x[i] + error};
}

void drawSteps(const Panel& panel, const Curve& curve) {
    Path path;
    for (std::size_t i = 0; i < curve.x.size(); ++i) {
        const Range step = stepAt(curve, i);
        const float y = placeOn(panel.y, curve.y[i]);
        path.add(placeOn(panel.x, step.low), y);
        path.add(placeOn(panel.x, step.high), y);
    }
    path.draw();
}

void drawLine(const Panel& panel, const Curve& curve) {
    Path path;
    for (std::size_t i = 0; i < curve.x.size(); ++i)
        path.add(placeOn(panel.x, curve.x[i]), placeOn(panel.y, curve.y[i]));
    path.draw();
}

void drawPoints(const Panel& panel, const Curve& curve) {
    std::vector<float> x, y;
    for (std::size_t i = 0; i < curve.x.size(); ++i) {
        const float xPlace = placeOn(panel.x, curve.x[i]), yPlace = placeOn(panel.y, curve.y[i]);
        if (std::isnan(xPlace) || std::isnan(yPlace)) continue;
        x.push_back(xPlace);
        y.push_back(yPlace);
    }
    // Markers of many points would only cover each other.
    const int count = static_cast<int>(x.size()), symbol = count > 10000 ? -1 : 17;
    if (count > 0) pgpt_(&count, x.data(), y.data(), &symbol);
}

/// An error bar that leaves a logarithmic axis goes on to its end.
float lowEnd(const Axis& axis, const Range& range, float value) {
    const float place = placeOn(axis, value);
    return std::isnan(place) ? std::min(range.low, range.high) : place;
}

void drawErrors(const Panel& panel, const Curve& curve, const Range& xRange, const Range& yRange) {
    const auto drawBar = [](float x1, float y1, float x2, float y2) {
        const float x[] = {x1, x2}, y[] = {y1, y2};
        constexpr int ends = 2;
        pgline_(&ends, x, y);
    };
    for (std::size_t i = 0; i < curve.x.size(); ++i) {
        const float x = placeOn(panel.x, curve.x[i]), y = placeOn(panel.y, curve.y[i]);
        if (std::isnan(x) || std::isnan(y)) continue;
        if (const float error = errorAt(curve.yError, i); error > 0)
            drawBar(x, lowEnd(panel.y, yRange, curve.y[i] - error), x,
                    placeOn(panel.y, curve.y[i] + error));
        if (const float error = errorAt(curve.xError, i); error > 0)
            drawBar(lowEnd(panel.x, xRange, curve.x[i] - error), y,
                    placeOn(panel.x, curve.x[i] + error), y);
    }
}

void drawCurve(const Panel& panel, const Curve& curve, const Range& xRange, const Range& yRange) {
    cpgsci(curve.colour);
    switch (curve.style) {
        case Style::line:
            drawLine(panel, curve);
            break;
        case Style::steps:
            drawSteps(panel, curve);
            break;
        case Style::points:
            drawPoints(panel, curve);
            break;
    }
    drawErrors(panel, curve, xRange, yRange);
    cpgsci(1);
}

/// So far apart that long numbers fit between them, also on a low panel, but with two at least. 0
/// leaves the choice to the package.
float tickDistance(const Axis& axis, const Range& range) {
    if (axis.isLog) return 0;
    constexpr float fewestTicks = 2.5F;
    int minorTicks = 0;
    const float distance = cpgrnd((range.high - range.low) / fewestTicks, &minorTicks);
    const float ticks = std::floor(range.high / distance) - std::ceil(range.low / distance) + 1;
    constexpr float belowNext = 0.3F;  // of round numbers, each is at least 0.4 of the one above it
    return ticks < 2 ? cpgrnd(distance * belowNext, &minorTicks) : distance;
}

/// How many decades lie between the numbers of a logarithmic axis, so that each has its room. 0
/// leaves them to the package, which numbers every decade, and few of them also at 2 and 5.
/// letterHeight is in decades.
int decadesPerNumber(const Axis& axis, const Range& range, float letterHeight) {
    constexpr float longestDecade = 3, longestNumber = 4;  // in letter heights
    const float smallestStep = std::log10(2.0F);
    const bool hasDecade = std::ceil(range.low) <= range.high;
    if (!axis.isLog || !hasDecade || smallestStep > longestNumber * letterHeight) return 0;
    return static_cast<int>(std::ceil(longestDecade * letterHeight));
}

void writeDecades(const char* side, float distance, const Range& range, int step) {
    for (int decade = static_cast<int>(std::ceil(range.low)); decade <= range.high;
         decade += step) {
        const std::string exponent = "\\u" + std::to_string(decade) + "\\d";
        const std::string number = decade == 0 ? "1" : decade == 1 ? "10" : "10" + exponent;
        cpgmtxt(side, distance, (decade - range.low) / (range.high - range.low), 0.5F,
                number.c_str());
    }
}

/// The package's box has ticks and numbers, which not every device shows; the line is for all.
void drawFrame(const Panel& panel, const Range& x, const Range& y, bool isLowest) {
    constexpr int worldUnits = 4;
    float letterWidth = 0, letterHeight = 0;
    cpgqcs(worldUnits, &letterWidth, &letterHeight);
    const int xStep = decadesPerNumber(panel.x, x, letterWidth),
              yStep = decadesPerNumber(panel.y, y, letterHeight);
    const auto options = [](const Axis& axis, bool hasNumbers) {
        return std::string("BCTS") + (hasNumbers ? "N" : "") + (axis.isLog ? "L" : "");
    };
    cpgbox(options(panel.x, isLowest && xStep == 0).c_str(), 0, 0,
           options(panel.y, yStep == 0).c_str(), tickDistance(panel.y, y), 0);
    if (isLowest && xStep > 0) writeDecades("B", 1.2F, x, xStep);
    if (yStep > 0) writeDecades("L", 0.7F, y, yStep);
    const float xs[] = {x.low, x.high, x.high, x.low, x.low};
    const float ys[] = {y.low, y.low, y.high, y.high, y.low};
    constexpr int corners = 5;
    pgline_(&corners, xs, ys);
    cpgmtxt("L", 2.5F, 0.5F, 0.5F, panel.y.label.c_str());
    if (isLowest) cpgmtxt("B", 2.8F, 0.5F, 0.5F, panel.x.label.c_str());
    cpgmtxt("T", 0.7F, 0.5F, 0.5F, panel.title.c_str());
}

}  // namespace

void draw(const std::vector<Panel>& panels, const std::string& device) {
    if (panels.empty()) return;
    std::vector<const Panel*> all;
    for (const Panel& panel : panels) all.push_back(&panel);
    const Range x = shown(panels[0].x, all, &Curve::x, &Curve::xError);
    std::vector<Range> ranges;
    for (const Panel& panel : panels)
        ranges.push_back(shown(panel.y, {&panel}, &Curve::y, &Curve::yError));

    plotdevices::Device open(device);
    pgpage_();
    // Without a gap, numbers at the ends of neighbouring axes would overlap; in low panels, those
    // on one axis need smaller letters.
    constexpr float gap = 0.06F;
    cpgsch(panels.size() > 2 ? 0.8F : 1);
    const float step = (top - bottom + gap) / static_cast<float>(panels.size());
    for (std::size_t i = 0; i < panels.size(); ++i) {
        Panel frame = {panels[i].title, panels[0].x, panels[i].y, {}};
        const float upper = top - step * static_cast<float>(i);
        cpgsvp(left, right, upper - step + gap, upper);
        cpgswin(x.low, x.high, ranges[i].low, ranges[i].high);
        drawFrame(frame, x, ranges[i], i + 1 == panels.size());
        for (const Curve& curve : panels[i].curves) drawCurve(frame, curve, x, ranges[i]);
    }
    open.close();
}

}  // namespace vkb
