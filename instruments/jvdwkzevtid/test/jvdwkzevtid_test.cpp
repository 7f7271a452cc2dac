/*
 * Checks the classification and conversion functions with cases placed around their boundaries.
 * Rows are built in memory, so no file is needed.
 */
#include "jvdwkzevtid.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::HasSubstr;
using testing::ThrowsMessage;
using namespace jvdwkzevtid;

// The first case also fits pseudo and readAll, and the second also fits readAll, so they pin the
// order of the checks.
TEST(OccurrenceMode, TakesTheFirstThatFits) {
    const struct {
        const char* name;
        char calibration, trigger;
        int signals, fullReadout, mode;
    } cases[] = {
        {"calibration before all", 1, 0, 250, 250, 2}, {"no trigger", 0, 0, 250, 250, 3},
        {"full read-out not known", 0, 1, 250, 0, 5},  {"all channels", 0, 1, 250, 250, 4},
        {"one channel less", 0, 1, 249, 250, 0},
    };
    for (const auto& test : cases) {
        SFFRowData row("WKZ");
        row.m_flag_calmode[0] = test.calibration;
        // Index 30 is the last of the 31 trigger flags of WKZ, so a search that stops early would
        // fail.
        row.m_flag_trigpat[30] = test.trigger;
        row.m_readout_id_rmap.count = test.signals;
        EXPECT_EQ(getOccurrenceMode("WKZ", row, test.fullReadout, nullptr), test.mode) << test.name;
    }
}

// 204.79 keV times 10 is 2047.9, cut to 2047, the last channel; 204.8 gives 2048 and is null.
TEST(PI, CountsChannelsOfTheFamilysWidth) {
    const struct {
        const char* family;
        double energy;
        int pi;
    } cases[] = {
        {"JVD", 0, 0},        {"JVD", 0.3, 3},      {"JVD", 204.79, 2047}, {"JVD", 204.8, -999},
        {"JVD", -0.01, -999}, {"WKZ", 0.49, 0},     {"WKZ", 511, 1022},    {"WKZ", 1023.9, 2047},
        {"WKZ", 1024, -999},  {"WKZ", 1e300, -999}, {"WKZ", NAN, -999},
    };
    for (const auto& [family, energy, expected] : cases) {
        int pi = 0;
        // Starts at neither 0 nor 1, so a flag left unset fails in both kinds of case.
        char null = 2;
        convertEPIToPI(family, energy, pi, null);
        EXPECT_EQ(pi, expected) << family << " " << energy;
        EXPECT_EQ(null, expected < 0) << family << " " << energy;
    }
}

TEST(DataModeSuffix, IsWhatFollowsTheLastUnderscore) {
    EXPECT_EQ(dataModeSuffix("CAMERA_NORMAL1"), "NORMAL1");
    EXPECT_EQ(dataModeSuffix("A_B_C"), "C");
    EXPECT_THAT([] { dataModeSuffix("NORMAL1"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("expecting underscore character")));
}

TEST(LayerType, GoesByHundreds) {
    const struct {
        int layer, type;
    } cases[] = {{-999, -1}, {-1, -1}, {0, 0},   {99, 0},  {100, 1},
                 {199, 1},   {200, 2}, {299, 2}, {300, -1}};
    for (const auto& [layer, type] : cases) {
        EXPECT_EQ(WKZLayerType(layer), type) << layer;
        EXPECT_EQ(WKZLayerIsSi(layer), type == 0) << layer;
        // Types 1 and 2 are the CdTe ones; -1 must be neither Si nor CdTe.
        EXPECT_EQ(WKZLayerIsCdTe(layer), type > 0) << layer;
    }
}
