/*
 * Checks the parsers with texts that both of them read, and the galactic frame against reference
 * places in both directions. The cases are tables, and each message names the text or equinox that
 * failed.
 */
#include "position.h"

#include <gmock/gmock.h>

using namespace zarquen;

namespace {

TEST(Positions, AreReadFromTexts) {
    const struct {
        const char* text;
        // An empty value means that the parser must refuse the text. 100 is a right ascension but
        // no declination, and -0:30 shows that the sign survives a zero.
        std::optional<double> ra, dec;
    } cases[] = {
        {"83.5", 83.5, 83.5},
        {" 5 34 12 ", 83.55, 5.57},
        {"5:34:12.0", 83.55, 5.57},
        {"5 30", 82.5, 5.5},
        {"-0:30", {}, -0.5},
        {"-00.5", {}, -0.5},
        {"100", 100, {}},
        {"0", 0, 0},
        {"361", {}, {}},
        {"5:61:0", {}, {}},
        {"5h34m", {}, {}},
        {"1 2 3 4", {}, {}},
        {"nan", {}, {}},
        {"", {}, {}},
    };
    const auto expect = [](std::optional<double> found, std::optional<double> expected,
                           const char* text) {
        EXPECT_EQ(found.has_value(), expected.has_value()) << text;
        // If both are empty this compares 0 with 0, so that only the check above decides.
        EXPECT_NEAR(found.value_or(0), expected.value_or(0), 1e-12) << text;
    };
    for (const auto& [text, ra, dec] : cases) {
        expect(parseRightAscension(text), ra, text);
        expect(parseDeclination(text), dec, text);
    }
}

/// From astropy, whose FK4 places contain a third of an arcsecond of aberration.
TEST(Positions, HaveGalacticCoordinates) {
    // The tolerance of two arcseconds leaves room for the aberration in the reference places.
    constexpr double arcsecond = 1 / 3600.;
    const struct {
        double equinox;
        Equatorial equatorial;
        Galactic galactic;
    } cases[] = {{1950, {83.63308333, 22.0145}, {184.906307438, -5.178570182}},
                 {2000, {359.9, -30}, {15.72179252, -78.26911297}}};
    for (const auto& [equinox, equatorial, galactic] : cases) {
        const GalacticFrame frame(equinox);
        const Galactic found = frame.toGalactic(equatorial);
        EXPECT_NEAR(found.l, galactic.l, 2 * arcsecond) << equinox;
        EXPECT_NEAR(found.b, galactic.b, 2 * arcsecond) << equinox;
        // The way back only undoes the rotations, so it must agree far more closely. The right
        // ascension of 359.9 must also return as such and not as -0.1.
        const Equatorial back = frame.toEquatorial(found);
        EXPECT_NEAR(back.ra, equatorial.ra, 1e-9) << equinox;
        EXPECT_NEAR(back.dec, equatorial.dec, 1e-9) << equinox;
    }
}

}  // namespace
