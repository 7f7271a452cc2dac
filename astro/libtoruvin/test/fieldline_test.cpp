/*
 * Checks the tracing of field lines and the geometry around it: L and the recorded points for a
 * pure dipole, the codes for lines without an L, the interpolation along a line, and the positions
 * of the Sun and the dipole. loadDipole or readc_ must first fill the shared coeff_, which shell_
 * then follows. shell_ leaves its points in the global fldlin_, where the next trace replaces
 * them.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "toruvin.h"

namespace {

constexpr double earthRadius = 6371.2, radians = M_PI / 180;

/// A dipole along the Earth's axis, with this field at the equator.
toruvin::BModel loadDipole(double moment) {
    coeff_ = {};
    coeff_.count = 2;
    // In nanoteslas and with the sign turned, as allmag_ expects it: 0.3 Gauss becomes 30000, and
    // the field at the equator points north.
    coeff_.values[0][1] = moment * 1e5;
    toruvin::BModel bmodel{};
    bmodel.moment = moment;
    return bmodel;
}

struct Result {
    double field, l;
};

Result trace(const toruvin::BModel& bmodel, double latitude, double longitude, double r,
             double pitch = 90, int external = 0) {
    // The two zeros right after the model are the dipole's colatitude and longitude, which put it
    // on the Earth's axis. The radius goes in as kilometres.
    const double zero = 0, radius = r * earthRadius, time = 20000;
    Result result{};
    shell_(&latitude, &longitude, &radius, &external, &zero, &zero, &zero, &zero, &zero, &bmodel,
           &zero, &zero, &zero, &time, &pitch, &result.field, &result.l);
    return result;
}

double dipoleField(double moment, double latitude, double r) {
    // Over the pole the root is 2, so the field there is twice that at the equator.
    const double sine = std::sin(latitude * radians);
    return moment / (r * r * r) * std::sqrt(1 + 3 * sine * sine);
}

}  // namespace

TEST(Shell, OfADipoleIsTheLinesReach) {
    const toruvin::BModel dipole = loadDipole(0.3);
    for (const double latitude : {-60., -35., -1., 0., 0.2, 20., 50., 65.})
        for (const double pitch : {90., 89.9, 89., 80., 100., 60.}) {
            const auto [field, l] = trace(dipole, latitude, 70, 1.2, pitch);
            const double cosine = std::cos(latitude * radians);
            const double reach = 1.2 / (cosine * cosine);
            // Off 90 degrees the line is followed further down, for which L's formula is coarser.
            EXPECT_NEAR(l / reach, 1, pitch == 90 ? 1e-3 : 3e-3) << latitude << ' ' << pitch;
            // This is the field at the starting point, not at the mirror point, so it is the same
            // for every pitch.
            EXPECT_NEAR(field, dipoleField(0.3, latitude, 1.2), 1e-12);
        }
}

TEST(FieldLine, RunsFromMirrorToMirror) {
    const toruvin::BModel dipole = loadDipole(0.3);
    for (const double latitude : {40., -40., 10.})
        for (const double pitch : {90., 89.9, 60.}) {
            const double field = trace(dipole, latitude, 70, 1.5, pitch).field;
            // At 60 degrees the sine squared is 0.75 and the mirror field is 4/3 of the local one.
            // At 90 degrees the start is itself a mirror point.
            const double mirror = field / std::pow(std::sin(pitch * radians), 2);
            const double reach = 1.5 / std::pow(std::cos(latitude * radians), 2);
            const int last = fldlin_.count - 1;
            // The checks below index the first and last points, so a failed trace has to stop the
            // test here.
            ASSERT_GT(last, 2);
            EXPECT_EQ(fldlin_.capacity, 200);
            EXPECT_NEAR(fldlin_.magnitude[0], mirror, 1e-12);
            EXPECT_NEAR(fldlin_.magnitude[last], mirror, 1e-12);
            // The two ends lie at equal distances from the equator, so their colatitudes add up to
            // 180 degrees.
            EXPECT_NEAR(fldlin_.colatitude[0] + fldlin_.colatitude[last], M_PI, 0.02);
            int starts = 0;
            for (int i = 0; i <= last; ++i) {
                const double sine = std::sin(fldlin_.colatitude[i]);
                EXPECT_NEAR(fldlin_.r[i], reach * sine * sine, 2e-3) << "point " << i;
                EXPECT_NEAR(fldlin_.longitude[i], 70 * radians, 1e-12);
                EXPECT_NEAR(fldlin_.magnitude[i],
                            dipoleField(0.3, 90 - fldlin_.colatitude[i] / radians, fldlin_.r[i]),
                            3e-3 * mirror)
                    << "point " << i;
                EXPECT_NEAR(std::hypot(fldlin_.br[i], fldlin_.btheta[i], fldlin_.bphi[i]),
                            fldlin_.magnitude[i], 1e-12);
                // Arc length is counted from the start, so exactly one point has zero.
                starts += fldlin_.arc[i] == 0;
                // The product with the first step lets the line run in either direction but not
                // turn back. For i = 1 it would be a square and prove little.
                if (i > 1) {
                    EXPECT_GT(
                        (fldlin_.arc[i] - fldlin_.arc[i - 1]) * (fldlin_.arc[1] - fldlin_.arc[0]),
                        0);
                }
            }
            EXPECT_EQ(starts, 1);
        }
}

TEST(Shell, TellsWhyThereIsNone) {
    // Negative values of l are codes for the reason. The line from latitude 75 reaches 1.1 / 0.067
    // = 16.4 Earth radii, and those from 79.5 and 81 reach 33 and 45. The same weak dipole gives
    // -3 at 6 radii but its plain reach at 9, although the field there is weaker still.
    const struct {
        const char* reason;
        double moment, latitude, longitude, r, l;
    } cases[] = {
        {"near the magnetic pole", 0.3, 81, 0, 1.1, -1},
        {"starts beyond the magnetopause", 0.3, 0, 180, 14, -2},
        {"leaves the magnetopause at noon", 0.3, 75, 180, 1.1, -2},
        {"a weak field", 0.003, 0, 0, 6, -3},
        {"a weak field, but far out", 0.003, 0, 0, 9, 9},
        {"a long line at midnight", 0.3, 79.5, 0, 1.1, -4},
        {"no field", 0, 10, 0, 1.1, -3},
        {"no position", 0.3, NAN, 0, 1.1, -7},
    };
    for (const auto& [reason, moment, latitude, longitude, r, l] : cases) {
        const Result result = trace(loadDipole(moment), latitude, longitude, r);
        EXPECT_NEAR(result.l, l, 0.01) << reason;
        // The local field must be right even where no L is found. With no position it is NaN,
        // which an ordinary comparison would reject.
        EXPECT_THAT(result.field,
                    testing::NanSensitiveDoubleNear(dipoleField(moment, latitude, r), 1e-12))
            << reason;
    }
}

TEST(Shell, IsFoundOnTheAxis) {
    // In 1945 the dipole axis was far enough from the Earth's.
    const int series = 0, fixedMoment = 0;
    // The colatitude and longitude that readc_ finds for this year have to be passed on to shell_
    // together with the coefficients.
    const double year = 1945, zero = 0, pitch = 90, radius = 6900;
    toruvin::BModel bmodel;
    int terms;
    double epoch, colatitude, longitude;
    char label[32];
    readc_(&series, &year, &terms, &epoch, label, &bmodel, &fixedMoment, &colatitude, &longitude);
    for (const double latitude : {90., -90.}) {
        double l[2], field[2];
        for (const int i : {0, 1}) {
            // The first pass stands exactly on the pole, where the longitude has no meaning, and
            // the second 0.00009 degrees beside it; both must agree.
            const double near = latitude * (1 - 1e-6 * i);
            shell_(&near, &zero, &radius, &series, &zero, &zero, &zero, &zero, &zero, &bmodel,
                   &colatitude, &longitude, &zero, &zero, &pitch, &field[i], &l[i]);
        }
        EXPECT_NEAR(field[0], field[1], 1e-6);
        EXPECT_NEAR(l[0], l[1], 0.03 * std::abs(l[1])) << latitude;
    }
}

TEST(Interpolation, FollowsAParabolaOfTheLogarithm) {
    const double y[] = {1, 2, 4};
    double b[3];
    // The logarithm is exactly a parabola with its lowest point at 1.6, so the interpolation
    // should recover positions down to rounding.
    const auto field = [](double at) { return std::exp(0.5 * (at - 1.6) * (at - 1.6)); };
    for (int i = 0; i < 3; ++i) b[i] = field(y[i]);
    double wanted = field(3), found = 0;
    int mode = 3;
    intrp_(b, y, &wanted, &found, &mode);
    EXPECT_NEAR(found, 3, 1e-12);
    // The fitted curve goes no lower than 1, so 0.99 has no solution on it.
    wanted = 0.99;  // below the minimum: a parabola in b through the same points
    intrp_(b, y, &wanted, &found, &mode);
    const double u = wanted;
    EXPECT_NEAR(found,
                y[0] * (u - b[1]) * (u - b[2]) / ((b[0] - b[1]) * (b[0] - b[2])) +
                    y[1] * (u - b[0]) * (u - b[2]) / ((b[1] - b[0]) * (b[1] - b[2])) +
                    y[2] * (u - b[0]) * (u - b[1]) / ((b[2] - b[0]) * (b[2] - b[1])),
                1e-9);
    // This mode asks for the minimum: found receives its place and wanted, until now an input, its
    // field.
    mode = -1;
    intrp_(b, y, &wanted, &found, &mode);
    EXPECT_NEAR(found, 1.6, 1e-12);
    EXPECT_NEAR(wanted, 1, 1e-12);
}

TEST(Sun, StandsWhereAlmanacsHaveIt) {
    // Days since 1950 of J2000 (sidereal time 18.697375 h) and of the solstice of 2016-06-20 22:34.
    const double j2000 = 18262.5, solstice = 24277 + 22.57 / 24;
    double angle = 0, sun[3];
    gha_(&j2000, &angle);
    // 15 degrees make an hour, so this is 280.46 degrees; whole turns in the angle are dropped
    // first.
    EXPECT_NEAR(std::fmod(angle / radians, 360), 18.697375 * 15, 1e-4);
    sola_(&solstice, sun);
    // At the solstice the Sun's right ascension is 90 degrees, so x vanishes and the rest are the
    // cosine and sine of 23.44 degrees.
    EXPECT_THAT(sun, testing::Pointwise(testing::DoubleNear(1e-3), {0., 0.91748, 0.39778}));
}

TEST(SolarCoordinates, AreBuiltOnTheSunAndTheDipole) {
    // At an hour angle of 90 degrees, a Sun at right ascension 90 stands over Greenwich.
    const double hourAngle = M_PI / 2, sun[] = {0, std::cos(0.2), std::sin(0.2)};
    const double colatitude = 10, longitude = 0;
    double matrix[9], tilt = 0;
    // The dipole leans towards the Sun by its colatitude and the Sun's declination.
    const double lean = 10 + 0.2 / radians;
    trans1_(&hourAngle, sun, matrix, &tilt, &colatitude, &longitude);
    EXPECT_NEAR(tilt, lean, 1e-9);
    // An axis lies three elements apart: 0, 3 and 6 hold the direction to the Sun, (cos 0.2, 0,
    // sin 0.2).
    EXPECT_THAT(matrix, testing::Pointwise(testing::DoubleNear(1e-12),
                                           {std::cos(0.2), 0., -std::sin(0.2), 0., 1., 0.,
                                            std::sin(0.2), 0., std::cos(0.2)}));
    trans2_(&hourAngle, sun, matrix, &tilt, &colatitude, &longitude);
    EXPECT_NEAR(tilt, lean, 1e-9);
    // Here the dipole sets the third axis, so elements 2, 5 and 8 hold its direction, (s, 0, c).
    const double s = std::sin(10 * radians), c = std::cos(10 * radians);
    EXPECT_THAT(matrix,
                testing::Pointwise(testing::DoubleNear(1e-12), {c, 0., s, 0., 1., 0., -s, 0., c}));
}

TEST(SolarCoordinates, HaveNoTiltWhereTheSunStandsAcrossTheDipole) {
    const double hourAngle = 0, colatitude = 10;
    for (double longitude = 0; longitude < 360; longitude += 10) {
        // The Sun stands on the equator 90 degrees east of the dipole's meridian, so its scalar
        // product with the dipole's direction is zero for any colatitude.
        const double angle = longitude * radians, sun[] = {-std::sin(angle), std::cos(angle), 0};
        double matrix[9], tilt = 1;
        trans1_(&hourAngle, sun, matrix, &tilt, &colatitude, &longitude);
        EXPECT_NEAR(tilt, 0, 1e-5) << longitude;
    }
}
