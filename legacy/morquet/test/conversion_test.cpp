/*
 * Runs the conversion of event files from end to end and compares the resulting sky positions with
 * those of an independent calculation. Each test writes events, calibration and gain as FITS
 * files, loads them into the library's shared blocks, computes the nominal aspect, converts the
 * events, and updates the header. The finished file is then read back. The order matters, since
 * each step uses what earlier ones left in the shared blocks or open units. Both tests, one for
 * each kind of imager, run at three pointings.
 */
#include <gmock/gmock.h>

#include <numeric>
#include <string>
#include <vector>

#include "headerupdates.h"
#include "linearization.h"
#include "meanaspect.h"
#include "missionfiles.h"
#include "stateblocks.h"
#include "testing/scratchfolder.h"

using missionfiles::start;

namespace {

// The numbers run on from 31 to 34, and each must be free when a test opens its file.
enum Unit { eventUnit = 31, attitudeUnit, calibrationUnit, gainUnit };

struct Source {
    int rawX, rawY;
    /// Where astropy's WCS puts the sky position whose light falls on the raw pixel's centre.
    double x, y;
};

struct Observation {
    const char* name;
    double ra, dec;
    std::vector<double> quaternion;  ///< up to 1 arcmin beside the nominal pointing
    Source gas[2], ccd[2];
};

// Chosen for the places where angles jump: right ascensions on both sides of 0, a roll of half a
// turn and a negative one.
const Observation observations[] = {
    {"at a roll of 35 degrees",
     83.633,
     22.0145,
     {0.151105973148724, 0.538356654239365, 0.818111141362017, -0.134287967049593},
     {{100, 150, 94.449, 141.467}, {170, 90, 178.401, 103.380}},
     {{100, 300, 895.119, 817.521}, {330, 150, 1169.536, 808.455}}},
    {"at a roll of 180 degrees and right ascension 0",
     359.9999,
     -60,
     {0.740060738718396, -0.620729447204756, 0.198288528076025, -0.166393257116694},
     {{100, 150, 160.707, 135.881}, {170, 90, 70.090, 118.886}},
     {{100, 300, 504.662, 335.069}, {330, 150, 274.712, 184.978}}},
    {"at a roll of -120 degrees",
     0.0003,
     5,
     {-0.23096410025982, 0.634852170783507, -0.252272526350861, 0.692803636026252},
     {{100, 150, 153.857, 102.634}, {170, 90, 93.857, 172.630}},
     {{100, 300, 334.655, 590.191}, {330, 150, 89.754, 714.366}}}};

// Lets a failed test show the observation's name instead of its bytes.
void PrintTo(const Observation& observation, std::ostream* stream) { *stream << observation.name; }

// Positions spread evenly over a pixel deviate by 0.29 pixels; the mean of 400 deviates by about
// 0.014, well within the tolerances.
constexpr int eventsOfSource = 400;

/// The mean of a source's events, which are spread over their raw pixel.
double meanOf(const std::vector<double>& values, int source) {
    // Events are stored source by source, so source 1 has rows 400 to 799.
    const auto first = values.begin() + source * eventsOfSource;
    return std::accumulate(first, first + eventsOfSource, 0.) / eventsOfSource;
}

class Conversion : public testing::TestWithParam<Observation> {
protected:
    Conversion() {
        // The second record is the same attitude with the other sign.
        std::vector<double> opposite = GetParam().quaternion;
        for (double& part : opposite) part = -part;
        // 800 events at steps of 0.1 s end at 79.9 s, so they cross the record at 50 s and stay
        // within the last one. Halfway to it, at 20 s, an interpolation that ignored the signs
        // would give zeros.
        missionfiles::writeAttitude(attitude, {{start - 10, GetParam().quaternion},
                                               {start + 50, opposite},
                                               {start + 110, GetParam().quaternion}});
    }
    ~Conversion() override {
        // Also reached when an assertion ends a test early, so that the next one finds the units
        // free. The event unit may have been closed by expectPositions already.
        for (const int each : {eventUnit, attitudeUnit, gainUnit}) missionfiles::close(each);
    }

    void computeAspect() {
        // The blocks start as zeros and the library leaves this scale to its callers, so it is set
        // here as a tool would.
        gain_history_.gain_scale = 1;
        const float unused = 0, rate = 0.01F;
        ASSERT_EQ(missionfiles::openAttitude(attitude, attitudeUnit), 0);
        // The last argument is the length of "KEY". Strings are passed as Fortran does it, with
        // their lengths behind the other arguments.
        nominal_aspect_(&aspectUnit, &no, &unused, &unused, &rate, "KEY", &no, &no, &no, &status,
                        3);
        ASSERT_EQ(status, 0);
    }
    void expectPositions(const Source (&sources)[2], double tolerance) {
        // The columns are read through the file's name, so what was written through the unit has
        // to be on disk first.
        missionfiles::close(eventUnit);
        const std::vector<double> x = readColumn(events, "EVENTS", "X"),
                                  y = readColumn(events, "EVENTS", "Y");
        for (int i = 0; i < 2; ++i) {
            // Pixels count from their edges.
            EXPECT_NEAR(meanOf(x, i), sources[i].x + 0.5, tolerance);
            EXPECT_NEAR(meanOf(y, i), sources[i].y + 0.5, tolerance);
        }
    }

