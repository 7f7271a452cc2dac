/*
 * Checks how gain histories are read and applied for the gas imager and the CCDs, and how a gain
 * map is averaged. The fixture writes a history as a FITS file, a reader selects the rows that
 * matter for the events' time span and stores them in gain_history_ and gain_history_time_, and
 * the channel functions take their corrections from there. Some tests fill these blocks by hand
 * instead. Since the blocks are global, the fixture resets them before each test, and a test sets
 * the modes a reader depends on before calling it.
 */
#include "gain.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <string>
#include <vector>

#include "missionfiles.h"
#include "stateblocks.h"
#include "testing/captured.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// Events from second 1000 to 2000.
class Gain : public testing::Test {
protected:
    static constexpr int unit = 51;

    // The blocks keep their values from one test to the next, so without this the result would
    // depend on the order of the tests.
    Gain() {
        for (auto* block : {&gain_history_}) *block = {};
        gain_history_time_ = {};
        cal_ = {};
        operation_mode_ = {};
        transform_ = {};
        start_stop_ = {1000, 2000};
        gain_history_.gain_scale = 1;
        cal_.seed = -1;
    }
    // Runs before the members are destroyed, so the file is closed before the scratch folder goes,
    // even if an ASSERT ended the test early.
    ~Gain() override { missionfiles::close(unit); }

    /// The gas imager's history with intervals of 100 s that start at these times, in whatever
    /// order. Only the first element of its cells counts, and the last row tells no peak.
    void writeGasHistory(const std::vector<double>& starts, int version = 2) const {
        const bool isOld = version < 2;
        const auto name = [&](const char* newName, const char* oldName) {
            return std::string(isOld ? oldName : newName);
        };
        // The peak column has two elements per cell. The second is always 7, a value that would
        // stand out if it were used.
        FitsTable table("GAIN", {{name("CAL_START", "START TIME"), "1D"},
                                 {name("CAL_STOP", "END TIME"), "1D"},
                                 {name("TEMP_S3", "S3 TEMP"), "1E"},
                                 {name("FE55_PEAK_S3", "S3 CAL PH"), "2E"},
                                 {name("RT_PEAK_S3", "S3 CAL RT"), "1E"},
                                 {name("HV_LOW_S3", "S3 HVL LEVEL"), "1J"},
                                 {name("HV_HIGH_S3", "S3 HVH LEVEL"), "1J"}});
        table.key("TELESCOP", std::string("VOLQ")).key("INSTRUME", std::string("KZH3"));
        // The starts may be in any order, so the header's span comes from the smallest and the
        // largest.
        const auto [first, last] = std::ranges::minmax(starts);
        table.key("VERSION", version).key("TSTART", first).key("TSTOP", last + 100);
        // The peak is a tenth of the start, so it tells its interval: 1000 gives 100.
        for (const double start : starts)
            table.row({start, start + 100, 20, std::vector{start / 10, 7.}, 1, 2, 3});
        table.row({first + 1, first + 2, 20, std::vector{double{NAN}, 7.}, 1, 2, 3});
        writeFits(path, {FitsTable(), table});
    }

    // The defaults make a file that covers the events from 1000 to 2000. Tests change single
    // fields to make it old, short or unfit.
    struct CcdFile {
        std::string format = "PH2PI2M4";
        int coefficients = 7, transform = 3;
        std::vector<double> times = {900, 1500, 2100};
        std::string name = "wqjph2pi_140795.fits";
    };
    /// The newest row comes first, the last one lacks a coefficient, CCD 1 has none at all, and CCD
    /// 2 none in the middle.
    void writeCcdHistory(const CcdFile& file) const {
        const std::string cells = std::to_string(file.coefficients) + "E";
        FitsTable table(
            file.format,
            {{"TIME", "1D"}, {"S1C0", cells}, {"S1C1", cells}, {"S1C2", cells}, {"S1C3", cells}});
        table.key("XFORMTYP", file.transform).key("FILENAME", file.name).key("NOM_GAIN", 3650.0);
        for (int ccd = 0; ccd < 4; ++ccd) table.key("S1C" + std::to_string(ccd) + "GAIN", 2.0);
        std::vector<double> cell(file.coefficients), none(file.coefficients, NAN);
        for (auto time = file.times.rbegin(); time != file.times.rend(); ++time) {
            // Encodes time and place: 1503 is coefficient 3 of the row at 1500.
            for (int k = 0; k < file.coefficients; ++k) cell[k] = *time + k;
            // For two times this picks the later one, and for one time that one.
            const bool isMiddle = *time == file.times[file.times.size() / 2];
            table.row({*time, cell, none, isMiddle ? none : cell, cell});
        }
        // This row, a second after the earliest, is incomplete and must not become an entry.
        cell.back() = NAN;
        table.row({file.times.front() + 1, cell, none, cell, cell});
        writeFits(path, {FitsTable(), table});
    }
    int readCcdHistory(const std::string& name, int firstOnly = 0) {
        std::string file = name;
        // The reader writes a note back into the name when it applies no correction, so the buffer
        // needs room for it, padded with blanks.
        file.resize(std::max<std::size_t>(name.size(), 50), ' ');
        const float nominal = -1, offset = 0.5;
        const int number = unit;
        int status = 0;
        read_wqj_gain_file_(file.data(), &number, date.data(), &nominal, &offset, &firstOnly,
                            &status, static_cast<int>(file.size()), static_cast<int>(date.size()));
        used = file;
        return status;
    }

