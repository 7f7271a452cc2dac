/*
 * Checks how a mean pointing is found from the attitude records that cover the time of the events,
 * along with the date and bit helpers. The fixture sets a span of 100 seconds in start_stop_ and
 * an alignment without rotation, so the pointings written to the file are those expected in
 * aspect_. Its compute() writes the records, opens them, runs nominal_aspect_ and closes the file,
 * so a test can call it repeatedly. The status is not reset between such calls; a test that
 * provokes errors has to clear it itself.
 */
#include "meanaspect.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "libjyv/textunits.h"
#include "missionfiles.h"
#include "stateblocks.h"
#include "testing/captured.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using missionfiles::pointing;
using missionfiles::start;
using testing::HasSubstr;

namespace {

constexpr int attitudeUnit = 35;

class MeanAspect : public testing::Test {
protected:
    MeanAspect() {
        aspect_ = {};
        start_stop_ = {start, start + 100};
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                misalignment_.align[i][j] = misalignment_.align_t[i][j] = i == j;
    }

    void compute(const std::vector<missionfiles::Attitude>& records,
                 const std::string& mode = "MEAN", int sensor = 0) {
        const std::string path = folder / "attitude.fits";
        missionfiles::writeAttitude(path, records, sensor);
        ASSERT_EQ(missionfiles::openAttitude(path, attitudeUnit), 0);
        const int unit = attitudeUnit;
        // 12 and 34 are the pointing a user would give, unlike the ones in the records, so a test
        // can tell which of them was taken.
        const float ra = 12, dec = 34, rate = 0.01F;
        nominal_aspect_(&unit, &listUnit, &ra, &dec, &rate, mode.c_str(), &isVerbose,
                        &writesListing, &excludes, &status, static_cast<int>(mode.size()));
        missionfiles::close(attitudeUnit);
    }

    const ScratchFolder folder;
    int listUnit = 17, isVerbose = 0, writesListing = 0, excludes = 0, status = 0;
};

}  // namespace

TEST_F(MeanAspect, AveragesAcrossZeroAndHalfATurn) {
    // Counted from -0.1, the right ascensions are -0.1, 0.1, 0.3 and 0.5, with mean 0.2 and
    // deviation sqrt(0.2 / 3) = 0.2582. A plain mean across zero would be about 90. The record of
    // four zeros is left out, while the one a second before the start counts here.
    compute({{start - 1, pointing(359.9, 0.5, 179.95)},
             {start + 30, pointing(0.1, -0.2, -179.95)},
             {start + 50, {0, 0, 0, 0}},  // not known
             {start + 60, pointing(0.3, 0.3, 179.95)},
             {start + 99, pointing(0.5, 0.6, -179.95)}});
    EXPECT_EQ(status, 0);
    EXPECT_NEAR(aspect_.mean_ra, 0.2, 1e-4);
    EXPECT_NEAR(aspect_.mean_dec, 0.3, 1e-4);
    EXPECT_NEAR(aspect_.ra_sigma, 0.2582, 1e-4);
    // These figures are those of the last three known rolls: 180.05, 179.95 and 180.05 have the
    // mean 180.0167 and the deviation 0.0577.
    EXPECT_NEAR(aspect_.mean_roll, 180.0167, 0.01);
    EXPECT_NEAR(aspect_.roll_sigma, 0.0577, 0.005);
    EXPECT_EQ(aspect_.nom_ra, aspect_.mean_ra);
    EXPECT_EQ(aspect_.sky_ref_dec, aspect_.mean_dec);
    // The angle is in radians, about 18.2 degrees.
    EXPECT_NEAR(aspect_.z_sun_angle, 0.318, 0.001);  // the Sun stands at 343.5, -7.0 degrees
}

TEST_F(MeanAspect, TakesTheNominalPointingOfItsMode) {
    const struct {
        const char* mode;
        // USER takes the 12 from the call, for the reference too. The key mode, found despite
        // small letters and trailing blanks, copies the 77 that was already there. "Mean" in mixed
        // case changes neither value, while "MEAN" in the test above sets both.
        float nominal, reference;
    } cases[] = {{"USER", 12, 12}, {"key  ", 77, 77}, {"Mean", 77, 0}};
    for (const auto& [mode, nominal, reference] : cases) {
        aspect_ = {};
        aspect_.nom_ra = 77;
        compute({{start, pointing(10, 20, 0)}, {start + 99, pointing(10, 20, 0)}}, mode);
        EXPECT_EQ(aspect_.nom_ra, nominal) << mode;
        EXPECT_EQ(aspect_.sky_ref_ra, reference) << mode;
    }
}

TEST_F(MeanAspect, MayLeaveOutManoeuvres) {
    const std::vector<missionfiles::Attitude> records = {{start, pointing(10, 20, 0)},
                                                         {start + 30, pointing(10, 20, 0)},
                                                         {start + 60, pointing(10, 25, 0)},
                                                         {start + 90, pointing(10, 25, 0)}};
    compute(records);
    EXPECT_NEAR(aspect_.mean_dec, 22.5, 1e-4);
    excludes = isVerbose = 1;
    const std::string said = outputOf([&] { compute(records); });
    // Between 30 and 60 seconds the telescope turns by 5 degrees, or 0.17 per second against the
    // limit of 0.01. The record at 60 is dropped, which leaves (20 + 20 + 25) / 3 and 30 seconds
    // of manoeuvre.
    EXPECT_NEAR(aspect_.mean_dec, 65 / 3., 1e-4);
    EXPECT_THAT(said, HasSubstr(" Total pointing and manuver time (sec) :        60.000000"
                                "        30.000000\n"));
    EXPECT_THAT(said, HasSubstr(" Number of ASPECT records processed =          3\n"));
    // All records say that the satellite turns.
    compute(records, "MEAN", 1 << 11);
    EXPECT_NEAR(aspect_.mean_dec, 25, 1e-4);
}

