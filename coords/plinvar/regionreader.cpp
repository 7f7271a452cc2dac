/*
 * Turns the text of a region file into a list of shapes. readRegion hands each line to a Reader,
 * which cuts it into names and bracketed lists; a coordinate system met on the way stays in force
 * for later shapes and lines. readShape checks that format against the image, converts the
 * positions to pixels and fills in missing angles, and only then spans rectangles and turns
 * angles. Mistakes in a line end in refuse, and readRegion puts the file and the line number in
 * front of the message.
 */
#include "regionreader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <sstream>

#include "arithmetic/angles.h"
#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using coordchain::Position;
using qorlog::fail;
using qorlog::logWarning;

namespace plinvar {
namespace {

/// The reader's caller adds the file's name.
[[noreturn]] void refuse(const std::string& problem) { throw std::runtime_error(problem); }

std::string trimmed(const std::string& text) { return std::string(text::trimmed(text)); }

bool startsWith(const std::string& text, const std::string& start) {
    return text::findNoCase(text, start) == 0;
}

/// How many parameters a name takes; an even count where they are positions.
struct NamedShape {
    std::vector<const char*> names;
    RgnShapeType type;
    size_t fewest, most;
};

// A name may stand in several rows that the count tells apart: "ellipse" with 5 parameters is a
// plain one, with 7 an annulus. Ranges of one name must not overlap, as findType takes the first
// row that fits.
const std::vector<NamedShape>& namedShapes() {
    static const std::vector<NamedShape> shapes{
        {{"circle"}, circle_rgn, 3, 3},
        {{"annulus"}, annulus_rgn, 4, 4},
        {{"ellipse"}, ellipse_rgn, 4, 5},
        {{"ellipse"}, elliptannulus_rgn, 6, 8},
        {{"elliptannulus"}, elliptannulus_rgn, 6, 6},
        {{"elliptannulus"}, elliptannulus_rgn, 8, 8},
        {{"box", "rotbox"}, box_rgn, 4, 5},
        {{"box", "rotbox"}, boxannulus_rgn, 6, 8},
        {{"rectangle", "rotrectangle"}, rectangle_rgn, 4, 5},
        {{"diamond", "rotdiamond", "rhombus", "rotrhombus"}, diamond_rgn, 4, 5},
        {{"sector", "pie"}, sector_rgn, 4, 4},
        {{"point"}, point_rgn, 2, 2},
        {{"line"}, line_rgn, 4, 4},
        {{"polygon"}, poly_rgn, 6, std::string::npos},
        {{"panda"}, panda_rgn, 8, 8},
        {{"epanda"}, epanda_rgn, 10, 11},
        {{"bpanda"}, bpanda_rgn, 10, 11},
    };
    return shapes;
}

RgnShapeType findType(const std::string& name, size_t parameters) {
    // Tells a known name with a wrong count from an unknown one when no row has fitted.
    bool isKnown = false;
    for (const auto& [names, type, fewest, most] : namedShapes())
        for (const char* known : names) {
            if (!text::isEqualNoCase(name, known)) continue;
            isKnown = true;
            // Both ends of the range count. A polygon of 7 numbers would leave an x without its y.
            if (parameters >= fewest && parameters <= most &&
                (type != poly_rgn || parameters % 2 == 0))
                return type;
        }
    refuse((isKnown ? "Wrong number of parameters found for region "
                    : "Unrecognized region found in region file: ") +
           name);
}

// isOnSky only tells pixels from the rest. Both sky formats are read alike, since readAngle takes
// plain degrees as well as marked parts.
enum class Format { pixel, degree, sexagesimal };

/// Holes alone mean all but these. In front of a shape, one was probably meant to cut that.
void warnOfHoleInFront(const std::vector<Shape>& shapes, const std::string& path) {
    // Needs at least one shape; readRegion fails on an empty list before it calls this.
    if (shapes[0].isExcluded && !std::ranges::all_of(shapes, &Shape::isExcluded))
        logWarning(1)
            << path
            << " begins with a hole, so all around it belongs to the region. Put the hole "
               "behind its shape."
            << std::endl;
}

/// Reads the text of one file.
class Reader {
public:
    explicit Reader(const SkyImage* image) : image_(image) {}

    void readLine(const std::string& line);
    // Leaves the reader without its shapes, so it comes after the last line.
    std::vector<Shape> takeShapes() { return std::move(shapes_); }

private:
    void readComment(const std::string& comment);
    /// Changes the format as the part says, and returns what is left of it.
    std::string readFormat(const std::string& part);
    void readShape(std::string name, const std::string& list);
    Position readPosition(const std::string& x, const std::string& y);
    double readSize(const std::string& text) const;
    void turnOntoImage(Shape& shape) const;
    void spanRectangle(Shape& shape) const;
    bool isOnSky() const { return format_ != Format::pixel; }

