/*
 * Checks the three steps between camera rows and an output row: whether a row gives a position,
 * which rows of the two streams belong together, and how far each camera jumped since its last
 * position. Pairing is tried on single rows without memory, whereas Jumps keeps its state from row
 * to row.
 */
#include "matching.h"

#include <gmock/gmock.h>

#include <optional>

using namespace vonk2det;
using testing::ElementsAre;

namespace {

constexpr int none = nullInteger;

// A null rawX makes the camera blind although X and Y hold numbers. The quality of 7 is there to
// be recognised in the output.
UnitDataRow cameraRow(double time, double x, double y, int rawX = 0) {
    UnitDataRow row;
    row.TIME = time;
    row.X_RAW = rawX;
    row.Y_RAW = 0;
    row.X = x;
    row.Y = y;
    row.QUALITY = 7;
    return row;
}

}  // namespace

TEST(PairRows, TakesWhatBelongsTogether) {
    // Positions are cut towards zero: 1.9 becomes 1 and -2.9 becomes -2.
    const UnitDataRow at0 = cameraRow(0, 1.9, -2.9), blindAt0 = cameraRow(0, 1, 2, none);
    const struct {
        const char* name;
        // An empty one is passed as a null pointer, for a stream without a row to offer.
        std::optional<UnitDataRow> vonk1, vonk2;
        bool uses1, uses2;
        double time;
        int x1, y1, x2;
    } cases[] = {
        {"one time", at0, at0, true, true, 0, 1, -2, 1},
        {"at the tolerance", at0, cameraRow(0.001, 5, 5), true, true, 0.0005, 1, -2, 5},
        {"beyond it", at0, cameraRow(0.0011, 5, 5), true, false, 0, 1, -2, none},
        {"VONK2 first", cameraRow(4, 5, 5), at0, false, true, 0, none, none, 1},
        {"VONK1 alone", at0, {}, true, false, 0, 1, -2, none},
        {"VONK2 alone", {}, at0, false, true, 0, none, none, 1},
        {"VONK1 blind", blindAt0, cameraRow(0.001, 5, 5), true, true, 0.001, none, none, 5},
        {"VONK2 blind", cameraRow(0.001, 5, 5), blindAt0, true, true, 0.001, 5, 5, none},
        {"both blind", blindAt0, cameraRow(0.001, 5, 5, none), true, true, 0, none, none, none},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        VONKOffsetsDataRow row;
        const Used used =
            pairRows(test.vonk1 ? &*test.vonk1 : nullptr, test.vonk2 ? &*test.vonk2 : nullptr, row);
        EXPECT_EQ(used.vonk1, test.uses1);
        EXPECT_EQ(used.vonk2, test.uses2);
        EXPECT_EQ(row.TIME, test.time);
        EXPECT_THAT((std::vector{row.X1, row.Y1, row.X2}), ElementsAre(test.x1, test.y1, test.x2));
        EXPECT_EQ(row.QUALITY1, test.uses1 ? 7 : none);
        EXPECT_EQ(row.QUALITY2, test.uses2 ? 7 : none);
    }
}

TEST(PairRows, TakesNoPositionThatIsNoNumber) {
    // 32767.5 would be cut to 32767, the null value, and pass for a missing position; 1e10 does
    // not fit into an int.
    for (double bad : {double{NAN}, double{INFINITY}, 1e10, -1e10, 32767.5}) {
        EXPECT_FALSE(givesPosition(cameraRow(0, bad, 1))) << bad;
        EXPECT_FALSE(givesPosition(cameraRow(0, 1, bad))) << bad;
    }
    EXPECT_TRUE(givesPosition(cameraRow(0, 32768, -32768)));
}

TEST(Jumps, CountFromTheLastPositionOfTheSameCamera) {
    Jumps jumps;
    const auto jumpsOf = [&jumps](int x1, int x2) {
        VONKOffsetsDataRow row;
        row.X1 = x1;
        row.X2 = x2;
        jumps.fill(row);
        return std::vector{row.JUMPX1, row.JUMPX2};
    };
    EXPECT_THAT(jumpsOf(none, 5), ElementsAre(none, 0));
    EXPECT_THAT(jumpsOf(3, none), ElementsAre(0, none));
    EXPECT_THAT(jumpsOf(none, none), ElementsAre(none, none));
    // Rows without a position don't reset the count: VONK1 went from 3 to 1, VONK2 from 5 to 9.
    EXPECT_THAT(jumpsOf(1, 9), ElementsAre(-2, 4));
}
