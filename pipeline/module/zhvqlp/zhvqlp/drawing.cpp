#include "drawing.h"

#include <cpgplot.h>

#include <algorithm>
#include <cmath>
#include "messages.h"

using quicklook::GridLine;

std::vector<float> quicklook::levelsOf(const CountRange& range, int count, bool isLogarithmic) {
    if (range.isEmpty()) return {};
    std::vector<float> levels;
    const bool hasRatio = isLogarithmic && range.low > 0;
    for (int i = 0; i < std::min(count, mostLevels); ++i) {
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
    if (count == 0 || cells.first >= cells.last) return;
    const float transform[] = {offset, scale, 0, offset, 0, scale};
    cpgscr(contourColour, 0.5F, 0.5F, 0.5F);
    cpgsci(contourColour);
    // A negative count keeps the line's style for all levels.
    cpgcont(image.data(), image.side(), image.side(), cells.first, cells.last, cells.first,
            cells.last, levels.data(), -count, transform);
    cpgsci(foreground);
    cpgsch(0.6F);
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
    double last = value;  // declination
    for (int i = 0; i < points; ++i) {
        const double running = std::lerp(low, high, static_cast<double>(i) / (points - 1));
        const SkyDirection direction =
            isMeridian ? SkyDirection{value, running} : SkyDirection{running, value};
        const auto place = placeOf(direction, euler, focalLength);
        if (!place) continue;
        last = direction.dec;
        x.push_back(static_cast<float>(place->x));
        y.push_back(static_cast<float>(place->y));
    }
    const std::size_t count = x.size(), middle = count / 2;
    if (count > 1) drawPath(x, y);
    const bool isLabelled = count > 2 && std::abs(last) != 90 && x[middle - 1] > window.xmin &&
                            x[middle - 1] < window.xmax && y[middle - 1] > window.ymin &&
                            y[middle - 1] < window.ymax;
    if (isLabelled)
        cpgptxt(x[middle - 1], y[middle - 1],
                segmentAngle(x[middle - 1], y[middle - 1], x[middle], y[middle]), 0,
                isMeridian ? written("(a,f6.2)", {"RA=", value < 0 ? value + 360 : value}).c_str()
                           : written("(a,f7.3)", {"DEC=", value}).c_str());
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
    for (int i = 0; i < meridians - isCircle; ++i)
        drawGridLine(GridLine::rightAscension, euler, focalLength,
                     std::lerp(range.ramin, range.ramax, i / (meridians - 1.0)), points,
                     range.decmin, range.decmax, window);
}

void quicklook::drawPath(const std::vector<float>& x, const std::vector<float>& y) {
    cpgline(static_cast<int>(x.size()), x.data(), y.data());
}

void quicklook::drawColourScale(float distance, float low, float high, const char* label) {
    // Its numbers and label follow below, where there is just room for smaller text.
    constexpr float height = 0.8F, width = 0.5F;
    cpgsch(height);
    cpgwedg("bi", distance / height, width, low, high, label);
    cpgsch(1);
}

void quicklook::drawCaption(int events, int binning, int smoothWidth) {
    cpgsch(0.7F);
    cpgmtxt("bv", 2.8F, -0.3F, 0, written("(a,i7)", {"Number of events:", events}).c_str());
    cpgmtxt("bv", 4, -0.3F, 0,
            written("(a,i1,a,i2)", {"Binning: ", binning, "   Smooth: ", smoothWidth}).c_str());
    cpgsch(1);
}
