/*
 * Checks the shell parameter L and the lowest field on a line, as traced through the built-in
 * model, against geo_bl_ and against the exact formulas of a dipole. The tracing reads the globals
 * gmodel_ and dipmo_, which loadDipole overwrites without restoring, so the comparison with
 * geo_bl_ has to come before the dipole tests. findb0_ takes no position: it continues from the
 * latest shell evaluation, which must therefore come right before it.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "toruvin.h"

namespace {

struct Shell {
    float l, field;
    int code;
};

// Takes degrees and an altitude in kilometres, while evaluateAt takes radians and a distance in
// Earth radii.
Shell evaluate(float latitude, float longitude, float altitude) {
    Shell shell{};
    shellg_(&latitude, &longitude, &altitude, &shell.l, &shell.code, &shell.field);
    return shell;
}

Shell evaluateAt(double r, double latitude, double longitude) {
    const double outward = r * std::cos(latitude);
    const float position[] = {static_cast<float>(outward * std::cos(longitude)),
                              static_cast<float>(outward * std::sin(longitude)),
                              static_cast<float>(r * std::sin(latitude))};
    Shell shell{};
    shellc_(position, &shell.l, &shell.code, &shell.field);
    return shell;
}

/// A dipole along the Earth's axis.
void loadDipole(float moment) {
    std::fill_n(gmodel_.coefficients, 144, 0);
    // The model stores half of the axial term, while dipmo_ takes the full moment; both must agree
    // or L comes out wrong.
    gmodel_.coefficients[1] = moment / 2;
    dipmo_ = moment;
}

struct Lowest {
    float field, distance, rise;
    int reliable;
};

Lowest findLowest(float step, float tolerance) {
    // rise carries the tolerance in and the result out. The flag starts at -1, so a check for
    // false fails if it is left unset.
    Lowest lowest{0, 0, tolerance, -1};
    findb0_(&step, &lowest.rise, &lowest.reliable, &lowest.field, &lowest.distance);
    return lowest;
}

}  // namespace

TEST(BuiltinShell, AgreesWithTheReferenceField) {
    dipmo_ = 0.311653F;
    int compared = 0;
    for (float latitude = -70; latitude <= 70; latitude += 10)
        for (float longitude = 0; longitude < 360; longitude += 45) {
            const double year = 1996, lat = latitude, lon = longitude, altitude = 550;
            double l, field;
            geo_bl_(&year, &lon, &lat, &altitude, &l, &field);
            // Negative values mean that no L was found.
            if (l < 0 || l > 5) continue;
            ++compared;
            const Shell shell = evaluate(latitude, longitude, 550);
            EXPECT_NEAR(shell.l / l, 1, 0.01) << latitude << ' ' << longitude;
            EXPECT_NEAR(shell.field / field, 1, 0.005) << latitude << ' ' << longitude;
        }
    // Of the 15 * 8 = 120 positions more than half must have been compared, or the skipping above
    // could hide a failure.
    EXPECT_GT(compared, 60);
}

TEST(BuiltinShell, OfADipoleIsTheLinesReach) {
    loadDipole(0.3F);
    for (const double latitude : {-1.1, -0.5, 0.02, 0.7, 1.})
        for (const double longitude : {0., 2., 4.}) {
            // A dipole line obeys r = L cos^2(latitude). For latitude 1.1 that gives 1.2 / 0.2057
            // = 5.83.
            const double reach = 1.2 / std::pow(std::cos(latitude), 2);
            const Shell shell = evaluateAt(1.2, latitude, longitude);
            EXPECT_EQ(shell.code, 1);
            EXPECT_NEAR(shell.l / reach, 1, 0.01) << latitude;
            const Lowest lowest = findLowest(0.05F, 1e-3F);
            EXPECT_TRUE(lowest.reliable) << latitude << ' ' << longitude;
            EXPECT_LE(lowest.rise, 1e-3F);
            EXPECT_NEAR(lowest.field * std::pow(reach, 3) / 0.3, 1, 0.02) << latitude;
            EXPECT_NEAR(lowest.distance / reach, 1, 0.01) << latitude;
        }
}

TEST(BuiltinShell, MarksLinesThatItCantFollow) {
    loadDipole(0.3F);
    // This line reaches out to 1.1 / 0.0289 = 38 Earth radii. Code 3 marks a rougher L, which
    // still has to be within a tenth.
    const Shell far = evaluateAt(1.1, 1.4, 0);
    EXPECT_EQ(far.code, 3);
    EXPECT_NEAR(far.l * std::pow(std::cos(1.4), 2) / 1.1, 1, 0.1);
    EXPECT_EQ(evaluateAt(0.9, 0.5, 0).code, 2);
    EXPECT_TRUE(std::isnan(evaluateAt(NAN, 0, 0).l));
}

TEST(LowestField, MustBePassed) {
    loadDipole(0.3F);
    // Traced afresh before each search, so that the one before can't affect the next.
    evaluateAt(1.2, 1, 0);
    EXPECT_FALSE(findLowest(0, 0.1F).reliable);
    evaluateAt(1.2, 1, 0);
    EXPECT_FALSE(findLowest(0.05F, 0).reliable);
    evaluateAt(NAN, 0, 0);
    EXPECT_FALSE(findLowest(0.05F, 0.1F).reliable);
}
