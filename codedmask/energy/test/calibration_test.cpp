/*
 * Tests the calibration against small FITS files that are written on the spot, and the identifier
 * and energy conversions against numbers worked out by hand. The fixture provides a complete set
 * of four valid files; a test replaces the one it is about and calls read(), which returns the
 * status and keeps the error output. Most maps are constant over the plane, so a single element
 * can stand for the whole map. The record and the mode live on between calls of read() within a
 * test, so tests that need a certain method set it before reading.
 */
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "jorvask.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zwio.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// This is row 161, column 15 of a plane with 286 columns, so pixel 46061.
const int firstPixel = 161 * 286 + 15;  // of detector 0

std::vector<double> plane(double value) { return std::vector<double>(ZNQ_PIXELS, value); }

/// A table of maps that are the same in all pixels.
FitsTable maps(const std::vector<std::pair<std::string, double>>& columns,
               const std::string& extension = "ZNQ_MAP") {
    std::vector<Column> formats;
    std::vector<Cell> cells;
    for (const auto& [name, value] : columns) {
        // A whole map is one cell: 286 * 173 pixels give the format "49478E", and the table has a
        // single row.
        formats.push_back({name, std::to_string(ZNQ_PIXELS) + "E"});
        cells.push_back(plane(value));
    }
    return FitsTable(extension, formats).row(cells);
}

FitsTable flightTable(const std::vector<double>& times, double gainScale = 1,
                      const std::string& extension = "Gain_Offset_Map") {
    const std::string format = std::to_string(ZNQ_PIXELS) + "E";
    FitsTable table(extension, {{"TIME", "1D"}, {"GAIN", format}, {"OFFSET", format}});
    // The three numbers differ so that mixed-up keywords would show. TSCAL2 is the scale of the
    // second column, GAIN.
    table.key("OFFPULSE", 7).key("GAININD", 8).key("OFFINDEX", 9).key("TSCAL2", gainScale);
    // The gain grows by 1 with each row, starting at 2, so the gain that is read tells which row
    // was taken.
    for (std::size_t i = 0; i < times.size(); ++i)
        table.row({times[i], plane(2.0 + i), plane(100)});
    return table;
}

// Each column has its own value, so that a swapped pair would show. The linear columns are there
// for every method, which lets a test see that they are read only when the method needs them.
FitsTable residualTable(const std::string& method) {
    return maps({{"OFFSET", 0.5},
                 {"GAIN", 0.1},
                 {"GAIN2", 0.01},
                 {"GAIN3", 0.001},
                 {"LIN_GAIN", 0.02},
                 {"LIN_OFFSET", 0.25}})
        .key("GAINMETH", method);
}

// Googletest constructs the fixture anew for each test, so files replaced in one don't affect the
// next. The flight gains are 2, 3 and 4 at the times 0, 1000 and 3000; the ground pulser has gain
// 5 and offset 1, the flight pulser 4 and 2.
class Calibration : public testing::Test {
protected:
    Calibration() {
        zovtaq_chatpar = 0;
        writeFits(folder / "flight.fits", {flightTable({0, 1000, 3000})});
        writeFits(folder / "resid.fits", {residualTable("CUBIC")});
        writeFits(folder / "ground.fits", {maps({{"GAIN", 5}, {"OFFSET", 1}})});
        writeFits(folder / "pulser.fits", {maps({{"GAIN", 4}, {"OFFSET", 2}})});
    }
    // The ground pulser's extension is given as -1, to be found by its name, the other two by
    // number, so both ways are used. The default time is exactly that of the second flight row.
    int read(double time = 1000) {
        testing::internal::CaptureStderr();
        const int status =
            znq_read_cal_coeff((folder / "flight.fits").c_str(), (folder / "resid.fits").c_str(), 1,
                               (folder / "ground.fits").c_str(), -1,
                               (folder / "pulser.fits").c_str(), 1, time, &calmode, cal.get());
        errors = testing::internal::GetCapturedStderr();
        return status;
    }

