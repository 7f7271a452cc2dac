/*
 * Tests correctCTI(), which divides each pixel by the share of its charge that survived the
 * transfers to the readout. The fixture starts from a calibration without losses for CCD 2, and
 * each test adds one kind of loss, so that the expected factor can be worked out by hand. Most
 * cases use a loss of a half or a simple fraction over two transfers of the frame. Later tests
 * cover the offsets by grade and the ways in which the correction can refuse an event.
 */
#include "cti.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace vendasklib;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// Calibration without losses for segment 0 with read node 0 and segment 1 with read node 1.
CTIData withoutLosses() {
    // Both rows have 320 columns, indexed by RAWX, and four grade classes. The neutral values are
    // 0 for losses and offsets, but 1 for scales, which divide the distance to an injected row,
    // and for grade factors.
    CTIData cti;
    cti.m_keyPHRef = 100;
    cti.m_ccdid = {2, 2};
    cti.m_segment = cti.m_readnode = {0, 1};
    for (auto* zeros : {&cti.m_para_f_norm, &cti.m_para_f_prob, &cti.m_para_f_index,
                        &cti.m_para_s_norm, &cti.m_para_s_prob, &cti.m_para_s_index,
                        &cti.m_para_a_norm, &cti.m_para_a_prob, &cti.m_para_a_index})
        zeros->assign(2, vecDbl(320, 0));
    for (auto* ones : {&cti.m_para_f_scale, &cti.m_para_s_scale, &cti.m_para_a_scale})
        ones->assign(2, vecDbl(320, 1));
    for (auto* zeros : {&cti.m_gOffsetAL0, &cti.m_gOffsetAL1, &cti.m_gOffsetAL2, &cti.m_gOffsetAL3,
                        &cti.m_gOffsetAM0, &cti.m_gOffsetAM1, &cti.m_gOffsetAM2, &cti.m_gOffsetAM3,
                        &cti.m_gOffsetAH0})
        zeros->assign(2, vecDbl(4, 0));
    cti.m_gFactor.assign(2, vecDbl(4, 1));
    cti.m_gOffsetEBL = cti.m_gOffsetEBH = cti.m_phCut = {0, 0};
    return cti;
}

class CorrectCTI : public testing::Test {
protected:
    CorrectCTI() {
        event.ccdId = 2;
        event.rawx = 10;
        event.actx = 11;
        event.acty = 4;
        // Two transfers of the frame, then one for each row.
        keywords.m_imgheght[4] = 2;
        keywords.m_vucheght[4] = 1;
    }

    CTIResult correct() { return correctCTI(phas, event, par, keywords, cti, anomalies); }

    Phas phas{100};
    Event event;
    Params par;
    Keywords keywords;
    CTIData cti = withoutLosses();
    AnomRegData anomalies;
};

}  // namespace

TEST_F(CorrectCTI, RestoresEachPixelByItsOwnPlace) {
    cti.m_para_f_norm[0][9] = 0.5;   // left column: 1/4 arrives after the transfer of the frame
    cti.m_para_s_norm[0][10] = 0.5;  // own column: half is lost with each row
    phas = {1, 1, 1, 1, 0, 1, -1, 1, NAN};
    EXPECT_EQ(correct(), CTIResult::corrected);
    // The centre crosses 4 rows and is doubled 4 times, to 16. Pixel 2 one row below gets 8 and
    // pixel 7 one row above 32. Zero, negative and undefined pixels stay as they are.
    const double expected[] = {16, 4, 8, 1, 0, 1, -1, 32, NAN};
    for (int i = 0; i < 9; ++i)
        EXPECT_THAT(phas[i], testing::NanSensitiveDoubleEq(expected[i])) << i;
}

