/*
 * Draws contours with their levels, labelled lines of sky coordinates, a colour scale and a
 * caption. The coordinate grid takes the sky's range from the window's border, then traces each
 * line through projected points and writes its value near where it enters the window. Everything
 * goes to the current viewport and window. Where text size or colour is changed and set back, it
 * becomes size 1 and the foreground, whatever the caller had before.
 */
#include "drawing.h"

#include <cpgplot.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "arithmetic/angles.h"
#include "messages.h"

using quicklook::GridLine;

namespace {

struct Place {
    float x, y;
};

/// Near a corner, labels of both directions would meet.
bool isNearCorner(const Place& place, const quicklook::Window& window) {
    constexpr float part = 0.15F;  // of the window, which a label takes
    // In a window from -10 to 10 an end reaches 3 units inwards, so (-8, 9) is near a corner but
    // (-8, 0) isn't.
    const auto isNearEnd = [](float value, float low, float high) {
        return std::min(value - low, high - value) < part * (high - low);
    };
    return isNearEnd(place.x, window.xmin, window.xmax) &&
           isNearEnd(place.y, window.ymin, window.ymax);
}

/// Writes along the line from where it comes into the window: what is in the middle has texts, too.
void labelLine(const std::vector<float>& x, const std::vector<float>& y,
               const quicklook::Window& window, const std::string& label) {
    std::vector<Place> inside;
    for (std::size_t i = 0; i < x.size(); ++i)
        if (x[i] > window.xmin && x[i] < window.xmax && y[i] > window.ymin && y[i] < window.ymax)
            inside.push_back({x[i], y[i]});
    // The text's direction comes from two points.
    if (inside.size() < 2) return;
    const auto [firstX, firstY] = inside.front();
    const auto [lastX, lastY] = inside.back();
    // Texts run to the right, or up.
    if (lastX < firstX || (lastX == firstX && lastY < firstY)) std::ranges::reverse(inside);
    // The angle is that of the first step inside the window. It is reckoned in window units, so it
    // fits the drawn line only while both axes have the same scale.
    const Place &start = inside[0], &next = inside[1];
    if (isNearCorner(start, window)) return;
    cpgsch(0.6F);
    const float angle = angles::degrees(std::atan2(next.y - start.y, next.x - start.x));
    cpgptxt(start.x, start.y, angle, 0, label.c_str());
    cpgsch(1);
}

}  // namespace

std::vector<float> quicklook::levelsOf(const CountRange& range, int count, bool isLogarithmic) {
    if (range.isEmpty()) return {};
    std::vector<float> levels;
    // Equal ratios need a low end above 0; otherwise the steps are even. From 1 to 100, three
    // levels are 1, 10 and 100 by ratio, but 1, 50.5 and 100 evenly.
    const bool hasRatio = isLogarithmic && range.low > 0;
    for (int i = 0; i < std::min(count, mostLevels); ++i) {
        // A single level stands at the low end, which also avoids a division by 0.
        const float part = count > 1 ? static_cast<float>(i) / static_cast<float>(count - 1) : 0;
        levels.push_back(hasRatio ? range.low * std::pow(range.high / range.low, part)
                                  : std::lerp(range.low, range.high, part));
    }
    return levels;
}

void quicklook::drawContours(const CountImage& image, const Cells& cells,
                             const std::vector<float>& levels, float offset, float scale,
                             double cellSize) {
    const int count = static_cast<int>(levels.size());
    // Contours run between cell centres, so at least two cells are needed in each direction.
    if (count == 0 || cells.first >= cells.last) return;
    const std::vector<float> part = image.part(cells.first, cells.last);
    const int side = cells.last - cells.first + 1;
    // The package numbers the copied cells from 1, so the offset is shifted to let copied cell 1
    // fall on cells.first. With offset -10, scale 1 and first cell 3 this is -8, and that cell is
    // drawn at -7.
    const float first = offset + scale * static_cast<float>(cells.first - 1);
    const float transform[] = {first, scale, 0, first, 0, scale};
    cpgscr(contourColour, 0.5F, 0.5F, 0.5F);
    cpgsci(contourColour);
    // A negative count keeps the line's style for all levels.
    cpgcont(part.data(), side, side, 1, side, 1, side, levels.data(), -count, transform);
    cpgsci(foreground);
    cpgsch(0.6F);
    // The last level stands at the top of the viewport and the others below it in steps of 0.05,
    // which leaves the headings at 1.05 and 1.1 clear for any count.
    for (int i = 0; i < count; ++i)
        cpgmtxt("Rv", 4.5F, 1 + 0.05F * static_cast<float>(i + 1 - count), 0,
                written("(f10.2)", {levels[i]}).c_str());
    cpgmtxt("Rv", 1.2F, 1.1F, 0, "Contour levels");
    cpgmtxt("Rv", 1, 1.05F, 0,
            written("(a,f6.4,a)", {"counts/(", cellSize, "arcmin)\\u2\\d"}).c_str());
    cpgsch(1);
}

