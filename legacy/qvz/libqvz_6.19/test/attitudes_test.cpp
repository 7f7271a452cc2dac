/*
 * Checks the attitude calls with data whose answers can be worked out by hand or rest on ERFA's
 * Earth. Quaternions have their scalar part last, and both signs mean the same turn. The fixture
 * writes an attitude file into a scratch folder, from which a test then reads one or more
 * intervals. For the barycentre a small ephemeris is built, opened as one unit and used for
 * several corrections, some of which must fail without spoiling a later one.
 */
#include "attitudes.h"

#include <erfa.h>
#include <erfam.h>
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <numbers>
#include <tuple>

#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::FloatNear, testing::HasSubstr;

namespace {

constexpr double arcsecond = std::numbers::pi / 180 / 3600;

/// Turned about the spacecraft's Z axis.
std::vector<double> turned(double angle, double sign = 1) {
    // The parts are the sine and cosine of half the angle: a quarter turn gives (0, 0, 0.7071,
    // 0.7071).
    return {0, 0, sign * std::sin(angle / 2), sign * std::cos(angle / 2)};
}

}  // namespace

TEST(Attitude, TurnsTheAxes) {
    const std::vector<double> parts = turned(std::numbers::pi / 2);
    const float quaternion[] = {0, 0, static_cast<float>(parts[2]), static_cast<float>(parts[3])};
    float matrix[9], pointing[6], vector[] = {1, 2, 3}, result[] = {7, 7, 7};
    qvzamat_(quaternion, matrix);
    // The matrix is stored by columns. Its rows are the spacecraft's axes on the sky, here (0, 1,
    // 0), (-1, 0, 0) and (0, 0, 1).
    EXPECT_NEAR(matrix[3], 1, 1e-6) << "first row, second column";
    EXPECT_NEAR(matrix[1], -1, 1e-6);
    qvzpnt_rd_(matrix, pointing);
    // Three right ascensions come first, then the declinations. Z points at the pole, where the
    // right ascension means nothing and an arcsine turns the rounding of a float into hundredths
    // of a degree, hence the wide tolerance.
    EXPECT_THAT(pointing, ElementsAre(FloatNear(90, 1e-4), FloatNear(180, 1e-4), testing::_,
                                      FloatNear(0, 1e-4), FloatNear(0, 1e-4), FloatNear(90, 0.05)));
    // 0 leaves the result alone, 1 applies the matrix and -1 its transpose: (1, 2, 3) becomes (2,
    // -1, 3) and then itself again. The way back uses one array for input and output, which the
    // call must allow.
    const int none = 0, forth = 1, back = -1;
    qvztoirf_(matrix, vector, result, &none);
    EXPECT_EQ(result[0], 7);
    qvztoirf_(matrix, vector, result, &forth);
    EXPECT_NEAR(result[0], 2, 1e-5);
    qvztoirf_(matrix, result, result, &back);
    EXPECT_NEAR(result[0], 1, 1e-5);
    // The last element is slightly above 1, as rounding may make it, and the declination must
    // still be 90 instead of NaN. A right ascension of 0 is given as 360 for the X axis.
    const float identity[] = {1, 0, 0, 0, 1, 0, 0, 0, 1.0001F};
    qvzpnt_rd_(identity, pointing);
    EXPECT_THAT(pointing, ElementsAre(FloatNear(360, 1e-4), FloatNear(90, 1e-4), 0, 0, 0,
                                      FloatNear(90, 1e-4)));
}

TEST(Jitter, IsKnownBelowOneArcsecond) {
    const float mean[] = {0, 0, 0, 1};
    double spread[4] = {};
    float angle = -1;
    ck_quats_(mean, spread, &angle);
    EXPECT_EQ(angle, 0);
    // This is the sine of half the angle, so the turn is 0.5 arcseconds. The expected result is
    // twice that, in degrees.
    spread[2] = std::sin(0.25 * arcsecond);
    ck_quats_(mean, spread, &angle);
    EXPECT_NEAR(angle * 3600, 1, 1e-3);
}