    const ScratchFolder folder;
    const std::string path = folder / "gain.fits";
    std::string date = std::string(50, '?'), used;
};

/// Channels and calibration that leave pulse heights as they are.
void setPlainGasImager() {
    // The peak found in the history then decides alone: channel = pha * 500 / peak, so a peak of
    // 500 changes nothing.
    operation_mode_.pha_channels = 1024;
    cal_.cal_norm = cal_.cal_kev = 1;
    cal_.cal_adu = 500;
    std::fill_n(&cal_.gain_map[0][0], 65536, 1.F);
}

int gasPi(int pha, double time) {
    const int place = 128;
    // The distance from the centre is 5, which the radial gain test uses.
    const float x = 3, y = 4;
    return kzh_pi_(&pha, &place, &place, &time, &x, &y);
}

int ccdPi(int pha, double time, int ccd = 0) {
    const int x = 3, y = 2;
    return wqj_pi_(&pha, &x, &y, &ccd, nullptr, &time);
}

}  // namespace

TEST_F(Gain, HistoryCoversTheGasImagersEvents) {
    // Kept are 800, the last start before the events, then 1000, 1500 and 2000. The interval from
    // 2000 ends at 2100, past 2060, so 2500 is no longer needed.
    writeGasHistory({2500, 2000, 1500, 1000, 400, 600, 800});
    EXPECT_EQ(missionfiles::readGasGain(path, unit), 0);
    // From the one before the events to the first that ends a minute after them.
    ASSERT_EQ(gain_history_.n_entries, 4);
    EXPECT_EQ(gain_history_time_.entry_time[0], 800);
    EXPECT_EQ(gain_history_time_.entry_stop[3], 2100);
    EXPECT_EQ(gain_history_.hv_high[3], 3);
    const auto peak = [](double time) { return get_cal_peak_(&time); };
    EXPECT_FLOAT_EQ(peak(1050), 100);
    EXPECT_FLOAT_EQ(peak(1300), 125);  // halfway between two intervals
    // The end of the last interval is already outside. The result is then 1, with a caution.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(peak(2100), 1); }),
                HasSubstr("CAUTION: TIME is out of range of gain history file:        2100.0"));
}

TEST_F(Gain, HistoryOfTheGasImagerMayBeOldOrMissing) {
    const struct {
        std::vector<double> starts;
        int version, piChannels;
        const char* message;
    } cases[] = {{{1060, 1990}, 1, 0, "WARNING: Old gain history file without radial coefficients"},
                 {{1061, 1990}, 2, 1, "WARNING: Event start time preceeds gain history file"},
                 {{900, 1800}, 2, 1, "WARNING: Event end time not covered by gain history file"}};
    for (const auto& [starts, version, piChannels, message] : cases) {
        // The reader changes both values, so they must be reset, or one case would show up in the
        // next.
        cal_.cal_norm = 1;
        transform_.pi_channels = 0;
        writeGasHistory(starts, version);
        // Neither success nor an expected code, so a 0 afterwards was set by the call.
        int status = 9;
        EXPECT_THAT(errorsOf([&] { status = missionfiles::readGasGain(path, unit); }),
                    HasSubstr(message));
        EXPECT_EQ(status, 0);
        EXPECT_EQ(transform_.pi_channels, piChannels) << message;
        EXPECT_EQ(cal_.cal_norm, version == 1 ? 1 / 0.93894607F : 1);
        missionfiles::close(unit);
    }
    // The last history was turned down, so there is no PI even for 1500, a time it covered.
    setPlainGasImager();
    EXPECT_EQ(gasPi(300, 1500), 0);
}