// Injected charge fills part of the traps, and the effect fades with distance as exp(-3 / 3). Of
// the five transfers two lose the reduced share, about 0.163, and three the full 0.2, so 100
// becomes about 278.9 instead of 305.2.
TEST_F(CorrectCTI, LosesLessAfterAnInjectedRow) {
    keywords.m_ciStatus = 1;
    keywords.m_ciPeriod = 50;
    event.acty = 3;  // three rows after an injected one, and as many transfers of the frame more
    keywords.m_imgheght[4] = 5;
    cti.m_para_f_norm[0][10] = 0.2;
    cti.m_para_f_prob[0][10] = 0.5;
    cti.m_para_f_scale[0][10] = 3;
    EXPECT_EQ(correct(), CTIResult::corrected);
    const double filled = 0.2 * (1 - 0.5 * std::exp(-1.0));
    EXPECT_NEAR(phas[0], 100 / (std::pow(1 - filled, 2) * std::pow(0.8, 3)), 1e-9);
}

// The loss is 0.2 * PH / 100 for each of two transfers, and PH counts as the cut where it is
// lower. So 200 loses 0.4 each time, and 50 loses 0.2 with a cut of 100 or 0.6 with the user's cut
// of 300, which replaces the table's.
TEST_F(CorrectCTI, LosesMoreAtHigherPulseHeights) {
    const struct {
        const char* name;
        double ph, tableCut;
        std::optional<double> cut;
        double share;
    } cases[] = {
        {"above the cut", 200, 100, {}, 0.6 * 0.6},
        {"below the cut", 50, 100, {}, 0.8 * 0.8},
        {"below the cut that the user gives", 50, 100, 300, 0.4 * 0.4},
    };
    cti.m_para_f_norm[0][10] = 0.2;
    cti.m_para_f_index[0][10] = 1;
    for (const auto& [name, ph, tableCut, cut, share] : cases) {
        phas = {ph};
        cti.m_phCut = {tableCut, 0};
        par.phcutvalue = cut;
        correct();
        EXPECT_NEAR(phas[0], ph / share, 1e-9) << name;
    }
}

// Over two transfers a loss of 0.5 gives the factor 4 and one of 0.75 gives 16. A 4 thus marks the
// last RAWX of segment 0, a 16 the first of segment 1, and a 1 a column without loss.
TEST_F(CorrectCTI, UsesTheOtherSegmentAcrossTheBoundary) {
    cti.m_para_f_norm[0][319] = 0.5;
    cti.m_para_f_norm[1][0] = 0.75;
    // The neighbouring segment's calibration is found through its read node, which comes from the
    // keywords as the event only has its own.
    keywords.m_actvnode[5] = 1;
    keywords.m_imgheght[5] = 2;
    keywords.m_vucheght[5] = 1;
    const struct {
        const char* name;
        int nodeOfSegment0, segment, rawx, actx;
        std::array<double, 3> columns;  ///< of pixels 1, 4, 6, then 0, 2, 7, then 3, 5, 8
    } cases[] = {
        {"last column of segment 0", 0, 0, 319, 320, {1, 4, 16}},
        {"the same, with RAWX falling towards it", 1, 0, 0, 320, {16, 1, 1}},
        {"first column of segment 1", 0, 1, 0, 321, {4, 16, 1}},
    };
    for (const auto& test : cases) {
        // Table and keyword change together, so that segment 0 is found both as the event's own
        // and as the neighbour.
        cti.m_readnode[0] = keywords.m_actvnode[4] = test.nodeOfSegment0;
        event.segment = test.segment;
        event.readNode = cti.m_readnode[test.segment];
        event.rawx = test.rawx;
        event.actx = test.actx;
        phas = {1, 1, 1, 1, 1, 1, 1, 1, 1};
        correct();
        const auto [lower, own, upper] = test.columns;
        EXPECT_THAT(phas,
                    testing::ElementsAre(own, lower, own, upper, lower, upper, lower, own, upper))
            << test.name;
    }
}

// At RAWX 0 the pixels 1, 4 and 6 have no column. They keep their values, and the event still
// counts as corrected.
TEST_F(CorrectCTI, LeavesPixelsBeyondTheCcdAlone) {
    event.rawx = 0;
    event.actx = 1;
    cti.m_para_f_norm[0][0] = 0.5;
    phas = {1, 1, 0, 0, 1, 0, 1};
    EXPECT_EQ(correct(), CTIResult::corrected);
    EXPECT_THAT(phas, testing::ElementsAre(4, 1, 0, 0, 1, 0, 1, 0, 0));
}

