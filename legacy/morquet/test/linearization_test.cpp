/*
 * Checks the conversion of raw event positions into detector and sky coordinates, for the gas and
 * the CCD detectors. Most tests write an event file and perhaps an attitude file into a scratch
 * folder, open both under fixed unit numbers, run the conversion and read the changed columns back
 * from disk. Settings and results also travel through global blocks such as aspect_ and
 * operation_mode_, which the fixture clears before each of its tests. An attitude file has to be
 * opened before the conversion, since its unit number is what tells the conversion that there is
 * one.
 */
#include "linearization.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "missionfiles.h"
#include "stateblocks.h"
#include "testing/captured.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using missionfiles::start;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr int eventUnit = 31, attitudeUnit = 32, calibrationUnit = 33;

/// The alignment turns the telescope by 10 degrees about its axis.
std::vector<double> pointing(double ra, double dec, double roll) {
    // Taking the 10 degrees off here lets the tests name the roll they expect in the results: 35
    // is written to the file as 25.
    return missionfiles::pointing(ra, dec, roll - 10);
}

class Linearization : public testing::Test {
protected:
    Linearization() {
        aspect_ = {};
        operation_mode_ = {};
        missionfiles::writeGasCalibration(calibration);
        // A single gain entry that lasts from 0 to twice the start time covers the time of each
        // event used here.
        gain_history_.n_entries = 1;
        gain_history_.fe55_peak[0] = 0;
        gain_history_time_.entry_time[0] = 0;
        gain_history_time_.entry_stop[0] = 2 * start;
    }
    ~Linearization() override {
        // A failed ASSERT in a helper returns before its own close, so both units are closed here
        // again.
        for (const int each : {eventUnit, attitudeUnit}) missionfiles::close(each);
    }

    /// Events at a raw position with these times; converts them and closes their file.
    void convertGasEvents(const std::vector<double>& times, int rawX = 128, int rawBins = 256) {
        FitsTable table = missionfiles::gasEvents(rawBins);
        for (const double time : times)
            table.row({time, 7, 7, 300, 7, 7, 7, rawX, rawX, 0, 100, 7});
        writeFits(events, {missionfiles::gasEventHeader(40, 20), table});
        ASSERT_EQ(missionfiles::openEvents(events, eventUnit), 0);
        ASSERT_EQ(missionfiles::readGasCalibration(calibration, calibrationUnit), 0);
        // The same 40 and 20 stand in the file's header. A telescope pointing there brings an
        // event from the middle of the detector to the middle of the sky image, near pixel 129.
        aspect_.sky_ref_ra = 40;
        aspect_.sky_ref_dec = 20;
        const int unit = eventUnit;
        kzh_ele2det_(&unit, &attitude, &fixedAspect, &checksField, &isVerbose, &status);
        // The columns are read back by file name, so the file has to be closed first.
        missionfiles::close(eventUnit);
    }
    void openAttitude(const std::vector<missionfiles::Attitude>& records) {
        const std::string path = folder / "attitude.fits";
        missionfiles::writeAttitude(path, records);
        ASSERT_EQ(missionfiles::openAttitude(path, attitudeUnit), 0);
        // Set only once the file is open; the initial 0 stands for no attitude file.
        attitude = attitudeUnit;
    }
    std::vector<double> column(const char* name) const {
        return readColumn(events, "EVENTS", name);
    }

    // Has to stay ahead of the paths, because members are initialised in the order of their
    // declaration and both paths are built from it.
    const ScratchFolder folder;
    const std::string events = folder / "events.fits", calibration = folder / "calibration.fits";
    int attitude = 0, fixedAspect = 0, checksField = 0, isVerbose = 0, status = 0;
};

}  // namespace

TEST_F(Linearization, WithoutAttitudesChangesOnlyPi) {
    convertGasEvents({start, start + 1});
    EXPECT_EQ(status, 0);
    // The flag went in as 0, so the conversion itself falls back to a fixed aspect.
    EXPECT_EQ(fixedAspect, 1);
    EXPECT_THAT(column("PI"), Each(0));
    for (const char* name : {"X", "Y", "DETX", "DETY", "RTI"})
        EXPECT_THAT(column(name), Each(7)) << name;
}

