/*
 * Runs tavrend on small FITS files written into a test's folder and compares the columns, keywords
 * and messages that come out with expected ones. The base fixture writes definitions, four events
 * and a constant attitude; the derived one then replaces events and attitude and adds a delta
 * attitude and an orbit. A test changes parameters or files, converts, and reads the output back.
 * Sky positions are compared as directions: one is decoded with the output's own coordinate
 * keywords, the other is computed here from attitude and focal length.
 */
#include <erfa.h>
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <filesystem>
#include <numbers>

#include "kelvaro.h"
#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testdata/missionkeywords.h"
#include "testdata/orbittable.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::Not;
using testing::Optional;

namespace {

// The attitude library works in radians, so angles in degrees are multiplied by degree, and
// distance() divides by arcsecond.
constexpr double degree = std::numbers::pi / 180, arcsecond = degree / 3600;
constexpr int none = -999;  // null, as the columns store it

// The braced lists of the tests and the unpacking in eventTable rely on the order of these fields;
// x and y may be none.
struct Event {
    double time;
    int ccd, segment, x, y;
};

/// Events of the CCD camera in RAW.
FitsTable eventTable(const std::vector<Event>& events) {
    FitsTable table("EVENTS", {{"TIME", "1D", "s"},
                               {"CCD_ID", "1I"},
                               {"SEGMENT", "1B"},
                               {"RAWX", "1I", "", none},
                               {"RAWY", "1I", "", none}});
    addMissionKeywords(table).key("INSTRUME", "ZRP").key("MJD-OBS", 57435.0);
    table.key("RA_NOM", 80.0).key("DEC_NOM", -20.0);
    // The offsets are 0, 100, 200 and 300 for CCDs 0 to 3, so that a RAWY of 520 has a place on
    // CCD 0 but lies beyond ACT on CCD 3.
    for (int ccd = 0; ccd < 4; ++ccd) table.key("WINOFF" + std::to_string(ccd), 100 * ccd);
    for (const auto& [time, ccd, segment, x, y] : events) table.row({time, ccd, segment, x, y});
    return table;
}

/// The direction that a position on the focal plane shows, in mm from its centre.
AtVect directionOf(double x, double y, double focalLength, const Direction& pointing,
                   double tilt = 0, double turn = 0) {
    // The Euler angles turn about z, y and z, so the second is the distance from the pole: the
    // fixture's pointing (80.05, -19.95, 33) becomes 80.05, 109.95 and 57 degrees.
    const AtEuler attitude{pointing.ra * degree, (90 - pointing.dec) * degree,
                           (90 - pointing.roll) * degree};
    const AtEuler alignment{0, tilt * degree, turn * degree};
    AtRotMat toSatellite, toPlane, both, back;
    atEulerToRM(&attitude, &toSatellite);
    atEulerToRM(&alignment, &toPlane);
    // The first matrix is applied first: sky to satellite, then satellite to focal plane. The
    // inverse of the product therefore leads from the plane back to the sky in one step.
    atRMProd(&toSatellite, &toPlane, &both);
    atInvRotMat(&both, &back);
    // x counts the other way than the plane's first axis, hence its sign. The focal length is in
    // mm like x and y, so the unit drops out when the vector is normalized.
    const AtVect inPlane{-x, y, focalLength};
    AtVect direction;
    atRotVect(&back, &inPlane, &direction);
    atNormVect(&direction, &direction);
    return direction;
}

/// The directions of sky positions, by the keywords of their columns.
std::vector<AtVect> readDirections(const std::string& path, const std::string& suffix = "_FLOAT") {
    // CFITSIO's calls do nothing more once status is set, so the one check at the end finds a
    // failure in the reading of keywords as well as in the conversion of positions.
    fitsfile* file = nullptr;
    int status = 0, x = 0, y = 0;
    double value[2], pixel[2], step[2], rotation = 0;
    char type[5] = "";
    fits_open_table(&file, path.c_str(), READONLY, &status);
    // CFITSIO takes the column's name as a pointer to characters that aren't const, hence data();
    // the temporary string lives until the call is over.
    fits_get_colnum(file, CASEINSEN, ("X" + suffix).data(), &x, &status);
    fits_get_colnum(file, CASEINSEN, ("Y" + suffix).data(), &y, &status);
    fits_read_tbl_coord(file, x, y, &value[0], &value[1], &pixel[0], &pixel[1], &step[0], &step[1],
                        &rotation, type, &status);
    fits_close_file(file, &status);
    const std::vector<double> xs = readColumn(path, "EVENTS", "X" + suffix);
    const std::vector<double> ys = readColumn(path, "EVENTS", "Y" + suffix);
    std::vector<AtVect> directions(xs.size());
    for (size_t i = 0; i < xs.size(); ++i) {
        double ra = 0, dec = 0;
        fits_pix_to_world(xs[i], ys[i], value[0], value[1], pixel[0], pixel[1], step[0], step[1],
                          rotation, type, &ra, &dec, &status);
        atPolDegToVect(1, ra, dec, &directions[i]);
    }
    // An ASSERT can't stand in a function that returns a value, so a failure is noted and the
    // directions are returned nevertheless.
    EXPECT_EQ(status, 0);
    return directions;
}

double distance(const AtVect& one, const AtVect& other) {
    double angle = 0;
    atAngDistance(&one, &other, &angle);
    return angle / arcsecond;
}

struct Tavrend : ToolTest {
    // pointing and events have their initializers in the class, so they are ready for this body
    // although they are declared last. The "!" lets a test convert repeatedly to the same output.
    // The attitude covers times 0 to 1000 only, which leaves an event at 5000 without one.
    Tavrend()
        : ToolTest("tavrend", {"infile=in.fits", "outfile=!out.fits", "teldeffile=zrp.teldef",
                               "attfile=att.fits", "randomize=no"}) {
        writeDefinitions(folder.path());
        writeEvents(events);
        writeFits(folder / "att.fits", {attitudeTable({{0, pointing}, {1000, pointing}})});
    }
    void writeEvents(const std::vector<Event>& list) const {
        writeFits(folder / "in.fits", {eventTable(list)});
    }
    /// For runs that must succeed.
    void convert(const std::vector<std::string>& changes = {}) const {
        // A failed ASSERT leaves convert alone, not the test that called it, so the test's later
        // expectations still run and may fail as well.
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << result.err;
    }
    std::vector<double> column(const std::string& name,
                               const std::string& file = "out.fits") const {
        return readColumn(folder / file, "EVENTS", name);
    }

