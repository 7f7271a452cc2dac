/*
 * Tests the maps and extensions on real FITS files in the test's folder. The fixture writes a
 * small event file, keeps it open and offers one map for each amplifier. A test fills the maps
 * directly or from a table made with write, calls the routine, and then looks at the map or reads
 * the file back with rowsOf. Expected failures are checked by their return value together with the
 * captured message.
 */
#include "vmqbpfunc/badpixels.h"

#include <memory>

#include "highfits/test/fitstest.h"
#include "testing/captured.h"
#include "testing/testevents.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

struct Map {
    // With all bits in the mask no flag is left over, so every pixel is freed.
    ~Map() { CutBPFromTable(pixels, ~0); }
    void add(int x, int y, int flag) {
        EXPECT_EQ(AddBadPix(x, y, {1, 1, std::int16_t(flag), 0}, pixels), 0);
    }
    // Must start as nulls, because AddBadPix takes anything else for an existing pixel.
    BadPixelMap pixels{};
};

struct BadPixels : FitsTest {
    BadPixels() {
        // DATAMODE is a number on purpose: a later test expects only text keywords to be copied.
        writeFits(events,
                  {FitsTable().key("TELESCOP", "VURKO").key("INSTRUME", "VMQ"),
                   FitsTable("EVENTS", {{"TIME", "1D"}}).key("OBS_ID", "007").key("DATAMODE", 1)});
        file = OpenFitsFile(events.c_str(), READONLY);
    }
    ~BadPixels() override { CloseFitsFile(file); }

    /// RAWX, RAWY, amplifier, type, extent and flags of each row.
    static std::vector<std::vector<int>> rowsOf(const std::string& path, int extension) {
        // The number in brackets counts from 0 at the primary HDU, so extension 1 is the HDU that
        // GetBadPix calls 2.
        fitsfile* table =
            OpenFitsFile((path + "[" + std::to_string(extension) + "]").c_str(), READONLY);
        long count = 0;
        // Passed through all the calls and checked once at the end, since CFITSIO does nothing
        // after an error.
        int status = 0;
        fits_get_num_rows(table, &count, &status);
        std::vector<std::vector<int>> rows(count);
        for (long row = 0; row < count; ++row) {
            for (const char* name : {"RAWX", "RAWY", "Amp", "TYPE", "YEXTENT"}) {
                int column = 0, value = 0;
                fits_get_colnum(table, CASEINSEN, const_cast<char*>(name), &column, &status);
                fits_read_col(table, TINT, column, row + 1, 1, 1, nullptr, &value, nullptr,
                              &status);
                rows[row].push_back(value);
            }
            int column = 0;
            unsigned char flags[2];
            fits_get_colnum(table, CASEINSEN, const_cast<char*>("BADFLAG"), &column, &status);
            // CFITSIO reads a bit column as whole bytes, the highest bits first: bytes 1 and 2
            // would give 258.
            fits_read_col(table, TBYTE, column, row + 1, 1, 2, nullptr, flags, nullptr, &status);
            rows[row].push_back(flags[0] * 256 + flags[1]);
        }
        EXPECT_EQ(status, 0);
        CloseFitsFile(table);
        return rows;
    }

    FitsTable table() const {
        // Amp is a byte here, while the code under test writes 16 bits, so reading is tried with
        // another width.
        return {"BADPIX",
                {{"TIME", "1D"},
                 {"RAWX", "1I"},
                 {"RAWY", "1I"},
                 {"Amp", "1B"},
                 {"TYPE", "1I"},
                 {"YEXTENT", "1I"},
                 {"BADFLAG", "16X"}}};
    }
    std::string write(const FitsTable& badPixels) const {
        // Each call replaces the previous file. The empty table in front becomes the primary HDU,
        // which makes the bad pixels HDU 2.
        writeFits(folder / "bad.fits", {FitsTable(), badPixels});
        return folder / "bad.fits";
    }

    const std::string events = folder / "events.fits";
    fitsfile* file;
    // On the heap because of their size: 600 * 600 pointers of 8 bytes are 2,880,000 bytes for
    // each map.
    const std::unique_ptr<Map> one = std::make_unique<Map>(), two = std::make_unique<Map>();
};

}  // namespace