    const SkyImage* image_;
    Format format_ = Format::pixel;
    std::vector<Shape> shapes_;
};

// Takes one shape after another off the line. In "fk5;circle(80,0,1)" readFormat gets
// "fk5;circle", sets degrees and leaves "circle"; the list is "80,0,1", and the search goes on
// behind the bracket. A line without a bracket may still name a system for the lines that follow.
// Text behind a '#' is skipped.
void Reader::readLine(const std::string& line) {
    if (line.starts_with('#')) return readComment(trimmed(line.substr(1)));
    if (startsWith(line, "glob")) return;
    for (size_t start = 0; start < line.size();) {
        const size_t open = line.find_first_of("(#\n", start);
        if (open == line.npos || line[open] != '(') {  // no further shape
            const std::string rest = readFormat(trimmed(line.substr(start, open - start)));
            if (!rest.empty()) refuse("Unrecognized region found in region file: " + rest);
            return;
        }
        // Another opening bracket, a '#' or the line's end before the closing bracket is an error.
        const size_t close = line.find_first_of("()#\n", open + 1);
        if (close == line.npos || line[close] != ')') refuse("Error reading Region file");
        const std::string list = line.substr(open + 1, close - open - 1);
        const std::string name = readFormat(trimmed(line.substr(start, open - start)));
        // Marks in the list outweigh the system named in front, so this follows readFormat. A list
        // such as "5h34m,22d1m" has a 'd' too and ends up sexagesimal by the order of these two
        // lines.
        if (list.find('d') != list.npos) format_ = Format::degree;
        if (list.find_first_of(":h") != list.npos) format_ = Format::sexagesimal;
        readShape(name, list);
        start = close + 1;
    }
}

void Reader::readComment(const std::string& comment) {
    const std::string key = "format:";
    if (!startsWith(comment, key)) return;
    // A change would come too late for the shapes that are already converted.
    if (!shapes_.empty()) refuse("Format code encountered after reading 1 or more shapes.");
    const std::string format = trimmed(comment.substr(key.size()));
    if (startsWith(format, "pixel"))
        format_ = Format::pixel;
    else if (startsWith(format, "degree"))
        format_ = Format::degree;
    else if (startsWith(format, "hhmmss") || startsWith(format, "hms"))
        format_ = Format::sexagesimal;
    else
        refuse("Unknown format code encountered in region file.");
}

std::string Reader::readFormat(const std::string& part) {
    const struct {
        const char* name;
        Format format;
    } systems[] = {{"image", Format::pixel}, {"physical", Format::pixel}, {"linear", Format::pixel},
                   {"fk4", Format::degree},  {"fk5", Format::degree},     {"icrs", Format::degree}};
    // Without a ';' the whole part is compared: "fk5" alone leaves nothing, and "circle" comes
    // back as it is.
    const size_t end = part.find(';');
    const std::string system = part.substr(0, end);
    if (text::isEqualNoCase(system, "galactic"))
        refuse("Galactic region coordinates not supported");
    if (text::isEqualNoCase(system, "ecliptic"))
        refuse("ecliptic region coordinates not supported");
    for (const auto& [name, format] : systems)
        if (text::isEqualNoCase(system, name)) {
            format_ = format;
            return end == part.npos ? "" : trimmed(part.substr(end + 1));
        }
    return part;
}

/// The number that a text begins with, and what follows it.
double readNumber(const std::string& text, const char** rest = nullptr) {
    char* end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    // strtod also accepts "inf" and "nan", which are refused here like a text without a number.
    if (end == text.c_str() || !std::isfinite(value))
        refuse("Error reading Region file: '" + text + "' is no number");
    if (rest) *rest = end;
    return value;
}

/// Degrees, or hours, with minutes and seconds that may be missing, as in 5:34:24 or 5h34m24s. A
/// sign counts for all.
double readAngle(const std::string& text) {
    const std::string plain = trimmed(text);
    // The sign is taken off first, since "-0:30" would lose it with the 0; it gives -0.5.
    const bool isNegative = plain.starts_with('-');
    const char* rest = plain.c_str() + (isNegative || plain.starts_with('+'));
    double angle = 0, unit = 1;
    // For 5:34:24 the passes add 5, 34/60 and 24/3600, which makes 5.57333. The text may end after
    // any pass, but nothing may follow the seconds.
    for (const char* marks : {":hd", ":m", "s"}) {
        char* end = nullptr;
        const double part = std::strtod(rest, &end);
        // strchr also finds the zero that ends the marks, so the end of the text passes as a mark.
        const bool isMarked = std::strchr(marks, *end);  // or the last
        const double most = unit == 1 ? 720 : 60;        // beside 360 degrees some count on
        // Put as a negation so that NaN fails as well.
        if (end == rest || !isMarked || !(part >= 0 && part <= most)) break;
        angle += part * unit;
        unit /= 60;
        rest = *end ? end + 1 : end;
        if (!*rest) return isNegative ? -angle : angle;
    }
    refuse("Error reading Region file: '" + text + "' is no angle");
}

Position Reader::readPosition(const std::string& x, const std::string& y) {
    if (!isOnSky()) return {readNumber(x), readNumber(y)};
    constexpr double degreesPerHour = 15;
    // Hours are known by the marks in x alone: 5:34:24 becomes 83.6 degrees. y is in degrees
    // either way.
    const bool isInHours = x.find_first_of(":h") != x.npos;
    const Position pixel =
        image_->toPixel({readAngle(x) * (isInHours ? degreesPerHour : 1), readAngle(y)});
    if (pixel.isNull()) refuse("Error converting region to pixel coordinates.");
    return pixel;
}

double Reader::readSize(const std::string& text) const {
    const char* suffix = nullptr;
    const double value = readNumber(text, &suffix);
    // A length of 30" becomes 0.00833 degrees; another suffix, such as 'd', leaves the value as it
    // is. Angles and counts come through here too.
    const double unit = *suffix == '"' ? 3600 : *suffix == '\'' ? 60 : 1;
    if (unit != 1 && !isOnSky())
        refuse("The length " + text + " is an angle, but the region is in pixels");
    return value / unit;
}

/// Positions have become pixels, so angles must count from the image's axes.
void Reader::turnOntoImage(Shape& shape) const {
    for (size_t i = 0; i < shape.parameters.size(); ++i)
        if (shape.isAngle(i)) shape.parameters[i] += image_->rotation;
}

/// Two opposite corners of the turned rectangle, as CFITSIO takes them, become centre, width and
/// height.
void Reader::spanRectangle(Shape& shape) const {
    std::vector<double>& p = shape.parameters;
    const double angle = angles::radians(p[4] + (isOnSky() ? image_->rotation : 0));
    const double unit = isOnSky() ? image_->pixelSize : 1;  // lengths on the sky are in degrees
    const double x = (p[2] - p[0]) * unit, y = (p[3] - p[1]) * unit;
    // Turning the diagonal back by the angle gives its parts along the sides, and abs lets the
    // corners come in either order. Corners 0,0 and 4,2 give 4 by 2 at angle 0, but 2 by 4 at 90
    // degrees. The list is complete before p is overwritten.
    p = {(p[0] + p[2]) / 2, (p[1] + p[3]) / 2, std::abs(std::cos(angle) * x + std::sin(angle) * y),
         std::abs(std::cos(angle) * y - std::sin(angle) * x), p[4]};
}

void Reader::readShape(std::string name, const std::string& list) {
    // readPosition, spanRectangle and turnOntoImage use image_ without a check and rely on this
    // one.
    if (isOnSky() && !image_)
        refuse("WCS information needed to convert region coordinates: startsys isn't RADEC");
    if (!isOnSky() && image_) refuse("the region is in pixels, but startsys is RADEC");
    Shape shape;
    shape.isExcluded = name.starts_with('-');
    if (shape.isExcluded || name.starts_with('+')) name = trimmed(name.substr(1));
    if (name.empty()) refuse("Error reading Region file");

    std::vector<std::string> texts;
    // The added comma makes getline deliver an empty last part, so "1,2," has three parts and the
    // third is refused as no number.
    std::istringstream stream(list + ",");
    for (std::string text; std::getline(stream, text, ',');) texts.push_back(text);
    shape.type = findType(name, texts.size());

    const size_t positions = shape.type == poly_rgn                                  ? texts.size()
                             : shape.type == line_rgn || shape.type == rectangle_rgn ? 4
                                                                                     : 2;
    for (size_t i = 0; i < positions; i += 2) {
        const Position position = readPosition(texts[i], texts[i + 1]);
        shape.parameters.insert(shape.parameters.end(), {position.x, position.y});
    }
    for (size_t i = positions; i < texts.size(); ++i)
        shape.parameters.push_back(readSize(texts[i]));
    // Only an annulus named as ellipse or box can have 7 numbers here, the last being its one
    // angle. A box of 4 numbers grows to the 5 of its codes.
    if (shape.type != poly_rgn) {
        // Angles that are left out are 0, but the outer one of an annulus is then the inner one.
        if (shape.parameters.size() == 7) shape.parameters.push_back(shape.parameters.back());
        shape.parameters.resize(std::string(kindOf(shape.type).codes).size());
    }
    // The order matters: spanRectangle adds the rotation for its own sums and expects the angle as
    // the file has it. Turned before, it would count the rotation twice.
    if (shape.type == rectangle_rgn) spanRectangle(shape);
    if (isOnSky()) turnOntoImage(shape);
    shapes_.push_back(shape);
}

}  // namespace

std::vector<Shape> readRegion(const std::string& path, const SkyImage* image) {
    std::ifstream file(path);
    if (!file) fail("Could not open Region file " + path + ".");
    Reader reader(image);
    int number = 0;
    for (std::string line; std::getline(file, line);) {
        ++number;
        try {
            reader.readLine(line + "\n");
        } catch (const std::runtime_error& error) {
            fail(path + ", line " + std::to_string(number) + ": " + error.what());
        }
    }
    std::vector<Shape> shapes = reader.takeShapes();
    if (shapes.empty()) fail("The region file " + path + " holds no shapes.");
    warnOfHoleInFront(shapes, path);
    return shapes;
}

}  // namespace plinvar