    // This is 0.05 degree off RA_NOM and DEC_NOM in each coordinate. Taking one for the other
    // would shift declinations by 180 arcseconds, far beyond the tolerances.
    const Direction pointing{80.05, -19.95, 33};
    const std::vector<Event> events{
        {10, 0, 0, 17, 520}, {20, 1, 1, 300, 400}, {30, 2, 0, 300, 20}, {40, 3, 0, 319, 0}};
};

// Turning the image must not move an event on the sky, so the expected direction depends on tilt
// and turn but not on roll, ROLLSIGN or ROLLOFF. The aligned case must stay last, since the
// keywords checked after the loop are those of its output.
TEST_F(Tavrend, FindsTheDirectionsOfEvents) {
    const struct {
        const char* what;
        double tilt, turn, rollOffset;
        int rollSign;
        const char* roll;
    } cases[] = {
        {"north up", 0, 0, 0, -1, "roll=0"},
        {"a turned image", 0, 0, 0, -1, "roll=77"},
        {"a telescope at an angle to the satellite", 0.05, 3, 4, 1, "roll=77"},
    };
    for (const auto& [what, tilt, turn, rollOffset, rollSign, roll] : cases) {
        Definition definition = ccdDefinition();
        addAlignment(definition[0], tilt, turn)
            .key("ROLLSIGN", rollSign)
            .key("ROLLOFF", rollOffset);
        writeFits(folder / "aligned.teldef", definition);
        convert({"teldeffile=aligned.teldef", "inclfloatcol=yes", roll});
        // Pixels of 0.05 mm, the axis at (800.5, 800.5) of the focal plane.
        EXPECT_THAT(column("FOCX"), ElementsAre(165, 1147, 487, 1128)) << what;
        EXPECT_THAT(column("FOCY"), ElementsAre(272, 292, 1033, 1113)) << what;
        const std::vector<AtVect> directions = readDirections(folder / "out.fits");
        for (size_t i = 0; i < directions.size(); ++i) {
            // For the first event, FOCX 165 and FOCY 272 give (165 - 800.5) * 0.05 = -31.775 mm
            // and (272 - 800.5) * 0.05 = -26.425 mm. Whole pixels are exact enough, as
            // randomize=no scatters nothing.
            const AtVect expected =
                directionOf((column("FOCX")[i] - 800.5) * 0.05, (column("FOCY")[i] - 800.5) * 0.05,
                            5600, pointing, tilt, turn);
            // A pixel of 0.05 mm at a focal length of 5600 mm spans about 1.84 arcseconds, so the
            // tolerance is less than a hundredth of a pixel.
            EXPECT_LT(distance(directions[i], expected), 0.01) << what << ", event " << i;
        }
    }
    // The angle is the roll of 77 degrees plus the ROLLOFF of 4, with a ROLLSIGN of 1. The 21 in
    // the keywords is the number of a column, so another set of output columns changes their
    // names.
    EXPECT_THAT(readKey(folder / "out.fits", "EVENTS", "TCROT21"), Optional(HasSubstr("81.0")));
    EXPECT_THAT(readKey(folder / "out.fits", "EVENTS", "LONP21"), Optional(HasSubstr("180.0")));
    EXPECT_THAT(readKey(folder / "out.fits", "EVENTS", "EQUINOX"), Optional(HasSubstr("2000.")));
}

// Converts to SKY and back again. The fixed seed makes the random shifts the same in each run.
TEST_F(Tavrend, ComesBackToThePixel) {
    convert({"randomize=yes", "seed=7", "inclfloatskycol=yes"});
    EXPECT_NE(column("X_FLOAT")[0], 0);
    // The column filter drops RAWX and RAWY from the input, so the values found in back.fits must
    // have been computed and can't be copies.
    const std::vector<std::string> down{"infile=out.fits[EVENTS][col -RAWX;-RAWY]",
                                        "outfile=back.fits", "startsys=sky", "stopsys=lowest"};
    // Starting from whole SKY pixels loses the fractions, so the way back may miss the pixel; only
    // null or negative rows are ruled out here.
    convert(down);
    EXPECT_THAT(column("RAWY", "back.fits"), Each(testing::Ge(0)));
    std::vector<std::string> exact = down;
    // With the unrounded positions as the start, the original RAW pixels must come out exactly.
    exact.insert(exact.end(), {"inclfloatcol=yes", "startwithfloat=yes"});
    // back.fits exists from the conversion before, so its name now needs the "!".
    convert(withChanges(exact, {"outfile=!back.fits"}));
    EXPECT_THAT(column("RAWX", "back.fits"), ElementsAre(17, 300, 300, 319));
    EXPECT_THAT(column("RAWY", "back.fits"), ElementsAre(520, 400, 20, 0));
}

TEST_F(Tavrend, ThePixelsReachToTheirEdges) {
    FitsTable table("EVENTS", {{"CCD_ID", "1I"}, {"ACTX_FLOAT", "1D"}, {"ACTY_FLOAT", "1D"}});
    for (const double x : {640.5, 640.51, -18.5}) table.row({1, x, 1.4999999951});
    writeFits(folder / "in.fits", {table});
    convert({"startsys=act", "stopsys=det", "attfile=none", "inclfloatcol=yes",
             "startwithfloat=yes", "jtnull=-1"});
    // The outer two inputs are 659 apart but their pixels only 658: the upper edge is counted to
    // pixel 1300 instead of opening one beyond the range.
    EXPECT_THAT(column("DETX"), ElementsAre(1300, -1, 642)) << "the last one is 1300";
    EXPECT_THAT(column("DETY"), ElementsAre(640, -1, 640));
}

TEST_F(Tavrend, EventsWithoutAPositionAreNull) {
    writeEvents({{10, 0, 0, 17, 520},      // a good one
                 {10, 0, 0, none, 520},    // null in RAW
                 {10, 0, 3, 17, 520},      // no such segment
                 {10, 3, 0, 17, 520},      // beyond ACT with its window's offset
                 {NAN, 0, 0, 17, 520},     // no time
                 {5000, 0, 0, 17, 520},    // no attitude
                 {5000, 0, 0, 18, 520}});  // none at the same time
    const ProgramResult result = run({"jtnull=-1"});
    ASSERT_EQ(result.status, 0) << result.err;
    // The last three rows keep their ACTX, because the way to ACT needs no attitude; they become
    // null only in SKY. Rows two to four are already lost before or at ACT.
    EXPECT_THAT(column("ACTX"), ElementsAre(18, -1, -1, -1, 18, 18, 19));
    EXPECT_THAT(column("X"), ElementsAre(testing::Gt(0), -1, -1, -1, -1, -1, -1));
    // The 3 for the attitude file takes in the row without a time as well as both rows at 5000,
    // whereas the warning on standard error speaks of the latter two.
    EXPECT_THAT(result.out,
                AllOf(HasSubstr("processed successfully: 1\n"),
                      HasSubstr("MULTISEG properties in TelDef table: 1\n"),
                      HasSubstr("with NULL time: 1\n"), HasSubstr("attitude file att.fits: 3\n")));
    EXPECT_THAT(result.err,
                HasSubstr("2 events have no place, as att.fits has no attitude for their times"));
}

/// The imager's RAW positions follow the optical bench, so that two of its steps take attitudes.
struct Aberration : Tavrend {
    // The base fixture's constructor has run before, so this one overwrites its in.fits and
    // att.fits. Attitudes and orbit reach beyond 5000, the latest event time.
    Aberration() {
        FitsTable table("EVENTS",
                        {{"TIME", "1D", "s"}, {"RAWX", "1I", "", none}, {"RAWY", "1I", "", none}});
        addMissionKeywords(table).key("INSTRUME", "JVD1").key("MJD-OBS", earlierDate);
        table.key("RA_NOM", 80.0).key("DEC_NOM", -20.0);
        // The events share one RAW pixel, so differences between their directions come from their
        // times.
        for (const double time : times) table.row({time, 40, 70});
        writeFits(folder / "in.fits", {table});
        // A quaternion holds the half angle: sin(0.01) and cos(0.01) stand for a turn by 0.02
        // radians about the third axis. DESTSYS names the system in which the step with these
        // attitudes ends.
        FitsTable deltas("ATTITUDE", {{"TIME", "1D", "s"}, {"QPARAM", "4D"}});
        addMissionKeywords(deltas).key("DESTSYS", "ACT");
        for (const double time : {0, 10000})
            deltas.row({time, std::vector<double>{0, 0, std::sin(0.01), std::cos(0.01)}});
        writeFits(folder / "delta.fits", {deltas});
        writeFits(folder / "att.fits", {attitudeTable({{0, pointing}, {10000, pointing}})});
        writeFits(folder / "orbit.fits", {orbitTable(orbit, 0, 6000, 60)});
    }
    std::vector<AtVect> directions(const std::vector<std::string>& changes) const {
        convert(withChanges({"teldeffile=jvd1.teldef", "dattfile=delta.fits", "orbfile=orbit.fits",
                             "inclfloatskycol=yes"},
                            changes));
        return readDirections(folder / "out.fits");
    }
    /// The true direction for an apparent one, when the satellite moves with these parts of its
    /// velocity.
    AtVect corrected(const AtVect& apparent, double mjd, int annual, int orbital,
                     double time) const {
        constexpr double lightSpeed = 299792.458, lightDay = 173.1446327;  // km/s, AU/day
        double heliocentric[2][3], barycentric[2][3];
        // The date is given in two parts that are added, the first being the zero point of MJD.
        // The second row of each result is the velocity, in AU per day. Cases without an annual
        // part pass 0 as mjd, which does no harm since annual is 0, too.
        eraEpv00(2400000.5, mjd, heliocentric, barycentric);
        const std::array<double, 3> around = orbit.velocity(time);
        double velocity[3];
        for (int i = 0; i < 3; ++i)
            velocity[i] = annual * barycentric[1][i] / lightDay + orbital * around[i] / lightSpeed;
        // To first order, aberration adds v/c to the unit vector, so subtracting it undoes the
        // shift. The Earth's 30 km/s are about 1e-4 of the speed of light, or 20 arcseconds; the
        // neglected square is about 0.002 arcseconds. The result isn't a unit vector, but only its
        // direction is compared.
        return {apparent.x - velocity[0], apparent.y - velocity[1], apparent.z - velocity[2]};
    }

