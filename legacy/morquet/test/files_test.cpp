/*
 * Checks the readers of event, calibration, image and attitude files. A test writes a small FITS
 * file into a scratch folder, may change a keyword, runs a reader, and then compares the returned
 * status, the messages and the global state blocks. Those blocks outlive a test, and the
 * calibration readers compare files with what is in them, so such tests set the instrument first.
 * A unit that was opened must be closed before it serves again.
 */
#include <fitsio.h>
#include <gmock/gmock.h>

#include <filesystem>
#include <numeric>
#include <string>
#include <vector>

#include "attitudefile.h"
#include "calibrationfiles.h"
#include "eventfile.h"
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

/// Deletes a keyword, or gives it another value.
struct Edit {
    // Counted from 1, the primary header, whereas the [0] in a file name means that same header.
    int hdu;
    // Strings need their FITS quotes inside the value, as in "'FK5'". Null deletes the keyword.
    const char *key, *value = nullptr;
};

// The cfitsio calls pass on a status that is already set and do no work then, so one check at the
// end covers them together.
void edit(const std::string& path, const Edit& change) {
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, path.c_str(), READWRITE, &status);
    fits_movabs_hdu(file, change.hdu, nullptr, &status);
    // Only a template: fits_parse_template turns it into a card of the standard layout.
    const std::string card = std::string(change.key) + " = " + (change.value ? change.value : "");
    char record[FLEN_CARD];
    int type = 0;
    // An update adds the keyword if the header lacks it. Should the template fail to parse, the
    // delete below does nothing, as status is set by then.
    if (change.value &&
        fits_parse_template(const_cast<char*>(card.c_str()), record, &type, &status) == 0)
        fits_update_card(file, change.key, record, &status);
    else
        fits_delete_key(file, change.key, &status);
    fits_close_file(file, &status);
    // A failed ASSERT leaves only this helper; the calling test goes on.
    ASSERT_EQ(status, 0) << change.key;
}

/// What a file with a fault must lead to.
struct Fault {
    Edit change;
    // Either a code of the readers' own, 1 or 10, or one from cfitsio such as KEY_NO_EXIST.
    int status;
    const char* message;
};

class MissionFiles : public testing::Test {
protected:
    static constexpr int unit = 41;

    /// Writes the file anew for each fault.
    template <std::size_t count, typename Write, typename Read>
    void expectFailures(const Fault (&faults)[count], Write write, Read read) const {
        // The file is written again each time because edit changes it in place, and a second fault
        // could hide the first. No close follows a read, so a reader that fails must leave the
        // unit fit for the next one.
        for (const auto& [change, expected, message] : faults) {
            write();
            edit(path, change);
            int status = 0;
            const std::string errors = errorsOf([&] { status = read(path, unit); });
            EXPECT_EQ(status, expected) << message;
            EXPECT_THAT(errors, HasSubstr(message));
        }
    }
    void writeGasEvents() const {
        writeFits(path, {missionfiles::gasEventHeader(1, 2), missionfiles::gasEvents()});
    }
    void writeCcdEvents() const {
        writeFits(path, {missionfiles::ccdEventHeader(1, 2), missionfiles::ccdEvents()});
    }

    // Must stay ahead of path, which is built from it: members are initialised in the order of
    // their declaration.
    const ScratchFolder folder;
    const std::string path = folder / "file.fits";
};

}  // namespace

TEST_F(MissionFiles, OfEventsDescribeThem) {
    writeGasEvents();
    edit(path, {1, "RT_B_CD", "2"});
    edit(path, {2, "RAWYBINS", "128"});
    // A missing RA_NOM is no error: the reader warns, stores 0 and still returns 0.
    edit(path, {1, "RA_NOM"});
    const std::string said = outputOf([&] { EXPECT_EQ(missionfiles::openEvents(path, unit), 0); });
    EXPECT_THAT(said, HasSubstr("WARNING: Cannot find RA_NOM  in primary hdr, set to zero"));
    EXPECT_THAT(said, HasSubstr("WARNING: X and Y scales differ !!!"));
    // What the reader stored stays in the blocks after the file is closed.
    missionfiles::close(unit);
    EXPECT_EQ(aspect_.nom_ra, 0);
    EXPECT_EQ(aspect_.nom_dec, 2);
    EXPECT_EQ(cal_.rt_bin_factor, 4);
    // Still 256, though RAWYBINS was lowered to 128; the differing scales only cause a warning.
    EXPECT_EQ(operation_mode_.raw_bins, 256);
    EXPECT_EQ(operation_mode_.instrument, 4);
    EXPECT_EQ(operation_mode_.col_rti, 12);
    EXPECT_EQ(start_stop_.tstop, start + 100);
}

