#include "shape.h"

#include <algorithm>
#include <cmath>

namespace plinvar {

const ShapeKind& kindOf(RgnShapeType type) {
    static constexpr ShapeKind kinds[] = {
        {point_rgn, "point", "xy", " # point=circle"},
        {line_rgn, "line", "xyxy", " # line 0 0"},
        {circle_rgn, "circle", "xyl"},
        {annulus_rgn, "annulus", "xyll"},
        {ellipse_rgn, "ellipse", "xylla"},
        {elliptannulus_rgn, "ellipse", "xyllllaa"},
        {box_rgn, "box", "xylla"},
        {boxannulus_rgn, "box", "xyllllaa"},
        {rectangle_rgn, "rectangle", "xylla"},
        {diamond_rgn, "diamond", "xylla"},
        {sector_rgn, "sector", "xyss"},
        {poly_rgn, "polygon", "xy"},
        {panda_rgn, "panda", "xyssnlln"},
        {epanda_rgn, "epanda", "xyssnllllna"},
        {bpanda_rgn, "bpanda", "xyssnllllna"},
    };
    return *std::find_if(std::begin(kinds), std::end(kinds),
                         [type](const ShapeKind& kind) { return kind.type == type; });
}

char Shape::codeOf(size_t parameter) const {
    return kindOf(type).codes[type == poly_rgn ? parameter % 2 : parameter];
}

bool Shape::isNull() const {
    return std::ranges::any_of(parameters, [](double value) { return std::isnan(value); });
}

}  // namespace plinvar