void quicklook::drawGridLine(GridLine kind, const EulerAngles& euler, double focalLength,
                             double value, int points, double low, double high,
                             const Window& window) {
    const bool isMeridian = kind == GridLine::rightAscension;
    const int colour = isMeridian ? 2 : 4;
    cpgscr(colour, isMeridian ? 1.0F : 0.5F, 0.5F, isMeridian ? 0.5F : 1.0F);
    cpgsci(colour);
    std::vector<float> x, y;
    // A parallel keeps this value; a meridian replaces it with the last declination that has a
    // place.
    double last = value;  // declination
    for (int i = 0; i < points; ++i) {
        // Both ends are included, so points has to be above 1.
        const double running = std::lerp(low, high, static_cast<double>(i) / (points - 1));
        const SkyDirection direction =
            isMeridian ? SkyDirection{value, running} : SkyDirection{running, value};
        const auto place = placeOf(direction, euler, focalLength);
        // Directions without a place are left out, and the path joins their neighbours.
        if (!place) continue;
        last = direction.dec;
        x.push_back(static_cast<float>(place->x));
        y.push_back(static_cast<float>(place->y));
    }
    if (x.size() > 1) drawPath(x, y);
    // Meridians meet at a pole, where their labels would overlap. An exact comparison works for a
    // line that ends there, because std::lerp returns its end unchanged at 1.
    if (std::abs(last) != 90)
        labelLine(x, y, window,
                  isMeridian ? written("(a,f6.2)", {"RA=", value < 0 ? value + 360 : value})
                             : written("(a,f7.3)", {"DEC=", value}));
    cpgsci(foreground);
}

void quicklook::drawCoordinateGrid(const EulerAngles& euler, double focalLength,
                                   const Window& window) {
    constexpr int points = 61, parallels = 10, meridians = 9;
    const SkyRange range = rangeOf(borderOf(window, euler, focalLength));
    for (int i = 0; i < parallels; ++i)
        drawGridLine(GridLine::declination, euler, focalLength,
                     std::lerp(range.decmin, range.decmax, i / (parallels - 1.0)), points,
                     range.ramin, range.ramax, window);
    const bool isCircle = range.ramax - range.ramin == 360;  // the last line is the first one
    // A full circle leaves eight meridians, 45 degrees apart; otherwise there are nine, with one
    // at each end of the range.
    for (int i = 0; i < meridians - isCircle; ++i)
        drawGridLine(GridLine::rightAscension, euler, focalLength,
                     std::lerp(range.ramin, range.ramax, i / (meridians - 1.0)), points,
                     range.decmin, range.decmax, window);
}

void quicklook::drawPath(const std::vector<float>& x, const std::vector<float>& y) {
    cpgline(static_cast<int>(x.size()), x.data(), y.data());
}

/// The package has a routine for this, but puts the scale over the axis when a page has panels.
void quicklook::drawColourScale(float low, float high, const char* label) {
    constexpr int steps = 256;
    constexpr float top = 0.072F, bottom = 0.062F;
    float left = 0, right = 0, lower = 0, upper = 0, xmin = 0, xmax = 0, ymin = 0, ymax = 0;
    // Viewport and window are remembered here and set again at the end, so that the caller goes on
    // in its own coordinates.
    cpgqvp(0, &left, &right, &lower, &upper);
    cpgqwin(&xmin, &xmax, &ymin, &ymax);
    std::array<float, steps> values;
    const float step = (high - low) / steps;
    for (int i = 0; i < steps; ++i) values[i] = low + step * (static_cast<float>(i) + 0.5F);
    // Cell i is centred on low + (i - 0.5) * step, the value it holds, and the single row at 1
    // fills the height from 0.5 to 1.5. A range from 0 to 256 has its centres at 0.5, 1.5 and so
    // on up to 255.5.
    const float transform[] = {low - step / 2, step, 0, 0, 0, 1};
    cpgsvp(left, right, bottom, top);
    cpgswin(low, high, 0.5F, 1.5F);
    // The colours depend on the index range and transfer function in force, so the caller has to
    // set both before.
    cpgimag(values.data(), steps, 1, 1, steps, 1, 1, low, high, transform);
    cpgsch(0.8F);
    cpgbox("bcnst", 0, 0, "bc", 0, 0);
    cpgmtxt("B", 2.4F, 1, 1, label);
    cpgsch(1);
    cpgsvp(left, right, lower, upper);
    cpgswin(xmin, xmax, ymin, ymax);
}

void quicklook::drawCaption(int events, int binning, int smoothWidth) {
    cpgsch(0.7F);
    // The negative coordinate starts the text to the left of the viewport.
    cpgmtxt("bv", 2.8F, -0.38F, 0, written("(a,i7)", {"Number of events:", events}).c_str());
    cpgmtxt("bv", 4, -0.38F, 0,
            written("(a,i1,a,i2)", {"Binning: ", binning, "   Smooth: ", smoothWidth}).c_str());
    cpgsch(1);
}
