/*
 * Checks the archive's routines through their Fortran-style interface, where each argument is a
 * pointer. Small helpers wrap the calls that are made repeatedly and return plain values. Several
 * outputs start at -1, which the routines wouldn't give, so that an output left unwritten shows
 * up. Expected numbers are mostly worked out by hand from the geometry or the calendar.
 */
#include "skarvel.h"

#include <gmock/gmock.h>

#include <cmath>

#include "testing/captured.h"

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pair;

namespace {

int boxAt(float l, float b) {
    int box = -1;
    getboxnum_(&l, &b, &box);
    return box;
}

// The cases sit on the edges: 180 opens a band and the next float above it falls into the band's
// last box, 6180 at the equator. Longitudes -180 and 540 are the same as 180, and latitude 90
// shares the band of 89.
TEST(Boxes, AreNumberedFromTheSouthPole) {
    const struct {
        float l, b;
        int box;
    } cases[] = {
        {180, 0, 6001},        {179, 0, 6001},   {177, 0, 6002},
        {0, 0, 6091},          {180, -48, 1681}, {180, 48, 10321},
        {180, -89, 9},         {180, 89, 11989}, {181, 89, 11992},
        {180, -87, 13},        {-180, -87, 13},  {540, -87, 13},
        {180.00002f, 0, 6180}, {180, 90, 11989}, {180.00002f, 87.9f, 11988},
        {NAN, 0, 0},
    };
    for (const auto& [l, b, box] : cases) EXPECT_EQ(boxAt(l, b), box) << l << ", " << b;
}

TEST(Boxes, HaveCentresNearTheGalacticPlane) {
    float l = 0, b = 0, centreL = 0, centreB = 0;
    int box = 0;
    boxnumbers_(&l, &b, &box, &centreL, &centreB);
    EXPECT_THAT((std::vector<float>{float(box), centreL, centreB}), ElementsAre(6091, 359, 1));
    b = 48;
    // Latitude 48 is the first one outside. The centre from the call before must survive the
    // failure.
    EXPECT_THAT(errorsOf([&] { boxnumbers_(&l, &b, &box, &centreL, &centreB); }),
                HasSubstr("Latitude outside galactic plane (< -48 or > 48)"));
    EXPECT_EQ(box, 0);
    EXPECT_EQ(centreL, 359);
}

TEST(Boxes, CoverASquare) {
    const float l = 0.5, b = 0.5;
    std::vector<int> boxes(200, -1);
    int count = 0;
    // With size 1 the nine sampled points have longitudes 1.5, 0.5 and -0.5 and latitudes -0.5,
    // 0.5 and 1.5. They cross one box edge each way, at 0, and so leave four boxes.
    for (const auto& [size, expected] : std::vector<std::pair<float, std::vector<int>>>{
             {0, {6090}}, {1, {5910, 5911, 6090, 6091}}}) {
        finddata_(&l, &b, &size, &count, boxes.data());
        EXPECT_EQ(std::vector(boxes.begin(), boxes.begin() + count), expected) << size;
    }
}

// Takes the corners by value, because findmaps_ may swap them in place. The arrays are filled only
// up to count.
struct Grid {
    explicit Grid(float l1, float b1, float l2, float b2) {
        findmaps_(&l1, &b1, &l2, &b2, &count, boxes, centresL, centresB, &columns, &rows);
    }
    int count = 0, columns = 0, rows = 0, boxes[400];
    float centresL[400], centresB[400];
};

TEST(Boxes, CoverARectangle) {
    // Both pairs of corners are in falling order. Longitudes run down from 14 to 10 and latitudes
    // up from 1 to 3, so the second row's numbers are 180 higher.
    const Grid grid(14, 3, 10, 1);
    EXPECT_EQ(grid.columns, 3);
    EXPECT_EQ(grid.rows, 2);
    EXPECT_THAT(std::vector(grid.boxes, grid.boxes + grid.count),
                ElementsAre(6084, 6085, 6086, 6264, 6265, 6266));
    EXPECT_THAT(std::vector(grid.centresB, grid.centresB + grid.count),
                ElementsAre(1, 1, 1, 3, 3, 3));

    std::string message;
    message = errorsOf([] {
        // 61 by 41 points are too many for 400; 400 / 61 leaves 6 whole rows, or 366 points.
        const Grid large(1, -40, 121, 40);
        EXPECT_EQ(large.columns, 61);
        EXPECT_EQ(large.rows, 6);
        EXPECT_EQ(large.count, 366);
    });
    EXPECT_THAT(message, HasSubstr("Maximum number of boxes exceeded"));
}

// The record whose key isn't a number goes last. Column b holds floats, which must come through
// unchanged although the columns are moved as 4-byte values of no particular type.
TEST(Records, AreSortedByTheirKeys) {
    double keys[] = {3, NAN, 1, 2};
    int a[] = {30, 0, 10, 20};
    float b[] = {3.5, 0, 1.5, 2.5};
    int c[4] = {}, d[4] = {};
    const int count = 4;
    sortdata_(keys, a, b, c, d, &count);
    EXPECT_EQ(keys[2], 3);
    EXPECT_THAT(a, ElementsAre(10, 20, 30, 0));
    EXPECT_THAT(b, ElementsAre(1.5, 2.5, 3.5, 0));
}

std::pair<float, float> poleOn(double mjd) {
    float ra = 0, dec = 0;
    pole_(&mjd, &ra, &dec);
    return {ra, dec};
}

// The dates 30000 and 50000 lie outside the measured years and must give the pole of the first and
// the last day exactly.
TEST(Pole, MovesBetweenItsMeasurements) {
    EXPECT_THAT(poleOn(40410.9), Pair(329.249f, -5.735f));
    EXPECT_THAT(poleOn(40425), Pair(FloatNear(329.223f, 1e-4f), FloatNear(-5.513f, 1e-4f)));
    EXPECT_THAT(poleOn(30000), Pair(329.492f, -6.56f));
    EXPECT_THAT(poleOn(50000), Pair(289.397f, 20.869f));
}

/// The detector points to the equator at ra 0, and the spin pole is in the north.
float responseTo(float ra, float dec, float n, float rmax = 90) {
    const float zero = 0;
    const int check = 1;
    float response = -1;
    colcalc_(&rmax, &check, &response, &ra, &dec, &zero, &zero, &zero, &zero, &n);
    return response;
}

// The expected values follow a triangle, 1 - |x| / 6.1, in right ascension, times the mean of the
// same triangle over 360 / n degrees of declination. For dec 2 and n 60 the mean runs from -1 to
// 5: the offsets average (1 + 25) / 12 = 13 / 6, so the response is 1 - 13 / 36.6, about 0.645.
TEST(Collimator, RespondsToSourcesNearItsAxis) {
    const struct {
        const char* place;
        float ra, dec, n, response;
    } cases[] = {
        {"on the axis", 0, 0, 60, float(1 - 3 / 12.2)},
        {"along the scan", 3.05f, 0, 60, float((1 - 3 / 12.2) / 2)},
        {"across it", 0, 2, 60, float(1 - (4 + 9) / (3 * 12.2))},
        {"across it, on one side", 0, 4, 180, float((6.1 - 4) / 6.1)},
        {"at the edge of the sweep", 0, 8, 60, float(1.1 * 1.1 / 6.1 / 12)},
        {"swept beyond both edges", 0, 0, 20, float(6.1 / 18)},
        {"outside", 0, 9.2f, 60, 0},
    };
    for (const auto& [place, ra, dec, n, response] : cases)
        EXPECT_NEAR(responseTo(ra, dec, n), response, 1e-5) << place;
    // Without the limit of 1.5 degrees this source, 2 degrees away, would give the 0.645 from
    // above.
    EXPECT_EQ(responseTo(0, 2, 60, 1.5), 0);
}

// Mode 1 takes 10 off the rate of 100 with variance 6. Mode 2 takes off 13 with variance 11, and
// mode 3 must leave both values as they were.
TEST(Background, IsTakenOff) {
    const float model[] = {2, 3, 10}, variances[] = {4, 5, 6}, period = 8;
    const int day = 2;
    const struct {
        int mode;
        float rate, variance;
    } cases[] = {{1, 90, 6}, {2, 87, 11}, {3, 100, -1}};
    for (const auto& [mode, rate, variance] : cases) {
        float found = 100, foundVariance = -1;
        background_(&found, model, variances, &foundVariance, &mode, &day, &period);
        EXPECT_FLOAT_EQ(found, rate) << mode;
        EXPECT_FLOAT_EQ(foundVariance, variance) << mode;
    }
}

TEST(JulianDates, ComeFromDatesAndGiveThemBack) {
    const auto dateOf = [](double jd) {
        std::vector<short> date(6);
        jd2dmysub_(&jd, date.data());
        return date;
    };
    EXPECT_THAT(dateOf(2440587.5), ElementsAre(1970, 1, 1, 0, 0, 0));
    EXPECT_THAT(dateOf(2440588.25), ElementsAre(1970, 1, 1, 18, 0, 0));
    EXPECT_THAT(dateOf(2440587.5 + 7 / 1440.), ElementsAre(1970, 1, 1, 0, 7, 0));
    // About 0.09 seconds before midnight rounds up, which has to carry through to the day, month
    // and year.
    EXPECT_THAT(dateOf(2440587.5 - 1e-6), ElementsAre(1970, 1, 1, 0, 0, 0));
    EXPECT_THAT(dateOf(1e30), Each(0));

    const int year = 70, month = 1, day = 1, hour = 0, minute = 30;
    const float second = 0;
    double jd = 0;
    EXPECT_EQ(dmy2jdsub_(&year, &month, &day, &jd), 2440587.5);
    ut2jd_(&jd, &year, &month, &day, &hour, &minute, &second);
    EXPECT_DOUBLE_EQ(jd, 2440587.5 + 30 / 1440.);
    // Day 60 is 29 February in the leap year and 1 March in the common one.
    const int leapYear = 1976, commonYear = 1975, dayOfYear = 60;
    EXPECT_EQ(julian_(&leapYear, &dayOfYear, &second), 2442837.5);
    EXPECT_EQ(julian_(&commonYear, &dayOfYear, &second), 2442472.5);
}

/// From astropy's FK4NoETerms.
TEST(Frames, Agree) {
    // In radians, which for small shifts is also the change in a direction's cosines.
    constexpr double arcsecond = 4.85e-6;
    const double x = 0.71984631, y = 0.60402277, z = 0.34202014, from = 1950, to = 1975;
    double xp = 0, yp = 0, zp = 0;
    precs_(&x, &y, &z, &from, &to, &xp, &yp, &zp);
    EXPECT_NEAR(xp, 0.71562702, 0.01 * arcsecond);
    EXPECT_NEAR(yp, 0.60803334, 0.01 * arcsecond);
    EXPECT_NEAR(zp, 0.3437636, 0.01 * arcsecond);

    // The galactic north pole. Its right ascension comes out of atan2 as -167.75, hence the 360.
    const double zero = 0, one = 1;
    gal2cel_(&zero, &zero, &one, &xp, &yp, &zp);
    EXPECT_NEAR(std::atan2(yp, xp) / M_PI * 180 + 360, 192.25, 1e-6);
    EXPECT_NEAR(std::asin(zp) / M_PI * 180, 27.4, 1e-6);
}

}  // namespace
