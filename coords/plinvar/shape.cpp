/*
 * Keeps one table row for each type of shape, from whose code letters the methods of Shape tell
 * what a parameter is.
 */
#include "shape.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace plinvar {

const ShapeKind& kindOf(RgnShapeType type) {
    // An annulus shares its name with the plain ellipse or box; in a file only the number of
    // parameters tells them apart.
    static constexpr ShapeKind kinds[] = {
        {point_rgn, "point", "xy", " # point=circle"},
        {line_rgn, "line", "xyxy", " # line=0 0"},
        {circle_rgn, "circle", "xyl"},
        {annulus_rgn, "annulus", "xyll"},
        {ellipse_rgn, "ellipse", "xylla"},
        {elliptannulus_rgn, "ellipse", "xyllllaa"},
        {box_rgn, "box", "xylla"},
        {boxannulus_rgn, "box", "xyllllaa"},
        {rectangle_rgn, "rectangle", "xylla"},
        {diamond_rgn, "diamond", "xylla"},
        {sector_rgn, "sector", "xyse"},
        {poly_rgn, "polygon", "xy"},
        {panda_rgn, "panda", "xysenlln"},
        {epanda_rgn, "epanda", "xysenllllna"},
        {bpanda_rgn, "bpanda", "xysenllllna"},
    };
    // The type must have a row, as the result of the search is dereferenced at once.
    return *std::find_if(std::begin(kinds), std::end(kinds),
                         [type](const ShapeKind& kind) { return kind.type == type; });
}

char Shape::codeOf(size_t parameter) const {
    // A polygon repeats its two codes: parameter 5 is a y, since 5 % 2 is 1.
    return kindOf(type).codes[type == poly_rgn ? parameter % 2 : parameter];
}

bool Shape::isAngle(size_t parameter) const {
    return std::string_view("ase").find(codeOf(parameter)) != std::string_view::npos;
}

bool Shape::isNull() const {
    return std::ranges::any_of(parameters, [](double value) { return std::isnan(value); });
}

}  // namespace plinvar
