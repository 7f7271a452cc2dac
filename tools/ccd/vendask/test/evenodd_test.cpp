/*
 * Tests correctEvenOdd(), which divides a pixel by a gain factor for the video temperature and
 * then applies a polynomial in the pulse height. The first test gives each calibration row a
 * different linear factor, so that the corrected pixels, all 1 before, tell which row was used.
 * The second keeps to one row and varies the temperature. Helpers build matching rows and events,
 * both for CCD 1 with an ADCAVE of 7.
 */
#include "evenodd.h"

#include <gmock/gmock.h>

using namespace vendasklib;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

/// Every row multiplies by its linr and nothing else, unless a test adds to it.
void addRow(EvenOddData& data, int segment, int readNode, int evenOdd, double linr) {
    // Every vector grows by one entry, because a row is the same index in all of them.
    data.m_ccdid.push_back(1);
    data.m_segment.push_back(segment);
    data.m_readnode.push_back(readNode);
    data.m_adcAve.push_back(7);
    data.m_evenOdd.push_back(evenOdd);
    for (auto* zeros : {&data.m_vtGainNorm, &data.m_vtGainIndex, &data.m_vtGainOffset,
                        &data.m_gainOffset, &data.m_gainQuad})
        zeros->push_back(0);
    data.m_gainLinr.push_back(linr);
}

Event eventAt(int rawx, int actx, int segment, int readNode) {
    Event event;
    event.ccdId = 1;
    event.adcAve = 7;
    event.rawx = rawx;
    event.actx = actx;
    event.segment = segment;
    event.readNode = readNode;
    return event;
}

}  // namespace

TEST(CorrectEvenOdd, ChoosesTheCalibrationOfEachColumn) {
    EvenOddData data;
    data.m_keyPHRefEvenOdd = 100;
    addRow(data, 0, 0, 0, 9);
    // A row for another ADCAVE. It comes first and would match otherwise, so a 9 in the results
    // would show that ADCAVE was ignored.
    data.m_adcAve.back() = 8;
    addRow(data, 0, 0, 0, 2);  // the event's segment: even and odd columns
    addRow(data, 0, 0, 1, 3);
    addRow(data, 0, 1, 0, 4);
    addRow(data, 0, 1, 1, 5);
    addRow(data, 1, 1, 1, 6);  // across the boundary
    Keywords keywords;
    // Read node of segment 1 of CCD 1, at 2 * 1 + 1, needed to find the row with factor 6 from an
    // event in segment 0.
    keywords.m_actvnode[3] = 1;

    const struct {
        const char* name;
        Event event;
        std::array<double, 3> columns;  ///< factors of pixels 1, 4, 6, then 0, 2, 7, then 3, 5, 8
    } cases[] = {
        {"even column", eventAt(10, 11, 0, 0), {3, 2, 3}},
        {"odd column", eventAt(11, 12, 0, 0), {2, 3, 2}},
        {"boundary, RAWX growing towards it", eventAt(319, 320, 0, 0), {2, 3, 6}},
        {"boundary, RAWX growing away from it", eventAt(0, 320, 0, 1), {6, 4, 5}},
        {"no calibration", eventAt(10, 11, 1, 0), {0, 0, 0}},
    };
    // At RAWX 10 the own column is even and gets 2, its neighbours 3. Without a calibration row
    // the pixels become 0 instead of keeping their values.
    for (const auto& [name, event, columns] : cases) {
        const auto [lower, own, upper] = columns;
        Phas phas{1, 1, 1, 1, 1, 1, 1, 1, 1};
        ccdstatus::CcdStatusFlags flags;
        correctEvenOdd(phas, event, {VTStatus::good, 20}, keywords, data, flags);
        EXPECT_THAT(phas, ElementsAre(own, lower, own, upper, lower, upper, lower, own, upper))
            << name;
    }
}

TEST(CorrectEvenOdd, DividesByTheGainAtTheTemperature) {
    EvenOddData data;
    data.m_keyPHRefEvenOdd = 100;
    data.m_keyVtRef = 24;
    addRow(data, 0, 0, 0, 1.01);
    // Replaces the zeros that addRow() has put in, so it has to come after that call.
    data.m_gainOffset = {2};
    data.m_gainQuad = {0.001};
    data.m_vtGainNorm = {-0.5};
    data.m_vtGainIndex = {2};
    data.m_vtGainOffset = {20};

    const struct {
        const char* name;
        VideoTemperature temperature;
        double factor;
        int flag;
    } cases[] = {
        // 1 - 0.5 * 6^2 / 100 + 0.5 * 4^2 / 100
        {"warmer than the reference", {VTStatus::good, 26}, 0.9, 0},
        {"factor above 1", {VTStatus::good, 20}, 1, 0},
        {"factor below 0", {VTStatus::good, 40}, 1, 0},
        {"outside the calibration", {VTStatus::outOfRange, 26}, 1, 27},
        {"unknown", {VTStatus::missing, 0}, 1, 28},
    };
    // At 26 the factor is 1 - 0.5 * (36 - 16) / 100 = 0.9. At 20 it would be 1.08 and at 40 it
    // would be -0.92, and both are replaced by 1. Temperatures without a usable value give 1 too,
    // but also a flag.
    for (const auto& [name, temperature, factor, flag] : cases) {
        Phas phas{1000, 0, -5, 0, 0, 0, 0, 0, 0};
        ccdstatus::CcdStatusFlags flags;
        correctEvenOdd(phas, eventAt(10, 11, 0, 0), temperature, {}, data, flags);
        const double ph = 1000 / factor;
        EXPECT_NEAR(phas[0], 2 + 1.01 * ph + 0.001 * ph * ph, 1e-9) << name;
        // Pixels that aren't positive are left out altogether: not even the offset of 2 is added.
        EXPECT_EQ(phas[1], 0) << name;
        EXPECT_EQ(phas[2], -5) << name;
        // Flags count from 1 and bits from 0. A flag of 0 in the table matches no bit, so none may
        // be set.
        for (int i = 1; i <= ccdstatus::flagCount; ++i) EXPECT_EQ(flags.bits[i - 1], i == flag);
    }
}
