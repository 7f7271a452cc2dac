/// What the pages have in common. They are drawn on the open device of the plot package.
#pragma once

#include <vector>

#include "countimage.h"
#include "skyprojection.h"

namespace quicklook {

// Colour indices.
constexpr int foreground = 1, contourColour = 48;

/// So many levels over the range, evenly or in equal ratios; none for an empty range.
std::vector<float> levelsOf(const CountRange& range, int count, bool isLogarithmic);
constexpr int mostLevels = 16;

struct Cells {
    int first, last;  ///< in both directions
};
/// Contours with a list of their levels beside the viewport. A cell's centre is drawn at offset +
/// scale * its number; cellSize is in arcminutes.
void drawContours(const CountImage& image, const Cells& cells, const std::vector<float>& levels,
                  float offset, float scale, double cellSize);

/// Lines of right ascension and declination, with their values.
void drawCoordinateGrid(const EulerAngles& euler, double focalLength, const Window& window);

enum class GridLine { rightAscension, declination };
/// One of them: value is the coordinate that it stands for, the other one runs from low to high.
void drawGridLine(GridLine kind, const EulerAngles& euler, double focalLength, double value,
                  int points, double low, double high, const Window& window);

/// Lines from point to point.
void drawPath(const std::vector<float>& x, const std::vector<float>& y);

/// A scale of the image colours at the bottom of the panel.
void drawColourScale(float low, float high, const char* label);

/// How many events a panel shows, and how they were binned and smoothed.
void drawCaption(int events, int binning, int smoothWidth);

}  // namespace quicklook
