/*
 * Runs the tool on small files that the fixture writes and compares the corrected attitudes, the
 * keywords and the messages with what is expected. The expected directions come from the test
 * data's own model of how a moving observer sees a position, or from the correction of another
 * column. Some tests write a new file, others correct att.fits in place several times, where the
 * order of the runs matters because the keywords of one decide about the next.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testdata/orbittable.h"
#include "testdata/seenposition.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

struct Molvaret : ToolTest {
    Molvaret()
        : ToolTest("molvaret", {"infile=att.fits", "outfile=!out.fits", "orbfile=orbit.fits",
                                "alignfile=STANDARD"}) {
        FitsTable table = attitudeTable({{start, pointing}, {start + 900, pointing}});
        // The null row lies 100 s behind the end of the orbit. It is left out before the velocity
        // is looked for, so that runs with the orbital correction don't depend on an orbit there.
        table.row({start + 1000, std::vector<double>(4), std::vector<double>{NAN, 0, 0},
                   std::vector<double>{0, NAN, 0}});
        writeFits(folder / "att.fits", {table});
        writeFits(folder / "orbit.fits", {orbitTable(orbit, start, start + 900, 60)});
        writeFits(folder / "align.fits", {alignmentHeader(0.3, 20)});
    }
    void correct(const std::vector<std::string>& changes = {}) const {
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << result.err;
    }
    /// For the annual and the orbital aberration of att.fits, T, F or, if inverted, -.
    std::string corrections() const {
        // A key that is missing gives no T and so counts as false.
        const auto has = [this](const char* key) {
            return readKey(folder / "att.fits", "ATTITUDE", key) == "T";
        };
        // The inverted keyword is asked first, since ABERRAT or ABERORB is true for an inverted
        // correction too.
        return {has("INVABERR")  ? '-'
                : has("ABERRAT") ? 'T'
                                 : 'F',
                has("INVOABER")  ? '-'
                : has("ABERORB") ? 'T'
                                 : 'F'};
    }
    std::vector<double> output(const std::string& column) const {
        return readColumn(folder / "out.fits", "ATTITUDE", column);
    }

    const double start = 7654321.1;
    const Direction pointing{80, -20, 33};
    const CircularOrbit orbit;
};

TEST_F(Molvaret, FindsWhereTheTelescopePoints) {
    // In a quarter of a year the velocity of the Earth turns by about a right angle, so that a
    // tool that ignored TIMEZERO would miss the expected direction by far.
    const double zero = 7776000;  // 90 days
    writeFits(folder / "att.fits",
              {attitudeTable({{start, pointing}, {start + 900, pointing}}).key("TIMEZERO", zero)});
    writeFits(folder / "orbit.fits",
              {orbitTable(orbit, start, start + 900, 60).key("TIMEZERO", zero)});
    correct({"attcol=pointing", "attform=pointing", "orbaber=yes"});
    const std::vector<double> found = output("POINTING");
    for (const int row : {0, 1}) {
        const double time = start + 900 * row;
        const Position position{found[3 * row], found[3 * row + 1]};
        const Motion motion{56658 + (zero + time) / 86400, 1, orbit.velocity(time)};
        // The corrected position, as seen from the moving satellite, has to fall on the pointing
        // of the input. The next check makes sure that it has moved at all, which a tool that only
        // copies would fail.
        EXPECT_LT(distance(seenFrom(motion, position), {pointing.ra, pointing.dec}), 0.05) << row;
        EXPECT_GT(distance(position, {pointing.ra, pointing.dec}), 5) << row;
        // The column is a pointing already, so that the roll goes through no quaternion and comes
        // out exactly equal.
        EXPECT_EQ(found[3 * row + 2], pointing.roll);
    }
    EXPECT_EQ(readKey(folder / "out.fits", "ATTITUDE", "ABERORB"), "T");
    // Nothing was inverted and the input has no such keyword, so that none may be added.
    EXPECT_EQ(readKey(folder / "out.fits", "ATTITUDE", "INVABERR"), std::nullopt);
}

/// The telescope may look at an angle from the satellite, so that its attitude changes otherwise.
TEST_F(Molvaret, CorrectsEveryFormAlike) {
    correct({"attcol=POINTING", "attform=POINTING"});
    const std::vector<double> pointings = output("POINTING");
    correct();
    // The pointing that the first run found goes into a new table, which gives the quaternion and
    // the Euler angles of the same attitude. The runs on those columns have to find these values.
    writeFits(folder / "corrected.fits",
              {attitudeTable({{start, {pointings[0], pointings[1], pointings[2]}}})});
    const auto expected = [this](const char* column) {
        return readColumn(folder / "corrected.fits", "ATTITUDE", column);
    };
    // The output has three rows and the expected table one, so that only the numbers of the first
    // row are compared.
    const auto first = [](std::vector<double> values, size_t count) {
        values.resize(count);
        return values;
    };
    EXPECT_THAT(first(output("QPARAM"), 4), Pointwise(DoubleNear(1e-12), expected("QPARAM")));
    correct({"attcol=EULER", "attform=EULER"});
    EXPECT_THAT(first(output("EULER"), 3), Pointwise(DoubleNear(1e-9), expected("EULER")));
}

TEST_F(Molvaret, ANullAttitudeStaysNull) {
    correct();
    const std::vector<double> q = output("QPARAM");
    // The third row begins behind two quaternions of 4 numbers, at 8.
    EXPECT_THAT(std::vector(q.begin() + 8, q.end()), ElementsAre(0, 0, 0, 0));
    correct({"attcol=EULER", "attform=EULER"});
    // Behind two rows of 3 angles the third begins at 6, where the input has its NAN.
    EXPECT_TRUE(std::isnan(output("EULER")[6]));
}

TEST_F(Molvaret, UndoesACorrectionInTheSameFile) {
    const std::vector<double> original = readColumn(folder / "att.fits", "ATTITUDE", "QPARAM");
    const std::vector<std::string> inPlace{"outfile=att.fits", "clobber=yes", "orbaber=yes",
                                           "alignfile=align.fits"};
    correct(inPlace);
    const std::vector<double> corrected = readColumn(folder / "att.fits", "ATTITUDE", "QPARAM");
    EXPECT_THAT(readColumn(folder / "att.fits", "ATTITUDE", "QPARAM_OLD"), original);
    // The second run inverts both corrections. It starts from the corrected attitudes, which
    // therefore replace the original ones in QPARAM_OLD.
    correct(withChanges(inPlace, {"annaber=invert", "orbaber=invert"}));
    EXPECT_THAT(readColumn(folder / "att.fits", "ATTITUDE", "QPARAM"),
                Pointwise(DoubleNear(1e-7), original));
    EXPECT_THAT(readColumn(folder / "att.fits", "ATTITUDE", "QPARAM_OLD"), corrected);
    // The second run has used the old column again instead of inserting another.
    EXPECT_THAT(columnNames(folder / "att.fits", "ATTITUDE"),
                ElementsAre("TIME", "QPARAM", "QPARAM_OLD", "EULER", "POINTING"));
    EXPECT_EQ(corrections(), "FF");
    // The keywords are false again, so that the same correction isn't refused as a repetition.
    correct(inPlace);
    EXPECT_EQ(corrections(), "TT");
}

TEST_F(Molvaret, TellsWhatIsInTheAttitudes) {
    // The runs follow one another on the same file, so that each result rests on the one before.
    // The annual state goes from T by invert to F and by another invert to -, and a yes brings it
    // back to F. A no leaves the state as it was.
    const struct {
        const char *annual, *orbital, *expected;
    } runs[] = {
        {"no", "no", "FF"},     {"yes", "no", "TF"},     {"no", "yes", "TT"},
        {"invert", "no", "FT"}, {"invert", "no", "-T"},  {"no", "invert", "-F"},
        {"yes", "no", "FF"},    {"yes", "invert", "T-"},
    };
    for (const auto& [annual, orbital, expected] : runs) {
        correct({"outfile=att.fits", "clobber=yes", std::string("annaber=") + annual,
                 std::string("orbaber=") + orbital});
        EXPECT_EQ(corrections(), expected);
    }
    // Another column hasn't been corrected yet.
    correct({"infile=att.fits", "attcol=EULER", "attform=EULER"});
    // This run is on the quaternions again, whose annual correction is in att.fits already. The
    // old column of the quaternions exists, so that the keywords are believed.
    expectError({"outfile=!twice.fits"}, "att.fits have such a correction already");
}

TEST_F(Molvaret, ListsVelocitiesInDebugMode) {
    // Even without a correction the table is written. The satellite's speed is then 0, while the
    // velocity of the Earth, nearly 30 km/s, is listed all the same.
    const std::string out = run({"debug=yes", "annaber=no", "orbaber=no"}).out;
    EXPECT_THAT(out, HasSubstr("  VTOTZ      VEARTH     VEARTHX"));
    EXPECT_THAT(out,
                HasSubstr("7654321.100000    0.00000    0.00000    0.00000    0.00000   29.8"));
}

TEST_F(Molvaret, SaysWhatIsWrong) {
    // This orbit ends 500 s after the start, so that the second attitude, at 900 s, has no
    // velocity. Its time is the 7655221.1 of the last message.
    writeFits(folder / "early.fits", {orbitTable(orbit, start - 100, start + 500, 60)});
    writeFits(folder / "other.fits",
              {orbitTable(orbit, start, start + 900, 60).key("MJDREFF", 7.7759e-04)});
    writeFits(folder / "shifted.fits",
              {orbitTable(orbit, start, start + 900, 60).key("TIMEZERO", 100)});
    // The third column of the table is EULER, whose unit has to be deg.
    writeFits(folder / "radians.fits", {attitudeTable({{start, pointing}}).key("TUNIT3", "rad")});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "Infile none.fits cannot be found."},
        {{"outfile=out.fits"}, "Output file out.fits already exists, and clobber is disabled."},
        {{"outfile=!orbit.fits"}, "orbit.fits is named by the parameters outfile and orbfile"},
        {{"outfile=!att.fits"}, "they refer to the same file and clobber is disabled."},
        {{"attext=POINTINGS"}, "POINTINGS"},
        {{"attcol=Q"}, "Could not find attitude column name Q."},
        {{"attform=MATRIX"}, "Attitude format must be QUAT, EULER, or POINTING."},
        {{"attcol=EULER"}, "Format of attitude quaternion column is not 4D."},
        {{"attform=EULER"}, "Format of attitude Euler angle column is not 3D."},
        {{"alignfile=none.fits"}, "Could not read alignment file none.fits."},
        {{"orbaber=yes", "orbfile=none"}, "requested but no orbit file specified."},
        {{"orbaber=yes", "orbfile=other.fits"}, "not equal in attitude and orbit files."},
        {{"orbaber=yes", "orbfile=shifted.fits"}, "the times in shifted.fits"},
        {{"infile=radians.fits", "attcol=EULER", "attform=EULER"}, "EULER must be in deg, not rad"},
        {{"orbaber=yes", "orbfile=early.fits"},
         "Orbit file early.fits has no velocity at the time 7655221.1"},
    };
    // The file must exist for the case without clobber. It also shows that the failing runs, which
    // may overwrite it, leave its content alone.
    writeText(folder / "out.fits", "old");
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(readText(folder / "out.fits"), "old");
    // A run that fails halfway must not leave its temporary file behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits.tmp"));
}

}  // namespace
