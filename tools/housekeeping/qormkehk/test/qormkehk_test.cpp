/*
 * Runs the tool on small generated FITS files and compares its table with values worked out
 * independently, mostly from a circular orbit and the ERFA astronomy routines. The fixture writes
 * a full set of inputs that makes a plain run succeed; a test replaces some files or arguments,
 * runs the tool and reads the columns back. Since the helpers read whatever out.fits holds, a run
 * must come before them, and a second run replaces what they see.
 */
#include <erfa.h>
#include <erfam.h>
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <numeric>

#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testdata/earthcalibration.h"
#include "testdata/orbittable.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::Contains;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

constexpr double degree = M_PI / 180;
/// 2016-02-17 00:00:02 UTC, behind the leap second of 2015.
constexpr double start = 67132803;
constexpr double earthRadius = 6378.137;

// Turns mission time into a modified Julian date in UTC. The epoch is day 56658, the start of
// 2014, and the second taken off is the leap second of 2015, so this holds only for later times:
// start gives 56658 + 67132802 / 86400, two seconds past the start of day 57435.
double utcDay(double time) { return 56658 + (time - 1) / 86400; }

void findSun(double mjd, double* direction) {
    double earth[2][3], barycentric[2][3];
    // The routine wants dynamical time, which was about 68.2 s ahead of UTC at the start of 2016.
    // The Earth's place as seen from the Sun, turned round, is the direction to the Sun; it isn't
    // scaled to length 1, which neither angles nor signs mind.
    eraEpv00(ERFA_DJM0, mjd + 68.2 / 86400, earth, barycentric);
    eraSxp(-1, earth[0], direction);
}

class QormkehkTest : public ToolTest {
protected:
    QormkehkTest()
        : ToolTest("qormkehk", {"attfile=attitude.fits", "orbfile=orbit.fits", "outfile=out.fits",
                                "orbcol=POSITION", "orbform=vector", "teldeffile=zrp.teldef",
                                "saafile=saa.fits", "cor2file=cor2.fits", "cor3file=cor3.fits",
                                "leapsecfile=" + leapSecondFile(),
                                "optaxis=800.5,800.5,900.5,800.5,800.5,900.5,0,0", "clobber=yes"}) {
        writeFits(folder / "zrp.teldef", ccdDefinition());
        writeEarthCalibration(folder.path());
        // The orbit reaches 12000 s to both sides of start, far beyond the 600 s of attitude, so
        // that searches for earlier and later passages have data.
        writeFits(folder / "orbit.fits", {orbitTable(orbit, start - 12000, start + 12000, 60)});
        writeAttitude({{start, {80, 20}}, {start + 600, {80, 20}}});
    }
    // RA_OBJ is there to be carried over to the output, whereas DATE-END must be replaced by the
    // end of the table itself.
    void writeAttitude(const std::vector<Attitude>& attitudes) {
        writeFits(
            folder / "attitude.fits",
            {attitudeTable(attitudes).key("RA_OBJ", 80.5).key("DATE-END", "2016-02-17T00:10:02")});
    }
    // A cell may also be null, which makes a row without a time.
    void writeReference(const std::vector<Cell>& times) {
        FitsTable table("EVENTS", {{"TIME", "1D", "s"}});
        for (const Cell& time : times) table.row({time});
        writeFits(folder / "events.fits", {table});
    }
    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "out.fits", "EHK", name);
    }
    std::string key(const std::string& name) const {
        return readKey(folder / "out.fits", "EHK", name).value_or("missing");
    }

    // The orbit file and the expected values come from this same object.
    const CircularOrbit orbit;
};

}  // namespace