    const ScratchFolder folder;
    // The record takes about 2.7 MB, 13 maps of 49478 floats and the pixel index, which is a lot
    // for a stack. make_unique also sets it to zero.
    const std::unique_ptr<energy_cal_coefficients> cal =
        std::make_unique<energy_cal_coefficients>();
    int calmode = 0;
    std::string errors;
};

}  // namespace

TEST(Identifiers, NameEachDetectorOnce) {
    std::vector<unsigned short> ids(ZNQ_DETECTORS);
    for (int i = 0; i < ZNQ_DETECTORS; ++i) ids[i] = i;
    std::vector<short> block(ids.size()), dm(block), det(block), row(block), column(block);
    znqidconvert(ZNQ_DETECTORS, ids.data(), block.data(), dm.data(), det.data(), row.data(),
                 column.data());
    std::set<int> pixels;
    // Detectors fill 16 of every 18 columns and 8 of every 11 rows. Positions in the gaps aren't
    // inserted, so the set reaches 32768 only if no detector lies in a gap and no two share a
    // pixel.
    for (int i = 0; i < ZNQ_DETECTORS; ++i)
        if (column[i] % 18 < 16 && row[i] % 11 < 8) pixels.insert(row[i] * 286 + column[i]);
    EXPECT_EQ(pixels.size(), ZNQ_DETECTORS);
    // The cases step through the parts of an identifier: last detector, next module, next block,
    // first turned block, last of all. For 32767 the unturned place is column 18 + 15 - 15 = 18
    // and row 161 - 77 + 22 = 106, which turns into column 285 - 18 = 267 and row 172 - 106 = 66.
    const struct {
        int id, row, column;
    } cases[] = {{0, 161, 15},    {127, 161, 0},   {128, 172, 15},
                 {2048, 161, 51}, {16384, 11, 18}, {32767, 66, 267}};
    for (const auto& expected : cases) {
        EXPECT_EQ(row[expected.id], expected.row) << expected.id;
        EXPECT_EQ(column[expected.id], expected.column) << expected.id;
    }
    EXPECT_THAT(std::vector({block[32767], dm[32767], det[32767]}), ElementsAre(15, 15, 127));
}

TEST_F(Calibration, ReadsTheMapsOfItsMethod) {
    // Leftovers of an earlier reading: the first case, which needs neither map, must replace these
    // by 0 and not just skip them.
    cal->resid_gain3[firstPixel] = 5;
    cal->lin_gain[firstPixel] = 5;
    // Asking for 0 takes the method of the file, where FULLCUBIC means 4; asking for 5 is accepted
    // with the same file. The first case also shows that lower case is understood.
    const struct {
        const char* file;
        int asked, used;
        float gain3, linearGain;
    } cases[] = {{"quadratic", 0, 2, 0, 0},
                 {"CUBIC", 3, 3, 0.001, 0},
                 {"FULLCUBIC", 0, 4, 0.001, 0.02},
                 {"FULLCUBIC", 5, 5, 0.001, 0}};
    for (const auto& [file, asked, used, gain3, linearGain] : cases) {
        SCOPED_TRACE(file + std::to_string(asked));
        writeFits(folder / "resid.fits", {residualTable(file)});
        calmode = cal->method = asked;
        ASSERT_EQ(read(), 0) << errors;
        EXPECT_EQ(calmode, used);
        EXPECT_EQ(cal->method, used);
        // Exact comparison works because the expected number was rounded to float just as the map
        // was.
        EXPECT_EQ(cal->resid_gain3[firstPixel], gain3);
        EXPECT_EQ(cal->lin_gain[firstPixel], linearGain);
        EXPECT_EQ(cal->resid_gain2[firstPixel], 0.01f);
        EXPECT_EQ(cal->fltpul_gain[firstPixel], 4);
        EXPECT_EQ(cal->gndpul_offset[firstPixel], 1);
    }
    EXPECT_EQ(cal->pixel_index[0], firstPixel);
    EXPECT_THAT((std::vector{cal->offpulse, cal->gainind, cal->offindex}), ElementsAre(7, 8, 9));

    // The record still asks for method 5 from the last case, so this also shows that calmode takes
    // precedence. With flight values only, the residual maps are cleared.
    calmode = 1;
    ASSERT_EQ(read(), 0);
    EXPECT_EQ(cal->method, 1);
    EXPECT_THAT(cal->resid_gain2, Each(0));
}