TEST_F(BadPixels, JoinTheirSources) {
    one->add(5, 10, badBurnedSpot);
    // A burned spot doesn't count as an addition, but its flag 4 stays and joins calibration's 1
    // to make 5.
    EXPECT_EQ(one->pixels[5][10]->counter, 0);
    one->add(5, 10, badInCalibration);
    EXPECT_EQ(one->pixels[5][10]->counter, 1);
    EXPECT_EQ(one->pixels[5][10]->flag, 5);
    one->add(6, 10, badByUser | badInCalibration);
    one->add(7, 10, badByUser);
    // Flags 17 keep calibration's 1 outside the mask, so that pixel stays; flags 16 lie wholly
    // within it.
    CutBPFromTable(one->pixels, badByUser);
    EXPECT_TRUE(one->pixels[6][10]);
    EXPECT_FALSE(one->pixels[7][10]);
    // The nearest places outside the map, on both sides of both axes.
    for (const auto& [x, y] : {std::pair(-1, 0), {600, 0}, {0, -1}, {0, 600}})
        EXPECT_EQ(AddBadPix(x, y, {}, one->pixels), 1);
}

TEST_F(BadPixels, AreReadFromCalibrationTables) {
    // Bit 13, counted from 1 at the highest, has the value 8, which is badHot. Origin 2 adds
    // badOnBoard.
    const std::string path = write(table()
                                       .row({1, 7, 10, 2, 2, 3, bitCell(16, {13})})
                                       .row({1, 8, 11, 1, 1, 9, bitCell(16)})
                                       .row({5, 9, 12, 1, 1, 1, bitCell(16)}));
    // The limit is 5, so the row with time 5 is left out.
    EXPECT_EQ(GetBadPix(path.c_str(), one->pixels, two->pixels, 2, 2, 5), 0);
    for (const auto& [y, extent] : {std::pair(10, 3), {11, 0}, {12, 0}}) {
        ASSERT_TRUE(two->pixels[7][y]);
        EXPECT_EQ(two->pixels[7][y]->yextent, extent);
        EXPECT_EQ(two->pixels[7][y]->flag, badHot | badOnBoard);
    }
    EXPECT_TRUE(one->pixels[8][11]);
    // The row has extent 9 but is a single pixel, so its neighbour stays good.
    EXPECT_FALSE(one->pixels[8][12]);
    EXPECT_FALSE(one->pixels[9][12]);  // too late
}

TEST_F(BadPixels, FaultyTablesAreRefused) {
    const struct {
        FitsTable bad;
        const char* message;
    } cases[] = {
        {table().row({1, 7, 599, 1, 2, 2, bitCell(16)}), "RAWY=600 is out of range"},
        {table().row({1, 7, 5, 3, 2, 2, bitCell(16)}), "Amplifier Number: 3 not allowed"},
        {table(), "is empty"},
        {FitsTable("BADPIX", {{"RAWX", "1I"}}), "'TIME' column does not exist"},
        {FitsTable("BADPIX", {{"TIME", "8A"}}), "'TIME' column does not exist"},
    };
    for (const auto& [bad, message] : cases) {
        const std::string path = write(bad);
        EXPECT_THAT(outputOf([&] {
                        EXPECT_EQ(GetBadPix(path.c_str(), one->pixels, two->pixels, 0, 2, 9), 1);
                    }),
                    HasSubstr(message));
    }
}

TEST_F(BadPixels, NeighboursWithTheSameFlagsShareARow) {
    // RAWY 12 has other flags and so ends the run from 10. The pixels at (5, 599) and (6, 0) are
    // neighbours in memory but must not share a row.
    for (const auto& [x, y, flag] :
         {std::tuple(5, 10, 1), {5, 11, 1}, {5, 12, 3}, {5, 599, 1}, {6, 0, 1}})
        one->add(x, y, flag);
    two->add(1, 2, 64);
    const std::string path = folder / "out.fits";
    EXPECT_EQ(CreateBPFile(file, one->pixels, two->pixels, path.c_str()), 0);
    EXPECT_THAT(rowsOf(path, 1),
                ElementsAre(ElementsAre(5, 10, 1, 2, 2, 1), ElementsAre(5, 12, 1, 1, 1, 3),
                            ElementsAre(5, 599, 1, 1, 1, 1), ElementsAre(6, 0, 1, 1, 1, 1),
                            ElementsAre(1, 2, 2, 1, 1, 64)));
    EXPECT_EQ(readKey(path, "BADPIX", "OBS_ID"), "007");
    EXPECT_EQ(readKey(path, "BADPIX", "CREATOR"), "task (qwvmqdas_22Jan16_v3.2.0)");
    EXPECT_FALSE(readKey(path, "BADPIX", "DATAMODE"));  // it is no text
    EXPECT_EQ(readKey(path, "BADPIX", "TLMAX1"), "599");
    EXPECT_TRUE(readKey(path, "BADPIX", "CHECKSUM"));
    EXPECT_EQ(readKey(path, "", "TELESCOP"), "VURKO");

    // Replaces the file made above. An empty map still gives an extension, one without rows.
    EXPECT_EQ(CreateHotBPFile(file, 2, std::make_unique<Map>()->pixels, path.c_str()), 0);
    EXPECT_THAT(rowsOf(path, 1), IsEmpty());
}