TEST_F(Linearization, FindsTheMeanPointingAndItsSpread) {
    // The telescope moves by 0.02 degrees in declination, at right ascension 40.05.
    std::vector<missionfiles::Attitude> records;
    for (const int i : {0, 1})
        records.push_back({start + 100 * i, pointing(40.05, 20 + 0.02 * i, 35)});
    openAttitude(records);
    std::vector<double> times;
    // One event in the middle of each second samples the drift evenly. An even spread over 0.02
    // degrees has a standard deviation of 0.02 / sqrt(12) = 0.0058.
    for (int i = 0; i < 100; ++i) times.push_back(start + i + 0.5);
    convertGasEvents(times);
    EXPECT_EQ(status, 0);
    // Without up to 20 arcsec of aberration.
    EXPECT_NEAR(aspect_.bin_mean_ra, 40.05, 0.007);
    EXPECT_NEAR(aspect_.bin_mean_dec, 20.01, 0.007);
    EXPECT_NEAR(aspect_.bin_mean_roll, 35, 0.01);
    EXPECT_NEAR(aspect_.dec_sigma, 0.02 / std::sqrt(12), 1e-4);
    EXPECT_NEAR(aspect_.ra_sigma, 0, 1e-4);
}

TEST_F(Linearization, AveragesRollsAcrossHalfATurn) {
    openAttitude({{start, pointing(40, 20, 179.9)}, {start + 100, pointing(40, 20, -179.9)}});
    // Interpolation gives rolls of 179.92, 179.94, 180.06 and 180.08. Their squared distances from
    // 180 add up to 0.02, and sqrt(0.02 / 3) = 0.082, so the divisor is the number of events less
    // one.
    convertGasEvents({start + 10, start + 20, start + 80, start + 90});
    EXPECT_NEAR(aspect_.bin_mean_roll, 180, 0.01);
    EXPECT_NEAR(aspect_.roll_sigma, 0.081, 0.002);
}

TEST_F(Linearization, LeavesEventsWithoutATimeOutOfTheSky) {
    openAttitude({{start, pointing(40, 20, 0)}, {start + 100, pointing(40, 20, 0)}});
    // Events 300 seconds before or after the attitudes still get a sky position. Only the one
    // whose time is not a number is put at X = 1, and it keeps its detector position.
    convertGasEvents({start + 1, NAN, start + 300, start - 300});
    EXPECT_EQ(status, 0);
    const std::vector<double> x = column("X");
    EXPECT_EQ(x[1], 1);
    for (const int i : {0, 2, 3}) EXPECT_NEAR(x[i], 129, 3) << i;
    EXPECT_GT(column("DETX")[1], 1);
}

TEST_F(Linearization, PassesOverAttitudesWithoutATime) {
    // The records with time 0 point one degree away in right ascension, so using one of them would
    // move the events off the middle.
    const std::vector<double> here = pointing(40, 20, 0), elsewhere = pointing(41, 20, 0);
    openAttitude({{start, here}, {0, elsewhere}, {start + 100, here}, {0, elsewhere}});
    convertGasEvents({start + 1, start + 50, start + 100, start + 150});
    EXPECT_THAT(column("X"), Each(testing::AllOf(testing::Ge(126), testing::Le(132))));
}

TEST_F(Linearization, ResetsTheScalesOfColumnsThatAreThere) {
    // Claims 1048576 columns, far more than the table has; the conversion still has to end without
    // an error.
    operation_mode_.n_columns = 1 << 20;
    convertGasEvents({start});
    EXPECT_EQ(status, 0);
}

TEST_F(Linearization, ChecksTheFieldOfView) {
    openAttitude({{start, pointing(40, 20, 0)}, {start + 100, pointing(40, 20, 0)}});
    checksField = 1;
    // Raw 20, 20 is about 153 pixels from a centre at 128.5, and raw 100, 100 about 40. Only the
    // first counts as outside, which costs it the sky position but not the detector position.
    convertGasEvents({start + 1}, 20);
    EXPECT_THAT(column("X"), Each(1));
    EXPECT_GT(column("DETY")[0], 1);
    convertGasEvents({start + 1}, 100);
    EXPECT_GT(column("X")[0], 1);
}

