#include "skypixel.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace {

constexpr int gridSize = 6;
/// The pixels as the sky sees them at roll 0.
constexpr int skyPixelGrid[gridSize][gridSize] = {
    {5, 6, 8, 16, 14, 12},    {3, 4, 7, 15, 13, 11},    {1, 2, 0, 17, 10, 9},
    {27, 28, 35, 18, 20, 19}, {29, 31, 33, 25, 22, 21}, {30, 32, 34, 26, 24, 23}};
constexpr double skyPixelsPerPixel = 17.333333333322948;
constexpr double roundedRadiansPerDegree = 0.01745329252;

/// Where a distance from the optical axis, in pixels, lies in a row or column of the grid. Events
/// up to a pixel outside still count as the outermost pixel's. -1 for those farther away.
int gridIndex(double distance) {
    const double place = (0.5 + distance) + 3.5;
    if (!(place > -1 && place < gridSize + 2)) return -1;
    return std::clamp(static_cast<int>(place), 1, gridSize) - 1;
}

}  // namespace

int branchlib::convertSkyXYtoPIXEL(double x, double y, double roll, double refX, double refY) {
    const double dx = refX - (x - 0.5 + qorgen::getRandom());
    const double dy = (y - 0.5 + qorgen::getRandom()) - refY;
    const double angle = -roundedRadiansPerDegree * roll;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const int column = gridIndex((cosine * dx + sine * dy) / skyPixelsPerPixel);
    const int row = gridIndex((cosine * dy - sine * dx) / skyPixelsPerPixel);
    if (column >= 0 && row >= 0) return skyPixelGrid[row][column];
    std::ostringstream place;
    place << " at X = " << x << ", Y = " << y;
    fail("Attempting to assign non-existent pixel" + place.str());
}
