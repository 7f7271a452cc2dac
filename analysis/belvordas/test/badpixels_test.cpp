/*
 * Writes small FITS files and runs the readers, the merging and the writer of bad pixel maps over
 * them. The fixture builds the tables and owns one set of maps for each test, which its reading
 * helpers fill, so calls within a test share that state. The last test goes the whole way: event
 * file, calibration map and disabled intervals go into one map, which is sorted, written and read
 * back.
 */
#include "belvordas/badpixels.h"

#include <cstdlib>
#include <memory>

#include "highfits/test/fitstest.h"
#include "testing/captured.h"
#include "testing/testevents.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// Maps of all kinds, whose lists go with them.
struct Maps {
    // The maps start out zeroed, so a cell that nothing filled holds a null list, which free
    // ignores. Lists that a test puts in by hand have to come from malloc.
    ~Maps() {
        for (int x = 0; x < DETECTOR_SIZE; ++x)
            for (int y = 0; y < DETECTOR_SIZE; ++y) {
                std::free(disabled[x][y].intervals);
                for (auto& detector : merged) std::free(detector[x][y].entries);
            }
    }
    DisPixMap disabled{};
    BadPixFileMap calibration{};
    BadPixExtMap merged[4]{};
};

struct BelvordasPixels : FitsTest {
    // RAWX and RAWY take their format from place, so that a case can store -1 as 1I, which the
    // unsigned byte of 1B can't hold, or a text as 2A.
    static FitsTable table(const char* extension, const char* detector, const char* place = "1B") {
        return FitsTable(extension, {{"TIME", "1D"},
                                     {"TIME_STOP", "1D"},
                                     {"RAWX", place},
                                     {"RAWY", place},
                                     {"BADFLAG", "16X"}})
            .key("DETNAM", detector)
            .key("INSTRUME", "QZRA")
            .key("TSTART", 0)
            .key("TSTOP", 1000.5);
    }
    // The primary header goes in front, so the first of the tables is HDU 2. Each call writes the
    // same in.fits again, and a path from an earlier call then leads to the new content.
    std::string write(const std::vector<FitsTable>& tables) const {
        std::vector<FitsTable> all = {FitsTable().key("PROCVER", "1")};
        all.insert(all.end(), tables.begin(), tables.end());
        writeFits(folder / "in.fits", all);
        return folder / "in.fits";
    }
    int readDisabled(const std::string& path, const char* detector = "DET1") const {
        return ReadDisPixFile(maps->disabled, path.c_str(), -1, detector, "QZRA", 10, 20);
    }
    // The instrument is given in small letters while the file says QZRA: the two have to match all
    // the same.
    int readCalibration(const std::string& path, unsigned short mask = 3) const {
        return ReadBadPixFile(maps->calibration, path.c_str(), -1, "DET1", "qzra", mask, 100);
    }

    // Only the pointer is const, not the maps behind it, so the const helpers can still fill them.
    const std::unique_ptr<Maps> maps = std::make_unique<Maps>();
};

std::vector<std::pair<double, double>> intervalsOf(const DisPixCell& cell) {
    std::vector<std::pair<double, double>> found;
    for (int i = 0; i < cell.count; ++i)
        found.emplace_back(cell.intervals[i].start, cell.intervals[i].stop);
    return found;
}

}  // namespace

