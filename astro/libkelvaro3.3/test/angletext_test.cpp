/*
 * Tests the conversions between angles and sexagesimal fields, the parsing of angle texts, and the
 * step from sexagesimal places to vectors and back. The tables drive one loop each, and the text
 * or angle is printed with a failure to tell the cases apart.
 */
#include <cmath>

#include "records.h"
#include "testing/commalocale.h"

namespace {

constexpr double degree = M_PI / 180;

TEST(Sexagesimal, RightAscensionsSplitAndJoin) {
    // An hour is 15 degrees, so 187.5 is 12.5 hours. 359.99999 lacks 0.0024 seconds of a full
    // turn, and 360 stays 24 hours instead of wrapping to 0.
    const struct {
        double degrees;
        unsigned hour, min;
        double sec;
    } cases[] = {{0, 0, 0, 0},
                 {187.5, 12, 30, 0},
                 {10.68470833, 0, 42, 44.33},
                 {359.99999, 23, 59, 59.9976},
                 {360, 24, 0, 0}};
    for (const auto& [degrees, hour, min, sec] : cases) {
        AtRightAscension ra;
        atDegToRA(degrees, &ra);
        EXPECT_EQ(ra.hour, hour) << degrees;
        EXPECT_EQ(ra.min, min) << degrees;
        EXPECT_NEAR(ra.sec, sec, 1e-6) << degrees;
        EXPECT_NEAR(atRAToRadian(ra), degrees * degree, 1e-13);
    }
}

TEST(Sexagesimal, DeclinationsSplitAndJoin) {
    // The sign has a field of its own because -0.5 has 0 whole degrees, which could not carry it.
    // Negative zero counts as positive.
    const struct {
        double degrees;
        int sign;
        unsigned deg, min;
        double sec;
    } cases[] = {{-0.5, -1, 0, 30, 0},
                 {-0.0, 1, 0, 0, 0},
                 {41.26875, 1, 41, 16, 7.5},
                 {12.999999999999, 1, 12, 59, 60},
                 {-90, -1, 90, 0, 0}};
    for (const auto& [degrees, sign, deg, min, sec] : cases) {
        AtDeclination dec;
        atDegToDec(degrees, &dec);
        EXPECT_EQ(dec.sign, sign) << degrees;
        EXPECT_EQ(dec.deg, deg) << degrees;
        EXPECT_EQ(dec.min, min) << degrees;
        EXPECT_NEAR(dec.sec, sec, 1e-8) << degrees;
        // The case just under 13 degrees is within 1e-8 of 60 seconds but must stay below it, so
        // rounding up to a full minute fails here.
        EXPECT_LT(dec.sec, 60) << degrees;
        EXPECT_NEAR(atDecToRadian(dec), degrees * degree, 1e-13);
    }
}

TEST(Sexagesimal, Texts) {
    // Lives to the end of the test, so each text, "56.7s" included, is parsed under it.
    const CommaLocale callersLocale;
    // A bare number means degrees even for a right ascension, while "2h" is 30 degrees. Leading
    // units may be missing: "30m15.5" is 7.5 degrees plus 15.5 seconds at 240 to the degree. Text
    // without a number gives 0.
    const struct {
        const char* text;
        double (*parse)(const char*);
        double degrees;
    } cases[] = {
        {"12h30m", atParseRAToRadian, 187.5},
        {"12H30M0S", atParseRAToRadian, 187.5},
        {"187.5", atParseRAToRadian, 187.5},
        {"12h34m56.7s", atParseRAToRadian, 188.73625},
        {"30m15.5", atParseRAToRadian, 7.5 + 15.5 / 240},
        {"2h", atParseRAToRadian, 30},
        {"", atParseRAToRadian, 0},
        {"h", atParseRAToRadian, 0},
        {"nonsense", atParseRAToRadian, 0},
        {"-00d30m00s", atParseDecToRadian, -0.5},
        {"-0.5", atParseDecToRadian, -0.5},
        {"-12d34m56.7s", atParseDecToRadian, -(12 + 34 / 60. + 56.7 / 3600)},
        {"+12D6M", atParseDecToRadian, 12.1},
        {" -12d30m", atParseDecToRadian, 12.5},
    };
    for (const auto& [text, parse, degrees] : cases)
        EXPECT_NEAR(parse(text), degrees * degree, 1e-15) << text;
}

TEST(Sexagesimal, PlacesAndVectors) {
    const AtPolVect60 place{{6, 0, 0}, {-1, 30, 0, 0}};
    // r starts at 7 to show that atConvPol sets the angles alone.
    AtPolVect polar{7, 0, 0};
    atConvPol(&place, &polar);
    EXPECT_EQ(polar.r, 7);
    EXPECT_NEAR(polar.lon, M_PI / 2, 1e-15);
    EXPECT_NEAR(polar.lat, -M_PI / 6, 1e-15);

    AtVect x;
    atPol60ToVect(&place, &x);
    EXPECT_THAT(x, VectorNear(AtVect{0, std::sqrt(0.75), -0.5}, 1e-15));
    AtPolVect60 back;
    EXPECT_EQ(atVectToPol60(&x, &back), 0);
    EXPECT_EQ(back.ra.hour, 6u);
    EXPECT_EQ(back.dec.sign, -1);
    // The fields are compared as a sum, since rounding may return 29 degrees, 59 minutes and
    // nearly 60 seconds.
    EXPECT_NEAR(back.dec.deg + back.dec.min / 60. + back.dec.sec / 3600, 30, 1e-12);

    // back still holds 6 hours and a negative sign, so the checks show that a failing call resets
    // it.
    const AtVect zero{0, 0, 0};
    EXPECT_EQ(atVectToPol60(&zero, &back), -1);
    EXPECT_EQ(back.ra.hour, 0u);
    EXPECT_EQ(back.dec.sign, 1);
}

}  // namespace
