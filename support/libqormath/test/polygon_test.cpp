/*
 * Covers the segment test, the building of a polygon point by point, and the test for a point
 * inside it. Adding a point checks the new outline and refuses one that crosses itself, so the
 * order of the points matters, and a refusal must leave the polygon as it was. The inside test
 * also has to settle points on an edge and points level with a vertex, where counting crossings
 * easily goes wrong.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "qormath.h"

using namespace qormath;
using Points = std::vector<std::pair<double, double>>;

namespace {

Polygon outline(const Points& points) {
    Polygon polygon;
    for (const auto& [x, y] : points) addPointToPolygon(x, y, polygon);
    return polygon;
}

}  // namespace

TEST(SegmentsIntersect, OnlyWhereBothReach) {
    const struct {
        const char* position;
        double first[4], second[4];
        bool meet;
    } cases[] = {
        {"crossing a vertical one", {0, 0, 2, 2}, {1, 0, 1, 3}, true},
        {"lines cross beyond the first", {0, 0, 1, 1}, {2, 0, 3, 5}, false},
        {"lines cross beyond the second", {0, 0, 2, 2}, {3, 1, 4, 0}, false},
        {"beside it, within its box", {0, 0, 4, 4}, {3, 0, 2.5, 1}, false},
        {"a shared end", {0, 0, 1, 2}, {1, 2, 5, 0}, true},
        {"an end on the other", {0, 0, 2, 2}, {1, 1, 5, 0}, true},
        {"parallel", {0, 0, 2, 2}, {0, 1, 2, 3}, false},
        {"overlapping on one line", {0, 0, 2, 2}, {1, 1, 3, 3}, true},
        {"apart on one line", {0, 0, 1, 1}, {2, 2, 3, 3}, false},
        {"overlapping vertical ones", {1, 0, 1, 2}, {1, 1, 1, 3}, true},
        {"vertical ones side by side", {1, 0, 1, 2}, {2, 0, 2, 2}, false},
    };
    for (const auto& [position, a, b, meet] : cases) {
        EXPECT_EQ(segmentsIntersect(a[0], a[1], a[2], a[3], b[0], b[1], b[2], b[3]), meet)
            << position;
        // The segments trade places and one of them is also reversed, since neither order nor
        // direction may change the answer.
        EXPECT_EQ(segmentsIntersect(b[2], b[3], b[0], b[1], a[0], a[1], a[2], a[3]), meet)
            << position << ", swapped";
    }
}

TEST(Polygon, TakesNonConvexOutlines) {
    const Points letterU{{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}};
    Points points = letterU;
    // Points are checked as they are added, so each partial outline has to pass as well. Starting
    // from every vertex in turn puts the hollow of the U at a different stage of the building.
    for (size_t first = 0; first < points.size(); ++first) {
        EXPECT_NO_THROW(outline(points)) << "from vertex " << first;
        std::ranges::rotate(points, points.begin() + 1);
    }
    const Polygon polygon = outline(letterU);
    EXPECT_EQ(polygon.npts, 8);
    EXPECT_TRUE(isPointInsidePolygon(0.5, 2, polygon));
    // This point lies in the gap between the arms, inside the bounding box but outside the
    // outline.
    EXPECT_FALSE(isPointInsidePolygon(1.5, 2, polygon));
    EXPECT_TRUE(isPointInsidePolygon(2.5, 2, polygon));
    EXPECT_TRUE(isPointInsidePolygon(1.5, 0.5, polygon));
}

TEST(Polygon, RefusesAPointThatCrossesTheOutline) {
    // The fifth point repeats the first and closes the square without being stored again.
    Polygon square = outline({{0, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}});
    EXPECT_EQ(square.npts, 4) << "a vertex counts once";
    // The line from (0, 2) to (3, 1) would cut the right edge at (2, 4/3). Both the count and the
    // bounding box must be unchanged after the refusal.
    EXPECT_THAT([&] { addPointToPolygon(3, 1, square); },
                testing::ThrowsMessage<std::runtime_error>(
                    testing::EndsWith("addPointToPolygon() -> Ill-formed polygon. Points added may "
                                      "have invalid insertion order.")));
    EXPECT_EQ(square.npts, 4);
    EXPECT_EQ(square.xmax, 2);
    // This point lies to the left of the closing edge from (0, 2) to (0, 0), so it fits between
    // them and widens the box.
    addPointToPolygon(-1, 1, square);
    EXPECT_EQ(square.npts, 5);
    EXPECT_EQ(square.xmin, -1);
}

TEST(Polygon, KnowsWhatLiesInside) {
    // Of the square's edges the left and the upper count as inside, the right and the lower as
    // outside.
    const Points square{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const Points diamond{{0.5, 0}, {1, 0.5}, {0.5, 1}, {0, 0.5}};
    // The vertices (-60, -30) and (40, -30) share a height, so a horizontal line through a point
    // at y = -30 meets both. The edge from (20, 0) to (40, -30) slopes, so a point at y = 0 is
    // outside as soon as x passes 20.
    const Points southern{{-60, -30}, {-60, 0}, {20, 0}, {40, -30}, {0, -50}};
    const struct {
        const char* place;
        Points points;
        double x, y;
        bool inside;
    } cases[] = {
        {"the centre", square, 0.5, 0.5, true},
        {"right of it", square, 1.5, 0.5, false},
        {"below it", square, 0.5, -0.1, false},
        {"a vertex", square, 1, 1, true},
        {"the left edge", square, 0, 0.5, true},
        {"the right edge", square, 1, 0.5, false},
        {"the upper edge", square, 0.5, 1, true},
        {"the lower edge", square, 0.5, 0, false},
        {"between two vertices", diamond, 0.5, 0.5, true},
        {"in a corner of the box", diamond, 0.1, 0.1, false},
        {"at the height of one vertex, inside", southern, 30, -29.999, true},
        {"level with two vertices", southern, 39.9, -30, true},
        {"just outside a sloping edge, level with a vertex", southern, 20.001, 0, false},
        {"no polygon at all", {}, 0, 0, false},
    };
    for (const auto& [place, points, x, y, inside] : cases)
        EXPECT_EQ(isPointInsidePolygon(x, y, outline(points)), inside) << place;
}
