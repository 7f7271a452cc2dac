/*
 * Checks that a combo sends points through its linear member, both as allocated and after the
 * caller has filled that member in place.
 */
#include <gmock/gmock.h>

#include "trasv.h"

TEST(ComboXform, AppliesItsLinearPart) {
    // For the quarter turn, (3, 1) goes to (-1, 3), and the shift by (10, 20) then makes it (9,
    // 23).
    const struct {
        const char* transform;
        XFORM2D linear;
        double x, y;  // where the point (3, 1) goes
    } cases[] = {
        {"identity", {{{1, 0}, {0, 1}}, 0, 0}, 3, 1},
        {"quarter turn from x towards y, then a shift", {{{0, -1}, {1, 0}}, 10, 20}, 9, 23},
        {"each axis scaled", {{{2, 0}, {0, -3}}, 0, 0}, 6, -3},
    };
    COMBOXFORM* combo = allocateComboXform();
    for (const auto& [transform, linear, x, y] : cases) {
        *combo->linear = linear;
        double xOut = 3, yOut = 1;
        // The inputs go by value, so the same variables can take the results.
        applyComboXform(combo, &xOut, &yOut, xOut, yOut);
        EXPECT_EQ(xOut, x) << transform;
        EXPECT_EQ(yOut, y) << transform;
    }
    destroyComboXform(combo);
}

TEST(ComboXform, StartsAsTheIdentity) {
    COMBOXFORM* combo = allocateComboXform();
    // Start values that differ from the expected ones reveal results that were not written.
    double x = 0, y = 0;
    applyComboXform(combo, &x, &y, -2.5, 7);
    EXPECT_EQ(x, -2.5);
    EXPECT_EQ(y, 7);
    destroyComboXform(combo);
}
