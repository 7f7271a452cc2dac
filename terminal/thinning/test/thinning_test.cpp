/*
 * Checks that thinning a line keeps its ends and peaks, and that a cell of the picture takes one
 * dot.
 */
#include "thinning/thinning.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::SizeIs;

namespace thinning {

TEST(Line, KeepsWhatStandsOut) {
    using Place = Point<int>;
    Line<int> line;
    // 1000 points in each quarter of a pixel.
    for (int i = 0; i < 100000; ++i)
        line.add(i / 4000.0, {i, i == 54321 ? 9 : i == 54322 ? -9 : i % 2});
    const std::vector<Place> points = line.take();
    // The points fill 100 columns, with up to four kept in each.
    EXPECT_THAT(points, SizeIs(testing::Le(400)));
    EXPECT_EQ(points.front(), (Place{0, 0}));
    EXPECT_EQ(points.back(), (Place{99999, 1}));
    EXPECT_THAT(points, Contains(Place{54321, 9}));
    EXPECT_THAT(points, Contains(Place{54322, -9}));
    // After take() a new line begins; its single point is first, lowest, highest and last, yet
    // comes once.
    line.add(5, {7, 8});
    EXPECT_THAT(line.take(), ElementsAre(Place{7, 8}));
}

TEST(Dots, AreOneInACell) {
    Dots dots(10, 5);
    EXPECT_TRUE(dots.add(9.5, 4.5));
    // Both dots fall into cell (9, 4).
    EXPECT_FALSE(dots.add(9.1, 4.9));
    EXPECT_TRUE(dots.add(8.9, 4.9));
    EXPECT_FALSE(dots.add(-0.5, 1));
    EXPECT_FALSE(dots.add(1, 5));
}

}  // namespace thinning