TEST_F(Calibration, TakesTheNearestFlightValues) {
    // Time 400 is nearer to 0 than to 1000. Time 2000 is equally far from 1000 and 3000 and takes
    // the earlier row, 2001 the later one. The warning starts beyond a distance of 20000 seconds:
    // 23000 is just within it, 23001 is not.
    const struct {
        double time;
        float gain;
        const char* warning;
    } cases[] = {{400, 2, ""},
                 {2000, 3, ""},
                 {2001, 4, ""},
                 {23000, 4, ""},
                 {23001, 4,
                  "WARNING: Time separation between data (MET=23001.0) and gain/offset "
                  "sample (MET=3000.0) is 20001.000000 seconds\n"}};
    calmode = 1;
    for (const auto& [time, gain, warning] : cases) {
        EXPECT_EQ(read(time), 0);
        EXPECT_EQ(cal->flight_gain[0], gain) << time;
        EXPECT_EQ(errors, warning);
    }
    // Of several maps the first counts.
    writeFits(folder / "flight.fits",
              {flightTable({0}, 1, "ZNQ_MAP"), flightTable({0, 1}, 1, "ZNQ_MAP")});
    // The first map has only the row at time 0, with gain 2. The second has a row at exactly this
    // time, with gain 3, which must not win.
    read(1);
    EXPECT_EQ(cal->flight_gain[0], 2);
    // A scale with too few digits is corrected, another one stays.
    for (const auto& [scale, used] : {std::pair(1.2207e-05, 1.220703125e-05), {0.5, 0.5}}) {
        writeFits(folder / "flight.fits", {flightTable({0}, scale)});
        read();
        // The file holds 2 divided by its scale, so reading it with another scale gives 2 * used /
        // scale. For the first pair that exceeds 2 by some 2.6 parts in a million, more than this
        // comparison tolerates, so an uncorrected scale would fail.
        EXPECT_FLOAT_EQ(cal->flight_gain[0], 2 * used / scale);
    }
}

TEST_F(Calibration, DropsResidualsThatAreUndefined) {
    const std::string format = std::to_string(ZNQ_PIXELS) + "E";
    FitsTable table("ZNQ_MAP", {{"OFFSET", format}, {"GAIN", format}, {"GAIN2", format}});
    std::vector<double> offset = plane(0.5), gain = plane(0.1), square = plane(0.01);
    // Pixel 0 stays good. Pixel 1 lacks its offset and pixel 2 its gain, while pixel 3 gets a
    // quadratic coefficient of 2, which is a number but counts as undefined too.
    offset[1] = gain[2] = std::nan("");
    square[3] = 2;
    writeFits(folder / "resid.fits",
              {table.row({offset, gain, square}).key("GAINMETH", std::string("QUADRATIC"))});
    ASSERT_EQ(read(), 0) << errors;
    // One bad coefficient is enough to clear the offset of its pixel, even where the offset itself
    // was fine, as in pixels 2 and 3.
    const float expected[] = {0.5, 0, 0, 0};
    EXPECT_TRUE(std::equal(expected, expected + 4, cal->resid_offset));
}

