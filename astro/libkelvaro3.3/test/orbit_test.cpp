/*
 * Checks how orbital elements are read from text and FITS files and what is computed from them:
 * positions, path numbers and station passes. atSetElement and atSetElement2 load into the shared
 * atElement, which atSatPos then uses, while the functions ending in 3 work on an object of the
 * caller. textSet, OrbitFile and orbitTable produce input files, and plainOrbit fills the elements
 * directly so that expected values can be worked out by hand. Files give angles in degrees, the
 * loaded elements hold radians.
 */
#include <cmath>
#include <string>
#include <vector>

#include "records.h"
#include "testing/commalocale.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

namespace {

constexpr double degree = M_PI / 180, none = 0;

/// One set of a text file, with the epoch at 0 h of a day in January 2010 (MJD 55196 + day).
std::string textSet(int day, double axis, double e, double inclination, double axisRate = 0,
                    double nodeRate = 0, double perigeeRate = 0) {
    std::string text = "1 2010 1 " + std::to_string(day) + " 0 0 0\n";
    // std::to_string writes six decimals, so smaller parts of a value are lost. The 20 is the
    // perigee in degrees, which a test below expects.
    for (const double value :
         {axis, e, inclination, 10., 20., 30., axisRate, nodeRate, perigeeRate, none, none})
        text += std::to_string(value) + " ";
    return text + "\n";
}

// The folder must be declared before the path, since members are initialised in that order and the
// path is built from the folder.
struct OrbitFile {
    ScratchFolder folder;
    std::string path = folder / "orbit";