TEST_F(MissionFiles, OfCcdEventsDescribeTheCamera) {
    writeCcdEvents();
    edit(path, {1, "INSTRUME", "'WQJ1'"});
    // With INSTRUME set to WQJ1 the S1 keyword counts, not S0CCDPOW. Each digit is one CCD, so
    // 1011 means three are on.
    edit(path, {1, "S1CCDPOW", "'1011'"});
    edit(path, {2, "DATAMODE", "'BRIGHT'"});
    // Names the events table, the HDU that edit calls 2.
    EXPECT_EQ(missionfiles::openEvents(path + "[1]", unit), 0);
    missionfiles::close(unit);
    EXPECT_THAT(wqj_ob_params_.ccd_on, ElementsAre(1, 0, 1, 1));
    EXPECT_EQ(operation_mode_.n_ccds_on, 3);
    EXPECT_EQ(transform_.pi_channels, 2048);
}

TEST_F(MissionFiles, OfEventsMustBeTheMissions) {
    // Status 1 marks values the reader itself rejects. Renaming column 6 through TTYPE6 makes the
    // lookup by name fail with cfitsio's own code.
    const Fault gasFaults[] = {
        {{1, "TELESCOP", "'OTHER'"}, 1, "Is this VOLQ data? TELESCOP= OTHER"},
        {{1, "INSTRUME", "'CAM'"}, 1, " Unknown instrument: CAM"},
        {{1, "CREATOR"}, KEY_NO_EXIST, "Cannot determine CREATOR/AUTHOR"},
        {{2, "DATAMODE", "'MPC'"}, 1, "Non-imaging data modes not supported: MPC"},
        {{2, "BIT_RATE", "''"}, 1, "Unknown BIT_RATE:"},
        {{2, "TTYPE6", "'OTHER'"}, COL_NOT_FOUND, "DETECTOR X or Y column does not exist"},
        {{2, "TSTART"}, KEY_NO_EXIST, "Cannot get TSTART"},
        {{2, "POS_DET", "'NEW'"}, 1, "Unknown POS_DET keyword walue"}};
    expectFailures(gasFaults, [&] { writeGasEvents(); }, missionfiles::openEvents);
    const Fault ccdFaults[] = {
        {{1, "S0CCDPOW"}, KEY_NO_EXIST, "Cannot get WQJ CCDPOW keyword"},
        {{2, "DATAMODE", "'FAST'"}, 1, "Non-imaging data modes not supported: FAST"}};
    expectFailures(ccdFaults, [&] { writeCcdEvents(); }, missionfiles::openEvents);
    // The loop left a damaged camera file behind. With a whole one, only the [0] can be the reason
    // for the refusal.
    writeGasEvents();
    EXPECT_EQ(missionfiles::openEvents(path + "[0]", unit), 1);
}

TEST_F(MissionFiles, MayHaveLongNames) {
    std::string name = folder.path();
    // Two folders of 120 letters with the file name make at least 252 characters, while each part
    // stays short enough for common file systems.
    for (const char letter : {'a', 'b'}) name += "/" + std::string(120, letter);
    std::filesystem::create_directories(name);
    name += "/file.fits";
    const auto expectReading = [&](int (*read)(const std::string&, int)) {
        EXPECT_EQ(read(name, unit), 0);
        missionfiles::close(unit);
    };
    // Events are opened before the gain file of the same instrument, since that fills the state
    // blocks, start_stop_ among them, by which a history is judged.
    writeFits(name, {missionfiles::gasEventHeader(1, 2), missionfiles::gasEvents()});
    expectReading(missionfiles::openEvents);
    missionfiles::writeGasGain(name);
    expectReading(missionfiles::readGasGain);
    writeFits(name, {missionfiles::ccdEventHeader(1, 2), missionfiles::ccdEvents()});
    expectReading(missionfiles::openEvents);
    missionfiles::writeCcdGain(name);
    expectReading(missionfiles::readCcdGain);
}

