/*
 * Tests that correctChargeTrail() returns to each pixel the charge it left in the next one and
 * takes it from there. The fixture holds a single calibration row of zeros, and each test switches
 * on just the rates it needs. Horizontally the trail runs from pixel 4 through the centre to pixel
 * 5, vertically from pixel 2 through the centre to pixel 7. Pixels are changed in place, so a test
 * that corrects twice sets them anew.
 */
#include "chargetrail.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace vendasklib;
using testing::DoubleNear;
using testing::ElementsAre;

namespace {

// RAWX 91 and the 8 of m_huclegth make 100 horizontal transfers for the centre, counting its own,
// and 99 for pixel 4.
class CorrectChargeTrail : public testing::Test {
protected:
    CorrectChargeTrail() {
        calibration.m_keyPHRef = 1000;
        calibration.m_ccdid = calibration.m_segment = calibration.m_readnode = {0};
        for (auto* zeros : {&calibration.m_normH, &calibration.m_normV, &calibration.m_indexH,
                            &calibration.m_indexV, &calibration.m_offsetH, &calibration.m_offsetV,
                            &calibration.m_phCut, &calibration.m_eSlope, &calibration.m_eOffset})
            *zeros = {0};
        event.rawx = 91;
        keywords.m_huclegth[0] = 8;
        event.acty = 49;
        event.actx = 100;
    }

    void correct() { correctChargeTrail(phas, event, keywords, calibration, flags); }
    bool flagged() const { return flags.has(ccdstatus::negativeCorrection); }

    ChargeTrailData calibration;
    Keywords keywords;
    Event event;
    Phas phas{1000, 1, 0, 3, 100, 0, 6, 0, 8};
    ccdstatus::CcdStatusFlags flags;
};

}  // namespace

TEST_F(CorrectChargeTrail, GivesHorizontalTrailsBack) {
    calibration.m_normH = {1e-5};
    correct();
    // 4 left 1e-5 * 99 * 100 in the centre, which left 1e-5 * 100 * 999.901 in pixel 5.
    EXPECT_NEAR(phas[4], 100.099, 1e-9);
    EXPECT_NEAR(phas[0], 1000.900901, 1e-9);
    // A pixel of 0 has nothing that could be taken away, and corner pixel 1 has no part in the
    // horizontal trail.
    EXPECT_EQ(phas[5], 0);
    EXPECT_EQ(phas[1], 1);
    EXPECT_FALSE(flagged());
}

// ACTY 49, the 51 of m_imgheght and the offset of 0.5 make 100.5 transfers for the centre, and
// 99.5 for pixel 2 one row below. With index 1 the rate grows as PH / 1000, but below the cut it
// stays at 500 / 1000.
TEST_F(CorrectChargeTrail, GivesVerticalTrailsBack) {
    calibration.m_normV = {1e-4};
    calibration.m_indexV = {1};
    calibration.m_offsetV = {0.5};
    calibration.m_phCut = {500};
    keywords.m_imgheght[0] = 51;
    phas = {1000, 0, 200, 0, 0, 0, 0, 300, 0};
    correct();
    // Pixel 2 lies below the cut: 1e-4 * 0.5 * 99.5 * 200. The centre: 1e-4 * 0.999005 * 100.5 *
    // 999.005.
    const double centre = 1000 - 0.995, trail = 1e-4 * centre / 1000 * 100.5 * centre;
    EXPECT_NEAR(phas[2], 200.995, 1e-9);
    EXPECT_NEAR(phas[0], centre + trail, 1e-9);
    EXPECT_NEAR(phas[7], 300 - trail, 1e-9);
}

TEST_F(CorrectChargeTrail, AddsToPixel5WhatTheCentreGivesIt) {
    calibration.m_normH = {1e-5};
    calibration.m_eSlope = {0.01};
    calibration.m_eOffset = {2};
    phas = {1000, 0, 0, 0, 0, -5, 0, 0, 0};
    correct();
    // The centre adds 0.01 * 1000 + 2 = 12 and then takes back its trail of 1e-5 * 100 * 1000 = 1,
    // which leaves 6.
    EXPECT_NEAR(phas[5], -5 + 10 + 2 - 1, 1e-9);
}

TEST_F(CorrectChargeTrail, MovesNothingAcrossTheSegmentBoundary) {
    calibration.m_normH = {1e-5};
    // Must equal the event's read node, or the calibration row wouldn't be found.
    calibration.m_readnode = {1};
    event.actx = 321;
    event.readNode = 1;
    phas = {1000, 0, 0, 0, 100, 50, 0, 0, 0};
    correct();
    // With read node 1, pixel 4 lies across the boundary: it keeps its 100 and the centre loses
    // nothing to it. The centre still gets its trail of 1 back from pixel 5.
    EXPECT_THAT(phas, ElementsAre(1001, 0, 0, 0, 100, 49, 0, 0, 0));

    calibration.m_readnode = {0};
    event.readNode = 0;
    phas = {1000, 0, 0, 0, 0, 50, 0, 0, 0};
    correct();
    // With read node 0 it is pixel 5 that lies across. The centre gains its 1 all the same, but
    // pixel 5 isn't charged for it.
    EXPECT_THAT(phas, ElementsAre(1001, 0, 0, 0, 0, 50, 0, 0, 0));
}

TEST_F(CorrectChargeTrail, FlagsNegativeTrails) {
    const Phas before = phas;
    calibration.m_normH = {-1e-5};
    correct();
    // A negative rate leaves the event as it was, and only the flag tells.
    EXPECT_EQ(phas, before);
    EXPECT_TRUE(flagged());
}

TEST_F(CorrectChargeTrail, LeavesInjectedRowsAlone) {
    calibration.m_normH = {1e-5};
    // Rows 12, 62 and 112 are injected: 2 + 10, then every 50. Row -38 fits the period too, but
    // comes before the first.
    const struct {
        const char* name;
        int ciStatus, acty;
        bool corrected;
    } cases[] = {
        {"first injected row", 1, 12, false},  {"a later one", 1, 112, false},
        {"between them", 1, 113, true},        {"a period before the first", 1, -38, true},
        {"no charge injection", 0, 112, true},
    };
    for (const auto& test : cases) {
        keywords.m_ciStatus = test.ciStatus;
        keywords.m_ciFirst = 2;
        keywords.m_ciOffset = 10;
        keywords.m_ciPeriod = 50;
        event.acty = test.acty;
        phas = {1000};
        correct();
        EXPECT_EQ(phas[0] != 1000, test.corrected) << test.name;
    }
}

TEST_F(CorrectChargeTrail, NeedsTheCutOfTheRate) {
    // The missing cut is an error even though the rates are 0 and nothing would move.
    calibration.m_phCut = {NAN};
    EXPECT_THROW(correct(), std::runtime_error);
}
