/// Telescope definition files for tests.
#pragma once

#include <cmath>
#include <map>
#include <string>
#include <variant>

#include "testing/fitstable.h"

/// Keywords by name; a null leaves one out.
using Keywords = std::map<std::string, std::variant<Null, int, double, std::string>>;

// Makes a header from the keywords in the order of their names, since the map is sorted. A set for
// one test can thus be changed by name before it is written.
inline FitsTable headerOf(const Keywords& keywords) {
    FitsTable header;
    for (const auto& [name, value] : keywords)
        std::visit(
            [&, key = name](const auto& v) {
                // Decided at compile time, so that key() is never instantiated for a Null.
                if constexpr (!std::is_same_v<std::decay_t<decltype(v)>, Null>) header.key(key, v);
            },
            value);
    return header;
}

// Adds a square system whose pixels count from 1, so its middle is at (size + 1) / 2: 512.5 for
// 1024 pixels.
inline void addSystem(Keywords& keywords, int number, const std::string& name, int size,
                      double scale) {
    keywords["COORD" + std::to_string(number)] = name;
    keywords[name + "_XSIZ"] = keywords[name + "_YSIZ"] = size;
    keywords[name + "XPIX1"] = keywords[name + "YPIX1"] = 1;
    keywords[name + "_XSCL"] = keywords[name + "_YSCL"] = scale;
}

// The part that the instruments share. The argument systems just sets NCOORDS, so the caller must
// add that many with addSystem, numbered from 0.
inline Keywords focalPlaneKeywords(const std::string& instrument, int version, int systems) {
    Keywords keywords{{"TELESCOP", "PRUVEK"}, {"INSTRUME", instrument}, {"FILENAME", "made up"},
                      {"DATE", "2005-08-10"}, {"NCOORDS", systems},     {"DETXFLIP", 1},
                      {"DETYFLIP", -1},       {"FOC_XOFF", 3.0},        {"FOC_YOFF", -2.0},
                      {"FOC_ROTD", 30.0},     {"FOCALLEN", 4500.0},     {"SKY_FROM", "FOC"},
                      {"OPTCOORD", "DET"},    {"OPTAXISX", 4.0},        {"OPTAXISY", 5.0}};
    keywords["CBD10001"] = "FORMAT_VERSION(" + std::to_string(version) + ")";
    // The identity matrix: no misalignment between telescope and sky.
    for (int i = 1; i <= 3; ++i)
        for (int j = 1; j <= 3; ++j)
            keywords["ALIGNM" + std::to_string(i) + std::to_string(j)] = i == j ? 1.0 : 0.0;
    return keywords;
}

/// Frames are size pixels wide and high.
inline Keywords ccdKeywords(int version, int size = 1024) {
    Keywords keywords = focalPlaneKeywords("QPW0", version, version == 2 ? 6 : 5);
    int number = 0;
    // PPU takes number 0 in version 2 and moves each other system up by one.
    if (version == 2) addSystem(keywords, number++, "PPU", 260, 0.024);
    for (const char* name : {"RAW", "ACT", "DET", "FOC", "SKY"})
        addSystem(keywords, number++, name, size, 0.024);
    // insert() keeps a value that is already there, so a keyword set above would win over one
    // listed here.
    keywords.insert({{"RAW_XOFF", 2},
                     {"RAW_YOFF", 0},
                     {"SEG_COL", "SEGMENT"},
                     {"SEG_NUM", 4},
                     {"ACTXFLIP", 1},
                     {"ACTYFLIP", 1},
                     {"DET_ROTD", 180.0}});
    // For each node, COE_X has 1 in its B term and COE_Y has 1 in its C term; the rest are 0. The
    // reader refuses at least a COE_Y2_B of 0.5.
    for (const char* node : {"0", "1", "2", "3"})
        for (const char* axis : {"COE_X", "COE_Y"})
            for (const char* term : {"_A", "_B", "_C"})
                keywords[axis + std::string(node) + term] = *term && std::string(axis) == "COE_X"
                                                                ? (term[1] == 'B' ? 1.0 : 0.0)
                                                                : (term[1] == 'C' ? 1.0 : 0.0);
    return keywords;
}

/// 32 pixels of 0.6 mm in 8 columns and 4 rows. DET has a pixel for each, and two rows more on both
/// sides.
inline Keywords calorimeterKeywords() {
    Keywords keywords = focalPlaneKeywords("ZHV", 1, 4);
    addSystem(keywords, 0, "RAW", 8, 1);
    addSystem(keywords, 1, "DET", 8, 0.6);
    addSystem(keywords, 2, "FOC", 64, 0.6);
    addSystem(keywords, 3, "SKY", 64, 0.6);
    // The centre (10, 20) and the scale of 0.6 must agree with the numbers in pixelMap, or its
    // pixels fall on other places in DET.
    keywords.insert({{"SEG_COL", "PIXEL"},
                     {"SEG_NUM", 32},
                     {"INT_XCEN", 10.0},
                     {"INT_YCEN", 20.0},
                     {"DET_SCAL", 0.6},
                     {"DET_XOFF", 0.0},
                     {"DET_YOFF", 0.0}});
    return keywords;
}

// Pixels go along x first, 8 to a row. By default the map is complete; fewer rows, or a firstPixel
// that is out of range or taken, make it faulty.
inline FitsTable pixelMap(int rows = 32, int firstPixel = 0) {
    FitsTable map("PIXEL_MAP", {{"PIXEL", "1I"}, {"PIXELX", "4D"}, {"PIXELY", "4D"}});
    map.key("TELESCOP", "PRUVEK").key("INSTRUME", "ZHV");
    for (int row = 0; row < rows; ++row) {
        const double left = 10 + 0.6 * (row % 8 - 4), low = 20 + 0.6 * (row / 8 - 2);
        map.row({row == 0 ? firstPixel : row, std::vector{left, left + 0.6, left + 0.6, left},
                 std::vector{low, low, low + 0.6, low + 0.6}});
    }
    return map;
}

// Pixels 0 to 30 are complete, and a last row for pixel 31 has NAN as its fourth corner.
inline FitsTable pixelMapWithoutCornersOf31() {
    const std::vector<double> corners{1, 2, 3, NAN};
    return pixelMap(31).row({31, corners, corners});
}

// Gives the path back, so that the call can stand where a file name is wanted.
inline std::string writeCalorimeter(const std::string& path) {
    writeFits(path, {headerOf(calorimeterKeywords()), pixelMap()});
    return path;
}
