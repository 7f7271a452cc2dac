/*
 * Reads the step from one coordinate system to the next out of a telescope definition and turns it
 * into linear transforms with their inverses. readStepType settles the type; readStep expects it
 * in teldef.trtypes, with both systems already described, and hands over to the reader for that
 * type. BASIC and SKYATT steps get one transform, RAWTODET one a segment and MULTISEG one a table
 * row. The inverses are appended in the same order, so one index serves both lists. SKYATT steps
 * also get the scales and the first projection for conversions by attitude.
 */
#include "stepreader.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "alignmentkeywords.h"
#include "libqorfits_1.0/readtable.h"
#include "text/text.h"

using plane::scaling, plane::translation;
using trasvfits::DefinitionKeywords;

namespace {

const char* const pixelMap = "PIXEL_MAP";

XFORM2D turn(double degrees) {
    plane::Turn exact = plane::turnByDegrees(degrees);
    // Quarter turns, the most common ones, are exact.
    const double quarters = degrees / 90;
    // 180 degrees is 2 quarters, so cosine and sine are rounded to -1 and 0. 45 degrees is half a
    // quarter and keeps its computed values.
    if (quarters == std::round(quarters))
        exact = {std::round(exact.cosine), std::round(exact.sine)};
    return plane::rotation(exact);
}

/// Lines up the systems' centres, but for the step's offset, rotation and flips.
XFORM2D betweenCenters(const COORDDEF& low, const COORDDEF& high, const TRSTEP& step) {
    const TRBASIC& basic = step.basic;
    // The order matters: offsets are in pixels of the lower system, and flips act on axes that are
    // already rotated. With a low centre of 100, an offset of 2, scales 0.05 and 0.1, no rotation
    // or flip and a high centre of 50, x = 112 becomes 10, then 5, then 55.
    return translation(-low.x_center - basic.x_offset, -low.y_center - basic.y_offset)
        .then(scaling(low.x_scale / high.x_scale, low.y_scale / high.y_scale))
        .then(turn(basic.rotation))
        .then(scaling(step.x_flip, step.y_flip))
        .then(translation(high.x_center, high.y_center));
}

// The upper system's name alone decides which keywords are read. For names other than these three,
// offsets and rotation stay as they were and the flips keep the 1 that readStep has set.
void readBasic(const DefinitionKeywords& keys, const COORDDEF& low, const COORDDEF& high,
               TRSTEP& step) {
    const std::string& name = high.name;
    const bool isAct = text::isEqualNoCase(name, "ACT"), isDet = text::isEqualNoCase(name, "DET");
    const bool isFoc = text::isEqualNoCase(name, "FOC");
    TRBASIC& basic = step.basic;
    if (isFoc) {
        basic.x_offset = keys.number(name + "_XOFF");
        basic.y_offset = keys.number(name + "_YOFF");
    }
    if (isDet || isFoc) basic.rotation = keys.number(name + "_ROTD");
    if (isAct || isDet) {
        step.x_flip = keys.flip(name + "XFLIP");
        step.y_flip = keys.flip(name + "YFLIP");
    }
    // Comes last because betweenCenters reads the offsets, rotation and flips from the step.
    step.xforms = {betweenCenters(low, high, step)};
}

// The B and C keywords multiply x and y, and A is added. With COE_X0_A = 10, COE_X0_B = 2 and
// COE_X0_C = 0, x = 3 becomes 16. The keywords count segments from 0, which is also their index
// among the transforms.
void readCoefficients(const DefinitionKeywords& keys, int segments, TRSTEP& step) {
    for (int segment = 0; segment < segments; ++segment) {
        const std::string x = "COE_X" + std::to_string(segment);
        const std::string y = "COE_Y" + std::to_string(segment);
        step.xforms.push_back({{{keys.number(x + "_B"), keys.number(x + "_C")},
                                {keys.number(y + "_B"), keys.number(y + "_C")}},
                               keys.number(x + "_A"),
                               keys.number(y + "_A")});
    }
}

// Guards the fixed arrays that the callers connect to these columns, which have room for just this
// many values.
void requireLength(qorfits::FilePtr file, const std::string& column, int length) {
    if (qorfits::columnLength(file, column) != length)
        DefinitionKeywords(file).fail("column " + column + " must hold " + std::to_string(length) +
                                      " values a row");
}

std::vector<RAWPIXEL> readPixels(qorfits::FilePtr file) {
    qorfits::move(file, pixelMap);
    requireLength(file, "PIXELX", 4);
    requireLength(file, "PIXELY", 4);
    qorfits::convertColumns(file, {"PIXELX", "PIXELY"}, "mm");
    // One buffer for all rows: each row is read into it and then copied into the list.
    RAWPIXEL pixel{};
    std::vector<RAWPIXEL> pixels;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel.number);
    row.connectFixedLengthArray(qorfits::readOnly, "PIXELX", pixel.x, nullptr, 4);
    row.connectFixedLengthArray(qorfits::readOnly, "PIXELY", pixel.y, nullptr, 4);
    qorfits::forEachRow(file, [&] { pixels.push_back(pixel); });
    qorfits::move(file, 1);
    return pixels;
}