    // The Earth's velocity turns by about 57 degrees in the 58 days between these dates, so a
    // conversion that takes the wrong one misses the expected direction clearly.
    const double earlierDate = 56600, mjdref = 56658.0007775925925926;
    const std::vector<double> times{100, 100, 2500, 5000};
    const CircularOrbit orbit;
};

// The first file listed for a step keeps it, and a later one causes a warning but no failure.
// att.fits belongs to another step, so it is accepted among the delta files.
TEST_F(Aberration, NeedsOneFileForEachStep) {
    const std::string delta = readText(folder / "delta.fits");
    writeText(folder / "second.fits", delta);
    const ProgramResult result =
        run({"teldeffile=jvd1.teldef", "dattfile=delta.fits,att.fits,second.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.err, HasSubstr("second.fits isn't used, as delta.fits is for the "
                                      "transformation RAW->ACT, too"));
    EXPECT_THAT(result.err, Not(HasSubstr("att.fits isn't used")));
}

TEST_F(Aberration, IsTakenAwayAtTheLastStepAlone) {
    const std::vector<AtVect> apparent = directions({});
    // annual and orbital are 1 for a correction, -1 for an inverted one and 0 for none; mjd is the
    // date at which the Earth's velocity is expected to be taken.
    const struct {
        std::vector<std::string> choice;
        int annual, orbital;
        double mjd;
    } cases[] = {
        {{"annaber=yes"}, 1, 0, earlierDate},
        {{"annaber=invert", "followsun=yes"}, -1, 0, mjdref},
        {{"orbaber=yes"}, 0, 1, 0},
        {{"orbaber=yes", "orbform=components", "orbcol=VX, VY, VZ"}, 0, 1, 0},
        {{"orbaber=yes", "orbform=keplerian", "orbcol=A,E,I,AN,AP,MA"}, 0, 1, 0},
        {{"annaber=yes", "followsun=yes", "orbaber=invert"}, 1, -1, mjdref},
    };
    // The expected value leaves out the event's time with followsun=yes: in 5000 s the Earth's
    // velocity turns by about 0.06 degree, which changes 20 arcseconds by 0.02, still below the
    // tolerance of 0.03.
    for (const auto& [choice, annual, orbital, mjd] : cases) {
        const std::vector<AtVect> found = directions(choice);
        for (size_t i = 0; i < times.size(); ++i)
            EXPECT_LT(distance(found[i], corrected(apparent[i], mjd, annual, orbital, times[i])),
                      0.03)
                << testing::PrintToString(choice) << ", event " << i;
    }
    // These keywords come from the last case, where the orbital correction is inverted and the
    // annual one isn't.
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "INVOABER"), "T");
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "INVABERR"), std::nullopt);
    // Nothing of an earlier conversion stays.
    directions({"infile=out.fits", "outfile=out.fits", "clobber=yes", "annaber=yes"});
    // The input was the earlier output, with INVOABER still T, so F shows that the keyword is
    // written anew even when no orbital correction is asked for.
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "ABERORB"), "F");
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "INVOABER"), "F");
}