TEST_F(BelvordasPixels, DisabledIntervalsAreJoined) {
    const std::vector<double> none = bitCell(16);
    const std::string path = write(
        {table("DISPIX", "DET0").row({1, 2, 3, 4, none}), table("DISPIX", "DET1")
                                                              .row({100, 200, 1, 1, none})
                                                              .row({200.00000005, 300, 1, 1, none})
                                                              .row({400, 500, 1, 1, none})
                                                              .row({100, 300, 2, 1, none})
                                                              .row({150, 200, 2, 1, none})
                                                              .row({400, 500, 31, 31, none})
                                                              .row({100, 200, 31, 31, none})});
    EXPECT_EQ(readDisabled(path), 0);
    using Pair = std::pair<double, double>;
    // The second row starts 5e-8 behind the stop of the first and is joined to it, which gives 100
    // to 300. The third starts 100 later and stays apart.
    EXPECT_THAT(intervalsOf(maps->disabled[1][1]), ElementsAre(Pair(100, 300), Pair(400, 500)));
    // The row from 150 to 200 starts within the one from 100 to 300. The joined interval takes the
    // stop of the later row, so it ends at 200.
    EXPECT_THAT(intervalsOf(maps->disabled[2][1]), ElementsAre(Pair(100, 200)));
    // Intervals that don't touch keep the order of their rows, even if the later row is the
    // earlier in time.
    EXPECT_THAT(intervalsOf(maps->disabled[31][31]), ElementsAre(Pair(400, 500), Pair(100, 200)));
    // The row of this pixel stands in the extension of DET0, which the search for DET1 passes
    // over.
    EXPECT_THAT(intervalsOf(maps->disabled[3][4]), IsEmpty());
}

TEST_F(BelvordasPixels, DisabledPixelsNeedTheirExtension) {
    const std::vector<double> none = bitCell(16);
    // It has the keywords that a table would need, so that only its kind can make the reading
    // fail.
    FitsTable image = FitsTable::image("DISPIX", {{1}});
    image.key("DETNAM", "DET1").key("INSTRUME", "QZRA").key("TSTART", 0).key("TSTOP", 1000);
    // The name of the extension isn't enough: with a DETNAM of DET0, or a number in place of a
    // text, the search goes on and finds nothing. The later cases get past the search and fail at
    // a keyword, at the kind of HDU, at a column or at a row. There 32 is one more than the last
    // place, 31.
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{table("DISPIX", "DET0")}, "Unable to find 'DISPIX' extension with DETNAM='DET1'"},
        {{table("DISPIX2", "DET1")}, "Unable to find 'DISPIX' extension"},
        {{FitsTable("DISPIX", {{"A", "1J"}}).key("DETNAM", 1)},
         "Unable to find 'DISPIX' extension"},
        {{FitsTable("DISPIX", {{"A", "1J"}}).key("DETNAM", "DET1")}, "TSTART keyword not found"},
        {{image}, "the extension is no binary table"},
        {{table("DISPIX", "DET1").key("INSTRUME", 1)}, "INSTRUME keyword not found"},
        {{table("DISPIX", "DET1").row({1, 2, 32, 0, none})}, "RAWX=32 RAWY=0 out of range"},
        {{table("DISPIX", "DET1", "1I").row({1, 2, -1, 0, none})}, "RAWX=-1 RAWY=0 out of range"},
        {{table("DISPIX", "DET1", "2A").row({1, 2, "1", "2", none})},
         "'RAWX' column does not exist"},
    };
    for (const auto& [tables, message] : cases)
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(readDisabled(write(tables)), 1) << message; }),
                    HasSubstr(message));
}

TEST_F(BelvordasPixels, CalibrationPixelsHoldFromTheirTimes) {
    // FITS counts the bits of a field from the highest, so bit 16 of 16 is worth 1 and bit 15 is
    // worth 2.
    const std::vector<double> first = bitCell(16, {16}), second = bitCell(16, {15});
    const std::string path = write({table("BADPIX", "DET1")
                                        .row({100.00000005, 0, 1, 1, first})
                                        .row({100.000001, 0, 2, 1, first})
                                        .row({5, 0, 3, 1, first})
                                        .row({6, 0, 3, 1, second})
                                        .row({4, 0, 3, 1, first})});
    EXPECT_EQ(readCalibration(path), 0);
    // The limit is 100. A time 5e-8 past it still counts, but one 1e-6 past it doesn't, so the
    // next pixel keeps its 0.
    EXPECT_EQ(maps->calibration[1][1].badflag, 1);
    EXPECT_EQ(maps->calibration[2][1].badflag, 0);
    // The rows have the times 5, 6 and 4. The latest time wins with its flag, wherever its row
    // stands.
    EXPECT_EQ(maps->calibration[3][1].badflag, 2);
    EXPECT_EQ(maps->calibration[3][1].time, 6);
    // Flag 2 lies within the mask 3 but not within 1, so the file that has just passed now fails.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(readCalibration(path, 1), 1); }),
                HasSubstr("invalid BADFLAG value (RAWX=3 RAWY=1)"));
}