/// From a position within the raw pixel, which is 1 wide, to mm. The first raw position is the
/// pixel's centre.
XFORM2D pixelToPlane(const RAWPIXEL& pixel, const COORDDEF& raw) {
    const auto& [number, x, y] = pixel;
    // The corners run around the pixel: 1 and 2 are at its far end in raw x, 2 and 3 in raw y.
    // Each slope is the mean of two opposite edges. Corners x = 0, 2, 2, 0 give a slope of 2 along
    // raw x, 0 along raw y, and a centre at 1.
    return translation(-raw.first_x, -raw.first_y)
        .then({{{(x[1] + x[2] - x[0] - x[3]) / 2, (x[2] + x[3] - x[0] - x[1]) / 2},
                {(y[1] + y[2] - y[0] - y[3]) / 2, (y[2] + y[3] - y[0] - y[1]) / 2}},
               std::accumulate(x, x + 4, 0.0) / 4,
               std::accumulate(y, y + 4, 0.0) / 4});
}

void readPixelMap(qorfits::FilePtr file, const DefinitionKeywords& keys, COORDDEF& low,
                  const COORDDEF& high, TRSTEP& step) {
    TRRAWTODET& rawtodet = step.rawtodet;
    rawtodet.x_origin = keys.number("INT_XCEN");
    rawtodet.y_origin = keys.number("INT_YCEN");
    rawtodet.x_offset = keys.number(high.name + "_XOFF");
    rawtodet.y_offset = keys.number(high.name + "_YOFF");
    // Must be above 0, because the transforms below divide by it.
    rawtodet.scale = keys.positive(high.name + "_SCAL");
    step.x_flip = keys.flip(high.name + "XFLIP");
    step.y_flip = keys.flip(high.name + "YFLIP");
    rawtodet.pixels = readPixels(file);
    if (std::ssize(rawtodet.pixels) != low.segments)
        keys.fail(std::string(pixelMap) + " must have SEG_NUM rows");

    const auto byNumber = [](const RAWPIXEL& a, const RAWPIXEL& b) { return a.number < b.number; };
    // The copy leaves rawtodet.pixels in the table's order, while the transforms follow the pixel
    // numbers. A segment's transform is then found by subtracting first_segment.
    std::vector<RAWPIXEL> sorted = rawtodet.pixels;
    std::sort(sorted.begin(), sorted.end(), byNumber);
    low.first_segment = sorted.front().number;
    for (const RAWPIXEL& pixel : sorted) {
        // The number of transforms so far tells which number is due. After 5 and 6 comes 7, so 8
        // fails as a gap; a second 5 fails because 6 is due.
        if (pixel.number != low.first_segment + std::ssize(step.xforms))
            keys.fail(std::string(pixelMap) + " must hold each PIXEL from " +
                      std::to_string(low.first_segment) + " on once");
        // From mm to pixels: with an origin of 10, an offset of 1, a scale of 0.5 and a flip of
        // -1, x = 13 mm lands 4 pixels below the centre.
        step.xforms.push_back(
            pixelToPlane(pixel, low)
                .then(translation(-rawtodet.x_origin - rawtodet.x_offset,
                                  -rawtodet.y_origin - rawtodet.y_offset))
                .then(scaling(step.x_flip / rawtodet.scale, step.y_flip / rawtodet.scale))
                .then(translation(high.x_center, high.y_center)));
    }
}

