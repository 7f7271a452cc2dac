#include "regionwriter.h"

#include <cmath>
#include <iomanip>
#include <utility>

#include "arithmetic/angles.h"

namespace plinvar {
namespace {

void writeHead(std::ostream& file) {
    file << "# Region file written by plinvar.\n"
            "# Comments and global records not copied from input.\n";
}

const char* signOf(const Shape& shape) { return shape.isExcluded ? "-" : "+"; }

/// Two opposite corners of the turned rectangle, and the angle. One on the sky is a rectangle on
/// the image, as its readers take it.
Shape withCorners(const Shape& rectangle, const SkyImage* image) {
    const std::vector<double>& p = rectangle.parameters;
    const double angle = angles::radians(p[4] + (image ? image->rotation : 0));
    // The corners stand in ascending order as long as nothing is turned. On the sky, that of the
    // right ascension runs against x.
    const double pixel = image ? image->pixelSize : 1;
    const double width = (image ? -p[2] : p[2]) / pixel, height = p[3] / pixel;
    const double x = (std::cos(angle) * width - std::sin(angle) * height) / 2;
    const double y = (std::sin(angle) * width + std::cos(angle) * height) / 2;
    const coordchain::Position center =
        image ? image->toPixel({p[0], p[1]}) : coordchain::Position{p[0], p[1]};
    coordchain::Position low{center.x - x, center.y - y}, high{center.x + x, center.y + y};
    if (image) {
        low = image->toRaDec(low);
        high = image->toRaDec(high);
    }
    Shape corners = rectangle;
    corners.parameters = {low.x, low.y, high.x, high.y, p[4]};
    return corners;
}

/// Some readers take an annulus' second angle for a size, and all take the first one for both.
size_t countWritten(const Shape& shape) {
    const std::vector<double>& p = shape.parameters;
    const bool hasTwoAngles = shape.type == elliptannulus_rgn || shape.type == boxannulus_rgn;
    return p.size() - (hasTwoAngles && p[6] == p[7]);
}

void writeShape(std::ostream& file, const Shape& shape, const char* lengthUnit) {
    const ShapeKind& kind = kindOf(shape.type);
    file << signOf(shape) << kind.name << "(";
    for (size_t i = 0; i < countWritten(shape); ++i) {
        if (i > 0) file << ",";
        if (shape.codeOf(i) == 'n')
            file << static_cast<long long>(shape.parameters[i]);
        else
            file << shape.parameters[i];
        if (shape.codeOf(i) == 'l') file << lengthUnit;
    }
    file << ")" << kind.remark << "\n";
}

}  // namespace

void writeRegion(std::ostream& file, const std::vector<Shape>& shapes, const SkyImage* image) {
    writeHead(file);
    file << (image ? "fk5\n" : "physical\n") << std::fixed << std::setprecision(8);
    for (const Shape& shape : shapes)
        if (shape.type == rectangle_rgn)
            writeShape(file, withCorners(shape, image), "");
        else
            writeShape(file, shape, image ? "d" : "");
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