TEST_F(BadPixels, KeywordsComeFromTheSameFileToo) {
    CloseFitsFile(file);
    // The extension is added to the event file itself, which the fixture opened for reading only.
    file = OpenFitsFile(events.c_str(), READWRITE);
    EXPECT_EQ(BadpixBintable(file, one->pixels, two->pixels, "BADPIX"), 0);
    EXPECT_EQ(WriteBPKeyword(file, file, "events.fits"), 0);
    // Closes the changed file and checks the result, while file gets a new handle for the
    // destructor to close.
    EXPECT_EQ(CloseFitsFile(std::exchange(file, OpenFitsFile(events.c_str(), READONLY))), 0);
    EXPECT_EQ(readKey(events, "BADPIX", "OBS_ID"), "007");
    // The keywords belong to the new extension only; the events must stay without them.
    EXPECT_FALSE(readKey(events, "EVENTS", "CREATOR"));
}

TEST_F(BadPixels, TheirFileCannotReplaceTheEvents) {
    const std::string before = readText(events);
    EXPECT_THAT(outputOf([&] {
                    EXPECT_EQ(CreateBPFile(file, one->pixels, two->pixels, events.c_str()), 1);
                }),
                HasSubstr("task: Error: CreateBPFile: Unable to create\n"));
    EXPECT_EQ(readText(events), before);
}

TEST_F(BadPixels, AnExtensionGetsThoseThatItDoesNotList) {
    // The first row removes 20 and 21 but stops at 22, whose flags are 9. (8, 1) goes although its
    // flags differ, as its row is a single pixel. (9, 1) stays because its row is for amplifier 2.
    // The last two rows lie outside the map.
    for (const auto& [x, y, flag] :
         {std::tuple(7, 20, 8), {7, 21, 8}, {7, 22, 9}, {8, 1, 1}, {9, 1, 1}})
        one->add(x, y, flag);
    const std::string path = write(table()
                                       .key("CHECKSUM", "old")
                                       .row({1, 7, 20, 1, 2, 3, bitCell(16, {13})})
                                       .row({1, 8, 1, 1, 1, 1, bitCell(16)})
                                       .row({1, 9, 1, 2, 1, 1, bitCell(16)})
                                       .row({1, 600, 1, 1, 1, 1, bitCell(16)})
                                       .row({1, 3, -1, 1, 2, 30000, bitCell(16)}));
    const std::string updated = folder / "updated.fits";
    fitsfile *in = OpenFitsFile(path.c_str(), READONLY), *out = OpenWriteFitsFile(updated.c_str());
    // Copies the primary HDU first, so that the updated table becomes extension 1.
    CopyHdu(in, out, 1);
    EXPECT_EQ(UpdateBPExt(out, in, one->pixels, "BADPIX", 1, 2), 0);
    EXPECT_EQ(CloseFitsFile(out), 0);
    CloseFitsFile(in);
    const auto rows = rowsOf(updated, 1);
    // Five copied rows and two new ones, for (7, 22) and (9, 1).
    ASSERT_EQ(rows.size(), 7U);
    EXPECT_THAT(rows[0], ElementsAre(7, 20, 1, 2, 3, 8));
    // A row outside the map is still copied unchanged.
    EXPECT_THAT(rows[3], ElementsAre(600, 1, 1, 1, 1, 0));
    EXPECT_THAT(rows[5], ElementsAre(7, 22, 1, 1, 1, 9));
    EXPECT_THAT(rows[6], ElementsAre(9, 1, 1, 1, 1, 1));
    EXPECT_FALSE(readKey(updated, "BADPIX", "CHECKSUM"));
    // TIME is not among the columns that are filled for new rows, so it is 0.
    EXPECT_EQ(readColumn(updated, "BADPIX", "TIME").back(), 0);
}