TEST_F(MissionFiles, OfConvertedEventsTellTheirPointing) {
    FitsTable header = missionfiles::ccdEventHeader(1, 2), table = missionfiles::ccdEvents();
    const char* const groups[] = {"_LVDU", "_LVDL", "_ARIO", "_STAH", "_ENDH",
                                  "_STAV", "_ENDV", "_EVTR", "_SPTR"};
    // These 8 keywords and the 9 * 4 below make 44. Single ones hold 7 and those per CCD its
    // number, so hk[43] = 3 must come from a key of CCD 3.
    for (const char* name :
         {"_AEPOW", "_AEANL", "_DESTA", "BIASHV", "_ARENA", "_LVENA", "BIASOF", "CCDMOD"})
        header.key("S0" + std::string(name), 7);
    for (const std::string group : groups)
        for (int ccd = 0; ccd < 4; ++ccd) header.key("S0" + group + std::to_string(ccd), ccd);
    header.key("S0_GRADE", std::string("10100000"));
    table.key("RADECSYS", std::string("FK5")).key("EQUINOX", 2000.0);
    // The reference value is ten times the column number, so the 30 in sky_ref_dec shows that
    // column 3 was used.
    for (const std::string column : {"2", "3"})
        table.key("TCTYP" + column, std::string("RA---TAN"))
            .key("TCRVL" + column, 10.0 * std::stoi(column))
            .key("TCRPX" + column, 640.5)
            .key("TCDLT" + column, 0.001)
            .key("TLMAX" + column, 1280);
    table.key("RA_PNT", 20.0).key("DEC_PNT", 30.0).key("PA_PNT", 40.0).key("RA__MEAN", 20.5);
    table.key("OPTIC6", 600.0).key("OPTIC7", 700.0);
    writeFits(path, {header, table});

    // The reader gets lengths 4 and 2 for these. "N/A" is padded with a blank in the first and cut
    // to "N/" in the second, whose other characters must stay. The final zeros are what
    // EXPECT_STREQ relies on.
    char object[] = "????", sequence[] = "????", text[80];
    int extension = 0, status = 0;
    const int number = unit;
    // The lengths of the strings follow at the end, in the order of the string arguments, as
    // Fortran compilers pass them. Numbers have none, so adding or moving a string means changing
    // both lists.
    read_volq_data_(path.c_str(), text, text, object, sequence, &number, &extension, text, text,
                    "TIME", "RAWX", "RAWY", "CCDID", "DETX", "DETY", "", "", "PHA", "PI", nullptr,
                    &status, static_cast<int>(path.size()), 80, 80, 4, 2, 80, 80, 4, 4, 4, 5, 4, 4,
                    0, 0, 3, 2);
    EXPECT_EQ(status, 0);
    missionfiles::close(unit);
    EXPECT_STREQ(object, "N/A ");
    EXPECT_STREQ(sequence, "N/??");
    EXPECT_EQ(wqj_ob_params_.hk[26], 7);
    EXPECT_EQ(wqj_ob_params_.hk[43], 3);
    EXPECT_THAT(wqj_ob_params_.grade_on, ElementsAre(1, 0, 1, 0, 0, 0, 0, 0));
    EXPECT_EQ(aspect_.sky_ref_dec, 30);
    EXPECT_EQ(aspect_.sky_y_size, 1280);
    EXPECT_EQ(aspect_.bin_mean_ra, -999);  // DEC_MEAN is missing
    EXPECT_EQ(telescope_.opt_axis_det_y, 700);
    EXPECT_EQ(telescope_.opt_axis_sky_x, -1);
}