void readRawToDet(qorfits::FilePtr file, const DefinitionKeywords& keys, COORDDEF& low,
                  const COORDDEF& high, TRSTEP& step) {
    // Set before the branch, since both variants depend on it: one reads that many sets of
    // coefficients, the other compares it with the number of pixel rows.
    low.segments = keys.count("SEG_NUM");
    step.rawtodet.segment_column = keys.text("SEG_COL");
    step.rawtodet.single_segment = low.segments == 1;
    // Coefficients take precedence: where COE_X0_A is present, a pixel map isn't looked at.
    step.rawtodet.variant = keys.has("COE_X0_A") ? 2 : 1;
    if (step.rawtodet.variant == 2)
        readCoefficients(keys, low.segments, step);
    else
        readPixelMap(file, keys, low, high, step);
}

/// The columns before the coefficients.
std::vector<std::string> propertyColumns(qorfits::FilePtr file, const DefinitionKeywords& keys) {
    std::vector<std::string> columns;
    qorfits::searchColumn(file, "*", columns);
    const auto end = std::find_if(columns.begin(), columns.end(), [](const std::string& column) {
        return text::isEqualNoCase(column, "COE_X");
    });
    if (end == columns.end()) keys.fail("a multi-segment table has no column COE_X");
    // What stands before COE_X is later read as an integer property, so the order of columns in
    // the table matters.
    columns.erase(end, columns.end());
    return columns;
}

// The index of the property that the keyword names, or -1 where it names none. The properties must
// be listed before this is called.
int findWindowProperty(const DefinitionKeywords& keys, const std::string& key,
                       const TRMULTISEG& multiseg) {
    const std::string name = keys.text(key);
    if (text::isNone(name)) return -1;
    for (size_t i = 0; i < multiseg.properties.size(); ++i)
        if (text::isEqualNoCase(name, multiseg.properties[i].name)) return static_cast<int>(i);
    keys.fail(key + " names no property column: " + name);
}

void readMultisegRows(qorfits::FilePtr file, TRSTEP& step) {
    TRMULTISEG& multiseg = step.multiseg;
    // Sized before the columns are connected, because each is connected to an element of this
    // vector, which must not move afterwards.
    std::vector<int> values(multiseg.properties.size());
    double xCoefficients[3] = {}, yCoefficients[3] = {};
    requireLength(file, "COE_X", 3);
    requireLength(file, "COE_Y", 3);
    qorfits::Router row(file);
    for (size_t i = 0; i < values.size(); ++i)
        row.connectScalar(qorfits::readOnly, multiseg.properties[i].name, values[i]);
    row.connectFixedLengthArray(qorfits::readOnly, "COE_X", xCoefficients, nullptr, 3);
    row.connectFixedLengthArray(qorfits::readOnly, "COE_Y", yCoefficients, nullptr, 3);
    qorfits::forEachRow(file, [&] {
        // A row and its transform are appended together, so the index of a row is also that of its
        // transform.
        multiseg.rows.push_back(values);
        const auto& [xConstant, xx, xy] = xCoefficients;
        const auto& [yConstant, yx, yy] = yCoefficients;
        step.xforms.push_back({{{xx, xy}, {yx, yy}}, xConstant, yConstant});
    });
}

// Starts from the first row, so there must be one; readMultiseg checks that beforehand.
void findRanges(TRMULTISEG& multiseg) {
    for (size_t i = 0; i < multiseg.properties.size(); ++i) {
        MULTISEGPROPERTY& property = multiseg.properties[i];
        property.min = property.max = multiseg.rows.front()[i];
        for (const std::vector<int>& row : multiseg.rows) {
            property.min = std::min(property.min, row[i]);
            property.max = std::max(property.max, row[i]);
        }
    }
}

void readMultiseg(qorfits::FilePtr file, const DefinitionKeywords& keys, int system, TRSTEP& step) {
    TRMULTISEG& multiseg = step.multiseg;
    const std::string extension = "MULTISEG" + std::to_string(system);
    qorfits::move(file, extension);
    // The properties come first: the window keywords are looked up among them, and the row buffer
    // is sized by them.
    for (const std::string& column : propertyColumns(file, keys))
        multiseg.properties.push_back({column, 0, 0});
    multiseg.x_offset_stem = keys.text("WINXOFF");
    multiseg.y_offset_stem = keys.text("WINYOFF");
    multiseg.x_window_property = findWindowProperty(keys, "WINXPROP", multiseg);
    multiseg.y_window_property = findWindowProperty(keys, "WINYPROP", multiseg);
    readMultisegRows(file, step);
    if (multiseg.rows.empty()) keys.fail(extension + " has no rows");
    findRanges(multiseg);
    // Only indices are sorted, as moving the rows would part them from their transforms. Rows (2,
    // 0), (1, 5), (1, 3) give 2, 1, 0. findMultisegRow relies on this order for its binary search,
    // and the stable sort puts the first of equal rows in front.
    multiseg.sorted.resize(multiseg.rows.size());
    std::iota(multiseg.sorted.begin(), multiseg.sorted.end(), 0);
    std::stable_sort(multiseg.sorted.begin(), multiseg.sorted.end(),
                     [&](int a, int b) { return multiseg.rows[a] < multiseg.rows[b]; });
    qorfits::move(file, 1);
}