TEST_F(MeanAspect, NeedsAttitudesForAllOfTheEvents) {
    const auto at = [](double time) {
        return missionfiles::Attitude{start + time, pointing(1, 2, 3)};
    };
    const struct {
        std::vector<missionfiles::Attitude> records;
        // An empty message stands for success: it is found in whatever was printed, and the
        // expected status follows from it. The third and fourth cases differ only in the record at
        // 60 seconds, without which the row with time 0 is an error.
        const char* message;
    } cases[] = {{{at(40), at(100)}, "Event start time preceeds attitude file"},
                 {{at(0), at(60)}, "Event end time is not covered by attitude file"},
                 {{at(0), at(60), {0, {0, 0, 0, 1}}, at(100.5)}, ""},
                 {{at(0), {0, {0, 0, 0, 1}}, at(100.5)}, "Problem with attitude file?"},
                 {{at(-50), at(60), {0, {0, 0, 0, 1}}}, "Event end time is not covered"}};
    for (const auto& [records, message] : cases) {
        // The failure of the case before would otherwise go into the next call.
        status = 0;
        EXPECT_THAT(errorsOf([&] { compute(records); }), HasSubstr(message));
        EXPECT_EQ(status, *message ? 1 : 0) << message;
    }
    // The header promises more than the rows hold, since the last one's attitude isn't known.
    status = 0;
    EXPECT_THAT(errorsOf([&] { compute({at(0), at(60), {start + 99, {0, 0, 0, 0}}}); }),
                HasSubstr("End of attitude file before data end (1)"));
    EXPECT_EQ(status, 1);
}

TEST_F(MeanAspect, ReportsGapsAndMissingTimes) {
    start_stop_.tstop = start + 2000;
    std::string errors;
    const std::string said = outputOf([&] {
        errors = errorsOf([&] {
            // The step from 16 to 1016 seconds is longer than 900, and the message names the time
            // at which the gap begins. The row with time 0 is reported too, but it neither fails
            // the run nor enters the mean.
            compute({{start, pointing(1, 2, 3)},
                     {0, {0, 0, 0, 1}},
                     {start + 16, pointing(1, 2, 3)},
                     {start + 1016, pointing(1, 2, 3)},
                     {start + 1999, pointing(1, 2, 3)}});
        });
    });
    EXPECT_EQ(status, 0);
    EXPECT_THAT(said, HasSubstr("Detected gap > 15min in attitude file: 100000016\n"));
    EXPECT_THAT(errors, HasSubstr("Detected time value of zero in attitude file:"));
    EXPECT_NEAR(aspect_.mean_dec, 2, 1e-4);
}

TEST_F(MeanAspect, WritesAListing) {
    const std::string path = folder / "aspect.txt";
    // The listing is written by unit number, so the unit has to be open beforehand and closed
    // before the text is read.
    ASSERT_EQ(jyv::open(listUnit, path, jyv::Mode::fresh), 0);
    writesListing = 1;
    start_stop_.tstop = start + 50;
    compute({{start, pointing(10, 20, 0)}, {start + 30, pointing(10, 20.5, 0)}});
    jyv::close(listUnit);
    const std::string listing = readText(path);
    EXPECT_THAT(listing,
                testing::StartsWith("LA T RA (J2000 deg):   10.000 DEC:   20.250; START TIME: SC "
                                    "100000000.0000 = UT 1996-03-03 09:46:40\n!\nco on 7\n"));
    // The second angle is 90 less the declination: 90 - 20.5 = 69.5. The first column counts
    // seconds from the start.
    EXPECT_THAT(listing, HasSubstr("\n      30.000000   10.000   69.500   90.000"));
    EXPECT_THAT(listing, testing::EndsWith("    800\n"));
}

TEST(MissionDate, CountsNoLeapSeconds) {
    const struct {
        double time;
        int date[5];
        float second;
    } cases[] = {{0, {1993, 1, 1, 0, 0}, 0},
                 {86399.5, {1993, 1, 1, 23, 59}, 59.5},
                 {99705600, {1996, 2, 29, 0, 0}, 0},
                 {99792000, {1996, 3, 1, 0, 0}, 0},
                 {-1, {1992, 12, 31, 23, 59}, 59}};
    for (const auto& [time, date, expected] : cases) {
        int found[5];
        float second = 0;
        volqtout_(&time, &found[0], &found[1], &found[2], &found[3], &found[4], &second);
        EXPECT_THAT(found, testing::ElementsAreArray(date)) << time;
        EXPECT_NEAR(second, expected, 1e-4);
    }
}

TEST(Bits, AreSetAndRead) {
    int word = 0;
    // Bits 32 and -1 lie outside the word, so setting them must change nothing and reading them
    // gives 0. Bits 0 and 31 together make -2147483648 + 1.
    for (const int n : {0, 31, 32, -1}) {
        setbit_(&word, &n);
        EXPECT_EQ(getbit_(&word, &n), n == 0 || n == 31) << n;
    }
    EXPECT_EQ(word, -2147483647);
}