    explicit OrbitFile(const std::string& text) { writeText(path, text); }
    AtOrbElem3 load(double mjd, int rateFlag = 0) const {
        AtOrbElem3 elements;
        // A marker that shows whether loading writes this field: with flag 0 it is replaced, with
        // flag 1 it stays 7.
        elements.meanMotionRate = 7;
        const CommaLocale callersLocale;
        EXPECT_EQ(atSetElement3(&elements, path.c_str(), mjd, rateFlag), 0);
        return elements;
    }
};

TEST(OrbitElements, RatesFollowFromTheEarthsFlattening) {
    const OrbitFile file(textSet(1, 6928.137, 0.001, 31, -0.01) + textSet(2, 7000, 0.05, 98) +
                         textSet(3, 7000, 0.05, 98, 0, 1.5, 2.5));
    // The axis comes back slightly larger than the 6928.137 of the file, and the heights follow
    // from it: 6933.883 * 0.999 - 6378.137 = 548.812. The axis shrinks by 0.01 km a day, so the
    // mean motion grows by 1.5 * 0.01 / 6933.883 of its 0.0657, or 1.42e-7.
    const AtOrbElem3 low = file.load(55197);
    EXPECT_DOUBLE_EQ(low.semiMajorAxis, 6933.883096395281);
    EXPECT_DOUBLE_EQ(low.meanMotion, 0.06566210253438097);
    EXPECT_DOUBLE_EQ(low.ascNodeRate, -0.11115421022423874);
    EXPECT_DOUBLE_EQ(low.perigeeRate, 0.17391506132818677);
    EXPECT_NEAR(low.perigeeHeight, 548.8122132988865, 1e-9);
    EXPECT_NEAR(low.apogeeHeight, 562.679979491676, 1e-9);
    EXPECT_DOUBLE_EQ(low.meanMotionRate, 1.4204628456000408e-07);
    EXPECT_DOUBLE_EQ(low.perigee, 20 * degree);

    // Beyond 90 degrees of inclination the node drifts eastwards, so its rate changes sign.
    const AtOrbElem3 retrograde = file.load(55198);
    EXPECT_DOUBLE_EQ(retrograde.ascNodeRate, 0.017650809387243425);
    EXPECT_NEAR(retrograde.perigeeRate, -0.05705850287023378, 1e-15);
    EXPECT_EQ(retrograde.meanMotionRate, 0) << "not what an earlier load left";

    // Flag 1 takes the rates of the file, turned into radians, instead of deriving them.
    const AtOrbElem3 given = file.load(55199, 1);
    EXPECT_DOUBLE_EQ(given.ascNodeRate, 1.5 * degree);
    EXPECT_DOUBLE_EQ(given.perigeeRate, 2.5 * degree);
    EXPECT_EQ(given.meanMotionRate, 7);
}

TEST(OrbitElements, TheLatestSetBeforeTheTimeCounts) {
    const std::string first = textSet(1, 7001, 0, 30), second = textSet(2, 7002, 0, 30),
                      third = textSet(4, 7004, 0, 30);
    const OrbitFile inOrder(first + second + third), newestFirst(third + second + first);
    // Before the first epoch the first set serves, and a set counts from its very epoch on. After
    // the last one, the next epoch equals its own.
    const struct {
        double mjd, epoch, next;
    } cases[] = {{50000, 55197, 55198},
                 {55197.5, 55197, 55198},
                 {55198, 55198, 55200},
                 {55199.9, 55198, 55200},
                 {55201, 55200, 55200}};
    for (const OrbitFile* file : {&inOrder, &newestFirst})
        for (const auto& [mjd, epoch, next] : cases) {
            const AtOrbElem3 elements = file->load(mjd);
            double from = 0, to = 0;
            atElementTime3(&elements, &from, &to);
            EXPECT_EQ(from, epoch) << mjd;
            EXPECT_EQ(to, next) << mjd;
            EXPECT_EQ(elements.epoch.day, epoch - 55196);
        }
    // The loader has to clear what CFITSIO noted while it tried the text as a FITS file.
    char left[FLEN_ERRMSG] = "";
    EXPECT_EQ(fits_read_errmsg(left), 0) << "a text is no faulty FITS file: " << left;
}

FitsTable orbitTable(const char* epochFormat = "6J") {
    std::vector<Column> columns{{"EPOCH", epochFormat}};
    for (int i = 2; i <= 14; ++i) columns.push_back({"C" + std::to_string(i), "1D"});
    FitsTable table("ORBIT", columns);
    return table;
}

TEST(OrbitElements, FromFits) {
    const ScratchFolder folder;
    const std::string path = folder / "orbit.fits";
    FitsTable table = orbitTable();
    // A row whose epoch is zero throughout must be skipped, and the rows stand out of order. The
    // axis contains the day, so each set can be told apart.
    const std::vector<double> unfilled(6, 0.), first{2010, 1, 1, 6, 0, 0},
        last{2010, 1, 3, 6, 0, 0};
    for (const auto& epoch : {unfilled, last, first})
        table.row({epoch, 7000 + epoch[2], 0.01, 30, 10, 20, 40, 0, 0.5, 2, 1.5, 2.5, 0, 0});
    writeFits(path, {table});
    ASSERT_EQ(atSetElement2(path.c_str(), 55198, 0), 0);
    EXPECT_EQ(atElement.epochMjd, 55197.25);
    EXPECT_EQ(atElement.epoch.hour, 6);
    EXPECT_NEAR(atElement.semiMajorAxis, 7001, 10);
    EXPECT_EQ(atElement.eccentricityRate, 0.5);
    EXPECT_DOUBLE_EQ(atElement.inclinationRate, 2 * degree);
    // The rates given in the file are expected here although the flag is 0.
    EXPECT_DOUBLE_EQ(atElement.ascNodeRate, 1.5 * degree);
    EXPECT_DOUBLE_EQ(atElement.perigeeRate, 2.5 * degree);

    AtOrbElem3 own;
    ASSERT_EQ(atSetElement3(&own, path.c_str(), 55198, 0), 0);
    EXPECT_EQ(own.nextEpochMjd, 55199.25);
    AtVect position, ownPosition;
    atSatPos(55198.1, &position);
    atSatPos3(&own, 55198.1, &ownPosition);
    // Both loaders and both position functions must agree to the last bit, hence the tolerance 0.
    EXPECT_THAT(ownPosition, VectorNear(position, 0));
}

TEST(OrbitElements, BrokenFilesLeaveTheOldOnes) {
    const std::string set = textSet(1, 7000, 0, 30);
    // Cutting 12 characters removes the last value and the end of the one before, so the set is
    // incomplete.
    const OrbitFile good(set), cut(set.substr(0, set.size() - 12)), empty("");
    ASSERT_EQ(atSetElement(good.path.c_str(), 55198, 0), 0);
    const ScratchFolder folder;
    const std::string noRows = folder / "norows.fits", noTable = folder / "notable.fits",
                      missing = folder / "missing";
    writeFits(noRows, {orbitTable()});
    writeFits(noTable, {});
    const struct {
        std::string path;
        int status, ownStatus;
    } cases[] = {{cut.path, -11, -11},
                 {empty.path, -11, -11},
                 {missing, -10, -10},
                 {noRows, -11, -11},
                 {noTable, -11, END_OF_FILE}};
    for (const auto& [path, status, ownStatus] : cases) {
        AtOrbElem3 own;
        own.epochMjd = 7;
        EXPECT_EQ(atSetElement2(path.c_str(), 55198, 0), status) << path;
        // After each failure the shared elements are still those of the good file, and the
        // caller's own object is untouched.
        EXPECT_EQ(atElement.epochMjd, 55197);
        EXPECT_EQ(atSetElement3(&own, path.c_str(), 55198, 0), ownStatus) << path;
        EXPECT_EQ(own.epochMjd, 7);
    }
}

/// An orbit on which all angles are 0 at MJD 55000.
AtOrbElem3 plainOrbit(double axis, double revolutionsPerDay) {
    AtOrbElem3 elements{};
    elements.epochMjd = 55000;
    elements.semiMajorAxis = axis;
    // Revolutions per day become radians per minute; a day has 1440 minutes.
    elements.meanMotion = revolutionsPerDay * 2 * M_PI / 1440;
    return elements;
}

TEST(SatellitePosition, FollowsTheOrbit) {
    AtOrbElem3 elements = plainOrbit(8000, 10);
    elements.eccentricity = 0.1;
    // With an axis of 8000 and an eccentricity of 0.1, perigee is at 7200 and apogee at 8800. Ten
    // revolutions a day put the apogee half a revolution, 0.05 days, later.
    const struct {
        const char* name;
        double perigee, ascNode, inclination, mjd;
        AtVect position;
    } cases[] = {
        {"perigee", 0, 0, 0, 55000, {7200, 0, 0}},
        {"apogee", 0, 0, 0, 55000.05, {-8800, 0, 0}},
        {"perigee a quarter turn on", 90, 0, 0, 55000, {0, 7200, 0}},
        {"the same, tilted", 90, 0, 30, 55000, {0, 7200 * std::cos(M_PI / 6), 3600}},
        {"with another node", 90, 90, 90, 55000, {0, 0, 7200}},
        {"node and perigee", 45, 45, 0, 55000, {0, 7200, 0}},
    };
    for (const auto& [name, perigee, ascNode, inclination, mjd, expected] : cases) {
        elements.perigee = perigee * degree;
        elements.ascNode = ascNode * degree;
        elements.inclination = inclination * degree;
        AtVect position;
        atSatPos3(&elements, mjd, &position);
        EXPECT_THAT(position, VectorNear(expected, 1e-5)) << name;
    }
    elements = plainOrbit(8000, 10);
    elements.semiMajorAxisRate = -10;
    elements.ascNodeRate = M_PI / 2;
    elements.perigeeRate = M_PI;
    AtVect position;
    // After one day the axis is 7990 and ten full turns are done, so the mean anomaly adds
    // nothing. Node and perigee have moved 90 + 180 = 270 degrees, which points to -y.
    atSatPos3(&elements, 55001, &position);
    EXPECT_THAT(position, VectorNear(AtVect{0, -7990, 0}, 1e-5));
}

TEST(PathNumber, CountsNodesSinceMidnight) {
    AtOrbElem3 elements = plainOrbit(7000, 15);
    elements.meanAnomaly = M_PI;  // the first node comes half a revolution after midnight
    // A revolution takes 0.0667 days, so nodes come at 0.0333, 0.1 and so on, 15 in the day. The
    // last time is 0.00009 s before midnight and must count as the next day.
    const struct {
        double mjd;
        const char* text;
    } cases[] = {{55000.0333, "09061800"}, {55000.0334, "09061801"}, {55000.0999, "09061801"},
                 {55000.1001, "09061802"}, {55000.9999, "09061815"}, {55001 - 1e-9, "09061900"}};
    char text[9];
    for (const auto& [mjd, expected] : cases) {
        EXPECT_EQ(atPathNum3(&elements, mjd, text), 0);
        EXPECT_STREQ(text, expected) << mjd;
    }
    // At 300 revolutions a day about 150 nodes have passed by noon, too many for two digits. The
    // call fails but must still stay within the 9 characters of the buffer.
    elements.meanMotion *= 20;
    EXPECT_EQ(atPathNum3(&elements, 55001.5, text), -3);
    EXPECT_EQ(std::string(text).size(), 8);
}

TEST(PathNumber, StationPassesBelongToTheDayOfTheirRise) {
    // High above the equator and 100 degrees a day faster than the station, which sees the
    // satellite for 1.6 days from the noon of 55000 and again from 55004.1.
    double siderealTime = 0;
    atSidereal(55000, &siderealTime);
    AtOrbElem3 elements = plainOrbit(42164, 1.0027379 + 100. / 360);
    // The satellite rises 79.8 degrees west of longitude 131.08 and gains 50 degrees on the
    // station by noon, so it starts that much further back.
    elements.meanAnomaly = siderealTime + (131.08 - 79.8 - 50) * degree;
    // At 55004.05 the pass that begins at 55004.1 already counts. At 55003.5 there is none, which
    // gives the day of that time and pass 00.
    const struct {
        double mjd;
        const char* text;
    } cases[] = {{55000.2, "0906180100"}, {55000.8, "0906180100"}, {55001.5, "0906180100"},
                 {55002.9, "0906180100"}, {55003.5, "0906210000"}, {55004.05, "0906220100"}};
    char text[11];
    for (const auto& [mjd, expected] : cases) {
        EXPECT_EQ(atPathNumRVD3(&elements, mjd, text), 0);
        EXPECT_STREQ(text, expected) << mjd;
    }
    // One revolution per sidereal day keeps the satellite over longitude 131, so there is no rise
    // to count from.
    elements = plainOrbit(42164, 1.0027379);
    elements.meanAnomaly = siderealTime + 131 * degree;
    EXPECT_EQ(atPathNumRVD3(&elements, 55003.5, text), 0);
    EXPECT_STREQ(text, "0906210000") << "the satellite never sets";
}

}  // namespace