// When the attitude file says with ABERRAT that aberration is already corrected, annaber=yes must
// leave the directions as they are. The output then has FOLOWSUN set, although the run doesn't ask
// for it.
TEST_F(Aberration, IsNotTakenAwayTwice) {
    const std::vector<AtVect> apparent = directions({});
    writeFits(folder / "att.fits", {attitudeTable({{0, pointing}, {10000, pointing}})});
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_table(&file, (folder / "att.fits").c_str(), READWRITE, &status);
    fits_update_key_log(file, "ABERRAT", 1, nullptr, &status);
    fits_close_file(file, &status);
    EXPECT_LT(distance(directions({"annaber=yes"})[0], apparent[0]), 0.001);
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "ABERRAT"), "T");
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "FOLOWSUN"), "T");
}

// Up to ACT only the delta attitude is needed, so attfile=none is no error here. The turn moves x
// by about 0.13 RAW pixel, 0.02 times the 6.5 by which y is off the centre.
TEST_F(Aberration, TakesDeltaAttitudesAlone) {
    for (const char* attitudes : {"attfile=none", "attfile=att.fits"}) {
        convert({"teldeffile=jvd1.teldef", "stopsys=act", attitudes, "dattfile=delta.fits"});
        // The turn by 0.02 radians takes RAW's (40, 70) around its centre, (63.5, 63.5).
        EXPECT_THAT(column("ACTX"), Each(testing::AnyOf(105, 106)));
        EXPECT_THAT(readKey(folder / "out.fits", "EVENTS", "RA_NOM"), Optional(HasSubstr("80.")))
            << "SKY isn't reached";
    }
}