TEST_F(MissionFiles, OfGasImagerCalibrationFitTheEvents) {
    // Stands in for opening events: the reader refuses a file whose instrument or POS_DET differs
    // from these.
    operation_mode_.instrument = 4;
    operation_mode_.pos_det = 2;
    const auto write = [&] { missionfiles::writeGasCalibration(path); };
    write();
    edit(path, {1, "COE_Y1_A", "8."});
    edit(path, {1, "ALIGNM12", "0.5"});
    EXPECT_EQ(missionfiles::readGasCalibration(path, unit), 0);
    EXPECT_EQ(cal_.rti_offset, 119);
    EXPECT_EQ(cal_.seed, -7);
    EXPECT_EQ(misalignment_.align[1][0], 0.5);  // row 1, column 2
    // The transpose, so the same 0.5 appears with its indices swapped.
    EXPECT_EQ(misalignment_.align_t[0][1], 0.5);
    // The second triple inverts y = 8 + Y / 4 to Y = -32 + 4y, which is where the edited 8 shows
    // up.
    EXPECT_THAT(cal_.pos_coef_inv, ElementsAre(128, 4, 0, -32, 0, 4));
    EXPECT_THAT(cal_.rt_map[255], Each(118.5));
    // With no cross terms, a COE_Y1_C of 0 makes the determinant 0, and no inverse exists. Status
    // 10 stands for an image of the wrong shape, as in the image test below.
    const Fault faults[] = {
        {{1, "POS_DET", "'FLF'"}, 1, "Error: Cal and data file POS_DET differ; CAL: FLF"},
        {{1, "INSTRUME", "'KZH3'"}, 1, "Error: Cal and data file INSTRUME differ; CAL: KZH3"},
        {{1, "INSTRUME"}, KEY_NO_EXIST, "Unable to get POS_DET or INSTRUME keyword"},
        {{1, "DET_XCEN"}, KEY_NO_EXIST, "Error parsing KZH CAL file header"},
        {{1, "COE_Y1_C", "0."}, 1, " ERROR: PARSE_CAL_DATA: Determinant is singular"},
        {{8, "NAXIS", "1"}, 10, "Error reading KZH CAL file RT map"}};
    expectFailures(faults, write, missionfiles::readGasCalibration);
}

TEST_F(MissionFiles, OfCcdCalibrationFitTheEvents) {
    operation_mode_.instrument = 1;
    const auto write = [&] { missionfiles::writeCcdCalibration(path); };
    write();
    EXPECT_EQ(missionfiles::readCcdCalibration(path, unit), 0);
    EXPECT_THAT(transform_.coe[1], ElementsAre(650, 1, 0, 20, 0, 1));
    const Fault faults[] = {
        {{1, "INSTRUME", "'WQJ1'"}, 1, "           Cal and data file INSTRUME differ : WQJ1"},
        {{1, "INSTRUME", "'KZH2'"}, 1, "            ERROR: Dont recognize instrument : KZH2"},
        {{1, "C_DEAD"}, KEY_NO_EXIST, "Error parsing WQJ CAL file header"}};
    expectFailures(faults, write, missionfiles::readCcdCalibration);
    EXPECT_NE(missionfiles::readCcdCalibration(folder / "none.fits", unit), 0);
}

TEST_F(MissionFiles, OfImagesMustFitTheArray) {
    writeFits(path, {FitsTable(), FitsTable::image("MAP", {{1, 2}, {3, 4}, {5, 6}})});
    const FitsUnit file(path);
    const int extension = 1, small = 2, large = 4;
    int nx = 0, ny = 0, status = 0;
    std::vector<float> pixels(16, -1);
    // The array is 4 wide but the image only 2, so its rows start at 0, 4 and 8 and the cells
    // between keep their -1.
    read_binext_image_(&file.number, &extension, &large, &nx, &ny, pixels.data(), &status);
    EXPECT_EQ(status, 0);
    EXPECT_THAT(pixels, ElementsAre(1, 2, -1, -1, 3, 4, -1, -1, 5, 6, -1, -1, -1, -1, -1, -1));
    // Three rows do not fit a side of 2. The size is still reported, so a caller can tell what was
    // needed.
    read_binext_image_(&file.number, &extension, &small, &nx, &ny, pixels.data(), &status);
    EXPECT_EQ(status, 10);
    EXPECT_EQ(ny, 3);
}