TEST_F(QormkehkTest, CoversTheAttitudeFileAndItsMargins) {
    // The attitude ends at start + 600. The margin of 9.5 s makes the table begin at start - 10, a
    // whole second.
    const ProgramResult result = run({"bintime=250", "textend=9.5"});
    ASSERT_EQ(result.status, 0) << result.err;
    // The last row may lie behind the range's end.
    EXPECT_THAT(column("TIME"), ElementsAre(start - 10, start + 240, start + 490, start + 740));
    EXPECT_THAT(column("YYYYMMDD"), ElementsAre(20160216, 20160217, 20160217, 20160217));
    // The time of day is written as one number without leading zeros: 00:04:02 is 402. The first
    // row lies before midnight, hence the other date above.
    EXPECT_THAT(column("HHMMSS"), ElementsAre(235952, 402, 812, 1222));
    EXPECT_EQ(columnNames(folder / "out.fits", "EHK").size(), 69);
    // The two maps have different values, so a mix-up between COR2 and COR3 would show.
    EXPECT_THAT(column("COR2"), Each(DoubleNear(5, 1e-5)));
    EXPECT_THAT(column("COR3"), Each(DoubleNear(7, 1e-5)));
    EXPECT_THAT(column("COR"), Pointwise(DoubleNear(2), column("CORTIME")));
    // For a right ascension of 80, a declination of 20 and roll 0 the angles are 80, 90 - 20 = 70
    // and 90 - 0 = 90.
    for (const auto& [name, angle] : {std::pair{"EULER1", 80}, {"EULER2", 70}, {"EULER3", 90}})
        EXPECT_THAT(column(name), Each(DoubleNear(angle, 1e-5))) << name;
    // The attitude doesn't change, so the mean pointing is that of every row.
    for (const char* name : {"ANG_DIST", "DLT_ROLL"})
        EXPECT_THAT(column(name), Each(DoubleNear(0, 1e-3))) << name;
    EXPECT_EQ(std::stod(key("TSTART")), start - 10);
    EXPECT_EQ(std::stod(key("TSTOP")), start + 740);
    EXPECT_EQ(key("DATE-OBS"), "2016-02-16T23:59:52.000000");
    EXPECT_EQ(key("DATE-END"), "2016-02-17T00:12:22.000000");
    EXPECT_EQ(std::stod(key("RA_OBJ")), 80.5);
    EXPECT_EQ(std::stod(key("TIMEDEL")), 250);
    EXPECT_EQ(key("CREATOR"), "qormkehk");
    EXPECT_EQ(key("RIG3FILE"), "cor3.fits");
}