namespace {

class AttitudeFile : public testing::Test {
protected:
    static double everySecond(int i) { return 1000 + i; }

    /// With alternating signs, which mean nothing.
    void write(int count, double wobble, double (*timeOf)(int) = everySecond) const {
        FitsTable table("ATT", {{"TIME", "1D"},
                                {"ACSESTQ1", "1D"},
                                {"ACSESTQ2", "1D"},
                                {"ACSESTQ3", "1D"},
                                {"ACSESTQ4", "1D"}});
        table.key("TSTART", 1000.0).key("TSTOP", 999.0 + count).key("TIMEUNIT", "s");
        // Reading into arrays adds TIMEZERO, so the first row is found at 1010 and not at 1000.
        table.key("TIMEZERO", 10.0).key("MJDREF", 49353.0);
        for (int i = 0; i < count; ++i) {
            // The wobble changes direction every second row and the quaternion its sign every row,
            // so all four pairs occur.
            const auto q = turned(i % 4 < 2 ? wobble : -wobble, i % 2 ? 1 : -1);
            table.row({timeOf(i), q[0], q[1], q[2], q[3]});
        }
        writeFits(folder / "att", {table});
    }

    // The call isn't told a capacity, so the arrays must have the sizes it counts on. The parts
    // are four columns of 250000: the scalar part of quaternion i is at 750000 + i.
    struct Quaternions {
        double start = 0, stop = 0, sampling = -1;
        int count = -1, status = -1;
        std::vector<double> times = std::vector<double>(250000);
        std::vector<float> parts = std::vector<float>(1000000);
        std::string output;
    };
    Quaternions read(double start, double stop) const {
        Quaternions found;
        found.start = start;
        found.stop = stop;
        const std::string files = folder / "att";
        const float nominal = 30;
        const int chatter = 5;
        found.output = outputOf([&] {
            rd_quatrns2_(&found.start, &found.stop, nullptr, files.c_str(), &nominal,
                         found.times.data(), found.parts.data(), &found.count, &found.sampling,
                         &chatter, &found.status, static_cast<int>(files.size()));
        });
        return found;
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(AttitudeFile, GivesItsMeanWhenItIsSteady) {
    write(40, 5 * arcsecond);
    Quaternions found = read(900, 1030);
    EXPECT_EQ(found.status, 0) << found.output;
    EXPECT_EQ(found.count, 1) << found.output;
    EXPECT_EQ(found.start, 1010) << "the file's first time";
    EXPECT_EQ(found.sampling, 1);
    // Without equal signs the parts would cancel out to nearly 0 in the mean. The sign of the mean
    // itself is open.
    EXPECT_NEAR(std::abs(found.parts[750000]), 1, 1e-6);
    write(40, 100 * arcsecond);
    found = read(1015, 1030);
    // 16 rows lie from 1015 to 1030, and those at 1014 and 1031 are added.
    EXPECT_EQ(found.count, 18) << "one more on each side";
    EXPECT_EQ(found.times[0], 1014);
    EXPECT_EQ(found.parts[750000] > 0, found.parts[750001] > 0);
    EXPECT_EQ(read(2000, 2010).status, 2);
    write(1, 0);
    EXPECT_EQ(read(1010, 1010).count, 1);
}

TEST_F(AttitudeFile, MayHaveWildTimesAndAnotherSamplingLater) {
    // With TIMEZERO added, the rows for 1013, 1014 and 1016 have wild times. The file has 20 gaps
    // of 60 s and just 14 of 1 s, so the expected sampling of 1 isn't its commonest gap.
    write(40, 100 * arcsecond, [](int i) {
        return i == 3 || i == 4 ? 1e9 + i : i == 6 ? 0 : i < 20 ? 1000. + i : 1019 + 60. * (i - 19);
    });
    Quaternions found = read(1012, 1017);
    EXPECT_EQ(found.count, 5) << found.output;
    EXPECT_THAT(std::vector(found.times.begin(), found.times.begin() + 5),
                ElementsAre(1011, 1012, 1015, 1017, 1018));
    EXPECT_EQ(found.sampling, 1);
    write(3000, 100 * arcsecond, [](int i) { return i < 2 ? 1000. + i : 1001 + 60. * (i - 1); });
    found = read(1260, 1270);
    EXPECT_EQ(found.count, 2) << found.output;
    EXPECT_EQ(found.sampling, 60);
    // As where two files were joined.
    write(3000, 100 * arcsecond, [](int i) { return 1000 + 60. * (i - i % 2) + i % 2 * 0.01; });
    // The rows are pairs 0.01 s apart, at 1010, 1130, 1250, 1370 and so on. The sampling has to be
    // the distance of the pairs, not that within one.
    found = read(1260, 1270);
    EXPECT_EQ(found.count, 2) << found.output;
    EXPECT_EQ(found.sampling, 120);
    // Two of the usual sampling between long gaps
    write(40, 100 * arcsecond, [](int i) {
        return 1000 + 0.1 * i + (i < 21 ? 0 : i < 23 ? 10 : 20);
    });
    // The rows at 1022.1 and 1022.2 have their neighbours at 1012 and 1032.3, too far away to be
    // added.
    EXPECT_EQ(read(1022.1, 1022.2).count, 2);
}

TEST_F(AttitudeFile, GivesTheSourceOfASpectrum) {
    // This call takes the times without TIMEZERO. The first interval keeps the rows at 1000 and
    // 1002, the second has four, together 6. Three are turned by 20 arcseconds and three by -20,
    // so the jitter is 20 * sqrt(6 / 5) = 21.9 and the mean turn 0, which leaves the source where
    // it was.
    write(40, 20 * arcsecond, [](int i) { return i == 1 || i == 3 ? 1e9 : everySecond(i); });
    const double starts[] = {1000, 1020}, stops[] = {1003, 1023};
    const float source[] = {0.99995F, 0.01F, 0}, nominal = 10;
    const int intervals = 2, chatter = 10;
    const std::string files = folder / "att" + " other";
    float direction[3] = {};
    int status = 0;
    const std::string output = outputOf([&] {
        rd_quatrns_(&intervals, starts, stops, nullptr, files.c_str(), source, &nominal, direction,
                    &chatter, &status, static_cast<int>(files.size()));
    });
    EXPECT_EQ(status, 0) << output;
    EXPECT_NEAR(direction[1], 0.01, 1e-6);
    EXPECT_THAT(output, testing::AllOf(HasSubstr("number of accepted quaternions =            6"),
                                       HasSubstr("pointing jitter of    21.9 arcsec")));
    const int one = 1;
    // The first interval starts behind the last row, at 1039, and the second lies between two
    // rows. Unlike the reading into arrays, this call adds no neighbours.
    for (const auto& [start, stop, message] :
         {std::tuple(1050.0, 1060.0, "do not overlap integration times in PHA file"),
          std::tuple(1010.2, 1010.8, "has no quaternions for the integration times")}) {
        status = 0;
        EXPECT_THAT(outputOf([&] {
                        rd_quatrns_(&one, &start, &stop, nullptr, files.c_str(), source, &nominal,
                                    direction, &chatter, &status, static_cast<int>(files.size()));
                    }),
                    HasSubstr(message));
        EXPECT_EQ(status, 2);
    }
}

namespace {

constexpr double lightSecondsPerUnit = ERFA_AULT;

struct Moment {
    double earth[3], speed[3], sun[3];  ///< light seconds, per day
};

Moment momentAt(double day) {
    double aroundSun[2][3], aroundCentre[2][3];
    // ERFA gives the Earth as seen from the Sun and from the barycentre, in au and days. The
    // difference is the Sun's place from the barycentre.
    eraEpv00(ERFA_DJM0, day, aroundSun, aroundCentre);
    Moment moment{};
    for (int i = 0; i < 3; ++i) {
        moment.earth[i] = aroundCentre[0][i] * lightSecondsPerUnit;
        moment.speed[i] = aroundCentre[1][i] * lightSecondsPerUnit;
        moment.sun[i] = (aroundCentre[0][i] - aroundSun[0][i]) * lightSecondsPerUnit;
    }
    return moment;
}

constexpr int firstDay = 50000, rowCount = 20;

/// The header promises more days than there are, and a day that no test asks for has no value.
void writeEphemeris(const std::string& path) {
    FitsTable table("EPHEMERIS", {{"EARTH", "12D"}, {"SUN", "3D"}, {"DIFFERENCE", "1D"}});
    table.key("TSTART", double{firstDay}).key("TSTOP", firstDay + 39.0);
    for (int row = 0; row < rowCount; ++row) {
        constexpr double step = 0.5;
        const double day = firstDay + row;
        const Moment now = momentAt(day), before = momentAt(day - step),
                     later = momentAt(day + step);
        std::vector<double> earth(now.earth, now.earth + 3);
        earth.insert(earth.end(), now.speed, now.speed + 3);
        // Acceleration and its change come from the speeds half a day before and after. With this
        // step the divisors are 1 and 0.25.
        for (int i = 0; i < 3; ++i)
            earth.push_back((later.speed[i] - before.speed[i]) / (2 * step));
        for (int i = 0; i < 3; ++i)
            earth.push_back((later.speed[i] - 2 * now.speed[i] + before.speed[i]) / (step * step));
        table.row({earth, std::vector<double>(now.sun, now.sun + 3), row == 17 ? null : Cell(0.0)});
    }
    writeFits(path, {table});
}

struct Corrected {
    int day = 0, status = 0;
    double fraction = 0;
};

Corrected correct(const FitsUnit& unit, double ra, double dec, int day, double fraction,
                  const std::array<double, 3>& spacecraft = {}) {
    constexpr double degree = std::numbers::pi / 180;
    const double raRadians = ra * degree, decRadians = dec * degree;
    Corrected found;
    qvzbarycen_(&unit.number, nullptr, &raRadians, &decRadians, &day, &fraction, spacecraft.data(),
                &found.day, &found.fraction, &found.status);
    return found;
}

}  // namespace

/// The delays are those of another package with the same Earth, and the Sun's gravitational one.
TEST(Barycentre, IsReachedInTime) {
    const ScratchFolder folder;
    writeEphemeris(folder / "ephemeris");
    const FitsUnit unit(folder / "ephemeris" + "[1]");
    const struct {
        double ra, dec;
        int day;
        double fraction, delay;
    } cases[] = {{83.633, 22.0145, 50003, 0.37, 217.956773683},
                 {83.633, 22.0145, 50007, 0.96, 252.587550867},
                 {83.633, 22.0145, 50014, 0.5, 299.183293649},
                 {250, -36, 50003, 0.37, -288.472228984},
                 {250, -36, 50007, 0.96, -318.138666610},
                 {250, -36, 50014, 0.5, -356.945595474}};
    for (const auto& [ra, dec, day, fraction, delay] : cases) {
        const Corrected found = correct(unit, ra, dec, day, fraction);
        EXPECT_EQ(found.status, 0);
        EXPECT_NEAR((found.day - day + found.fraction - fraction) * 86400, delay, 5e-6) << day;
    }
    // The position is in metres: 299792.458 of them towards the source are a light path of 1 ms.
    const Corrected below = correct(unit, 0, 90, 50003, 0),
                    above = correct(unit, 0, 90, 50003, 0, {0, 0, 299792.458});
    EXPECT_NEAR((above.fraction - below.fraction) * 86400, 1e-3, 1e-6);
    // Only 86.4 s are left of the day and the delay is some 220 s, so the day number has to grow.
    EXPECT_EQ(correct(unit, 83, 22, 50003, 0.999).day, 50004);
    EXPECT_EQ(correct(unit, 83, 22, firstDay - 1, 0).status, 2);
    // The header's range includes this day, but it has no row. The second call shows that the
    // failure is reported again, and the last one that a good day still works afterwards.
    EXPECT_NE(correct(unit, 83, 22, firstDay + rowCount + 2, 0).status, 0);
    EXPECT_NE(correct(unit, 83, 22, firstDay + rowCount + 2, 0).status, 0)
        << "it still isn't there";
    EXPECT_EQ(correct(unit, 83, 22, 50003, 0).status, 0);
}
