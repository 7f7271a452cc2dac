/*
 * Checks searchVT against a small housekeeping table whose results can be worked out by hand. The
 * first test sends a list of times through one HKData forwards and then backwards, so that the
 * search index kept in it has to move both ways. The others shift the calibration limits around
 * one interpolated value, or take the housekeeping away.
 */
#include "videotemperature.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace vendasklib;

namespace {

constexpr double vtMin = 5, vtMax = 40, maxGap = 100;

// Two rows share the time 300, where the temperature drops from 40 to 30. The gap from 300 to 450
// is wider than maxGap, and the row at 500 has no temperature.
HKData housekeeping() {
    HKData hk;
    hk.m_time = {100, 200, 300, 300, 450, 500, 600};
    hk.m_vt[2] = {10, 20, 40, 30, 30, NAN, 50};
    return hk;
}

const struct {
    const char* name;
    double time;
    VTStatus status;
    double vt;
} searches[] = {
    {"before the first row", 99, VTStatus::missing, 0},
    {"on the first row", 100, VTStatus::good, 10},
    {"between rows", 175, VTStatus::good, 17.5},
    {"on a row", 200, VTStatus::good, 20},
    {"just up to the upper limit", 299.9999, VTStatus::good, 39.99998},
    {"between rows too far apart", 400, VTStatus::missing, 0},
    {"before a row without temperature", 460, VTStatus::missing, 0},
    {"after a row without temperature", 599, VTStatus::missing, 0},
    {"on the last row", 600, VTStatus::missing, 0},
};

}  // namespace

TEST(SearchVT, InterpolatesBetweenCloseRows) {
    // Backwards too: events needn't come in time order.
    HKData hk = housekeeping();
    std::vector forwardsAndBack(std::begin(searches), std::end(searches));
    forwardsAndBack.insert(forwardsAndBack.end(), std::rbegin(searches), std::rend(searches));
    for (const auto& [name, time, status, vt] : forwardsAndBack) {
        const VideoTemperature found = searchVT(time, 2, maxGap, vtMin, vtMax, hk);
        EXPECT_EQ(found.status, status) << name;
        EXPECT_NEAR(found.vt, vt, 1e-9) << name;
    }
}

TEST(SearchVT, TellsTemperaturesOutsideTheCalibration) {
    HKData hk = housekeeping();
    // The limits themselves still count as good: 10 * 25 / 100 + 20 * 75 / 100 is exactly 17.5.
    EXPECT_EQ(searchVT(175, 2, maxGap, 17.5, vtMax, hk).status, VTStatus::good);
    EXPECT_EQ(searchVT(175, 2, maxGap, vtMin, 17.5, hk).status, VTStatus::good);
    EXPECT_EQ(searchVT(175, 2, maxGap, 17.6, vtMax, hk).status, VTStatus::outOfRange);
    EXPECT_EQ(searchVT(175, 2, maxGap, vtMin, 17.4, hk).status, VTStatus::outOfRange);
}

TEST(SearchVT, FindsNothingWithoutHousekeeping) {
    HKData hk;
    EXPECT_EQ(searchVT(100, 0, maxGap, vtMin, vtMax, hk).status, VTStatus::missing);
    // A single row has no later one to interpolate towards, so even its own time finds nothing.
    hk.m_time = {100};
    hk.m_vt[0] = {10};
    EXPECT_EQ(searchVT(100, 0, maxGap, vtMin, vtMax, hk).status, VTStatus::missing);
}