TEST_F(QormkehkTest, FollowsASlewAcrossTheSky) {
    // The satellite turns about the z axis of the sky; one alignment leaves the axes where they
    // are, the other tilts and turns them.
    std::vector<Attitude> attitudes;
    // The right ascension goes from 300 through 360 to 500, which is 140, so the interpolation has
    // to cope with the step from 360 to 0.
    for (int i = 0; i <= 4; ++i) attitudes.push_back({start + 60 * i, {300 + 50.0 * i, 0, 0}});
    FitsTable table = attitudeTable(attitudes);
    // The nominal pointing is given by keywords here and is far from the slew's own mean, so the
    // differences below show that the keywords are used.
    table.key("RA_NOM", 10.0).key("DEC_NOM", 0.0).key("PA_NOM", 350.0).key("EXTNAME", "SLEW");
    writeFits(folder / "attitude.fits", {table});
    ASSERT_EQ(run({"attext=SLEW"}).status, 0);

    const std::vector<double> ra{300, 350, 40, 90, 140};
    // The second and third axes lie 100 pixels from the first, one in x and one in y. The angle is
    // the arc tangent of that distance over the focal length, 5 / 5600, or about 0.051 degrees.
    const double offset = std::atan(100 * 0.05 / 5600) / degree;
    const auto shifted = [&](double shift) {
        std::vector<double> result = ra;
        for (double& value : result) value += shift;
        return result;
    };
    EXPECT_THAT(column("RA"), Pointwise(DoubleNear(1e-6), ra));
    EXPECT_THAT(column("JV1_RA_PNT"), Pointwise(DoubleNear(1e-6), ra));
    EXPECT_THAT(column("JV1_DEC_PNT"), Each(DoubleNear(0, 1e-6)));
    // A larger x means a smaller right ascension, while a larger y means a larger declination.
    EXPECT_THAT(column("JV2_RA_PNT"), Pointwise(DoubleNear(1e-6), shifted(-offset)));
    EXPECT_THAT(column("ZRP_DEC_PNT"), Each(DoubleNear(offset, 1e-6)));
    // The fourth axis is at (0, 0), so it is 800.5 pixels off in both directions at once.
    const double corner = std::atan(800.5 * 0.05 / 5600);
    EXPECT_THAT(column("QMV_RA_PNT"), Pointwise(DoubleNear(1e-6), shifted(corner / degree)));
    // Away from the centre the offsets in x and y no longer separate: the declination is the arc
    // tangent of tan(corner) * cos(corner), which is sin(corner).
    EXPECT_THAT(column("QMV_DEC_PNT"),
                Each(DoubleNear(-std::atan(std::sin(corner)) / degree, 1e-6)));
    // Differences are in arc minutes and taken the short way round: 300 - 10 = 290 degrees counts
    // as -70, which is -4200.
    EXPECT_THAT(column("DLT_RA"), ElementsAre(-70 * 60, -20 * 60, 30 * 60, 80 * 60, 130 * 60));
    EXPECT_THAT(column("ANG_DIST"), ElementsAre(70 * 60, 20 * 60, 30 * 60, 80 * 60, 130 * 60));
    // A roll of 0 against a nominal 350 is 10 degrees the short way, not -350.
    EXPECT_THAT(column("DLT_ROLL"), Each(DoubleNear(10, 1e-5)));

    // The second part repeats the slew with an alignment that isn't the identity and with a roll
    // offset.
    Definition tilted = ccdDefinition();
    addAlignment(tilted[0], 5, 30).key("ROLLOFF", 12.0);
    writeFits(folder / "zrp.teldef", tilted);
    writeFits(folder / "attitude.fits", {table.key("DEC_NOM", -1.0)});
    ASSERT_EQ(run({"attext=SLEW"}).status, 0);
    // Without this a tool that ignores the alignment could pass, as the checks after it only
    // compare columns with each other.
    EXPECT_GT(std::abs(column("RA")[0] - 300), 1);
    EXPECT_THAT(column("JV1_RA_PNT"), Pointwise(DoubleNear(1e-6), column("RA")));
    EXPECT_THAT(column("JV1_DEC_PNT"), Pointwise(DoubleNear(1e-6), column("DEC")));
    // The attitude stays at declination 0, so a nominal -1 gives one degree, or 60 arc minutes.
    EXPECT_THAT(column("DLT_DEC"), Each(DoubleNear(60, 1e-5)));
    // ROLL and ROLLOFF together are the position angle of FOC's y axis.
    for (size_t i = 0; i < ra.size(); ++i)
        EXPECT_NEAR(
            eraAnp(eraPas(column("RA")[i] * degree, column("DEC")[i] * degree,
                          column("ZRP_RA_PNT")[i] * degree, column("ZRP_DEC_PNT")[i] * degree)) /
                degree,
            std::fmod(column("ROLL")[i] + 12, 360), 1e-6);
}

TEST_F(QormkehkTest, LiesWhereTheOrbitAndTheSunSay) {
    ASSERT_EQ(run({"bintime=100"}).status, 0);
    const std::vector<double> times = column("TIME");
    // 600 s at 100 s per row, with one more for the start.
    ASSERT_EQ(times.size(), 7);
    double pointing[3];
    eraS2c(80 * degree, 20 * degree, pointing);
    for (size_t i = 0; i < times.size(); ++i) {
        const double mjd = utcDay(times[i]);
        std::array<double, 3> position = orbit.position(times[i]);
        double earthFixed[3], longitude, latitude, height;
        double rotation[3][3];
        eraIr(rotation);
        // Turning the sky frame by the Greenwich sidereal time gives the Earth-fixed frame, in
        // which longitude and latitude are measured.
        eraRz(eraGmst82(ERFA_DJM0, mjd), rotation);
        eraRxp(rotation, position.data(), earthFixed);
        // The orbit is in kilometres, but the ellipsoid routine works in metres.
        for (double& coordinate : earthFixed) coordinate *= 1000;
        ASSERT_EQ(eraGc2gd(ERFA_GRS80, earthFixed, &longitude, &latitude, &height), 0);
        EXPECT_NEAR(column("SAT_LON")[i], eraAnp(longitude) / degree, 1e-4);
        EXPECT_NEAR(column("SAT_LAT")[i], latitude / degree, 1e-5);
        EXPECT_NEAR(column("SAT_ALT")[i], height / 1000, 1e-3);

        double sun[3], centre[3];
        findSun(mjd, sun);
        eraSxp(-1, position.data(), centre);
        // The Earth's apparent radius as seen from the satellite. Taking it off the angle to the
        // Earth's centre gives the height above the limb, negative behind the Earth.
        const double radius = std::asin(earthRadius / orbit.radius);
        EXPECT_NEAR(column("SUN_ALT")[i], (eraSepp(sun, centre) - radius) / degree, 0.02);
        EXPECT_NEAR(column("ELV")[i], (eraSepp(pointing, centre) - radius) / degree, 1e-4);
        EXPECT_NEAR(column("ZE_ANG")[i], eraSepp(pointing, centre) / degree, 1e-4);
        // With roll 0 the satellite's y axis points north, and x to the west.
        double north[3];
        // Declination 110 is 20 + 90, across the pole, which gives a vector at right angles to the
        // pointing.
        eraS2c(80 * degree, 110 * degree, north);
        double west[3];
        // The product of the y axis and the pointing, in this order, completes a right-handed
        // frame.
        eraPxp(north, pointing, west);
        EXPECT_NEAR(column("ZE_PHI")[i],
                    eraAnp(std::atan2(eraPdp(centre, north), eraPdp(centre, west))) / degree, 1e-4);
    }
}