// The loss of a half is set for all columns, but only ACTX 10, at index 9, has anomalous rows.
// Pixel 4 lies there and is doubled once, while the centre and pixel 5 stay at 1.
TEST_F(CorrectCTI, AppliesTheLawOfAnomalousRowsWhereTheColumnHasSome) {
    cti.m_para_a_norm[0].assign(320, 0.5);
    anomalies.m_actx[2][9] = 10;
    anomalies.m_anomalyMin[2][9] = 1;
    anomalies.m_anomalyMax[2][9] = 2;
    phas = {1, 0, 0, 0, 1, 1};
    correct();
    EXPECT_THAT(phas, testing::ElementsAre(1, 0, 0, 0, 2, 1, 0, 0, 0));
}

TEST_F(CorrectCTI, DependsOnTheGradeThatWasRead) {
    cti.m_para_f_norm[0][10] = 0.25;
    cti.m_gFactor[0] = {1, 2, 3, 4};
    cti.m_gOffsetEBL = {10, 0};
    cti.m_gOffsetEBH = {20, 0};
    for (int c = 0; c < 4; ++c) {
        cti.m_gOffsetAL0[0][c] = c;
        cti.m_gOffsetAL1[0][c] = 1;
        cti.m_gOffsetAL2[0][c] = 0.1;
        cti.m_gOffsetAL3[0][c] = 0.01;
        cti.m_gOffsetAM0[0][c] = 100 * c;
        cti.m_gOffsetAM3[0][c] = 1;
        cti.m_gOffsetAH0[0][c] = 1000 * c;
    }
    const struct {
        const char* name;
        bool byGrade;
        int grade;
        double pha, share, offset;
    } cases[] = {
        {"single pixel, highest low PHA", true, -1, 10, 0.75, 10 + 10 + 10},
        {"grade 2, highest medium PHA", true, 2, 20, 0.5, 100 + 8000},
        {"grade 5, high PHA", true, 5, 21, 0.25, 2000},
        {"grade 3, unknown PHA", true, 3, NAN, 0.25, 0},
        {"not by grade", false, 2, 20, 0.75, 0},
    };
    for (const auto& test : cases) {
        par.ctigrade = test.byGrade;
        event.grade = test.grade;
        event.pha = test.pha;
        phas = {1, 0, 0, 0, 0, 1};
        correct();
        EXPECT_NEAR(phas[0], 1 / (test.share * test.share) + test.offset, 1e-9) << test.name;
        // Pixel 5 has no loss in its column, and the offset goes to the centre alone.
        EXPECT_EQ(phas[5], 1) << test.name;
    }
}

TEST_F(CorrectCTI, TellsWhatItCannotCorrect) {
    keywords.m_ciStatus = 2;
    // This charge injection status gives a null row as long as there is charge to correct. With
    // empty pixels the same status passes.
    EXPECT_EQ(correct(), CTIResult::nullRow);
    phas = {};
    EXPECT_EQ(correct(), CTIResult::corrected);

    keywords.m_ciStatus = 0;
    phas = {100};
    // One beyond the last column, 319.
    event.rawx = 320;
    EXPECT_EQ(correct(), CTIResult::badEvent);

    cti.m_phCut[0] = NAN;
    // RAWX is still 320 here, so the missing cut is noticed ahead of the bad event.
    EXPECT_THAT([this] { correct(); }, ThrowsMessage<std::runtime_error>(HasSubstr("lacks")));

    // CCD 0, segment 0 and read node 0 have no row either.
    event.ccdId = 0;
    EXPECT_THAT([this] { correct(); },
                ThrowsMessage<std::runtime_error>(HasSubstr("CCD_ID 0, SEGMENT 0, READNODE 0")));
}
