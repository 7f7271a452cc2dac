/*
 * Checks Earth shape, station angles, Earth elevation, the magnetic field and the anomaly outlines
 * against ERFA, plane geometry and a field derived here from the coefficients. Lengths are in
 * kilometres and angles in radians; tables in degrees are multiplied by degree. Positions pass
 * through geographicOf, while the field is compared with numeric slopes of potential().
 * atGeomagSet leaves its model in place for later calls, so the check of the field before a date
 * is set must come ahead of every such call in the process.
 */
#include <erfa.h>

#include <cmath>

#include "igrf.h"
#include "records.h"

namespace {

constexpr double pi = M_PI, degree = pi / 180;

// EXPECT is used because the ASSERT macros cannot stand in a function that returns a value. The
// height above the ellipsoid comes back in r.
AtPolVect geographicOf(const AtVect& position) {
    AtPolVect geographic;
    EXPECT_EQ(atGeodeticToGeographic(&position, &geographic), 0);
    return geographic;
}

TEST(EarthShape, AgreesWithTheStandardEllipsoid) {
    // Near the ellipsoid and the poles the search must end though rounding noise hides its goal.
    for (const double height : {-1e-4, 0.0, 1e-9, 5e-4, 300.0, 550.0, 800.0, 4e4})
        for (double lat = -90; lat <= 90; lat += 0.73) {
            // A longitude of 4 is beyond pi, so the later comparison also fixes the range: an
            // answer between -pi and pi would be 4 - 2 pi = -2.28 and fail.
            const AtPolVect given{height, 4, lat * degree};
            AtVect position;
            atGeographic(&given, &position);
            double metres[] = {position.x * 1e3, position.y * 1e3, position.z * 1e3};
            double lon = 0, expectedLat = 0, expectedHeight = 0;
            // ERFA expects metres, hence the factor 1e3 above; identifier 2 selects its GRS80
            // ellipsoid.
            ASSERT_EQ(eraGc2gd(2, metres, &lon, &expectedLat, &expectedHeight), 0);
            const AtPolVect found = geographicOf(position);
            ASSERT_NEAR(found.r, expectedHeight / 1e3, height > 1e3 ? 1e-5 : 1e-6)
                << height << " " << lat;
            ASSERT_NEAR(found.lat, expectedLat, 1e-10) << height << " " << lat;
            ASSERT_NEAR(found.lon, 4, 1e-14);
        }
}

// Here the height is simply the distance less a semi-axis, so no reference library is needed. The
// centre has no latitude and must be refused.
TEST(EarthShape, AxisEquatorAndCentre) {
    const AtPolVect equator = geographicOf({0, 7000, 0});
    EXPECT_EQ(equator.lat, 0);
    EXPECT_NEAR(equator.r, 7000 - 6378.137, 1e-9);
    const AtPolVect pole = geographicOf({0, 0, -7000});
    EXPECT_EQ(pole.lat, -pi / 2);
    EXPECT_NEAR(pole.r, 7000 - 6356.752314, 1e-6);
    const AtVect centre{0, 0, 0};
    AtPolVect geographic;
    EXPECT_EQ(atGeodeticToGeographic(&centre, &geographic), -1);
}

TEST(EarthShape, SatelliteAboveGreenwich) {
    const double mjd = 55555.3;
    double siderealTime = 0, height = 0, lon = 0, lat = 0;
    atSidereal(mjd, &siderealTime);
    // The right ascension is the sidereal time plus 1, so whatever the date, the longitude east of
    // Greenwich has to come out as 1.
    const AtPolVect polar{7000, siderealTime + 1, 0.5};
    AtVect celestial, earthFixed, back;
    atPolToVect(&polar, &celestial);
    EXPECT_EQ(atGeodcr(&celestial, &height, &lon, &lat, mjd), 0);
    EXPECT_NEAR(lon, 1, 1e-12);
    atGeodetic(&celestial, &earthFixed, mjd);
    atInvGeodetic(&earthFixed, &back, mjd);
    EXPECT_THAT(back, VectorNear(celestial, 1e-9));
    const AtPolVect found = geographicOf(earthFixed);
    EXPECT_NEAR(found.lat, lat, 1e-12);
    EXPECT_NEAR(found.r, height, 1e-8);
}

TEST(GroundStation, AzimuthAndElevation) {
    const AtPolVect place{0.1, 2, 0.6};
    AtVect station;
    AtRotMat horizon;
    EXPECT_EQ(atAzElSet(&place, &station, &horizon), 0);
    // Azimuth runs from north through east. Targets a millionth of a radian away are about 6 m
    // off, where the Earth's curvature lowers them by some 5e-7 rad, well inside the tolerance of
    // 1e-5.
    const struct {
        const char* name;
        AtPolVect target;
        double azimuth, elevation;
    } cases[] = {
        {"zenith", {5.1, 2, 0.6}, NAN, pi / 2},
        {"north", {0.1, 2, 0.6 + 1e-6}, 2 * pi, 0},
        {"east", {0.1, 2 + 1e-6, 0.6}, pi / 2, 0},
        {"south", {0.1, 2, 0.6 - 1e-6}, pi, 0},
    };
    for (const auto& [name, geographic, azimuth, elevation] : cases) {
        AtVect target;
        AtPolVect azEl;
        atGeographic(&geographic, &target);
        EXPECT_EQ(atAzEl(&target, &station, &horizon, &azEl), 0);
        EXPECT_NEAR(azEl.lat, elevation, 1e-5) << name;
        // The zenith has no azimuth, and its NAN must not reach the comparison.
        if (elevation == 0) {
            EXPECT_THAT(azEl.lon, AngleNear(azimuth, 1e-5)) << name;
        }
    }
    AtPolVect azEl;
    EXPECT_EQ(atAzEl(&station, &station, &horizon, &azEl), -1);

    AtRotMat ground;
    // In this frame the Earth's axis has a positive x and no y, so x is the northward direction.
    // On the axis itself north is undefined, hence the -1 below.
    EXPECT_EQ(atGroundCoord(&station, &ground), 0);
    AtVect pole;
    const AtVect axis{0, 0, 1}, ontoAxis{0, 0, 6357};
    atRotVect(&ground, &axis, &pole);
    EXPECT_GT(pole.x, 0);
    EXPECT_NEAR(pole.y, 0, 1e-15);
    EXPECT_EQ(atGroundCoord(&ontoAxis, &ground), -1);
}

TEST(EarthElevation, LimbDayAndNight) {
    // The Earth's disc has a radius of about 65.67 degrees from here. The 200 is what the function
    // reports for a day or night side that is out of sight, more than a real angle can be.
    const double none = 200, radius = std::asin(6378.137 / 7000) / degree;
    const AtVect satellite{7000, 0, 0}, north{0, 0, 2}, above{3, 0, 0}, below{-1, 0, 0};
    // The target's angle from the Earth's centre, towards +z. With the sun in the north, the
    // closest point of the terminator is straight below.
    const struct {
        const char* name;
        AtVect sun;
        double angle, day, night;
        int state;
    } cases[] = {
        {"sun behind the satellite", above, 100, 100 - radius, none, 0},
        {"sun behind the satellite, Earth in the way", above, 10, 10 - radius, none, 2},
        {"sun behind the Earth", below, 100, none, 100 - radius, 0},
        {"sun behind the Earth, Earth in the way", below, 0, none, -radius, 1},
        {"day side in the way", north, 10, -10, 10, 2},
        {"night side in the way", north, -10, 10, -10, 1},
        {"above the day side", north, 80, 80 - radius, 80, 0},
        {"above the night side", north, -80, 80, 80 - radius, 0},
    };
    for (const auto& [name, sun, angle, day, night, expected] : cases) {
        SCOPED_TRACE(name);
        // Angle 0 looks straight down. With the sun in the north, 10 degrees lies on the lit part:
        // the day elevation is -10, the night elevation 10 up from the terminator, and the state
        // 2. State 1 means the night side is in the way, 0 a free view.
        const AtVect target{-std::cos(angle * degree), 0, std::sin(angle * degree)};
        int state = -1;
        double elevation[3];
        EXPECT_EQ(atEarthElev(&satellite, &target, &sun, &state, elevation), 0);
        EXPECT_NEAR(elevation[0] / degree, std::abs(angle) - radius, 1e-12);
        EXPECT_NEAR(elevation[1] / degree, day, 1e-3);
        EXPECT_NEAR(elevation[2] / degree, night, 1e-3);
        EXPECT_EQ(state, expected);
        EXPECT_EQ(atEarthOccult(&satellite, &target, &sun, &state, elevation), 0);
        EXPECT_NEAR(elevation[0] / degree, std::abs(angle) - radius, 1e-12);
        EXPECT_EQ(state, expected);
    }
}

TEST(EarthElevation, BesideThePlaneOfSunAndSatellite) {
    const AtVect sun{0, 0, 2}, satellite{7000, 0, 0}, northern{6700, 0, 2000}, side{0, 1, 0};
    // The target is 150 degrees from straight down along the equator and 10 degrees above it. The
    // nearest dark point is where the equator meets the limb, 150 - 65.67 = 84.33 degrees along,
    // so a right spherical triangle gives acos(cos 10 * cos 84.33), about 84.4 degrees.
    const double radius = std::asin(6378.137 / 7000), away = 150 * degree, up = 10 * degree;
    const AtVect target{-std::cos(away) * std::cos(up), std::sin(away) * std::cos(up),
                        std::sin(up)};
    int state = -1;
    double elevation[3];
    // The names are bound to the array elements, so they also show the results of the second call.
    const auto& [limb, day, night] = elevation;
    EXPECT_EQ(atEarthElev(&satellite, &target, &sun, &state, elevation), 0);
    EXPECT_EQ(day, limb);
    EXPECT_NEAR(night, std::acos(std::cos(up) * std::cos(away - radius)), 1e-5);
    // Seen from north of the equator, the limb point nearest to +y is in daylight, so the day
    // angle equals the limb angle.
    EXPECT_EQ(atEarthElev(&northern, &side, &sun, &state, elevation), 0);
    EXPECT_EQ(day, limb);
    EXPECT_GT(night, limb);
}

TEST(EarthElevation, OnTheLimbAndWithoutAnAnswer) {
    const AtVect satellite{7000, 0, 0}, sun{0, 0, 1}, zero{0, 0, 0}, inside{6000, 0, 0};
    // These directions hit the sphere by the angle and pass it by rounding noise.
    for (double roll = 0; roll < 6; roll += 0.01) {
        const double angle = std::asin(6378.137 / 7000);
        const AtVect target{-std::cos(angle), std::sin(angle) * std::cos(roll),
                            std::sin(angle) * std::sin(roll)};
        int state = -1;
        double elevation[3];
        atEarthElev(&satellite, &target, &sun, &state, elevation);
        // Rounding decides whether a grazing direction counts as a hit, so the side is checked
        // just for hits. Rolls below pi point to +z, where the sun is.
        if (elevation[0] <= 0) {
            ASSERT_EQ(state, roll < pi ? 2 : 1) << roll;
        }
        atEarthOccult(&satellite, &target, &sun, &state, elevation);
        ASSERT_EQ(state, 0);
    }
    const AtVect target{-1, 0, 0};
    // The 7 must survive: calls that fail leave the state alone. A satellite at 6000 km is inside
    // the Earth and also gets NAN as its elevation.
    int state = 7;
    double elevation[3];
    EXPECT_EQ(atEarthElev(&satellite, &target, &zero, &state, elevation), -1);
    EXPECT_EQ(atEarthOccult(&satellite, &target, &zero, &state, elevation), -1);
    for (const auto elevate : {atEarthElev, atEarthOccult}) {
        EXPECT_EQ(elevate(&inside, &target, &sun, &state, elevation), -1);
        EXPECT_TRUE(std::isnan(elevation[0]));
    }
    EXPECT_EQ(state, 7);
}

/// The potential of the model, from the definition of its coefficients.
double potential(const AtVect& position, double years) {
    AtPolVect polar;
    atVectToPol(&position, &polar);
    const kelvaro::FieldTerm* term = kelvaro::igrf;
    double sum = 0;
    // The table is stored by n and then m, so the pointer moves one term for each pair.
    for (int n = 1; n <= 13; ++n)
        for (int m = 0; m <= n; ++m, ++term) {
            // This is the square of the Schmidt factor, 2 (n-m)!/(n+m)! for m > 0. For n = 2 and m
            // = 1 the loop divides 2 by 2 and 3, giving 1/3; for m = 0 it does not run.
            // std::assoc_legendre leaves out the alternating sign, as this convention needs.
            double factor = m == 0 ? 1 : 2;
            for (int k = n - m + 1; k <= n + m; ++k) factor /= k;
            sum += 6378.137 * std::pow(6378.137 / polar.r, n + 1) * std::sqrt(factor) *
                   std::assoc_legendre(n, m, std::sin(polar.lat)) *
                   ((term->g + term->gRate * years) * std::cos(m * polar.lon) +
                    (term->h + term->hRate * years) * std::sin(m * polar.lon));
        }
    // The coefficients are in nanotesla, and 1 nT is 1e-5 gauss.
    return sum * 1e-5;
}

TEST(GeomagneticField, IsThePotentialsGradient) {
    const AtVect places[] = {
        {7000, 0, 0}, {1000, -5000, 5000}, {-3000, 2000, -6000}, {10, 10, 6900}};
    AtPolVect polar;
    AtVect field;
    atVectToPol(&places[0], &polar);
    EXPECT_EQ(atGeomag(&polar, &places[0], &field), 0);
    EXPECT_THAT(field, VectorNear(AtVect{0, 0, 0}, 0)) << "before a date is set";

    for (const double years : {0, 4, -10}) {
        // potential() sums to degree 13, so a field cut off at degree 8 would miss the tolerance.
        // Day 53371 begins 2005, from which the yearly rates count both forwards and backwards.
        atGeomagSet(8, 53371 + 365.25 * years);
        for (const AtVect& place : places) {
            atVectToPol(&place, &polar);
            ASSERT_EQ(atGeomag(&polar, &place, &field), 0);
            // A central difference over 2 km. Taking before minus after gives the negative
            // derivative, which is the field.
            const auto slope = [&](AtVect step) {
                AtVect before, after;
                atSubVect(&place, &step, &before);
                atAddVect(&place, &step, &after);
                return (potential(before, years) - potential(after, years)) / 2;
            };
            const AtVect gradient{slope({1, 0, 0}), slope({0, 1, 0}), slope({0, 0, 1})};
            EXPECT_THAT(field, VectorNear(gradient, 1e-6)) << polar.lat;
        }
    }
}

TEST(GeomagneticField, ComesInTheFrameOfThePosition) {
    atGeomagSet(13, 55000);
    // The second vector is the first one turned by 90 degrees about z, while polar stays the same.
    // The field is therefore evaluated at the same place and merely expressed in the turned frame:
    // (x, y) becomes (-y, x).
    const AtVect position{3000, 4000, 5000}, turned{-4000, 3000, 5000}, pole{0, 0, 7000};
    AtPolVect polar;
    AtVect field, turnedField;
    atVectToPol(&position, &polar);
    atGeomag(&polar, &position, &field);
    atGeomag(&polar, &turned, &turnedField);
    EXPECT_THAT(turnedField, VectorNear(AtVect{-field.y, field.x, field.z}, 1e-15));
    atVectToPol(&pole, &polar);
    // A vector on the axis does not tell how the frame is turned, so this is an error.
    EXPECT_EQ(atGeomag(&polar, &pole, &field), -11);
}

TEST(SouthAtlanticAnomaly, Outlines) {
    // Pairs of points straddle the borders, such as -11.33 and -11.32 degrees for outline 1.
    // Longitudes -34 and 326 are the same place and must agree.
    const struct {
        int outline;
        double lon, lat;
        int inside;
    } cases[] = {
        {0, -34, -10, 1}, {0, 326, -10, 1}, {0, -35, -0.1, 1},  {0, -35, 0.1, 0},
        {0, 60, -50, 0},  {0, -83, -70, 0}, {0, 31, -46, 1},    {0, 0, -9, 0},
        {0, 0, -10, 1},   {0, 59, -30, 0},  {1, 0, -11.33, 1},  {1, 0, -11.32, 0},
        {1, 90, -61, 1},  {1, 90, -60, 0},  {2, -20, -20.1, 1}, {2, -20, -19.9, 0},
        {2, -9, -40, 0},  {2, -59, -30, 1}, {2, -59, -29, 0},   {2, -11, -27, 0},
        {3, -40, 1.9, 1}, {3, -40, 2, 0},   {3, -80, -9, 1},    {3, -80, -7, 0},
        {3, 9, -20, 1},   {3, 9, -19, 0},   {3, 11, -80, 0},    {4, -40, -20, 0},
    };
    for (const auto& [outline, lon, lat, expected] : cases) {
        const AtPolVect position{7000, lon * degree, lat * degree};
        int inside = -1;
        // Outlines 0 to 3 exist. For 4 the call fails but still sets inside to 0.
        EXPECT_EQ(atSAA(outline, &position, &inside), outline < 4 ? 0 : -1);
        EXPECT_EQ(inside, expected) << outline << ": " << lon << " " << lat;
    }
}

}  // namespace