TEST_F(Gain, HistoryOfTheGasImagerHasLimits) {
    // The starts run from 1000 to 1509.9, all within the events' time, so none can be left out to
    // save room. The one at 3000 covers the new end, which rules out the warning about coverage as
    // the cause.
    std::vector<double> starts(5100);
    for (std::size_t i = 0; i < starts.size(); ++i) starts[i] = 1000 + 0.1 * static_cast<double>(i);
    start_stop_.tstop = 3000;
    starts.push_back(3000);
    writeGasHistory(starts);
    EXPECT_EQ(missionfiles::readGasGain(path, unit), 1);
}

TEST_F(Gain, GivesNoPiOutsideTheHistory) {
    setPlainGasImager();
    EXPECT_EQ(gasPi(300, 1500), 0);  // no history
    gain_history_.n_entries = 1;
    gain_history_time_.entry_time[0] = 1000;
    gain_history_time_.entry_stop[0] = 2000;
    gain_history_.fe55_peak[0] = 250;
    EXPECT_EQ(gasPi(300, 999), 0);
    // The stop time itself no longer belongs to the interval.
    EXPECT_EQ(gasPi(300, 2000), 0);
    // Comparisons with NaN are false, so a check that only looks for times outside would let it
    // through.
    EXPECT_EQ(gasPi(300, NAN), 0);
    // 300 * 500 / 250 = 600.
    EXPECT_THAT(gasPi(300, 1500), testing::AnyOf(600, 601));
    // 1400 by the same rule, held at the last of 1024 channels.
    EXPECT_EQ(gasPi(700, 1500), 1023);
    // The gain grows with the distance from the centre, here 5 pixels.
    gain_history_.gmap_dim = 1;
    gain_history_.gmap_coef[0] = 1;
    gain_history_.gmap_coef[1] = 0.2F;
    // The gain at distance 5 is 1 + 0.2 * 5 = 2, which halves the 600.
    EXPECT_EQ(gasPi(300, 1500), 300);
}

TEST_F(Gain, OfCcdsIsReadInAllFormats) {
    operation_mode_.n_ccds_on = 4;
    operation_mode_.data_mode = 2;
    writeCcdHistory({});
    EXPECT_EQ(readCcdHistory(path), 0);
    // The digits 140795 in the file name are read as day, month and year.
    EXPECT_THAT(date, StartsWith("1995-07-14  (from QUIRN name) "));
    EXPECT_EQ(cal_.gain_corr_mode, 4);
    EXPECT_EQ(cal_.pi_break2, 2046);
    // NOM_GAIN is 3650 in the file and stored divided by 1000.
    EXPECT_FLOAT_EQ(cal_.pi_gain_kev, 3.65F);
    // 900, 1500 and 2100, sorted by time although the file has them in reverse.
    EXPECT_EQ(gain_history_.n_entries, 3);
    std::vector<float> coefficients;
    // Entry 1 is the row at 1500. The file has 7 coefficients for 8 places; the third place gets 1
    // and the later ones move up.
    for (const auto& each : gain_history_.ccd_coef[3]) coefficients.push_back(each[1]);
    EXPECT_THAT(coefficients, ElementsAre(1500, 1501, 1, 1502, 1503, 1504, 1505, 1506));
    // A CCD without any coefficients gets zeros, and the rows stay valid for the others.
    EXPECT_EQ(gain_history_.ccd_coef[1][0][1], 0);
    EXPECT_EQ(gain_history_.ccd_coef[2][0][1], 1500) << "between its neighbours";

    // The other format carries 6 coefficients and leads to mode 0. A name without a date is shown
    // as it is.
    writeCcdHistory({.format = "PH2PI_T1", .coefficients = 6, .name = "other"});
    EXPECT_EQ(readCcdHistory(path), 0);
    EXPECT_EQ(cal_.gain_corr_mode, 0);
    EXPECT_THAT(date, StartsWith("QUIRN name with date : other "));
}

