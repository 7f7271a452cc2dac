/*
 * Runs the file helpers, the calibration lookup and two numeric functions on small inputs with
 * known results. Files are made in the folder of the fixture, and calls that have to fail are
 * checked by their return value and often by the message they print. Where a failure must not
 * change a file, its bytes are read before the call and compared afterwards. The calibration
 * lookup gets its database through environment variables, which stay set for the rest of the
 * process.
 */
#include "belvordas/files.h"

#include <cstdlib>

#include "belvordas/calibrationdatabase.h"
#include "belvordas/numbers.h"
#include "highfits/test/fitstest.h"
#include "testing/calibrationdatabase.h"
#include "testing/captured.h"
#include "testing/checksums.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(FitsTest, ExtensionsAreFoundAndCopied) {
    const std::string in = folder / "in.fits", out = folder / "out.fits";
    writeFits(in, {FitsTable(), FitsTable("ONE", {{"A", "1J"}}).row({7})});
    writeFits(out, {FitsTable()});
    int hdu = 0;
    EXPECT_EQ(GetHDUExtNum(in.c_str(), "ONE", &hdu), 0);
    // The primary header is HDU 1, so the first extension is 2.
    EXPECT_EQ(hdu, 2);
    EXPECT_EQ(CopyHDUExt(in.c_str(), out.c_str(), "ONE"), 0);
    EXPECT_THAT(readColumn(out, "ONE", "A"), ElementsAre(7));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(CopyHDUExt(in.c_str(), out.c_str(), "TWO"), 1); }),
                HasSubstr("task: Error: Unable to find 'TWO' extension in\n"));
    const std::string none = folder / "none";
    EXPECT_EQ(GetHDUExtNum(none.c_str(), "ONE", &hdu), 1);
    // The target has to exist already: copying doesn't create it, and 104 is CFITSIO's status for
    // a file that it couldn't open.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(CopyHDUExt(in.c_str(), none.c_str(), "ONE"), 1); }),
                HasSubstr("none' file.\n\nFITSIO status = 104"));
}

TEST_F(FitsTest, RowsOutsideGoodTimesAreRemoved) {
    const std::string events = folder / "events.fits", good = folder / "gti.fits";
    // An interval includes its start but not its stop: 2 to 4 and 6 to 7 keep the rows 2, 3 and 6.
    // The third case keeps just the first and the last row, and without intervals no row is left.
    const struct {
        std::vector<std::pair<double, double>> intervals;
        std::vector<double> kept;
    } cases[] = {
        {{{0, 100}}, {1, 2, 3, 4, 5, 6, 7, 8}},
        {{{2, 4}, {6, 7}}, {2, 3, 6}},
        {{{1, 2}, {8, 9}}, {1, 8}},
        {{}, {}},
    };
    for (const auto& [intervals, kept] : cases) {
        // The column is written in small letters and isn't the first, so it has to be found by its
        // name, whatever the case.
        FitsTable times("EVENTS", {{"NAME", "2A"}, {"time", "1D"}}),
            table("GTI", {{"START", "1D"}, {"STOP", "1D"}});
        for (int time = 1; time <= 8; ++time) times.row({"x", time});
        for (const auto& [start, stop] : intervals) table.row({start, stop});
        // NEXT stands behind the filtered table, so its value shows whether it is still whole
        // after rows in front of it are gone.
        writeFits(events, {FitsTable(), times, FitsTable("NEXT", {{"A", "1J"}}).row({7})});
        writeFits(good, {FitsTable(), table});
        // These sums belong to the full table. Where rows are taken out, they are valid afterwards
        // only if the filter renews them.
        addChecksums(events);
        EXPECT_EQ(FilterTimesByGTI(events.c_str(), "EVENTS", good.c_str(), "GTI"), 0);
        expectValidChecksums(events);
        EXPECT_EQ(readColumn(events, "EVENTS", "time"), kept);
        EXPECT_THAT(readColumn(events, "NEXT", "A"), ElementsAre(7));
    }
    EXPECT_THAT(outputOf([&] {
                    EXPECT_EQ(FilterTimesByGTI(events.c_str(), "NEXT", good.c_str(), "GTI"), 1);
                }),
                HasSubstr("'TIME' column does not exist"));
    promiseRows(events);
    const std::string cut = readText(events);
    EXPECT_EQ(FilterTimesByGTI(events.c_str(), "EVENTS", good.c_str(), "GTI"), 1);
    EXPECT_EQ(readText(events), cut);
}

