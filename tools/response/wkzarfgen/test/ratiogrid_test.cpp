/*
 * Tests the interpolation of RatioGrid against a formula, its choice between equally near points
 * and its refusals. Each test fills a grid through add() first and then asks atSource() once for
 * the ratios or the error.
 */
#include "ratiogrid.h"

#include <gmock/gmock.h>

using namespace wkzarfgen;
using testing::DoubleNear, testing::HasSubstr, testing::ThrowsMessage;

namespace {

// The x * y term makes this bilinear rather than flat; interpolating along x and then along y
// still reproduces it, up to rounding.
double plane(double x, double y) { return 0.5 + 0.03 * x - 0.02 * y + 0.01 * x * y; }

// The second energy has the ratio 1 everywhere, which shows that the energies aren't mixed up.
RatioGrid gridAround(const FocalPosition& source, const std::vector<FocalPosition>& places) {
    RatioGrid grid(source);
    for (const auto& [x, y] : places) grid.add({0, {x, y}, {plane(x, y), 1}});
    return grid;
}

// The coordinates are unsorted, so a point nearer to the source can come after a farther one and
// has to replace it.
std::vector<FocalPosition> rectangle() {
    std::vector<FocalPosition> places;
    for (const double x : {4, -2, 1, 0})
        for (const double y : {3, -6, 0}) places.push_back({x, y});
    return places;
}

}  // namespace

TEST(RatioGrid, IsExactForABilinearRatio) {
    // Inside, on a point, on lines, on each edge and in the corners of the grid.
    for (const FocalPosition& source : std::vector<FocalPosition>{{0.3, 1.2},
                                                                  {-1.7, -5},
                                                                  {1, 0},
                                                                  {0, 1.5},
                                                                  {3.3, 0},
                                                                  {-2, 1},
                                                                  {0.5, -6},
                                                                  {4, 1},
                                                                  {2, 3},
                                                                  {-2, -6},
                                                                  {4, 3}}) {
        const auto ratios = gridAround(source, rectangle()).atSource();
        ASSERT_EQ(ratios.size(), 2);
        EXPECT_NEAR(ratios[0].ratio, plane(source.x, source.y), 1e-14) << source.x << source.y;
        EXPECT_EQ(ratios[1].ratio, 1);
    }
}

// Both points are at the source and compete for the same corner, where only a strictly nearer
// point replaces the first. No other corner is needed, as the source is on the lowest edges.
TEST(RatioGrid, PrefersTheEarlierOfTwoEquallyNearPoints) {
    RatioGrid grid({0, 0});
    grid.add({1, {0, 0}, {0.25}});
    grid.add({2, {0, 0}, {0.75}});
    EXPECT_EQ(grid.atSource()[0].ratio, 0.25);
}

TEST(RatioGrid, MustSurroundTheSource) {
    // The last two sources are within the bounds but lack one corner: (0, 0.5) has no point to the
    // lower left, and (0, 0) none to the upper right.
    const struct {
        FocalPosition source;
        std::vector<FocalPosition> places;
        const char* message;
    } cases[] = {{{0, 0}, {}, "no positions"},
                 {{-2.001, 0}, rectangle(), "outside of the boundaries"},
                 {{0, 3.001}, rectangle(), "outside of the boundaries"},
                 {{0, 0.5}, {{-1, 1}, {1, 0}, {1, 1}}, "don't surround the source"},
                 {{0, 0}, {{-1, 1}, {1, -1}, {-1, -1}}, "don't surround the source"}};
    for (const auto& [source, places, message] : cases)
        EXPECT_THAT([&] { gridAround(source, places).atSource(); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
}
