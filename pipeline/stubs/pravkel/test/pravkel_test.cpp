/*
 * Checks what callers can rely on: routines without a result leave their arguments alone, and the
 * others return a fixed number.
 */
#include "pravkel.h"

#include <gmock/gmock.h>

extern "C" float hsum_(const int* id);
extern "C" int hexist_(const int* id);
extern "C" int lenocc_(const char* text, int length);

TEST(HistogramPackage, HasNoHistograms) {
    const int id = 7;
    // Starting from -1 shows that not even a 0 is stored.
    int nx = -1, ny = -1, words = -1, address = -1;
    float limits[4] = {1, 2, 3, 4};
    char title[] = "title";
    hgive_(&id, title, &nx, &limits[0], &limits[1], &ny, &limits[2], &limits[3], &words, &address,
           5);
    EXPECT_EQ(nx, -1);
    EXPECT_THAT(limits, testing::ElementsAre(1, 2, 3, 4));
    EXPECT_EQ(hsum_(&id), 0);
    EXPECT_EQ(hexist_(&id), 1);
    EXPECT_EQ(lenocc_("text", 4), 0);
}
