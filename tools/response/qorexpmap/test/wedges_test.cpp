/*
 * Checks the geometry that sorts an off-axis place into a numbered wedge. Theta is held against
 * the separation from ERFA and phi against known angles; the two index functions are tested with
 * fixed numbers and then against each other. Annulus 0 is a single wedge and annulus n has n *
 * numphi, numbered outwards from the innermost annulus in use.
 */
#include "wedges.h"

#include <erfa.h>
#include <erfam.h>
#include <gmock/gmock.h>

using namespace qorexpmap;

TEST(ThetaPhi, AreThoseOfTheTargetSeenFromTheAxis) {
    const struct {
        const char* target;
        double ra, axisRa, dec, axisDec, roll, phi;
    } cases[] = {
        {"on the axis", 80, 80, 20, 20, 0, 0},
        {"to the north-east", 0.02, 0.01, 0.01, 0, 0, 45},
        {"the same, turned by the roll", 0.02, 0.01, 0.01, 0, 100, 145},
        {"to the south-west, beyond right ascension 0", 359.99, 0.01, -0.02, 0, 0, 225},
        {"to the north-east, beyond it", 0.01, 359.99, 0.02, 0, 0, 45},
        {"due west: nothing to the north", 79.9, 80, 20, 20, 0, 0},
        {"due north", 80, 80, 21, 20, 0, 0},
    };
    for (const auto& [target, ra, axisRa, dec, axisDec, roll, phi] : cases) {
        const OffAxis place = computeThetaPhi(ra, axisRa, dec, axisDec, roll);
        // ERFA takes and returns radians, while theta is in arcmin.
        const double separation =
            eraSeps(ra * ERFA_DD2R, dec * ERFA_DD2R, axisRa * ERFA_DD2R, axisDec * ERFA_DD2R);
        EXPECT_NEAR(place.theta, separation * ERFA_DR2D * 60, 1e-8) << target;
        EXPECT_NEAR(place.phi, phi, 1e-3) << target;
    }
}

TEST(Wedges, AreCountedFromTheInnermostAnnulusInUse) {
    // With numphi 4, annuli 0 to 2 hold 1 + 4 + 8 wedges, so annulus 3 starts at 13. Its 12 wedges
    // span 30 degrees each and phi 359 falls into the last: 13 + 11 = 24, or 8 + 11 = 19 when
    // counting starts at annulus 2.
    const struct {
        double theta, phi;
        long long innermost, index;
    } cases[] =
        {
            {0.9, 200, 0, 0}, {1, 0, 0, 1},     {1.5, 89.9, 0, 1}, {1.5, 90, 0, 2},
            {2.5, 0, 0, 5},   {2.5, 100, 2, 2}, {3.5, 359, 0, 24}, {3.5, 359, 2, 19},
            {2.5, 360, 2, 7},  // a phi barely below it may be rounded up
        };
    for (const auto& [theta, phi, innermost, index] : cases)
        EXPECT_EQ(getIndexFromWedge({theta, phi}, {1, 4, innermost}), index)
            << theta << ", " << phi << " from annulus " << innermost;
}

TEST(Wedges, HoldWhatLiesInTheirBounds) {
    const struct {
        WedgeGrid grid;
        long long annuli, wedges;
    } cases[] = {{{0.5, 4, 0}, 4, 25}, {{0.5, 4, 1}, 2, 12}, {{2, 7, 3}, 3, 84}, {{1, 1, 0}, 1, 1}};
    for (const auto& [grid, annuli, wedges] : cases) {
        EXPECT_EQ(grid.wedgeCount(annuli), wedges);
        for (long long index = 0; index < wedges; ++index) {
            const auto [thetaLow, thetaHigh, phiLow, phiHigh] = getWedgeFromIndex(index, grid);
            // The samples stay just off the bounds, because an upper bound already belongs to the
            // next wedge.
            for (const double share : {1e-6, 0.5, 1 - 1e-6}) {
                const OffAxis inside{thetaLow + share * (thetaHigh - thetaLow),
                                     phiLow + share * (phiHigh - phiLow)};
                EXPECT_EQ(getIndexFromWedge(inside, grid), index) << share;
            }
        }
    }
    // Annulus 2 has 8 wedges of 45 degrees, so index 2 starts at 90.
    const WedgeBounds bounds = getWedgeFromIndex(2, {1, 4, 2});
    EXPECT_EQ(bounds.thetaLow, 2);
    EXPECT_EQ(bounds.thetaHigh, 3);
    EXPECT_EQ(bounds.phiLow, 90);
    EXPECT_EQ(bounds.phiHigh, 135);
}