TEST_F(Gain, OfCcdsIsExtrapolated) {
    operation_mode_.n_ccds_on = 4;
    writeCcdHistory({.times = {900, 1100}});
    EXPECT_EQ(readCcdHistory(path), 0);
    ASSERT_EQ(gain_history_.n_entries, 3);
    // The history ends at 1100, so an entry is added 32 s after the events' end. Coefficient 0
    // equals the time, and a straight line through 900 and 1100 therefore gives 2032 there.
    EXPECT_EQ(gain_history_time_.entry_time[2], 2032);
    EXPECT_FLOAT_EQ(gain_history_.ccd_coef[0][0][2], 2032);
    // With firstOnly set, a single entry is kept and nothing is extrapolated.
    EXPECT_EQ(readCcdHistory(path, 1), 0);
    EXPECT_EQ(gain_history_.n_entries, 1);

    // Neither one time nor a start behind the events' tells a trend.
    for (const std::vector<double>& times : {std::vector{900., 900.}, {900.}, {1070., 2100.}}) {
        writeCcdHistory({.times = times});
        EXPECT_EQ(readCcdHistory(path), 0);
        // A history without a trend is no failure: status stays 0, mode -1 turns the correction
        // off, and the note replaces the file name.
        EXPECT_EQ(transform_.pi_channels, 1);
        EXPECT_EQ(cal_.gain_corr_mode, -1);
        EXPECT_THAT(used, StartsWith("No temporal gain corrections applied. "));
        transform_.pi_channels = 0;
    }
}

TEST_F(Gain, FileOfCcdsMustFit) {
    const struct {
        CcdFile file;
        int ccds, status;
        const char *extension, *message;
    } cases[] = {{{}, 3, 1, "", "Unable to decifer CCD MODE"},
                 {{}, 2, 1, "[1]", "Clocking mode mismatch between data and calibration"},
                 {{}, 4, 1, "[0]", "Primary array not supported"},
                 {{.format = "OTHER"}, 4, 1, "[1]", "Unknown extension type for CTI calibration"},
                 {{.transform = 5}, 4, 1, "", "Error getting version number"},
                 {{}, 2, BAD_HDU_NUM, "", "Error moving to PH2PI extension"}};
    for (const auto& [file, ccds, expected, extension, message] : cases) {
        operation_mode_.n_ccds_on = ccds;
        writeCcdHistory(file);
        int status = 0;
        EXPECT_THAT(errorsOf([&] { status = readCcdHistory(path + extension); }),
                    HasSubstr(message));
        EXPECT_EQ(status, expected) << message;
        // A failed read also has to leave the correction off.
        EXPECT_EQ(cal_.gain_corr_mode, -1);
    }
}

TEST_F(Gain, HistoriesMustHaveTheirRows) {
    operation_mode_.n_ccds_on = 4;
    writeGasHistory({400, 2500});
    promiseRows(path);
    // A read that breaks off must report its status instead of passing on a shorter history.
    EXPECT_EQ(missionfiles::readGasGain(path, unit), END_OF_FILE);
    missionfiles::close(unit);
    writeCcdHistory({});
    promiseRows(path);
    EXPECT_EQ(readCcdHistory(path), END_OF_FILE);
}

TEST_F(Gain, UnpacksAndPacksCcdChannels) {
    operation_mode_.pha_channels = transform_.pi_channels = 2048;
    cal_.pi_gain_kev = 0.001F;
    // Mode -1 needs no history; in the next test the mode is 0, and an empty one gives channel 0.
    cal_.gain_corr_mode = -1;
    cal_.pha_break1 = 1024;
    cal_.pha_break2 = 1536;
    cal_.pi_break1 = 1023;
    cal_.pi_break2 = 2046;
    const struct {
        // One value below the first break, one between the two, one above the second, and the top
        // channel. Unpacking and packing again must return the same channel or at most 2 more, and
        // nothing above 2047.
        int pha, lowest, highest;
    } cases[] = {{500, 500, 501}, {1299, 1299, 1301}, {1700, 1700, 1702}, {2047, 2047, 2047}};
    for (const auto& [pha, lowest, highest] : cases)
        EXPECT_THAT(ccdPi(pha, 0), testing::AllOf(testing::Ge(lowest), testing::Le(highest)));
    // Valid CCDs are 0 to 3.
    EXPECT_EQ(ccdPi(500, 0, 4), 0);
    EXPECT_EQ(ccdPi(500, 0, -1), 0);
    // The gain is a divisor, so 0 must be caught.
    cal_.pi_gain_kev = 0;
    EXPECT_EQ(ccdPi(2047, 0), 0);
}

