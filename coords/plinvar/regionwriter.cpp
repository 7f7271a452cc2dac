#include "regionwriter.h"

#include <cmath>
#include <iomanip>
#include <utility>

#include "arithmetic/angles.h"
#include "skyimage.h"

namespace plinvar {
namespace {

void writeHead(std::ostream& file) {
    file << "# Region file written by plinvar.\n"
            "# Comments and global records not copied from input.\n";
}

const char* signOf(const Shape& shape) { return shape.isExcluded ? "-" : "+"; }

/// Two opposite corners of the turned rectangle, and the angle.
Shape withCorners(const Shape& rectangle, bool isOnSky) {
    const std::vector<double>& p = rectangle.parameters;
    // The corners stand in ascending order as long as nothing is turned. On the sky, that of the
    // right ascension runs against x.
    const double angle = angles::radians(p[4]), width = isOnSky ? -p[2] : p[2], height = p[3];
    const double x = (std::cos(angle) * width - std::sin(angle) * height) / 2;
    const double y = (std::sin(angle) * width + std::cos(angle) * height) / 2;
    coordchain::Position low{p[0] - x, p[1] - y}, high{p[0] + x, p[1] + y};
    if (isOnSky) {
        // On a plane that touches the sky at the centre, with pixels of a degree.
        const SkyImage plane{p[0], p[1], 0, 0, 1, 0};
        low = plane.toRaDec({-x, -y});
        high = plane.toRaDec({x, y});
    }
    Shape corners = rectangle;
    corners.parameters = {low.x, low.y, high.x, high.y, p[4]};
    return corners;
}

void writeShape(std::ostream& file, const Shape& shape) {
    const ShapeKind& kind = kindOf(shape.type);
    file << signOf(shape) << kind.name << "(";
    for (size_t i = 0; i < shape.parameters.size(); ++i) {
        if (i > 0) file << ",";
        if (shape.codeOf(i) == 'n' || shape.codeOf(i) == 's')
            file << static_cast<long long>(shape.parameters[i]);
        else
            file << shape.parameters[i];
    }
    file << ")" << kind.remark << "\n";
}

}  // namespace

void writeRegion(std::ostream& file, const std::vector<Shape>& shapes, bool isOnSky) {
    writeHead(file);
    file << (isOnSky ? "fk5\n" : "physical\n") << std::fixed << std::setprecision(8);
    for (const Shape& shape : shapes)
        writeShape(file, shape.type == rectangle_rgn ? withCorners(shape, isOnSky) : shape);
}

void writePixels(std::ostream& file, const std::set<int>& pixels, const Shape& first) {
    writeHead(file);
    file << "# The keyword 'pixel' is non-standard.\n"
            "# A pixel region gives a list of individually\n"
            "# numbered pixels contained in the input region.\n"
            "physical\n"
         << signOf(first) << "pixel(";
    const char* separator = "";
    for (const int pixel : pixels) file << std::exchange(separator, ",") << pixel;
    file << ")" << kindOf(first.type).remark << "\n";
}

}  // namespace plinvar