void readSkyAtt(qorfits::FilePtr file, const DefinitionKeywords& keys, const TELDEF2& teldef,
                int system, TRSTEP& step) {
    TRSKYATT& skyatt = step.skyatt;
    skyatt.align = {rotation::identity, rotation::identity, -1, 0};
    skyatt.focal_length = keys.positive("FOCALLEN");
    const COORDDEF &low = teldef.systems[system], &high = teldef.systems[system + 1];
    // The scales below are pixel sizes divided by the focal length. A focal length of 5000 and a
    // scale of 0.05 give 0.00001, or 100000 pixels per radian.
    skyatt.pixels_per_radian = skyatt.focal_length / high.x_scale;
    skyatt.x_low = low.x_scale / skyatt.focal_length;
    skyatt.y_low = low.y_scale / skyatt.focal_length;
    skyatt.x_high = high.x_scale / skyatt.focal_length;
    skyatt.y_high = high.y_scale / skyatt.focal_length;
    if (system + 1 == teldef.sky_coordsys) trasvfits::readAlignmentKeywords(file, &skyatt.align);
    step.xforms = {betweenCenters(low, high, step)};
    const double none[3] = {};
    skyatt.nominal = rotation::identity;
    // Gives the repeating conversions a projection to use before the first attitude arrives:
    // nominal pointing and no speed.
    setProjection(&skyatt.last, &skyatt.nominal, &skyatt.nominal, none, 0);
}

}  // namespace

// The names stand in the order of the type numbers, from trBasic to trSkyAtt; readStepType loops
// over the same range to turn a name back into a number.
const char* trasvfits::stepTypeName(int type) {
    constexpr const char* names[] = {"BASIC", "RAWTODET", "MULTISEG", "SKYATT"};
    return names[type - trBasic];
}

// A STEP keyword overrides the rules below it. Without one, the step into the sky system is
// SKYATT, a step from RAW with coefficients or a pixel map is RAWTODET, and others are BASIC.
// MULTISEG must be named by the keyword.
int trasvfits::readStepType(qorfits::FilePtr file, const TELDEF2& teldef, int system) {
    const DefinitionKeywords keys(file);
    const std::string key = "STEP" + std::to_string(system);
    if (keys.has(key)) {
        const std::string name = keys.text(key);
        for (int type = trBasic; type <= trSkyAtt; ++type)
            if (text::isEqualNoCase(name, stepTypeName(type))) return type;
        keys.fail(key + " must be BASIC, RAWTODET, MULTISEG or SKYATT, not " + name);
    }
    if (system + 1 == teldef.sky_coordsys) return trSkyAtt;
    const bool isRaw = text::isEqualNoCase(teldef.systems[system].name, "RAW");
    return isRaw && (keys.has("COE_X0_A") || qorfits::HDUExists(file, pixelMap)) ? trRawToDet
                                                                                 : trBasic;
}

void trasvfits::readStep(qorfits::FilePtr file, TELDEF2& teldef, int system) {
    const DefinitionKeywords keys(file);
    COORDDEF &low = teldef.systems[system], &high = teldef.systems[system + 1];
    TRSTEP& step = teldef.steps[system];
    // Set before the readers run, since some read no flips and a factor of 0 would flatten the
    // transform.
    step.x_flip = step.y_flip = 1;
    switch (teldef.trtypes[system]) {
        case trBasic:
            readBasic(keys, low, high, step);
            break;
        case trRawToDet:
            readRawToDet(file, keys, low, high, step);
            break;
        case trMultiseg:
            readMultiseg(file, keys, system, step);
            break;
        case trSkyAtt:
            readSkyAtt(file, keys, teldef, system, step);
            break;
    }
    for (const XFORM2D& xform : step.xforms) {
        step.inverses.emplace_back();
        // The sum is NaN if either shift is, so one test covers both.
        if (invertXform2d(&step.inverses.back(), &xform) || std::isnan(xform.xshift + xform.yshift))
            keys.fail("the step from " + low.name + " to " + high.name + " can't be inverted");
    }
}
