/*
 * Checks which pixels countsWithin takes, first for single points around a square and then for a
 * map of several pixels.
 */
#include "subregionweights.h"

#include <gmock/gmock.h>

using namespace zrprmf;

TEST(CountsWithin, TakesPointsOnTheSameSideOfAllEdges) {
    // A square from (1, 1) to (640, 640), either way around.
    const std::vector<double> near{1, 1, 640, 640}, far{1, 640, 640, 1};
    const struct {
        const char* place;
        long long x, y;
        bool isWithin;
    } cases[] = {
        {"inside", 300, 200, true},
        {"on an edge", 300, 1, true},
        {"on a corner", 640, 640, true},
        {"above", 300, 641, false},
        {"to the right", 700, 2, false},
        {"in line with an edge", 700, 1, false},
        {"in line with two edges", 641, 641, false},
    };
    for (const auto& [place, x, y, isWithin] : cases) {
        // The map is a single pixel at (x, y), so the sum shows directly whether that point was
        // taken.
        const WeightMap map{{}, {{5}}, x, y, x, y, 1};
        // Exchanging the X and Y lists mirrors the square and so reverses the direction of its
        // corners.
        EXPECT_EQ(countsWithin(far, near, map), isWithin ? 5 : 0) << place;
        EXPECT_EQ(countsWithin(near, far, map), isWithin ? 5 : 0) << place;
    }
}

TEST(CountsWithin, AddsPositivePixelsAtTheirPlaces) {
    // Columns at 17, 25 and 33, rows at 9 and 17.
    const WeightMap map{{}, {{1, 10, 100}, {1000, -1, 10000}}, 17, 9, 40, 24, 8};
    // Columns 25 and 33 lie inside in both rows, which gives 10 + 100 + 10000, without the -1.
    EXPECT_EQ(countsWithin({20, 40, 40, 20}, {1, 1, 40, 40}, map), 10110);
    // Only the row at 17 is inside, with column 25 on the edge.
    EXPECT_EQ(countsWithin({1, 25, 25, 1}, {10, 10, 40, 40}, map), 1000);
}