TEST_F(Gain, CorrectsCcdsInTime) {
    operation_mode_.pha_channels = transform_.pi_channels = 4096;
    cal_.pi_gain_kev = 0.001F;
    // With the breaks at the number of channels, nothing is packed and the sums stay linear.
    cal_.pha_break1 = cal_.pha_break2 = 4096;
    cal_.pi_break1 = cal_.pi_break2 = 4096;
    EXPECT_EQ(ccdPi(100, 1500), 0);  // no history
    gain_history_.n_entries = 2;
    gain_history_time_.entry_time[0] = 1000;
    gain_history_time_.entry_time[1] = 2000;
    auto& coefficients = gain_history_.ccd_coef[0];
    coefficients[0][0] = 2;
    coefficients[0][1] = 4;
    coefficients[4][0] = coefficients[4][1] = 10;  // offset with raw X
    // Halfway in time the gain is 3, and the offset is 10 * 3 for raw X 3: 100 * 3 + 30 = 330. One
    // channel more would give 333.
    EXPECT_THAT(ccdPi(100, 1500), testing::AllOf(testing::Ge(330), testing::Le(333)));
    // As with the gas imager, the last time is excluded and NaN gives 0.
    for (const double time : {999., 2000., double{NAN}}) EXPECT_EQ(ccdPi(100, time), 0) << time;

    gain_history_.chip_orig_gain[0] = 2;
    const float values[8] = {0.001F, 150, 1, 0.1F, 100, 1, 0.5F, 0.5F};
    // Both entries get the same value, so the time does not matter and each term can be followed
    // by hand.
    for (int k = 0; k < 8; ++k) std::fill_n(coefficients[k], 2, values[k]);
    const int x = 3, y = 2, ccd = 0;
    const double time = 1500;
    float value = 72;
    int spare = 9;
    // The original gain of 2 turns 72 into 144. In the sums below, 44 is what exceeds the 100 in
    // coefficients[4], and 52.2451 what exceeds the 150 in coefficients[1].
    adjust_wqj_gain_(&x, &y, &ccd, nullptr, &time, &value, &spare);
    // 144, with transfers 144 + 2 * 0.1 * 44 = 152.8, then + 2 * 2 * sqrt(152.8) = 202.2451, then
    // + 0.422 * 52.2451
    EXPECT_NEAR(value, 224.2926, 1e-3);
    EXPECT_EQ(spare, 0);
}

TEST_F(Gain, MapIsAveragedWithoutWhatLiesOutside) {
    std::vector<std::vector<double>> rows(256, std::vector<double>(256));
    // Each pixel holds its zero-based row, apart from the last column with 100.
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) rows[y][x] = x == 255 ? 100 : y;
    FitsTable map = FitsTable::image("", rows);
    map.key("INSTRUME", std::string("KZH2")).key("CCNM0001", std::string("GAIN"));
    writeFits(path, {map});
    const int number = unit, nx = 2, ny = 2, bin = 2, start[2] = {253, 255};
    float averages[4];
    int status = 0;
    const std::string said = outputOf([&] {
        gtgmap_(&number, path.c_str(), &nx, &ny, &bin, start, "KZH3", "GAIN", averages, &status,
                static_cast<int>(path.size()), 4, 4);
    });
    EXPECT_EQ(status, 0);
    // The start is counted from 1. The first bin takes rows 254 and 255, on average 254.5; the
    // second also takes the last column, twice 100. The other two lie below the map and give 0.
    EXPECT_THAT(averages, ElementsAre(254.5, (254 + 255 + 200) / 4.F, 0, 0));
    // The wrong instrument only causes a message, as the status of 0 shows.
    EXPECT_THAT(said, HasSubstr("Found KZH2 but expected KZH3"));
    // The second bin would start at column 455, wholly outside, so there is nothing to divide by.
    const int beyond[2] = {255, 1}, wide = 200;
    gtgmap_(&number, path.c_str(), &nx, &ny, &wide, beyond, "", "", averages, &status,
            static_cast<int>(path.size()), 0, 0);
    EXPECT_EQ(averages[1], 0);
}