    // Stays ahead of the paths, because members are initialised in the order of their declaration
    // and the paths are built from it.
    const ScratchFolder folder;
    const std::string events = folder / "events.fits", attitude = folder / "attitude.fits",
                      calibration = folder / "calibration.fits", gain = folder / "gain.fits";
    // As long as the 43 that is passed along with it.
    const std::string date = std::string(43, ' ');
    const int unit = eventUnit, aspectUnit = attitudeUnit, no = 0, yes = 1;
    int status = 0, fixedAspect = 0;
};

}  // namespace

TEST_P(Conversion, PutsGasImagerEventsWhereTheirSourcesAre) {
    FitsTable table = missionfiles::gasEvents();
    for (int i = 0; i < 2 * eventsOfSource; ++i) {
        const Source& source = GetParam().gas[i / eventsOfSource];
        // Time steps by 0.1 s. The 300 and the 100 are the values expected again in PI and RTI, so
        // calibration and gain must leave them as they are.
        table.row({start + i * 0.1, 0, 0, 300, 0, 0, 0, source.rawX, source.rawY, 0, 100, 0});
    }
    writeFits(events, {missionfiles::gasEventHeader(GetParam().ra, GetParam().dec), table});
    missionfiles::writeGasCalibration(calibration);
    missionfiles::writeGasGain(gain);
    ASSERT_EQ(missionfiles::openEvents(events, eventUnit), 0);
    ASSERT_EQ(missionfiles::readGasCalibration(calibration, calibrationUnit), 0);
    ASSERT_EQ(missionfiles::readGasGain(gain, gainUnit), 0);
    computeAspect();
    kzh_ele2det_(&unit, &aspectUnit, &fixedAspect, &no, &no, &status);
    ASSERT_EQ(status, 0);
    const std::string name = calibration;
    update_kzh_axis_key_(&unit, name.c_str(), date.c_str(), "", "", &no, &status,
                         static_cast<int>(name.size()), 43, 0, 0);
    update_sky_keywords_(&unit, "", "", "a.fits", "today", &no, &no, &status, 0, 0, 6, 5);
    ASSERT_EQ(status, 0);
    expectPositions(GetParam().gas, 0.3);
    EXPECT_THAT(readColumn(events, "EVENTS", "PI"), testing::Each(300));
    EXPECT_THAT(readColumn(events, "EVENTS", "RTI"), testing::Each(100));
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "TCDLT2")), -0.004083);
    // The middle of pixels 1 to 256.
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "TCRPX2")), 128.5);
}

TEST_P(Conversion, PutsCcdEventsWhereTheirSourcesAre) {
    FitsTable table = missionfiles::ccdEvents();
    for (int i = 0; i < 2 * eventsOfSource; ++i) {
        const Source& source = GetParam().ccd[i / eventsOfSource];
        // The same timing as for the gas imager, so these events cross the attitude record of the
        // opposite sign as well.
        table.row({start + i * 0.1, 0, 0, 300, 0, 0, 0, source.rawX, source.rawY, 1});
    }
    writeFits(events, {missionfiles::ccdEventHeader(GetParam().ra, GetParam().dec), table});
    missionfiles::writeCcdCalibration(calibration);
    missionfiles::writeCcdGain(gain);
    ASSERT_EQ(missionfiles::openEvents(events, eventUnit), 0);
    ASSERT_EQ(missionfiles::readCcdCalibration(calibration, calibrationUnit), 0);
    ASSERT_EQ(missionfiles::readCcdGain(gain, gainUnit), 0);
    computeAspect();
    wqj_ele2det_(&unit, &aspectUnit, &fixedAspect, &no, &status);
    ASSERT_EQ(status, 0);
    update_wqj_axis_key_(&unit, "c.fits", "today", "g.fits", "today", &yes, &status, 6, 5, 6, 5);
    ASSERT_EQ(status, 0);
    expectPositions(GetParam().ccd, 1);
    // Compares a mean, where the gas imager's test asks for 300 in each row.
    EXPECT_NEAR(meanOf(readColumn(events, "EVENTS", "PI"), 0), 300, 0.01);
}

// Three observations for two tests make six runs, each with a folder and files of its own.
INSTANTIATE_TEST_SUITE_P(Pointings, Conversion, testing::ValuesIn(observations));
