/*
 * Checks both kinds of sorting, by index and in place, on short arrays whose order can be worked
 * out by hand. Counts go in by pointer, hence the named constants. Where equal elements may come
 * in either order, the tests compare only what is settled, except for the one that pins down the
 * heap's own order.
 */
#include "sorting/sorting.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::ElementsAre;

TEST(Sorting, IndexesCountFromOne) {
    const int three = 3, five = 5;
    int index[5] = {};
    const double values[] = {3, 1, 2};
    fcidxd_(&three, values, index);
    EXPECT_THAT(index, ElementsAre(2, 3, 1, 0, 0));
    const float more[] = {5, -1, 4, 0, 2};
    fcidxe_(&five, more, index);
    EXPECT_THAT(index, ElementsAre(2, 4, 5, 3, 1));
    const int logicals[] = {7, 0, 1};
    fcidxl_(&three, logicals, index);
    // Elements 1 and 3 are both true, so only the place of the false one is checked.
    EXPECT_EQ(index[0], 2);
    fcidxs_(&three, "b a ab", index, 2);
    // The last two entries, 3 and 1, are left from the call with five elements.
    EXPECT_THAT(index, ElementsAre(2, 3, 1, 3, 1));
}

TEST(Sorting, EqualElementsAreInTheOrderOfTheHeap) {
    const int four = 4;
    const double values[] = {1, 1, 1, 1};
    int index[4];
    fcidxd_(&four, values, index);
    // The heap starts as 1 2 3 4. Taking off the top gives 4 2 3 1, then 3 2 4 1, then 2 3 4 1.
    EXPECT_THAT(index, ElementsAre(2, 3, 4, 1));
}

TEST(Sorting, ArraysInPlace) {
    const int three = 3, none = 0;
    double values[] = {3, 1, 2};
    fcsrtd_(&none, values);
    EXPECT_THAT(values, ElementsAre(3, 1, 2));
    fcsrtd_(&three, values);
    EXPECT_THAT(values, ElementsAre(1, 2, 3));
    int logicals[] = {1, 0, 1};
    fcsrtl_(&three, logicals);
    EXPECT_THAT(logicals, ElementsAre(0, 1, 1));
    char texts[] = "b a ab";
    fcsrts_(&three, texts, 2);
    EXPECT_STREQ(texts, "a abb ");
}

TEST(Sorting, NanComesLast) {
    const int count = 7;
    const double values[] = {4, NAN, 3, 1, NAN, 2, 0};
    const float single[] = {4, NAN, 3, 1, NAN, 2, 0};
    const auto isSorted = ElementsAre(0, 1, 2, 3, 4, testing::IsNan(), testing::IsNan());
    int index[count];
    fcidxd_(&count, values, index);
    // The two NaNs, elements 2 and 5, may follow in either order.
    EXPECT_THAT(std::vector(index, index + 5), ElementsAre(7, 4, 6, 3, 1));
    fcidxe_(&count, single, index);
    EXPECT_THAT(std::vector(index, index + 5), ElementsAre(7, 4, 6, 3, 1));
    std::vector sorted(values, values + count);
    fcsrtd_(&count, sorted.data());
    EXPECT_THAT(sorted, isSorted);
    std::vector sortedSingle(single, single + count);
    fcsrte_(&count, sortedSingle.data());
    EXPECT_THAT(sortedSingle, isSorted);
}