TEST_F(MissionFiles, OfAttitudesComeRowByRow) {
    std::vector<missionfiles::Attitude> records;
    // The last component equals the row number, which shows which rows come back and in what
    // order.
    for (int i = 0; i < 100; ++i) records.push_back({start + i, {0, 0, 0, i + 1.}});
    missionfiles::writeAttitude(path, records, 1 + 2 * 256);
    ASSERT_EQ(missionfiles::openAttitude(path, unit), 0);
    // The start is set slightly ahead of the first record.
    EXPECT_EQ(aspect_time_.att_tstart, start - 1e-4F);
    const int number = unit;
    const auto readFrom = [&](int row) {
        std::vector<double> parts;
        double time = 0, quaternion[4];
        int first = 0, sensor = 0, status = 0;
        // A first of 0 starts a reading. The routine moves row on with each record and makes first
        // negative at the end; that last call brings no record, hence the check before the push.
        while (true) {
            asp_record_(&number, &first, &row, &time, quaternion, &sensor, &status);
            if (first < 0) break;
            parts.push_back(quaternion[3]);
        }
        EXPECT_EQ(row, 101);
        EXPECT_EQ(sensor, 513);
        EXPECT_EQ(status, 0);
        return parts;
    };
    std::vector<double> all(100);
    std::iota(all.begin(), all.end(), 1);
    EXPECT_EQ(readFrom(1), all);
    // The same open file is read again from another row, so nothing may be left over from the
    // first pass.
    EXPECT_THAT(readFrom(99), ElementsAre(99, 100));
    missionfiles::close(unit);
}

TEST_F(MissionFiles, OfAttitudesMustBeComplete) {
    const auto write = [&] { missionfiles::writeAttitude(path, {{start, {0, 0, 0, 1}}}); };
    write();
    edit(path, {2, "TTYPE2", "'QPARM'"});
    for (const char* key : {"GDETXOFF", "GDETYOFF", "SDETXOFF", "SDETYOFF"})
        edit(path, {2, key, "60."});
    EXPECT_EQ(missionfiles::openAttitude(path, unit), 0);
    // 60 arc minutes are one degree, or pi / 180 = 0.0174533 radians.
    EXPECT_NEAR(misalignment_.ccd_off_y, 0.0174533, 1e-7);
    missionfiles::close(unit);
    // The second fault adds one offset without the other three. Having none at all is allowed, but
    // not a part of them.
    const Fault faults[] = {
        {{2, "MTIME1"}, KEY_NO_EXIST, "Cannot determine attitude MTIME0 or MTIME1"},
        {{2, "GDETXOFF", "1."}, KEY_NO_EXIST, "Error reading coordinate offsets"},
        {{2, "TTYPE1", "'T'"}, COL_NOT_FOUND, "Error finding attitude TIME, Q, SENSOR column"}};
    expectFailures(faults, write, missionfiles::openAttitude);
    // The file still has the renamed TIME column of the last fault, yet these codes differ from
    // COL_NOT_FOUND: the name is judged before the columns.
    EXPECT_EQ(missionfiles::openAttitude(path + "[0]", unit), 1);
    EXPECT_EQ(missionfiles::openAttitude(path + "[1][TIME>0]", unit), URL_PARSE_ERROR);
    // The offset of one degree read earlier must not outlive its file.
    EXPECT_EQ(misalignment_.ccd_off_y, 0);
}

TEST(AttitudeName, ComesFromTheFrameFile) {
    const std::string prefix = "/data/    ";
    std::string name(80, '.'), frame = "ft930301_0000.fits";
    make_att_name_(name.data(), prefix.data(), frame.data(), 80, 10, 18);
    // The blanks after the folder are dropped and "ft" becomes "fa". That takes 6 + 18 = 24
    // characters, and the other 56 stay untouched.
    EXPECT_EQ(name, "/data/fa930301_0000.fits" + std::string(56, '.'));
    // The prefix is all blanks now, and only 10 characters may be written: "fa930301_0". The "03"
    // behind them is left from the first name.
    make_att_name_(name.data(), prefix.data() + 6, frame.data(), 10, 4, 18);
    EXPECT_EQ(name.substr(0, 12), "fa930301_003");
}