TEST_F(QormkehkTest, TellsWhichLimbIsNearAndWhereTheFieldPoints) {
    // 6000 s of attitude take the satellite round much of its orbit, so that the limb near the
    // pointing is lit in some rows and dark in others.
    writeAttitude({{start, {80, 20}}, {start + 6000, {80, 20}}});
    ASSERT_EQ(run({"bintime=300"}).status, 0);
    const std::vector<double> times = column("TIME"), elevation = column("ELV"),
                              day = column("DYE_ELV"), night = column("NTE_ELV"),
                              behind = column("MZELV"), angle = column("ZGMAG_ANG"),
                              phi = column("ZGMAG_PHI");
    double pointing[3], north[3], west[3];
    eraS2c(80 * degree, 20 * degree, pointing);
    eraS2c(80 * degree, 110 * degree, north);
    eraPxp(north, pointing, west);
    const double sine = earthRadius / orbit.radius, cosine = std::sqrt(1 - sine * sine);
    int lit = 0, dark = 0;
    for (size_t i = 0; i < times.size(); ++i) {
        SCOPED_TRACE(i);
        double position[3], sun[3], distance;
        eraPn(orbit.position(times[i]).data(), &distance, position);
        findSun(utcDay(times[i]), sun);
        // Measured from the direction away from the Earth, this is the elevation of the point
        // opposite to the pointing.
        EXPECT_NEAR(behind[i], (eraSepp(pointing, position) - std::asin(sine)) / degree, 1e-4);

        // Only while the pointing is clear of the Earth is there a nearest point on the limb to
        // look for.
        if (elevation[i] > 0) {
            double aside[3], limb[3];  // the limb's nearest point, from the Earth's centre
            // What remains of the pointing without its part along the satellite's position tells
            // to which side of the Earth it leans.
            eraPpsp(pointing, -eraPdp(pointing, position), position, aside);
            eraPn(aside, &distance, aside);
            eraSxp(sine, position, limb);
            // The limb is where the line of sight touches the sphere. On a unit sphere that point
            // has the component radius / distance along the satellite's position and the rest
            // sideways.
            eraPpsp(limb, cosine, aside, limb);
            const bool isLit = eraPdp(limb, sun) > 0;
            ++(isLit ? lit : dark);
            // The near limb has the same elevation as ELV, in the column for its kind; the other
            // kind of limb is further away.
            EXPECT_EQ(isLit ? day[i] : night[i], elevation[i]);
            EXPECT_GT(isLit ? night[i] : day[i], elevation[i]);
        }

        // A dipole is within 20 degrees of the field.
        double pole[3], field[3], told[3];
        // The geomagnetic pole at 80.6 north and 72.7 west, turned with the Earth into sky
        // coordinates.
        eraS2c(eraGmst82(ERFA_DJM0, utcDay(times[i])) - 72.7 * degree, 80.6 * degree, pole);
        // The field of a dipole whose moment points south. Over the magnetic equator the second
        // term vanishes and the field points to the north pole.
        eraPpsp(pole, -3 * eraPdp(pole, position), position, field);
        double inFrame[] = {eraPdp(field, west), eraPdp(field, north), eraPdp(field, pointing)};
        // ZGMAG_ANG counts from the direction against the pointing: 0 becomes a latitude of -90 in
        // the satellite's frame, and 180 becomes 90, along the pointing.
        eraS2c(phi[i] * degree, (angle[i] - 90) * degree, told);
        EXPECT_LT(eraSepp(told, inFrame) / degree, 20);
    }
    // Both kinds of limb have to occur, or half of the checks above would never run.
    EXPECT_GT(lit, 2);
    EXPECT_GT(dark, 2);
}

