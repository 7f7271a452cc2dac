/*
 * Checks how countTransfers() divides the 640 transfers of an event's charge into four shares: in
 * or outside the column's anomalous rows, and with traps filled or not. A table of rows and
 * anomalies covers charge injection switched off and on, and a second test covers the limit on
 * injected rows.
 */
#include "transfers.h"

#include <gmock/gmock.h>

using namespace vendasklib;

// An event in row 120 with the anomaly 110 to 140 last saw injected charge in row 102. That makes
// 8 unfilled transfers up to row 110, 10 anomalous unfilled ones up to row 120, and 18 since the
// injection. In row 160 the charge injected in row 152 has filled the 30 anomalous traps, and 8
// unfilled transfers remain.
TEST(CountTransfers, TellsAnomalousRowsAndFilledTraps) {
    // Charge is injected in rows 2, 52, 102, 152 and so on.
    const RowRange none, withoutInjected{110, 140}, withTwoInjected{100, 200};
    const struct {
        const char* name;
        int ciStatus, acty;
        RowRange anomaly;
        int unfilled, anomalous, anomalousUnfilled, sinceInjection;
    } cases[] = {
        {"no injection", 0, 160, none, 0, 0, 0, 0},
        {"no injection, below the anomaly", 0, 100, withTwoInjected, 0, 0, 0, 0},
        {"no injection, in the anomaly", 0, 150, withTwoInjected, 100, 0, 50, 0},
        {"no injection, above the anomaly", 0, 300, withTwoInjected, 200, 0, 100, 0},
        {"below the first injected row", 1, 1, none, 1, 0, 0, 1},
        {"on an injected row", 1, 152, none, 0, 0, 0, 0},
        {"above an injected row", 1, 160, none, 8, 0, 0, 8},
        {"below an anomaly between injected rows", 1, 110, withoutInjected, 8, 0, 0, 8},
        {"in it", 1, 120, withoutInjected, 8, 0, 10, 18},
        {"between it and the next injected row", 1, 152, withoutInjected, 20, 0, 30, 0},
        {"above the next injected row", 1, 160, withoutInjected, 8, 30, 0, 8},
        {"below an anomaly with injected rows", 1, 100, withTwoInjected, 48, 0, 0, 48},
        {"in it, before its first injected row", 1, 102, withTwoInjected, 48, 0, 2, 0},
        {"in it, between its injected rows", 1, 150, withTwoInjected, 0, 2, 48, 48},
        {"between it and the next injected row", 1, 202, withTwoInjected, 2, 52, 48, 0},
        {"above the next injected row", 1, 210, withTwoInjected, 8, 100, 0, 8},
    };
    Keywords keywords;
    keywords.m_ciPeriod = 50;
    keywords.m_ciOffset = 2;
    // Index 3 is the CCD_ID handed to countTransfers() below.
    keywords.m_imgheght[3] = 600;
    keywords.m_winSt = 40;
    keywords.m_vucheght[3] = 5;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        keywords.m_ciStatus = test.ciStatus;
        const Transfers transfers = countTransfers(test.acty, test.anomaly, 3, keywords);
        EXPECT_EQ(transfers.unfilled, test.unfilled);
        EXPECT_EQ(transfers.anomalous, test.anomalous);
        EXPECT_EQ(transfers.anomalousUnfilled, test.anomalousUnfilled);
        EXPECT_EQ(transfers.filled, 640 - test.unfilled - test.anomalous - test.anomalousUnfilled);
        EXPECT_EQ(transfers.readOut, test.acty + 4);
        EXPECT_EQ(transfers.sinceInjection, test.sinceInjection);
    }
}

TEST(CountTransfers, RefusesMoreInjectedRowsThanTheCcdHas) {
    Keywords keywords;
    // With a period of 1 each row is injected, so the length of the anomaly is also its number of
    // injected rows.
    keywords.m_ciStatus = keywords.m_ciPeriod = 1;
    EXPECT_NO_THROW(countTransfers(10, {0, 640}, 0, keywords));
    EXPECT_THROW(countTransfers(10, {0, 641}, 0, keywords), std::runtime_error);
}
