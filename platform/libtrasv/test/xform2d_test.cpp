/*
 * Checks plane transforms, and chains of them, by following the point (3, 1) through each and
 * comparing where it lands with values worked out by hand. Inverses are checked by bringing the
 * point back.
 */
#include <gmock/gmock.h>

#include "comboxform.h"

namespace {

constexpr double half = 0.5, root3half = 0.86602540378443865;  // sine and cosine of 30 degrees

struct Xform {
    // Numbers is deduced from the setter alone; type_identity_t keeps the arguments out of it, so
    // that whole numbers such as 10 convert to double instead of clashing with it.
    template <typename... Numbers>
    Xform(void (*set)(XFORM2D*, Numbers...), std::type_identity_t<Numbers>... numbers) {
        set(&record, numbers...);
    }
    XFORM2D record;
};

MATCHER_P2(TakesThreeOneTo, x, y, "") {
    double xOut = 3, yOut = 1;
    applyXform2dToContinuousCoords(&arg, &xOut, &yOut, xOut, yOut);
    return testing::ExplainMatchResult(testing::DoubleNear(x, 1e-14), xOut, result_listener) &&
           testing::ExplainMatchResult(testing::DoubleNear(y, 1e-14), yOut, result_listener);
}

}  // namespace

TEST(Xform2d, ElementaryTransformsMoveAPoint) {
    EXPECT_THAT(Xform(setXform2dToTranslation, 10, -20).record, TakesThreeOneTo(13, -19));
    // About the centre (1, 2): 1 + 2 * (3 - 1) = 5 and 2 - 3 * (1 - 2) = 5.
    EXPECT_THAT(Xform(setXform2dToScaling, 2, -3, 1, 2).record, TakesThreeOneTo(5, 5));
    EXPECT_THAT(Xform(setXform2dToRotation, half, root3half, 1, 1).record,
                TakesThreeOneTo(1 + 2 * root3half, 2));
}

TEST(Xform2d, CombinesInTheOrderOfItsArguments) {
    const XFORM2D quarter = Xform(setXform2dToRotation, 1, 0, 0, 0).record;
    XFORM2D both = Xform(setXform2dToTranslation, 10, 0).record;
    // The shift comes first: (3, 1) goes to (13, 1) and the quarter turn takes that to (-1, 13).
    // The other order would give (9, 3). The result also overwrites an input here.
    combineXform2ds(&both, &both, &quarter);
    EXPECT_THAT(both, TakesThreeOneTo(-1, 13));
}

TEST(Xform2d, InverseUndoesIt) {
    XFORM2D xform{{{2, 1}, {-0.5, 3}}, 7, -9}, inverse;
    ASSERT_EQ(invertXform2d(&inverse, &xform), 0);
    combineXform2ds(&xform, &xform, &inverse);
    EXPECT_THAT(xform, TakesThreeOneTo(3, 1));
    // The second row is twice the first, so the determinant 1 * 4 - 2 * 2 is 0.
    const XFORM2D flat{{{1, 2}, {2, 4}}, 0, 0};
    EXPECT_NE(invertXform2d(&inverse, &flat), 0);
}

TEST(ComboXform, StartsAsTheIdentityAndGrowsAtItsEnd) {
    COMBOXFORM* combo = allocateComboXform();
    EXPECT_THAT(*combo->linear, TakesThreeOneTo(3, 1));
    const XFORM2D shift = Xform(setXform2dToTranslation, 10, 0).record;
    const XFORM2D quarter = Xform(setXform2dToRotation, 1, 0, 0, 0).record;
    applyXform2dAfterComboXform(combo, &shift);
    applyXform2dAfterComboXform(combo, &quarter);
    double x = 3, y = 1;
    applyComboXform(combo, &x, &y, x, y);
    EXPECT_EQ(x, -1);
    EXPECT_EQ(y, 13);
    ASSERT_EQ(invertComboXform(combo, combo), 0);
    applyComboXform(combo, &x, &y, x, y);
    EXPECT_EQ(x, 3);
    EXPECT_EQ(y, 1);
    destroyComboXform(combo);
}