TEST_F(Aberration, WithoutAVelocityThereIsNoPosition) {
    // The orbit covers 2000 to 3000, so of the event times 100, 100, 2500 and 5000 only the third
    // has a velocity. ACTX stays good for all four, as aberration enters at the last step.
    writeFits(folder / "orbit.fits", {orbitTable(orbit, 2000, 3000, 60)});
    directions({"orbaber=yes"});
    EXPECT_THAT(column("ACTX"), Each(testing::Gt(0)));
    EXPECT_THAT(column("X"),
                ElementsAre(testing::Lt(0), testing::Lt(0), testing::Gt(0), testing::Lt(0)));
}

// ra and dec take effect only when SKY is reached. The second run writes the new RA_NOM with six
// decimals, so 80.1234567 becomes 80.123457.
TEST_F(Tavrend, KeepsThePointingOfSkyCoordinatesThatItDoesNotChange) {
    convert({"stopsys=det", "ra=1", "dec=2", "blankcol=yes"});
    EXPECT_THAT(readKey(folder / "out.fits", "EVENTS", "RA_NOM"), Optional(HasSubstr("80.")));
    EXPECT_EQ(column("X"), std::vector<double>(4, -2147483648)) << "blanked";
    convert({"stopsys=sky", "ra=80.1234567", "dec=-20"});
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "RA_NOM"), "80.123457");
}