TEST_F(QormkehkTest, KnowsNoCutOffAtThePoles) {
    const CircularOrbit polar{.inclination = 90};
    writeFits(folder / "orbit.fits", {orbitTable(polar, start - 600, start + 6600, 60)});
    writeAttitude({{start, {80, 20}}, {start + 6000, {80, 20}}});
    ASSERT_EQ(run().status, 0);
    // There the field lines reach too far out to be followed.
    const std::vector<double> rigidity = column("CORTIME"), latitude = column("SAT_LAT");
    // At least one row must really be cut off, or the limits below would prove little.
    EXPECT_THAT(rigidity, Contains(0));
    for (size_t i = 0; i < rigidity.size(); ++i)
        EXPECT_LT(rigidity[i], std::abs(latitude[i]) > 80 ? 0.5 : 17) << latitude[i];
}

TEST_F(QormkehkTest, TellsWhenTheSatellitePassesARegion) {
    writeAttitude({{start, {80, 20}}, {start + 6000, {80, 20}}});
    ASSERT_EQ(run({"bintime=30"}).status, 0);
    // In and out at latitude -20, on the southern half of the orbit.
    const double beyondNode =
        std::asin(std::sin(20 * degree) / std::sin(orbit.inclination * degree));
    // Angles along the orbit from its ascending node; the satellite is south of the equator from
    // 180 to 360. With an inclination of 30 degrees, for example, beyondNode would be about 43.2,
    // and the region would last from 223.2 to 316.8.
    const double entry = 180 + beyondNode / degree, exit = 360 - beyondNode / degree;
    const std::vector<double> times = column("TIME"), inside = column("SAA_JVD1"),
                              since = column("T_SAA_JVD1"), until = column("TN_SAA_JVD1");
    for (size_t i = 0; i < times.size(); ++i) {
        // The satellite is at the ascending node at mission time 0, so time alone gives the angle.
        const double angle = std::fmod(orbit.angularSpeed() * times[i], 360);
        const bool expected = angle > entry && angle < exit;
        ASSERT_EQ(inside[i], expected) << i;
        // The angles travelled since the exit and still to go to the entry, wrapped so that they
        // aren't negative. Over the angular speed they become seconds, and the tolerance of 1 is
        // the step of the search.
        const double from = std::fmod(angle - exit + 360, 360),
                     to = std::fmod(entry - angle + 360, 360);
        EXPECT_NEAR(since[i], expected ? 0 : from / orbit.angularSpeed(), 1) << i;
        EXPECT_NEAR(until[i], expected ? 0 : to / orbit.angularSpeed(), 1) << i;
    }
    // Guards against a run that never meets the region and passes on zeros.
    EXPECT_GT(std::accumulate(inside.begin(), inside.end(), 0.0), 10);
}

TEST_F(QormkehkTest, LooksNoFurtherBackThanTheEpoch) {
    writeAttitude({{0, {80, 20}}, {600, {80, 20}}});
    // The orbit file has data from before the epoch, so it isn't the lack of positions that stops
    // the search.
    writeFits(folder / "orbit.fits", {orbitTable(orbit, -600, 1200, 60)});
    const ProgramResult result = run({"bintime=300"});
    ASSERT_EQ(result.status, 0) << result.err;
    // No passage lies between the epoch and these rows, so the epoch itself stands for the last
    // exit, and the column equals the time.
    EXPECT_THAT(column("T_SAA_QMV"), ElementsAre(0, 300, 600));
    // The margin would make the table begin at -100 s, which is refused instead of cut off.
    EXPECT_THAT(run({"textend=100"}).err, HasSubstr("lies before the epoch of mission time"));
}