TEST_F(Calibration, SaysWhatIsWrongWithAFile) {
    // One pixel less than a map needs, so the columns exist but are too short.
    const std::string brief = std::to_string(ZNQ_PIXELS - 1) + "E";
    const auto withKey = [](FitsTable table, const char* name, const std::string& value) {
        return table.key(name, value);
    };
    // Each case spoils one file and leaves the other three valid, so the message can only come
    // from that one. The last case is the only one that ends with status 0: pulser columns that
    // are missing there cause just a warning.
    const struct {
        const char* file;
        std::optional<FitsTable> table;  ///< none: there is no such file
        int asked, status;
        std::string message;
    } cases[] = {
        {"flight.fits", {}, 0, 104, "ERROR: could not open gofile "},
        {"flight.fits", maps({{"GAIN", 1}}, "OTHER"), 0, 301,
         "ERROR: could not find Gain_Offset_Map in gofile\n"},
        {"flight.fits", flightTable({}), 0, 307, "ERROR: input gain/offset file has no rows\n"},
        {"flight.fits", flightTable({std::nan("")}), 0, 307,
         "ERROR: Could not read TIME column of gain/offset file (status=307)\n"},
        {"flight.fits", FitsTable("ZNQ_MAP", {{"TIME", "1D"}}).row({1}), 0, 219,
         "ERROR: GAIN/OFFSET columns not found in gain/offset file (status=219)\n"},
        {"flight.fits",
         FitsTable("ZNQ_MAP", {{"TIME", "1D"}, {"GAIN", "1E"}, {"OFFSET", "1E"}}).row({1, 1, 1}), 0,
         202,
         "ERROR: Could not read OFFPULSE/GAININD/OFFINDEX keywords in gain/offset file "
         "(status=202)\n"},
        {"flight.fits", withKey(flightTable({1}), "OFFINDEX", "a text in place of a whole number"),
         0, 406, "ERROR: Could not read OFFPULSE/GAININD/OFFINDEX keywords in gain/offset file "},
        {"flight.fits",
         FitsTable("ZNQ_MAP", {{"TIME", "1D"}, {"GAIN", brief}, {"OFFSET", brief}})
             .key("OFFPULSE", 1)
             .key("GAININD", 1)
             .key("OFFINDEX", 1)
             .row({1, 1, 1})
             .row({2, 1, 1}),
         0, 308, "ERROR: could not read gain/offset values from gofile\n"},
        {"resid.fits", {}, 0, 104, "ERROR: could not open residual file "},
        {"resid.fits", maps({{"GAIN", 1}}, "OTHER"), 0, 301,
         "ERROR: the ZNQ_MAP extension does not exist in residfile\n"},
        {"resid.fits", maps({{"GAIN", 1}}), 0, 202,
         "ERROR: Could not find GAINMETH keyword in residfile, status 202\n"},
        {"resid.fits", residualTable("QUARTIC"), 0, -1,
         "ERROR: The value of the GAINMETH keyword in the residuals\n   file is not valid"},
        {"resid.fits", residualTable("FULLCUBIC"), 3, -1,
         "ERROR: The value of the GAINMETH keyword in the residuals\n   file is FULLCUBIC."},
        {"resid.fits", residualTable("CUBIC"), 2, -1,
         "ERROR: The value of the GAINMETH keyword in the residuals\n   file is CUBIC.\n"},
        {"resid.fits", withKey(maps({{"GAIN", 1}, {"GAIN2", 1}}), "GAINMETH", "CUBIC"), 0, 219,
         "ERROR: could not read required OFFSET/GAIN/GAIN2/GAIN3 keywords\n"},
        {"resid.fits",
         withKey(maps({{"GAIN", 0}, {"GAIN2", 0}, {"GAIN3", 0}, {"OFFSET", 0}}), "GAINMETH",
                 "FULLCUBIC"),
         0, 219, "WARNING: You appear to be using an old 'residuals' file,\n"},
        {"ground.fits", {}, 0, 104, "ERROR: could not open ground pulser file "},
        {"ground.fits", maps({{"GAIN", 1}}), 0, 219,
         "ERROR: required columns GAIN/OFFSET not found in pulfile\n"},
        {"pulser.fits", maps({{"GAIN", 1}}, "OTHER"), 0, 301,
         "ERROR: the ZNQ_MAP extension does not exist in fltpulfile\n"},
        {"pulser.fits", maps({{"BEST", 1}}), 0, 0,
         "WARNING: You appear to be using an old pulserfile, without\n"},
    };
    for (const auto& [file, table, asked, status, message] : cases) {
        SCOPED_TRACE(message);
        // The valid file is kept as text and put back at the end of the pass, since the following
        // cases rely on it.
        const std::string before = readText(folder / file);
        // The old file has to go in any case: where there is no table, its absence is what is
        // being tested.
        std::remove((folder / file).c_str());
        if (table) writeFits(folder / file, {*table});
        // A reading stores the method it used in both places, so both are set again or the next
        // case would ask for that one.
        calmode = cal->method = asked;
        EXPECT_EQ(read(), status);
        // Only the beginning is compared, as some messages go on after the part given here.
        EXPECT_THAT(errors, StartsWith(message));
        writeText(folder / file, before);
    }
    EXPECT_EQ(cal->fltpul_gain[0], 5);  // from the last case, the ground pulser's
    promiseRows(folder / "flight.fits");
    EXPECT_EQ(read(), END_OF_FILE);
}

