/*
 * Draws the detector's pixels as polygons coloured by count, with optional sky coordinates and
 * contours over them, then labels and axes. Plotting is in arcminutes until the axes switch the
 * window to millimetres, so these come last. The pixels take colour indices from 62 downwards,
 * largest count first, and the table for the colour scale then takes over indices 33 to 62.
 */
#include "detectorpage.h"

#include <cpgplot.h>

#include <algorithm>
#include <functional>
#include <numeric>

#include "drawing.h"
#include "messages.h"

using quicklook::Colour;
using quicklook::Corners;

namespace {

constexpr auto scale = static_cast<float>(quicklook::arcminutesPerPixel);
constexpr float halfWidth = 128 * scale;
constexpr float detectorCentre = 128.5F;
constexpr int firstColour = 33, lastColour = 62;

std::array<float, 4> inArcminutes(std::array<float, 4> places) {
    for (float& place : places) place *= scale;
    return places;
}

void labelPixel(int pixel, float count, const Corners& corners) {
    const std::array<float, 4> x = inArcminutes(corners.x), y = inArcminutes(corners.y);
    // The first corner is repeated to close the outline.
    quicklook::drawPath({x[0], x[1], x[2], x[3], x[0]}, {y[0], y[1], y[2], y[3], y[0]});
    cpgtext(x[3] + 0.02F, y[3] + 0.02F, quicklook::written("(a,i2)", {"Pixel:", pixel}).c_str());
    cpgtext(x[3] - 0.02F, y[3] + 0.2F,
            quicklook::written("(i8)", {static_cast<long long>(count)}).c_str());
}

/// In arcminutes, and in millimetres on the other sides.
void drawAxes() {
    cpgbox("bnst", 0, 0, "bnst", 0, 0);
    cpgsls(4);
    cpgbox("ag", 0, 0, "ag", 0, 0);
    cpgsls(1);
    cpglab(" ", "DETY [arcmin]", " ");
    cpgmtxt("B", 2.2F, 0.5F, 0.5F, "DETX [arcmin]");
    constexpr auto millimetres = static_cast<float>(halfWidth / quicklook::arcminutesPerMillimetre);
    // From here on the window is in millimetres, for the ticks on the top and right sides.
    cpgswin(-millimetres, millimetres, -millimetres, millimetres);
    cpgbox("cmst", 0, 0, "cmst", 0, 0);
    cpgmtxt("R", 2.2F, 0.5F, 0.5F, "DETY [mm]");
    cpgmtxt("T", 1.8F, 0.5F, 0.5F, "DETX [mm]");
}

/// Colours of the scale beside the image, which the package fills from a table.
void setColourTable() {
    constexpr int count = lastColour - firstColour + 1;
    std::array<float, count> level, red, green, blue;
    for (int i = 0; i < count; ++i) {
        level[i] = static_cast<float>(i) / (count - 1);
        const Colour colour = quicklook::colourOf(level[i]);
        red[i] = colour.red;
        green[i] = colour.green;
        blue[i] = colour.blue;
    }
    // The range has to be chosen first, as cpgctab fills the indices that cpgscir has set.
    cpgscir(firstColour, lastColour);
    cpgctab(level.data(), red.data(), green.data(), blue.data(), count, 1, 0.5F);
}

}  // namespace

Colour quicklook::colourOf(float part) {
    // The lowest count is green, the highest red, and blue peaks halfway: 0.25 gives red 0.25,
    // green 0.75 and blue 0.75, while 0.5 gives blue 1.
    const float red = part, green = 1 - part, difference = red - green;
    return {red, green, 1 - difference * difference};
}

std::vector<int> quicklook::orderOf(const std::vector<float>& values) {
    std::vector<int> order(values.size());
    // Numbers start in descending order, and the stable sort keeps that order among equal values:
    // 5, 2, 5 gives 2, 0, 1.
    std::iota(order.rbegin(), order.rend(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](int entry) { return values[entry]; });
    return order;
}

void quicklook::fillPixels(const PixelValues& counts, const PixelCorners& corners) {
    std::vector<int> drawn;
    std::vector<float> values;
    for (int pixel = 0; pixel < pixels; ++pixel)
        if (isDrawn(pixel, corners)) {
            drawn.push_back(pixel);
            values.push_back(counts[pixel]);
        }
    // At least one pixel has to be drawn, since an empty range has no minimum.
    const auto [low, high] = std::ranges::minmax(values);
    const float range = high > low ? high - low : 1;  // equal counts all have the lowest's colour
    cpgsfs(1);
    int index = lastColour;
    for (const int entry : orderOf(values)) {
        const Colour colour = colourOf((values[entry] - low) / range);
        cpgscr(index, colour.red, colour.green, colour.blue);
        cpgsci(index--);
        // An entry numbers the drawn pixels only; drawn turns it back into the pixel's own number.
        const Corners& pixel = corners[drawn[entry]];
        cpgpoly(4, inArcminutes(pixel.x).data(), inArcminutes(pixel.y).data());
    }
    cpgsci(foreground);
    // This has to follow the polygons, because their cpgscr calls rewrite indices that the scale
    // uses.
    setColourTable();
    cpgsitf(2);
    // Equal counts still need a scale of some width, hence low + 1.
    drawColourScale(low, high > low ? high : low + 1, "counts/ZHV pixel");
}

void quicklook::drawDetectorContours(const CountImage& image, float centre, float cellScale,
                                     int smoothWidth, const std::vector<float>& levels) {
    const int border = (smoothWidth - 1) / 2 + 1;  // where the image isn't smooth
    // With width 5 and side 256 the border is 3, so cells 4 to 253 are contoured. The offset puts
    // the place numbered centre at 0 on both axes.
    drawContours(image, {1 + border, image.side() - border}, levels, -centre * cellScale, cellScale,
                 cellScale);
}

void quicklook::drawDetector(const PixelValues& counts, const PixelCorners& corners,
                             const DetectorOverlay& overlay) {
    constexpr double arcminutesPerRadian = 4500 * arcminutesPerMillimetre;
    cpgpage();
    cpgsvp(0.1F, 0.9F, 0.15F, 0.88F);
    // Both axes get the same scale, so that pixels keep their shape.
    cpgwnad(-halfWidth, halfWidth, -halfWidth, halfWidth);
    // Filled polygons cover what is beneath them, so the grid, contours and labels have to follow.
    fillPixels(counts, corners);
    if (overlay.euler)
        drawCoordinateGrid(*overlay.euler, arcminutesPerRadian,
                           {-halfWidth, halfWidth, -halfWidth, halfWidth});
    if (overlay.image)
        drawDetectorContours(*overlay.image, detectorCentre, scale, overlay.smoothWidth,
                             overlay.levels);
    cpgsch(0.5F);
    for (int pixel = 0; pixel < pixels; ++pixel)
        if (isDrawn(pixel, corners)) labelPixel(pixel, counts[pixel], corners[pixel]);
    cpgsch(1);
    drawAxes();
}