TEST_F(Linearization, DescribesBinnedPixels) {
    openAttitude({{start, pointing(40, 20, 0)}, {start + 100, pointing(40, 20, 0)}});
    convertGasEvents({start + 1, start + 2}, 32, 64);
    EXPECT_THAT(column("DETX"), Each(testing::AllOf(testing::Ge(32), testing::Le(35))));
    EXPECT_EQ(transform_.det_x_siz, 64);
    EXPECT_EQ(transform_.det_x_scl, 1);
    // With 64 bins instead of 256, positions shrink by 4: the centre is at 128.5 / 4 = 32.125 and
    // the optical axis at (2 + 128.5) / 4 = 32.625.
    EXPECT_EQ(aspect_.sky_x_ref_pix, 128.5F / 4);
    EXPECT_FLOAT_EQ(telescope_.opt_axis_det_x, (0.5F / 0.25F + 128.5F) / 4);
}

TEST_F(Linearization, ReportsWhatItDid) {
    openAttitude({{start, pointing(40, 20, 0)}, {start + 100, pointing(40, 20, 0)}});
    isVerbose = 1;
    std::string errors;
    // The two captures are nested because one run has to deliver both streams. The late third
    // event causes a warning but is still counted.
    const std::string said = outputOf(
        [&] { errors = errorsOf([&] { convertGasEvents({start + 1, start + 3, start + 2}); }); });
    EXPECT_THAT(said, HasSubstr(" Number of EVENT records processed  =          3\n"));
    EXPECT_THAT(said, HasSubstr(" MEAN ASPECT AND OFFSET FOR FILE EVENTS:\n"));
    EXPECT_THAT(errors, HasSubstr("WARNING: event#        3 out of time order:   100000002.0000"));
}

TEST_F(Linearization, TakesAFixedAspect) {
    openAttitude({{start, pointing(0, 0, 0)}});
    fixedAspect = 1;
    // The second angle is measured from the pole: 90 - 70 = 20 degrees of declination.
    const float euler[3] = {40, 70, 80};  // roll 0 with the alignment
    std::copy_n(euler, 3, aspect_.fixed_euler);
    // A fixed aspect needs no time, so the event without one gets a sky position too, unlike with
    // an attitude file. With roll 0, sky and detector positions agree.
    convertGasEvents({start + 500, NAN}, 100);
    EXPECT_NEAR(aspect_.sky_ref_dec, 20, 1e-4);
    const std::vector<double> x = column("X"), detX = column("DETX");
    EXPECT_EQ(x, detX);
    EXPECT_GT(x[1], 1);
}

TEST_F(Linearization, LeavesFaintCcdEventsWithoutPi) {
    openAttitude({{start, pointing(40, 20, 0)}, {start + 100, pointing(40, 20, 0)}});
    FitsTable table = missionfiles::ccdEvents("FAINT");
    for (const int ccd : {1, 4}) table.row({start + 1, 7, 7, 300, 7, 7, 7, 100, 300, ccd});
    writeFits(events, {missionfiles::ccdEventHeader(40, 20), table});
    // Replaces the gas calibration that the constructor wrote to the same path.
    missionfiles::writeCcdCalibration(calibration);
    ASSERT_EQ(missionfiles::openEvents(events, eventUnit), 0);
    ASSERT_EQ(missionfiles::readCcdCalibration(calibration, calibrationUnit), 0);
    const int unit = eventUnit;
    wqj_ele2det_(&unit, &attitude, &fixedAspect, &isVerbose, &status);
    missionfiles::close(eventUnit);
    EXPECT_EQ(status, 0);
    EXPECT_THAT(column("PI"), Each(7));
    // An unknown CCD is taken for the image's corner.
    EXPECT_THAT(column("DETX"), ElementsAre(testing::AnyOf(750, 751), testing::AnyOf(1, 2)));
    EXPECT_THAT(column("Y"), Each(testing::Ne(7)));
}

TEST_F(Linearization, RefusesWhatHasNoImage) {
    operation_mode_.data_mode = 4;
    const int unit = eventUnit;
    // No event file is open here, so the refusal has to come from the data mode alone.
    EXPECT_THAT(
        errorsOf([&] { wqj_ele2det_(&unit, &attitude, &fixedAspect, &isVerbose, &status); }),
        HasSubstr("ERROR: WQJ_ELE2DET: non-imaging data mode!"));
    EXPECT_EQ(status, 1);
}