TEST_F(QormkehkTest, TakesTheTimesOfAReferenceFile) {
    // The last time goes backwards on purpose. The tool keeps the order of the file and only
    // remarks on it.
    writeReference({start + 5.25, start + 400, start + 100});
    // With a reference file a bintime of 0 is accepted, though it is refused when the rows have to
    // be spaced by it.
    const ProgramResult result = run({"reference=events.fits", "bintime=0"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("TIME"), ElementsAre(start + 5.25, start + 400, start + 100));
    // This message counts rows from 0, so row 2 is the third.
    EXPECT_THAT(result.out, HasSubstr("at row 2 is earlier than time in previous row"));
    EXPECT_EQ(std::stod(key("TSTOP")), start + 100);
}

TEST_F(QormkehkTest, StartsAnewBehindAGap) {
    writeAttitude({{start, {80, 20}}, {start + 6000, {80, 20}}});
    const auto passages = [this](const std::vector<Cell>& times) {
        writeReference(times);
        EXPECT_EQ(run({"reference=events.fits"}).status, 0);
        std::vector<double> last;
        for (const char* name : {"T_DY_NT", "TN_DY_NT", "T_SAA_JVD1", "TN_SAA_JVD1"})
            last.push_back(column(name).back());
        return last;
    };
    // The gap of 5900 s is above the longest that is bridged, so the last row must come out
    // exactly as if it stood alone, without a tolerance.
    EXPECT_EQ(passages({start, start + 5900}), passages({start + 5900}));
}

TEST_F(QormkehkTest, KnowsTheSunsetSoonBehindTheFirstRow) {
    writeAttitude({{start, {80, 20}}, {start + 6000, {80, 20}}});
    ASSERT_EQ(run({"bintime=10"}).status, 0);
    const std::vector<double> times = column("TIME"), elevation = column("SUN_ALT");
    // Ends at the last row before SUN_ALT changes its sign; the 6000 s must contain such a change,
    // or the index would run off the end.
    size_t last = 0;  // of the first rows on the same side of the limb
    while (elevation[last + 1] * elevation[0] > 0) ++last;
    // A straight line between the two rows gives the moment of zero elevation: from 0.4 to -0.2 it
    // is 10 * 0.4 / 0.6, or 6.7 s behind the first of them.
    const double sunset =
        times[last] + 10 * elevation[last] / (elevation[last] - elevation[last + 1]);
    // A table of a single row has nothing to carry over, so the time has to come from a search
    // that starts at the row and finds a change less than a minute away.
    writeReference({sunset - 50});
    ASSERT_EQ(run({"reference=events.fits"}).status, 0);
    EXPECT_THAT(column("TN_DY_NT"), ElementsAre(DoubleNear(50, 1)));
    writeReference({sunset + 50});
    ASSERT_EQ(run({"reference=events.fits"}).status, 0);
    EXPECT_THAT(column("T_DY_NT"), ElementsAre(DoubleNear(50, 1)));
}

TEST_F(QormkehkTest, ReadsEveryFormOfAttitudeAndOrbit) {
    ASSERT_EQ(run().status, 0);
    // Kept from the plain run with quaternions and position vectors, as the next runs overwrite
    // the output.
    const std::vector<double> longitude = column("SAT_LON"), ra = column("RA");
    // The same attitude and orbit are read from other columns. The capital letters in "Euler" and
    // "Components" are deliberate; the case of a format's name doesn't matter.
    for (const std::vector<std::string>& forms :
         {std::vector<std::string>{"attcol=EULER", "attform=Euler", "orbcol=X,Y,Z",
                                   "orbform=Components"},
          {"orbcol=A,E,I,AN,AP,MA", "orbform=keplerian"}}) {
        ASSERT_EQ(run(forms).status, 0);
        EXPECT_THAT(column("SAT_LON"), Pointwise(DoubleNear(1e-4), longitude));
        EXPECT_THAT(column("RA"), Pointwise(DoubleNear(1e-9), ra));
    }
}

TEST_F(QormkehkTest, FindsItsCalibrationFiles) {
    std::filesystem::copy_file(leapSecondFile(), folder / "leapsec.fits");
    // The two rigidity maps are entered under the same kind and differ in the date from which they
    // hold, so the checks on COR2 and COR3 show that each is found.
    const auto database = writeCalibrationDatabase(
        folder.path(), {{"leapsec.fits", "GEN", "INS", "LEAPSECS"},
                        {"cor2.fits", "GEN", "INS", "RIGIDITY", 0, "2004-01-01"},
                        {"cor3.fits", "GEN", "INS", "RIGIDITY", 0, "2016-01-01"},
                        {"saa.fits", "QORVAN", "GEN", "SAA"},
                        {"zrp.teldef", "QORVAN", "ZRP", "TELDEF", 0}});
    // With QUIRN in place of a name the tool takes the file from the calibration database.
    const ProgramResult result = run({"leapsecfile=QUIRN", "cor2file=QUIRN", "cor3file=QUIRN",
                                      "saafile=QUIRN", "teldeffile=QUIRN"},
                                     database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("COR2"), Each(DoubleNear(5, 1e-5)));
    EXPECT_THAT(column("COR3"), Each(DoubleNear(7, 1e-5)));
    EXPECT_THAT(key("TELDEF"), HasSubstr("zrp.teldef"));
}

TEST_F(QormkehkTest, LeavesNoOutputAfterAnError) {
    // The time is missing in the second row, so the first is already written when the run ends.
    // The message counts rows from 1.
    writeReference({start, null});
    writeFits(folder / "empty.fits", {FitsTable("EVENTS", {{"TIME", "1D"}})});
    // Positions end at start + 300, halfway through the attitude.
    writeFits(folder / "short.fits", {orbitTable(orbit, start - 600, start + 300, 60)});
    // Has DATE-OBS but neither part of the epoch, which the tool must ask for by keyword.
    FitsTable attitude("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}});
    attitude.key("DATE-OBS", "2016-02-17");
    writeFits(folder / "noepoch.fits", {attitude.row({start, quaternionOf({80, 20})})});
    // Each case spoils one thing in a set of arguments that would otherwise work. A bintime of
    // 1e-9 would cut the 600 s into 6e+11 steps, and a tstop of 67133999 lies 596 s behind the end
    // of the attitude.
    const struct {
        std::vector<std::string> arguments;
        const char* message;
    } cases[] = {
        {{"bintime=0"}, "bintime must be a positive number"},
        {{"bintime=1e-9"}, "bintime from tstart to tstop would take 6e+11 steps"},
        {{"cor2file=saa.fits"}, "Could not open COR2 file"},
        {{"cor3file=missing.fits"}, "Could not open COR3 file"},
        {{"saafile=orbit.fits"}, "SAA_VERTICES"},
        {{"teldeffile=saa.fits"}, "Could not open TelDef file"},
        {{"attform=QUATERNION"}, "Invalid attitude format specified"},
        {{"attcol=MISSING"}, "Could not open attitude file: there is no column MISSING"},
        {{"attfile=noepoch.fits"}, "keyword MJDREFI of noepoch.fits"},
        {{"orbform=ROUND"}, "Invalid orbit format specified"},
        {{"orbform=components", "orbcol=X,,Y"}, "orbcol must name 3 columns"},
        {{"orbext=MISSING"}, "Could not open orbit file"},
        {{"optaxis=1,2,3"}, "Invalid number of optical axis values for optaxis parameter."},
        {{"tstart=67132803", "tstop=67133999"}, "Specified time range outside bounds of attitude"},
        {{"orbfile=short.fits"}, "not found in orbit file short.fits; choose other times"},
        {{"reference=empty.fits"}, "empty.fits"},
        {{"reference=events.fits"}, "TIME is null in row 2 of the reference file events.fits"},
        {{"outfile=orbit.fits"}, "orbit.fits"},
    };
    for (const auto& [arguments, message] : cases) {
        expectError(arguments, message);
        // The output must be gone even when the error came after it was created.
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
    // The last case names the orbit file as the output too; with clobber=yes it must still be
    // there, with its rows.
    EXPECT_GT(countRows(folder / "orbit.fits", "ORBIT"), 0);
}
