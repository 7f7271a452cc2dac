/*
 * Checks the way from a satellite position and a time to the field, L, cutoff rigidity and
 * geographic place, and then the helpers beneath it for dates, ellipsoid coordinates and orbits.
 * Results are compared with independent figures, closed formulas or the standard calendar. Several
 * routines work through globals: the loaded model is described by bmodel_, and earthcoor_ compares
 * with the previous latitude in latitude_, so tests that depend on these set or disturb them on
 * purpose.
 */
#include <chrono>
#include <cmath>
#include <gmock/gmock.h>

#include "toruvin.h"

using testing::Each;
using testing::HasSubstr;
using testing::IsNan;

namespace {

struct Result {
    float field, l, cutoff, invariantLatitude, geographic[4];
};

Result evaluate(float tjd, float x, float y, float z) {
    const float position[] = {x, y, z};
    Result result{};
    xyzmag_(&tjd, position, &result.field, &result.l, &result.cutoff, &result.invariantLatitude,
            result.geographic);
    return result;
}

struct Shell {
    double l, field;
};

Shell evaluateAt(double year, double latitude, double longitude, double altitude) {
    Shell shell{};
    // geo_bl_ takes the longitude before the latitude.
    geo_bl_(&year, &longitude, &latitude, &altitude, &shell.l, &shell.field);
    return shell;
}

}  // namespace

TEST(GeographicPosition, HasItsFieldAndShell) {
    // From a numerically differentiated potential and a trace with fine steps.
    const struct {
        double year, latitude, longitude, field, l;
    } cases[] = {
        {2016, 0, 0, 0.236179, 1.1338},
        {2016, -31, 310, 0.186448, 1.4006},
        {2016, 31, 140, 0.338753, 1.2400},
        {2005, 50, 10, 0.379387, 2.3164},
    };
    for (const auto& [year, latitude, longitude, field, l] : cases) {
        const Shell shell = evaluateAt(year, latitude, longitude, 550);
        EXPECT_NEAR(shell.field, field, 1e-6) << latitude;
        EXPECT_NEAR(shell.l, l, 5e-4) << latitude;
    }
}

TEST(GeographicPosition, IsNotMisledByOtherCoefficients) {
    const Shell before = evaluateAt(2016, 20, 30, 550);
    const int series = 0, ownMoment = 1;
    const double year = 1950;
    int terms;
    double epoch, colatitude, longitude;
    char label[32];
    // This replaces the shared coefficients by those of 1950 and clears the loaded mark in
    // bmodel_. The next geo_bl_ call has to notice and load 2016 again, down to the last bit.
    readc_(&series, &year, &terms, &epoch, label, &bmodel_, &ownMoment, &colatitude, &longitude);
    const Shell after = evaluateAt(2016, 20, 30, 550);
    EXPECT_EQ(after.field, before.field);
    EXPECT_EQ(after.l, before.l);
}

TEST(Satellite, IsPlacedOnTheEarth) {
    // 2016-01-01 0h UT, when the sidereal time of Greenwich was 6 h 40 min 20 s.
    const double right = 100.083 * M_PI / 180;
    // The equatorial radius of 6378.165 km plus an altitude of 550 km.
    const auto x = static_cast<float>(6928.165 * std::cos(right));
    const auto y = static_cast<float>(6928.165 * std::sin(right));
    const Result above = evaluate(17388, x, y, 0), opposite = evaluate(17388, -x, -y, 0);
    EXPECT_NEAR(std::remainder(above.geographic[0], 360), 0, 0.02);
    EXPECT_NEAR(above.geographic[1], 0, 1e-4);
    EXPECT_NEAR(above.geographic[2], 550, 0.01);
    EXPECT_NEAR(opposite.geographic[0], 180, 0.02);
    // At 0 h UT it is noon on the far side of the Earth, so this element is the local time.
    EXPECT_NEAR(opposite.geographic[3], 12, 0.01);
    EXPECT_NEAR(above.field, 0.236179, 1e-4);
    EXPECT_NEAR(above.l, 1.1338, 1e-3);
    // With L = 1.1338 the cutoff is 16.2 / 1.2855 = 12.6, and the invariant latitude below is
    // about 20 degrees.
    EXPECT_NEAR(above.cutoff, 16.2 / (above.l * above.l), 1e-5);
    EXPECT_NEAR(above.invariantLatitude, std::acos(1 / std::sqrt(above.l)) * 180 / M_PI, 1e-3);
    EXPECT_EQ(bmodel_.year, 2016);
    // 182 of 366 days are 0.497 of a year, yet exactly 2016.5 is expected: the model's year moves
    // in steps and not day by day.
    evaluate(17388 + 182, x, y, 0);
    EXPECT_EQ(bmodel_.year, 2016.5);
}