TEST_F(Tavrend, GivesColumnsTheirNullValues) {
    // FOCX is the third column, hence TZERO3. The DETX of -1000 lies outside the detector, so each
    // successful conversion must put a null into FOCX.
    const auto write = [this](const Column& column, std::optional<int> zero) {
        FitsTable table("EVENTS", {{"DETX", "1I"}, {"DETY", "1I"}, column});
        if (zero) table.key("TZERO3", *zero);
        table.row({-1000, 20, 0});  // outside
        writeFits(folder / "in.fits", {table});
    };
    const std::vector<std::string> toAct{"startsys=det", "stopsys=foc", "attfile=none"};
    const auto convertWith = [&](const char* choice) {
        std::vector<std::string> changes = toAct;
        changes.push_back(choice);
        return run(changes);
    };
    // The null is stored before the zero point is added: -1 + 32768 reads as 32767. This zero
    // point marks unsigned columns, for which uitnull holds instead of itnull; with 10, itnull
    // gives -1 + 10 = 9.
    write({"FOCX", "1I"}, 32768);
    ASSERT_EQ(convertWith("uitnull=-1").status, 0);
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "TNULL3"), "-1");
    EXPECT_THAT(column("FOCX"), ElementsAre(32767));
    write({"FOCX", "1I"}, 10);
    ASSERT_EQ(convertWith("itnull=-1").status, 0);
    EXPECT_THAT(column("FOCX"), ElementsAre(9));
    // A null value that the column already has takes precedence over itnull.
    write({"FOCX", "1I", "", 7}, {});
    ASSERT_EQ(convertWith("itnull=-1").status, 0);
    EXPECT_THAT(column("FOCX"), ElementsAre(7));
    // 40000 doesn't fit a 16-bit column, which ends at 32767, so the run must report it.
    write({"FOCX", "1I"}, {});
    EXPECT_THAT(convertWith("itnull=40000").err, HasSubstr("Attempt to set null value 40000"));
}