TEST_F(FitsTest, GoodTimesCountAsTheRowsDo) {
    const std::string events = folder / "events.fits", good = folder / "gti.fits";
    // It reads the good times at each call, so their file has to be written before the first one.
    const auto filter = [&](const char* unit, double reference) {
        writeFits(events, {FitsTable(), FitsTable("EVENTS", {{"TIME", "1D", unit}})
                                            .key("MJDREF", reference)
                                            .row({1})
                                            .row({100})});
        const std::string before = readText(events);
        // A filter that succeeds returns early here, as it may change the file. One that fails
        // must have left it as it was.
        const std::string said = outputOf([&] {
            if (FilterTimesByGTI(events.c_str(), "EVENTS", good.c_str(), "GTI") == 0) return;
            EXPECT_EQ(readText(events), before);
        });
        return said;
    };
    writeFits(good, {FitsTable(), FitsTable("GTI", {{"START", "1D", "min"}, {"STOP", "1D", "min"}})
                                      .key("MJDREF", 55197.0)
                                      .row({1, 2})});
    // The good time from 1 to 2 minutes is 60 to 120 s, so the row at 100 s stays and the one at 1
    // s goes. Without the conversion it would be the other way round.
    EXPECT_EQ(filter("s", 55197), "");
    EXPECT_THAT(readColumn(events, "EVENTS", "TIME"), ElementsAre(100));
    EXPECT_THAT(filter("d", 55197), HasSubstr("TIME must be in s, not d"));
    // The dates lie 55197 - 51910 = 3287 days apart. The times are refused, not shifted.
    EXPECT_THAT(filter("s", 51910), HasSubstr("the times count from another date"));
}

TEST_F(FitsTest, FilesAreRenamedAndLinked) {
    const std::string from = folder / "from", to = folder / "to", link = folder / "link";
    writeText(from, "text");
    EXPECT_EQ(RenameFile(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(readText(to), "text");
    // The file has moved to its new name, so the same call finds nothing to rename.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(RenameFile(from.c_str(), to.c_str()), 1); }),
                HasSubstr("rename: "));
    EXPECT_EQ(CreateAbsSymbolicLink(to.c_str(), link.c_str()), 0);
    EXPECT_EQ(readText(link), "text");
    // A link that exists isn't replaced.
    EXPECT_EQ(CreateAbsSymbolicLink(to.c_str(), link.c_str()), 1);
    EXPECT_EQ(CreateAbsSymbolicLink(from.c_str(), link.c_str()), 1);
    // Arrays, not pointers to literals, since the texts are shortened in place. A text of nothing
    // but slashes ends up empty.
    char path[] = "/a/b//", slashes[] = "//";
    RemoveTrailingSlash(path);
    RemoveTrailingSlash(slashes);
    EXPECT_STREQ(path, "/a/b");
    EXPECT_STREQ(slashes, "");
}

TEST_F(FitsTest, CalibrationFilesAreFoundByInstrumentAndDetector) {
    writeText(folder / "range.fits", "");
    for (const auto& [name, value] : writeCalibrationDatabase(
             folder.path(), {{"range.fits", "BeLVOR", "QZR", "chu123range", 0}}))
        setenv(name.c_str(), value.c_str(), 1);
    // A lookup that fails must leave this text standing, and the -1 below shows whether a later
    // one has set the extension.
    char file[2000] = "QUIRN";
    long extension = -1;
    const auto find = [&](const char* instrument) {
        return CalGetFileName(1, "2015-01-01T00:00:00", nullptr, "2015-01-02T00:00:00", nullptr,
                              "chu123range", file, "data.eq.chu23", &extension, instrument, "-");
    };
    EXPECT_THAT(
        outputOf([&] { EXPECT_EQ(find("OTHER"), 1); }),
        HasSubstr("task: Error: CalGetFileName: instrument='OTHER' detnam='-'\ntask: Error: "
                  "CalGetFileName: dataset='chu123range' expr=\"data.eq.chu23\".\n"));
    EXPECT_STREQ(file, "QUIRN");
    EXPECT_EQ(find("QZR"), 0);
    EXPECT_THAT(file, testing::EndsWith("range.fits"));
    EXPECT_EQ(extension, 0);
}

TEST_F(FitsTest, MediansAndProbabilitiesNameTheirOwnFunctions) {
    const double values[] = {3, 1, 2, 5};
    // In rising order they are 1, 2, 3 and 5. For an even count the median is the mean of the
    // middle two, (2 + 3) / 2.
    EXPECT_EQ(ComputeDoubleMedian(values, 4), 2.5);
    float q = 0;
    EXPECT_EQ(zq_gammq(1, 3, &q), 0);
    // For a first argument of 1 the function is exp(-x), here exp(-3).
    EXPECT_NEAR(q, 0.0497870684, 1e-8);
    EXPECT_EQ(outputOf([&] { zq_gammq(0, 3, &q); }),
              "task: Error: zq_gammq: Invalid arguments in input.\n");
}