TEST_F(Calibration, IsAdjustedInPlace) {
    writeFits(folder / "resid.fits", {residualTable("FULLCUBIC")});
    ASSERT_EQ(read(), 0);
    cal->flight_gain[0] = 1.220703125e-05 * 3;
    cal->flight_offset[0] = 2.3;
    // A pixel without a pulser gain: its residual gain must become 0 below, not infinite, and its
    // reciprocal must stay 0.
    cal->gndpul_gain[1] = 0;
    znq_caldata_adjust(cal.get(), 1);
    EXPECT_FLOAT_EQ(cal->resid_offset[0], 0.5);  // (0.5 - 0.25) * 10 / 5
    // The linear gain is subtracted before scaling: (0.1 - 0.02) * 10 / 5. The cubic coefficient
    // below has no linear counterpart and is only scaled, 0.001 * 10 / 5.
    EXPECT_FLOAT_EQ(cal->resid_gain[0], 0.16);
    EXPECT_FLOAT_EQ(cal->resid_gain3[0], 0.002);
    // The gain was set to three steps of 1.220703125e-05, and the number of steps is what remains.
    EXPECT_EQ(cal->flight_gain[0], 3);
    EXPECT_EQ(cal->flight_offset[0], 18);
    EXPECT_EQ(cal->resid_gain[1], 0);
    // This comes second because the expectations above use the pulser gain of 5 itself; now it
    // becomes 1 / 5.
    znq_caldata_adjust(cal.get(), 2);
    EXPECT_FLOAT_EQ(cal->gndpul_gain[0], 0.2);
    EXPECT_EQ(cal->gndpul_gain[1], 0);
}

TEST_F(Calibration, IsFoundInTheDatabase) {
    // The variables tell the library where the database is. They stay set for the rest of the
    // process, not just for this test.
    for (const auto& [name, value] : writeCalibrationDatabase(
             folder.path(), {{"resid.fits", "VURKO", "ZNQ", "RESIDUALS", 1, "2005-01-01"}}))
        setenv(name.c_str(), value.c_str(), 1);
    quirn_parms parms;
    int status = 0, returned = 0, found = 0;
    char path[400], availability[20], *paths[] = {path}, *extra[] = {availability};
    long extension = 0;
    const auto search = [&](const char* codeName) {
        // A status left over from an earlier search would make the function return at once, so
        // each search starts with 0.
        status = 0;
        return znq_quirn_search(&parms, codeName, "-", 1, sizeof path, paths, &extension, extra,
                                &returned, &found, &status);
    };
    // Without a file the record consists of the defaults alone. Init 1 is needed since the record
    // is uninitialised until here.
    znqkw_to_quirn_parms(nullptr, &parms, 1, &status);
    ASSERT_EQ(search("RESIDUALS"), 0);
    EXPECT_EQ(path, folder / "resid.fits");
    EXPECT_EQ(extension, 1);
    // The database has no entry of this code name, and that has to come back as -1, not as an
    // empty success.
    EXPECT_EQ(search("GAINS"), -1);
}

