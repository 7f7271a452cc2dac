/*
 * Tests applyGain(), which picks one of three quadratic curves by pulse height and cuts the result
 * to a whole channel from 0 to 4095. Unusable input and a missing calibration row both give 0, but
 * a row with an undefined coefficient throws.
 */
#include "gain.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace vendasklib;

TEST(ApplyGain, UsesTheCurveOfThePulseHeight) {
    GainData gains;
    gains.m_ccdid = {1, 2};
    gains.m_segment = gains.m_readnode = {0, 1};
    // PI = 10 + PHA, 2 PHA and PHA + PHA^2 / 100; the first row is another CCD's.
    gains.m_offsetLow = {0, 10}, gains.m_linrLow = {0, 1}, gains.m_quadLow = {0, 0};
    gains.m_offsetMed = {0, 0}, gains.m_linrMed = {0, 2}, gains.m_quadMed = {0, 0};
    gains.m_offsetHi = {0, 0}, gains.m_linrHi = {0, 1}, gains.m_quadHi = {0, 0.01};
    gains.m_boundLM = {0, 100}, gains.m_boundMH = {0, 200};

    // A bound belongs to the lower curve: 100 gives 110, while 100.3 gives 200.6, cut to 200. At
    // 4000 the curve yields 164000, far above the last channel.
    const struct {
        const char* name;
        double pha;
        int ccdId;
        double pi;
    } cases[] = {
        {"low", 50.5, 2, 60},
        {"highest low", 100, 2, 110},
        {"just medium", 100.3, 2, 200},
        {"highest medium", 200, 2, 400},
        {"high", 300, 2, 1200},
        {"beyond the last channel", 4000, 2, 4095},
        {"below the first channel", -10.7, 2, 0},
        {"not a number", NAN, 2, 0},
        {"no gain curve", 50, 3, 0},
    };
    for (const auto& test : cases) {
        Event event;
        event.ccdId = test.ccdId;
        event.segment = event.readNode = 1;
        EXPECT_EQ(applyGain(test.pha, event, gains), test.pi) << test.name;
    }

    // Spoils the row of CCD 1, which the cases above didn't use.
    gains.m_linrLow[0] = NAN;
    Event event;
    event.ccdId = 1;
    EXPECT_THROW(applyGain(0, event, gains), std::runtime_error);
}