TEST_F(Linearization, ReadsAndWritesAsciiTables) {
    const std::string formats[] = {"F15.3", "I6"};
    const char* names[] = {"TIME", "X",    "Y",    "PHA",    "PI",        "DETX",
                           "DETY", "RAWX", "RAWY", "SPREAD", "RISE_TIME", "RTI"};
    std::vector<char*> columns, types;
    for (const char* name : names) {
        columns.push_back(const_cast<char*>(name));
        // The name has already been added, so the size is 1 for TIME, which gets the decimal
        // format, and larger for the rest, which get integers.
        types.push_back(const_cast<char*>(formats[columns.size() > 1].c_str()));
    }
    fitsfile* file = nullptr;
    fits_create_file(&file, events.c_str(), &status);
    fits_create_img(file, 8, 0, nullptr, &status);
    constexpr int rows = 200;
    fits_create_tbl(file, ASCII_TBL, rows, 12, columns.data(), types.data(), nullptr, "EVENTS",
                    &status);
    for (int row = 1; row <= rows; ++row)
        for (int column = 1; column <= 12; ++column)
            fits_write_col_int(file, column, row, 1, 1, &row, &status);
    operation_mode_.event_rows = rows;
    int number = 0;
    // The order has to match the names above, as column n of the table is given to the n-th
    // member.
    for (int OperationModeBlock::* column :
         {&OperationModeBlock::col_time, &OperationModeBlock::col_sky_x,
          &OperationModeBlock::col_sky_y, &OperationModeBlock::col_pha, &OperationModeBlock::col_pi,
          &OperationModeBlock::col_det_x, &OperationModeBlock::col_det_y,
          &OperationModeBlock::col_ele_x, &OperationModeBlock::col_ele_y,
          &OperationModeBlock::col_spread, &OperationModeBlock::col_rise_time,
          &OperationModeBlock::col_rti})
        operation_mode_.*column = ++number;
    const int unit = CFITS2Unit(file);
    int flag = 0, row = 1;
    double time = 0, sum = 0;
    EventRow event{};
    while (true) {
        // Reads the given row and moves the number on, so the row to write back is row - 1. At the
        // end the flag turns negative and the number stays at 201.
        kzh_record_(&unit, &flag, &row, &time, &event, &status);
        if (flag < 0) break;
        sum += time + event.rti;
        event.pi = 5;
        const int written = row - 1;
        put_kzh_event_(&unit, &written, &time, &event, &status);
    }
    EXPECT_EQ(status, 0);
    EXPECT_EQ(row, rows + 1);
    // Time and RTI both hold the row number, so the sum is twice 1 + 2 + ... + 200, or 40200.
    EXPECT_EQ(sum, rows * (rows + 1));
    fits_close_file(file, &status);
    EXPECT_THAT(column("PI"), Each(5));
    EXPECT_EQ(column("RTI")[rows - 1], rows);
}

TEST(RiseTime, LosesWhatItsPlaceAdds) {
    cal_ = {};
    cal_.rti_offset = 119;
    cal_.rt_bin_factor = 2;
    cal_.rt_lower_disc = 3;
    transform_.det_x_siz = transform_.det_y_siz = 256;
    // The last index runs along x. A position less a half, 9.25 and 9.5, weights the four cells as
    // 3.75 + 2.5 + 11.25 + 5 = 22.5.
    cal_.rt_map[9][9] = 10;
    cal_.rt_map[9][10] = 20;
    cal_.rt_map[10][9] = 30;
    cal_.rt_map[10][10] = 40;
    const float x = 9.75F, y = 10;
    const int rise = 50, none = 0;
    // The rise time enters as 50 * 2 + 3 = 103, which gives 199 in all.
    EXPECT_EQ(rt2rti_(&x, &y, &rise), 119 - 22 + 103 - 1);  // 22.5, without the fraction
    EXPECT_EQ(rt2rti_(&x, &y, &none), 0);
    const float far = 300;
    // Lies outside the 256 pixels; the call only has to return.
    rt2rti_(&far, &far, &rise);
}