TEST_F(BelvordasPixels, AllSourcesAreMergedAndWritten) {
    const std::string events =
        write({table("EVENTS", "-"), table("BADPIX", "DET1")
                                         .row({500, 800, 1, 1, bitCell(16, {14})})
                                         .row({1, 2, 1, 1, bitCell(16, {11})})});
    int found = -1, hdu = 0;
    EXPECT_EQ(ReadEvtBadPixExt(maps->merged[0], events.c_str(), "DET2", 32, &found, &hdu), 0);
    // A detector without an extension is no failure: the call returns 0 and tells it by these two
    // values.
    EXPECT_THAT((std::vector{found, hdu}), ElementsAre(0, -1));
    EXPECT_EQ(ReadEvtBadPixExt(maps->merged[0], events.c_str(), "DET1", 32, &found, &hdu), 0);
    EXPECT_THAT((std::vector{found, hdu}), ElementsAre(1, 3));

    maps->calibration[1][1] = {1000, 1};
    // From malloc, since the destructor of Maps frees it.
    maps->disabled[1][1] = {static_cast<DisPixInterval*>(std::malloc(sizeof(DisPixInterval))), 1};
    *maps->disabled[1][1].intervals = {2000, 3000};
    BadPixExtMap& all = maps->merged[1];
    EXPECT_EQ(UpdateBPExtWithBadPixExtData(maps->merged[0], all), 0);
    // A calibration pixel has a start but no stop, so the 9000 given here becomes its TIME_STOP in
    // the output.
    EXPECT_EQ(UpdateBPExtWithBadPixData(maps->calibration, all, 9000), 0);
    EXPECT_EQ(UpdateBPExtWithDisPixData(maps->disabled, all), 0);
    SortBadPixExtData(all);

    BPKeywordInfo info{"QZRA", "007", "here", 10, 20.25, 55197, 7.6601852e-04};
    const std::string path = folder / "out.fits";
    EXPECT_EQ(CreateBPFile(maps->merged, path.c_str(), &info, events.c_str(), 3), 0);
    // Extensions are numbered behind the primary header here, so 4 is the table of DET3, and 2 has
    // the rows merged above.
    EXPECT_EQ(countRows(path, "1"), 0);
    EXPECT_THAT(readColumn(path, "2", "TIME"), ElementsAre(1000, 2000));
    EXPECT_THAT(readColumn(path, "2", "TIME_STOP"), ElementsAre(9000, 3000));
    EXPECT_THAT(readColumn(path, "2", "RAWX"), ElementsAre(1, 1));
    EXPECT_EQ(readKey(path, "4", "DETNAM"), "DET3");
    EXPECT_EQ(readKey(path, "4", "TLMAX2"), "31");
    EXPECT_EQ(std::stod(*readKey(path, "4", "TSTOP")), 20.25);
    EXPECT_EQ(readKey(path, "", "CREATOR"), "task (belvordas_14Apr16_v1.6.0)");
    // The event file has this keyword in its primary header, but it isn't carried over to the new
    // file.
    EXPECT_FALSE(readKey(path, "", "PROCVER"));

    const std::string before = readText(events);
    // The output is the event file itself, which the other argument names with an extension behind
    // it. The call has to fail and leave its bytes alone.
    EXPECT_EQ(CreateBPFile(maps->merged, events.c_str(), &info, (events + "[EVENTS]").c_str(), 3),
              1);
    EXPECT_EQ(readText(events), before);
}
