#include <algorithm>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;

namespace qormath {
namespace {

struct Point {
    double x, y;
};

/// Positive when c lies to the left of the line from a to b, 0 when it lies on it.
double sideOf(const Point& a, const Point& b, const Point& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// Whether the line through a and b separates c from d or meets one of them.
bool touchesLine(const Point& a, const Point& b, const Point& c, const Point& d) {
    const double sideC = sideOf(a, b, c), sideD = sideOf(a, b, d);
    return !(sideC > 0 && sideD > 0) && !(sideC < 0 && sideD < 0);
}

bool rangesOverlap(double a, double b, double c, double d) {
    return std::min(a, b) <= std::max(c, d) && std::min(c, d) <= std::max(a, b);
}

/// Whether the edge from the last vertex to a new one meets those before it.
bool crossesOutline(double px, double py, const Polygon& polygon) {
    const auto& [npts, x, y, xmin, xmax, ymin, ymax] = polygon;
    for (int i = 0; i + 2 < npts; ++i)
        if (segmentsIntersect(px, py, x.back(), y.back(), x[i], y[i], x[i + 1], y[i + 1]))
            return true;
    return false;
}

}  // namespace

bool segmentsIntersect(double x1, double y1, double x2, double y2, double x3, double y3, double x4,
                       double y4) {
    // The ranges decide between segments on one line.
    const Point a{x1, y1}, b{x2, y2}, c{x3, y3}, d{x4, y4};
    return rangesOverlap(x1, x2, x3, x4) && rangesOverlap(y1, y2, y3, y4) &&
           touchesLine(a, b, c, d) && touchesLine(c, d, a, b);
}

void addPointToPolygon(double px, double py, Polygon& polygon) {
    auto& [npts, x, y, xmin, xmax, ymin, ymax] = polygon;
    for (int i = 0; i < npts; ++i)
        if (x[i] == px && y[i] == py) return;
    if (crossesOutline(px, py, polygon))
        fail("Ill-formed polygon. Points added may have invalid insertion order.");
    x.push_back(px);
    y.push_back(py);
    xmin = npts == 0 ? px : std::min(xmin, px);
    xmax = npts == 0 ? px : std::max(xmax, px);
    ymin = npts == 0 ? py : std::min(ymin, py);
    ymax = npts == 0 ? py : std::max(ymax, py);
    ++npts;
}

bool isPointInsidePolygon(double px, double py, Polygon polygon) {
    const auto& [npts, x, y, xmin, xmax, ymin, ymax] = polygon;
    if (npts == 0 || px < xmin || px > xmax || py < ymin || py > ymax) return false;
    bool inside = false;
    for (int i = 0; i < npts; ++i) {
        if (x[i] == px && y[i] == py) return true;
        // Counts the edges that cut the ray towards positive x. The ray runs barely below the
        // vertices at its own height, so that each of them ends an edge on one side only.
        const int before = i == 0 ? npts - 1 : i - 1;
        const double dy1 = y[before] - py, dy2 = y[i] - py;
        if ((dy1 >= 0) == (dy2 >= 0)) continue;
        const double dx1 = x[before] - px, dx2 = x[i] - px;
        if (dx1 - (dx2 - dx1) * dy1 / (dy2 - dy1) > 0) inside = !inside;
    }
    return inside;
}

}  // namespace qormath