TEST(Satellite, AboveThePoleHasAnAltitudeAndAField) {
    // The polar radius of about 6356.77 km plus 550 km. On the axis x and y are both zero and give
    // no longitude.
    for (const float z : {6906.77F, -6906.77F}) {
        const Result result = evaluate(17388, 0, 0, z);
        EXPECT_NEAR(result.geographic[1], std::copysign(90, z), 1e-4);
        EXPECT_NEAR(result.geographic[2], 550, 0.1);
        EXPECT_GT(result.field, 0.4);
        // A negative L is a code, from which no invariant latitude can be taken; -999 stands for
        // it. The cutoff is still computed, as the square hides the sign.
        if (result.l < 0) {
            EXPECT_EQ(result.invariantLatitude, -999);
            EXPECT_FLOAT_EQ(result.cutoff, 16.2F / (result.l * result.l));
        }
    }
}

TEST(Satellite, NeedsAKnownTime) {
    // -0.5 would pass as day 0 if it were cut to a whole number before the range check, and
    // neither 1e30 nor NaN can be converted to an integer at all. 88001 is one day past the end.
    for (const float tjd : {-0.5F, 88001.F, 1e30F, NAN}) {
        testing::internal::CaptureStdout();
        const Result result = evaluate(tjd, 7000, 0, 0);
        EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("TJD out of range "));
        EXPECT_THAT((std::array{result.field, result.l, result.cutoff, result.invariantLatitude}),
                    Each(IsNan()))
            << tjd;
    }
}

TEST(Report, TellsTheRigidity) {
    const struct {
        const char* place;
        double x, z, low, high;
    } cases[] = {
        {"above the equator", 6928, 0, 10, 16},
        {"near the magnetic pole", 0, 6928, 0, 0},
        {"nowhere", NAN, 0, NAN, NAN},
    };
    for (const auto& [place, x, z, low, high] : cases) {
        // TJD counts from Julian date 2440000.5, which makes this day 17388.
        const double julianDate = 2457388.5, y = 0;
        // Neither -1 is a valid outcome, so an output left untouched is noticed.
        double rigidity = -1;
        int status = -1;
        testing::internal::CaptureStdout();
        geomag_(&julianDate, &x, &y, &z, &rigidity, &status);
        char expected[200];
        std::snprintf(expected, sizeof expected,
                      "\nGeo magnetic rigidity at (%6.1f,    0.0, %6.1f) = %15.10fGeV/c\n"
                      "on TJD:  17388.00\n",
                      x, z, rigidity);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), expected);
        EXPECT_EQ(status, 0);
        // Comparisons with NaN are false, so the case without a position needs its own test.
        EXPECT_TRUE(std::isnan(low) ? std::isnan(rigidity) : rigidity >= low && rigidity <= high)
            << place << ": " << rigidity;
    }
}

TEST(Tjd, HasItsYearAndDay) {
    using namespace std::chrono;
    const sys_days first = 1968y / May / 24;
    // Walks through the whole accepted range, which includes the leap day of 2000 and the missing
    // ones of 2100 and 2200. ASSERT ends the walk at the first wrong day instead of reporting
    // thousands.
    for (int tjd = 0; tjd <= 88000; ++tjd) {
        const sys_days date = first + days(tjd);
        const auto year = year_month_day(date).year();
        int foundYear = 0, foundDay = 0;
        p4tjdy_(&tjd, &foundYear, &foundDay);
        ASSERT_EQ(foundYear, static_cast<int>(year)) << tjd;
        ASSERT_EQ(foundDay, (date - sys_days(year / January / 1)).count() + 1) << tjd;
    }
    for (const int tjd : {-1, 88001}) {
        int year = 1, day = 1;
        testing::internal::CaptureStdout();
        p4tjdy_(&tjd, &year, &day);
        EXPECT_EQ(testing::internal::GetCapturedStdout(),
                  "TJD out of range " + std::to_string(tjd) + "\n");
        EXPECT_EQ(year, 0);
        EXPECT_EQ(day, 0);
    }
    // The result is the day before 1 January, so that adding the day of the year gives the TJD:
    // 17387 + 1 = 17388 for 2016. The years 1968 and 2100 lie just outside and give -1.
    const int years[] = {1968, 1969, 2016, 2099, 2100}, before[] = {-1, 221, 17387, 47703, -1};
    for (int i = 0; i < 5; ++i) EXPECT_EQ(p4tjd_(&years[i]), before[i]) << years[i];
}

TEST(Calendar, TurnsDaysIntoDatesAndBack) {
    // Days count from 1 January 1950. Day 24165 is 29 February 2016; at 86399.7 s the added half
    // second carries it to 0.2 s past midnight, in March. In the fourth case it gives 3599.99974
    // s, which must come out as one o'clock and not as a 60th second.
    const struct {
        double days;
        std::array<int, 5> date;  // year since 1900, month, day, hour, minute
        double second;
    } cases[] = {
        {0, {50, 1, 1, 0, 0}, 0},
        {24106.25, {116, 1, 1, 6, 0}, 0},
        {24165 + 86399.7 / 86400, {116, 3, 1, 0, 0}, 0.2},
        {24165 + 3599.49974 / 86400, {116, 2, 29, 1, 0}, 0},
        {-0.25, {49, 12, 31, 18, 0}, 0},
        {54787, {200, 1, 1, 0, 0}, 0},
    };
    for (const auto& [days, date, second] : cases) {
        double moment = days, foundSecond = 0;
        int mode = 1;
        std::array<int, 5> found{};
        auto& [year, month, day, hour, minute] = found;
        calend_(&moment, &mode, &year, &month, &day, &hour, &minute, &foundSecond);
        EXPECT_EQ(found, date) << days;
        // Half a second is added before the time is taken apart.
        EXPECT_NEAR(foundSecond, second + (second == 0 && hour != 1 ? 0.5 : 0), 0.01) << days;
        mode = -1;
        calend_(&moment, &mode, &year, &month, &day, &hour, &minute, &foundSecond);
        // The added half second survives the way back, so the tolerance has to exceed it.
        EXPECT_NEAR(moment, days, 0.6 / 86400);
    }
}