TEST_F(Tavrend, SaysWhatIsWrong) {
    writeFits(folder / "orbit.fits", {orbitTable({}, 0, 6000, 60)});
    writeFits(folder / "untimed.fits", {eventTable({{NAN, 0, 0, 17, 520}})});
    // TSCAL4 belongs to RAWX, the fourth column, and makes its values fractional; TUNIT1 below
    // replaces the unit of TIME.
    writeFits(folder / "halves.fits", {eventTable(events).key("TSCAL4", 0.5)});
    writeFits(folder / "days.fits", {eventTable(events).key("TUNIT1", "d")});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "Infile none.fits cannot be found."},
        {{"outfile=!att.fits"}, "att.fits is named by the parameters outfile and attfile"},
        {{"infileext=HITS"}, "HITS"},
        {{"teldeffile=none.teldef"}, "reading the TelDef file none.teldef"},
        {{"startsys=DOT"},
         "startsys 'DOT' not recognized.\nValid coordinate system names for "
         "QORVAN ZRP: LOWEST HIGHEST RAW ACT DET FOC SKY"},
        {{"stopsys=lowest"}, "Will not convert from LOWEST to lowest coordinate system."},
        {{"attfile=none"}, "No compatible attitude file found for transformation FOC->SKY."},
        {{"attfile=none", "dattfile=att.fits"}, "FOC->SKY, in att.fits, must be given as attfile"},
        {{"attcol=Q"}, "Cannot initialize the attitude file att.fits"},
        {{"randomize=yes", "randsys=highest"}, "must be applied before the final"},
        {{"randomize=yes", "teldeffile=plain.teldef"}, "names no system to randomize in"},
        {{"annaber=maybe"}, "Invalid input value of annaber:  maybe"},
        {{"orbaber=yes"}, "requested but no orbit file specified"},
        {{"orbaber=yes", "orbfile=orbit.fits", "orbform=keplerian", "orbcol=A,E,I,AN,AP"},
         "Column name number 6 cannot be found"},
        {{"orbaber=yes", "orbfile=orbit.fits", "orbcol=V"},
         "Orbit file orbit.fits could not be opened."},
        {{"inclfloatcol=yes", "floatcolsuffix="}, "floatcolsuffix cannot be blank"},
        {{"startsys=det"}, "Input column DETX not found in the event extension."},
        {{"infile=untimed.fits"}, "no row of untimed.fits has a TIME"},
        {{"infile=halves.fits"}, "Column RAWX of the input event extension must have an integer"},
        {{"infile=days.fits"}, "days.fits: TIME must be in s, not d"},
        {{"timecol=CLOCK"}, "Input column CLOCK not found in the event extension."},
    };
    Definition plain = ccdDefinition();
    plain[0].key("RANDSYS", "NONE");
    writeFits(folder / "plain.teldef", plain);
    // The default outfile has a "!" and may replace this text, so finding it unchanged after the
    // loop shows that failed runs don't touch an existing output.
    writeText(folder / "out.fits", "old");
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(readText(folder / "out.fits"), "old");
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits.tmp"));
}

TEST_F(Tavrend, TakesTheDefinitionOfTheCalibrationDatabase) {
    const auto environment =
        writeCalibrationDatabase(folder.path(), {{"qmv.teldef", "QORVAN", "QMV", "TELDEF", 0},
                                                 {"zrp.teldef", "QORVAN", "ZRP", "TELDEF", 0}});
    // The program is started directly, because the fixture's parameters name a teldeffile, which
    // would leave nothing to look up. INSTRUME in the events must lead to the ZRP entry, not the
    // QMV one.
    const ProgramResult result = runProgram(
        "tavrend", folder.path(),
        {"infile=in.fits", "outfile=out.fits", "stopsys=det", "attfile=none"}, environment);
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("zrp.teldef'"));
}

/// Numbered pixels have no coordinates of their own.
TEST_F(Tavrend, PixelsOfTheCalorimeterLieWhereTheirCornersAre) {
    FitsTable table("EVENTS", {{"PIXEL", "1B"}});
    // 0 and 35 are the first and last pixel; 36 has no corners and becomes null.
    for (const int pixel : {0, 35, 36}) table.row({pixel});
    writeFits(folder / "in.fits", {table});
    convert({"teldeffile=qmv.teldef", "stopsys=act", "attfile=none"});
    EXPECT_THAT(column("ACTX"), ElementsAre(2, 7, -2147483648));
    EXPECT_THAT(columnNames(folder / "out.fits", "EVENTS"), ElementsAre("PIXEL", "ACTX", "ACTY"));
    convert({"infile=out.fits", "outfile=down.fits", "teldeffile=qmv.teldef", "startsys=act",
             "stopsys=raw", "attfile=none"});
    EXPECT_THAT(column("PIXEL", "down.fits"), ElementsAre(0, 35, 36));
}

}  // namespace