TEST_F(Calibration, IsSearchedForByTheHeadersOfTheData) {
    const struct {
        const char* start;
        int status;
        const char *date, *time, *message;
    } cases[] = {
        {"2005-03-04T12:30:15", 0, "2005-03-04", "12:30:15.0", ""},
        {"2001-01-01T00:00:00", 203, "2001-01-01", "00:00:00.0", "ERROR: DATE-OBS is '2001-01-01'"},
        {nullptr, 0, "now", "now", "WARNING: the DATE-OBS keyword does not exist."},
    };
    for (const auto& [start, expected, date, time, message] : cases) {
        FitsTable header;
        // An empty TELESCOP must not wipe out the default, whereas DETNAM has a text and replaces
        // the "-".
        header.key("TELESCOP", std::string()).key("DETNAM", std::string("BLOCK3"));
        header.key("DATE-END", std::string("2005-03-05"));
        if (start) header.key("DATE-OBS", std::string(start));
        writeFits(folder / "data.fits", {header});
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_file(&file, (folder / "data.fits").c_str(), READONLY, &status);
        quirn_parms parms;
        testing::internal::CaptureStderr();
        EXPECT_EQ(znqkw_to_quirn_parms(file, &parms, 1, &status), expected);
        // The messages start with a line of equals signs, so the text is looked for anywhere in
        // the output. The empty text of the first case matches whatever was written.
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(message));
        EXPECT_STREQ(parms.telscop, "VURKO");
        EXPECT_STREQ(parms.detnam, "BLOCK3");
        EXPECT_STREQ(parms.strtdate, date);
        EXPECT_STREQ(parms.strttime, time);
        // DATE-END counts in all three cases, also after the rejected start date and without any.
        EXPECT_STREQ(parms.stopdate, "2005-03-05");
        // The second case leaves 203 in the status, and CFITSIO functions take a non-zero value
        // for an earlier error.
        status = 0;
        fits_close_file(file, &status);
    }
}

TEST(Energies, FollowTheMethod) {
    // Linear part at 90: ((100 - 90) 6 / 2 + 1) 4 = 124.
    const struct {
        // Flag 1 scales the residual by a = 2 in place of c = 4, hence 19 in place of 38 on top of
        // the 124. The direct cubic method uses c even with the flag set.
        int method, flag;
        float r0, r1, expected;
    } cases[] = {
        {1, 0, 0.5, 0.1, 60},   // (100 - 90) 6
        {2, 0, 0.5, 0.1, 162},  // 124 + (0.5 + 9) 4
        {3, 1, 0.5, 0.1, 143},  // 124 + (0.5 + 9) 2
        {4, 0, 5, 2, 500},      // 124 + (4 + 1.5 60) 4, 60 = (3 + 28 - 1) / 0.5
        {4, 0, 0, 2, 604},      // 124 + 2 60 4
        {5, 1, 0.5, 0.1, 38},   // (0.5 + 9) 4
    };
    for (const auto& [method, flag, r0, r1, expected] : cases) {
        const float height = 90;
        float energy = 0;
        int status = 0;
        EXPECT_EQ(znq_pha_to_energy(&height, &energy, 1, method, flag, &status, 6, 100, 2, 1, 4, 0,
                                    3, r0, r1, 0, 0, 1, 0.5),
                  0);
        // The reference level is 100 - 2 / 3, which a float can't hold exactly, so a small
        // tolerance is needed.
        EXPECT_NEAR(energy, expected, 1e-3) << method;
        // An error from before has to be returned unchanged.
        status = 7;
        EXPECT_EQ(znq_pha_to_energy(&height, &energy, 1, method, flag, &status, 6, 100, 2, 1, 4, 0,
                                    3, r0, r1, 0, 0, 1, 0.5),
                  7);
    }
    // With gain 1 and offset 10 the unrounded heights are 7.7 and 10; a height on a channel's
    // lower edge belongs to that channel, so 10 becomes 10.5.
    const float energies[] = {2.3, 0};
    float heights[2];
    znq_flight_energy_to_pha(energies, heights, 2, 1, 1, 10);
    EXPECT_THAT(heights, ElementsAre(7.5, 10.5));
    // Without the flag the height isn't moved to a centre: 10 - 2.3 / 0.5 = 5.4.
    znq_flight_energy_to_pha(energies, heights, 2, 0, 0.5, 10);
    EXPECT_FLOAT_EQ(heights[0], 5.4);
}