TEST(Coordinates, AgreeWithTheEllipsoid) {
    const int noon = 43200;
    for (const double latitude : {-90., -50., 0., 0.1, 30., 89.99, 90.})
        for (const double altitude : {-1., 0., 550., 20000.}) {
            const double a = 6378.165, e2 = 0.006693419890275758;
            const double phi = latitude * M_PI / 180, sine = std::sin(phi);
            // The distance along the vertical from the surface to the axis. With it the Cartesian
            // position follows in closed form, while the way back has to be found by the code
            // under test.
            const double normal = a / std::sqrt(1 - e2 * sine * sine);
            // At 90 degrees the computed cosine is about 6e-17 and not zero, so the longitude of
            // -1 radian can be recovered even at the poles.
            const double x = (normal + altitude) * std::cos(phi) * std::cos(-1.);
            const double y = (normal + altitude) * std::cos(phi) * std::sin(-1.);
            const double z = (normal * (1 - e2) + altitude) * sine;
            double lon, lat, alt, time;
            car_wm_(&noon, &x, &y, &z, &lon, &lat, &alt, &time);
            EXPECT_NEAR(lon, 360 - 180 / M_PI, 1e-9);
            // At 12 h UT a longitude of 302.7 degrees is 20.18 h ahead, which makes 32.18 h, or
            // 8.18 h after taking off a day.
            EXPECT_NEAR(time, 12 + lon / 15 - 24, 1e-9);
            EXPECT_NEAR(lat, latitude, 2e-5);
            EXPECT_NEAR(alt, altitude, 1e-3);

            // The other ellipsoid differs by some metres.
            int mode = 1;
            double geodetic = latitude, height = altitude, geocentric, radius;
            convrt_(&mode, &geodetic, &height, &geocentric, &radius);
            EXPECT_NEAR(geocentric, std::atan2(z, std::hypot(x, y)) * 180 / M_PI, 1e-4);
            EXPECT_NEAR(radius, std::hypot(x, y, z), 0.01);
            // The way back starts from the geocentric values just found and overwrites the
            // geodetic ones.
            mode = 2;
            convrt_(&mode, &geodetic, &height, &geocentric, &radius);
            EXPECT_NEAR(geodetic, latitude, 5e-5);
        }
}

TEST(Orbit, HasItsNode) {
    // unknown serves both as an input that leaves the direction open and as the answer when it
    // can't be told. top is the orbit's inclination in degrees, about 22.99.
    const float unknown = -1e9F, top = 0.4013F * 180 / static_cast<float>(M_PI);
    // The Earth turns 23.617 degrees in one revolution, so the track falls behind by that share. A
    // quarter revolution after the node the longitude is node + 90 - 5.9, hence 15.9 for a
    // northernmost point at 100. Latitude 30 lies beyond the inclination and counts as that point.
    const struct {
        const char* place;
        float latitude, longitude, way, before, node, argument, foundWay;
    } cases[] = {
        {"at the node", 0, 30, 1, 0, 30, 0, 1},
        {"at the node, beyond the date line", 0, 200, 1, 0, -160, 0, 1},
        {"at the northernmost point", 30, 100, 1, 0, 10 + 23.617F / 4, 90, 1},
        {"going down through the equator", 0, 10, -1, 0, -170 + 23.617F / 2, 180, -1},
        {"north of the latitude before", top, 100, unknown, 0, 10 + 23.617F / 4, 90, 1},
        {"south of the latitude before", -top, 0, unknown, 0, 90 - 23.617F / 4, -90, -1},
        {"without a latitude before", 0, 10, unknown, unknown, unknown, unknown, unknown},
    };
    for (const auto& [place, latitude, longitude, way, before, node, argument, foundWay] : cases) {
        // Without a given way, earthcoor_ tells climbing from sinking by comparing with this
        // global, so it has to be set anew for each case.
        latitude_ = before;
        float found = way, foundNode = 0, foundArgument = 0;
        earthcoor_(&latitude, &longitude, &found, &foundNode, &foundArgument);
        EXPECT_EQ(found, foundWay) << place;
        EXPECT_NEAR(foundNode, node, 0.03) << place;
        EXPECT_NEAR(foundArgument, argument, 0.03) << place;
    }
}
