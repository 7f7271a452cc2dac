/*
 * Checks calendar arithmetic, the writing and reading of sky positions, and rotations between
 * reference frames. Times travel through std::tm, which partsOf turns into plain numbers for
 * comparison. The Euler angles go into the matrices in degrees, while those found from a matrix
 * and the positions on the sky are in radians. Results often start with a value other than the
 * expected one, so that a missing assignment shows.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "arithmetic/angles.h"
#include "testing/commalocale.h"
#include "trenzal/calendar.h"
#include "trenzal/frames.h"
#include "trenzal/skypositions.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

std::vector<int> partsOf(const std::tm& time) {
    return {time.tm_year + 1900, time.tm_mon + 1, time.tm_mday,
            time.tm_hour,        time.tm_min,     time.tm_sec};
}

}  // namespace

TEST(Calendar, CountsDays) {
    // The order is month, year, day, and the day may have a fraction: 1.5 is noon on the first.
    EXPECT_EQ(Julday(1, 2000, 1.5), 2451545.0);
    // The count of modified Julian days begins on this day.
    EXPECT_EQ(ModJulday(11, 1858, 17), 0);
    EXPECT_EQ(ModJulday(3, 1900, 1) - ModJulday(2, 1900, 28), 1);  // no leap year
    std::tm time{};
    double fraction = 1;
    // Day 51544 is 1 January 2000, and 0.75 of a day is 18 hours, which leaves no fraction of a
    // second.
    ModJulday2Inv(&time, &fraction, 51544.75);
    EXPECT_THAT(partsOf(time), ElementsAre(2000, 1, 1, 18, 0, 0));
    EXPECT_EQ(fraction, 0);
    // The second argument is in seconds: half a day more makes 51544.75 into 51545.25.
    EXPECT_EQ(ModJulday2(time, 43200), 51545.25);
}

TEST(Calendar, CarriesAndReadsTimes) {
    std::tm time{};
    // The fields count years from 1900 and months from 0, so this is 30 June 1993, 23:59:61. The
    // extra second has to carry through minute, hour, day and month.
    time.tm_year = 93;
    time.tm_mon = 5;
    time.tm_mday = 30;
    time.tm_hour = 23;
    time.tm_min = 59;
    time.tm_sec = 61;
    NormUTC(&time);
    EXPECT_THAT(partsOf(time), ElementsAre(1993, 7, 1, 0, 0, 1));
    EXPECT_EQ(Asctime2tmstruct("Wed Jun 30 21:49:08 1993", &time), 0);
    EXPECT_THAT(partsOf(time), ElementsAre(1993, 6, 30, 21, 49, 8));
    EXPECT_EQ(Asctime2tmstruct("Wed Jux 30 21:49:08 1993", &time), -1);
    // The day comes before the month, so this is 5 November.
    EXPECT_EQ(Asctime2tmstruct2("05/11/98 10:00:00", &time), 0);
    EXPECT_THAT(partsOf(time), ElementsAre(1998, 11, 5, 10, 0, 0));
    EXPECT_EQ(Asctime2tmstruct2("05/11/98", &time), -1);
}

TEST(SkyPositions, AreShiftedByAberration) {
    double dra = 0, ddec = 0, longitude = 0;
    Aberration(2557.5 * 86400, 0, 0, &dra, &ddec, &longitude);
    EXPECT_NEAR(longitude, 4.8934788, 1e-7);
    // At right ascension and declination 0 the shifts are -k cos(l) cos(e) and -k cos(l) sin(e),
    // with k = 9.9365e-5, l the longitude and e the obliquity of the ecliptic: 9.9365e-5 * 0.1801
    // * 0.9175 = 1.642e-5.
    EXPECT_NEAR(dra, -1.64191e-05, 1e-10);
    EXPECT_NEAR(ddec, -7.11855e-06, 1e-11);
    // The shift in right ascension has the cosine of the declination as divisor, which vanishes at
    // the pole, so 0 is given there.
    Aberration(0, 1, angles::pi / 2, &dra, &ddec, &longitude);
    EXPECT_EQ(dra, 0);
}

TEST(SkyPositions, AreWrittenWithCarry) {
    // An hour is 15 degrees, so 1.5 degrees are 6 minutes. 45.99999 degrees are 3h 3m 59.998s,
    // which must become 4 minutes and not 60.0 seconds. Right ascensions wrap at 24 hours, but
    // declinations just carry on to 360. The sign of -0.5 must appear although its degrees are 0.
    const struct {
        double degrees;
        const char *ra, *dec;
    } cases[] = {
        {1.5, "00h06m00.0s", "+01o30'00\""},        {-15, "23h00m00.0s", "-15o00'00\""},
        {45.99999, "03h04m00.0s", "+46o00'00\""},   {-0.5, "23h58m00.0s", "-00o30'00\""},
        {359.99999, "00h00m00.0s", "+360o00'00\""}, {0.0125, "00h00m03.0s", "+00o00'45\""},
    };
    for (const auto& [degrees, ra, dec] : cases) {
        EXPECT_STREQ(AlphaStr(degrees), ra);
        EXPECT_STREQ(DeltaStr(degrees), dec);
    }
}

TEST(SkyPositions, AreReadInBothForms) {
    const CommaLocale callersLocale;
    // Right ascensions with h and m are in hours: 12h 30m 36s is 12.51 * 15 = 187.65 degrees. A
    // plain number is already in degrees. In "-00o30'00" the sign has to come from the text, since
    // a whole number of -0 degrees loses it. Unreadable texts and null give 0 and clear the flag.
    const struct {
        const char* text;
        double (*read)(const char*, int*);
        double degrees;
        int ok;
    } cases[] = {
        {"12h30m00", Alpha2DecimalDeg, 187.5, 1},
        {"12h 30m 36.0s", Alpha2DecimalDeg, 187.65, 1},
        {" 187.5 ", Alpha2DecimalDeg, 187.5, 1},
        {"12h", Alpha2DecimalDeg, 0, 0},
        {"12:30:00", Alpha2DecimalDeg, 0, 0},
        {"abc", Delta2DecimalDeg, 0, 0},
        {"-45o30'00\"", Delta2DecimalDeg, -45.5, 1},
        {"-00o30'00", Delta2DecimalDeg, -0.5, 1},
        {"", Delta2DecimalDeg, 0, 0},
        {nullptr, Alpha2DecimalDeg, 0, 0},
    };
    for (const auto& [text, read, degrees, ok] : cases) {
        int isRead = 2;
        EXPECT_DOUBLE_EQ(read(text, &isRead), degrees) << (text ? text : "null");
        EXPECT_EQ(isRead, ok) << (text ? text : "null");
    }
}

TEST(Frames, ComeBackFromTheirAngles) {
    // With theta at 0, phi and psi turn about the same axis and can't be told apart, so their sum,
    // 30 + 10, comes back as phi.
    const struct {
        EulerAngles angles, found;
        int status;
    } cases[] = {
        {{30, 40, 50}, {30, 40, 50}, 0}, {{200, 100, 300}, {200, 100, 300}, 0},
        {{30, 0, 10}, {40, 0, 0}, 0},  // one turn about z
        {{30, 180, 0}, {30, 180, 0}, 0}, {{0, 0, 0}, {0, 0, 0}, 0},
    };
    for (const auto& [angles, found, status] : cases) {
        double matrix[3][3];
        EulerAngles back{};
        EulerAng2DirCosMat(matrix, angles);
        EXPECT_EQ(DirCosMat2EulerAng(matrix, &back), status);
        // Before :: only namespaces and types are looked up, so the local variable angles doesn't
        // hide the namespace.
        EXPECT_NEAR(angles::degrees(back.phi), found.phi, 1e-9);
        // The cosine hardly changes near 0 and 180 degrees, so theta comes back with less
        // precision than the others.
        EXPECT_NEAR(angles::degrees(back.theta), found.theta, 1e-5);
        EXPECT_NEAR(angles::degrees(back.psi), found.psi, 1e-9);
    }
}

TEST(Frames, TellWhereAPositionLies) {
    // The axes are pairs of right ascension and declination, in degrees, for x, y and z.
    const double unit[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, axes[] = {0, 0, 90, 0, 0, 90};
    double theta = 1, phi = 1;
    EXPECT_EQ(ChangeRefSystem(nullptr, unit, &theta, &phi, 0.3, angles::pi / 2), 0);
    // At the pole phi has no meaning and is set to 0, whatever the right ascension.
    EXPECT_THAT((std::vector{theta, phi}), ElementsAre(0, 0));
    const double notANumber[] = {NAN, NAN, NAN};
    EXPECT_EQ(ChangeRefSystem(notANumber, unit, &theta, &phi, 0, 0), 2);

    double turned[3][3], ra = 0, dec = 0, roll = 0;
    EulerAng2DirCosMat(turned, {30, 40, 50});
    // The position asked for, -60 and 50 degrees, is the new z axis itself: 30 - 90 = -60, which
    // comes back as 300, and 90 - 40 = 50. So theta is 0 in the end.
    EXPECT_EQ(PolarDetFrame(&ra, &dec, axes, turned, &theta, &phi, angles::radians(-60),
                            angles::radians(50), &roll),
              0);
    // The new z axis is 90 degrees behind phi, and theta from the pole.
    EXPECT_NEAR(angles::degrees(ra), 300, 1e-9);
    EXPECT_NEAR(angles::degrees(dec), 50, 1e-9);
    EXPECT_NEAR(angles::degrees(roll), -40, 1e-9);
    EXPECT_NEAR(theta, 0, 1e-7);
}
