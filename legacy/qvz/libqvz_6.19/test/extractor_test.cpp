/// The way of an extraction, with a test in the extractor's place.

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "blocks.h"
#include "endings.h"
#include "goodtimes.h"
#include "inputchecks.h"
#include "lightcurves.h"
#include "padded.h"
#include "sciencefiles.h"
#include "spectra.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"
#include "timeselection.h"

using testing::ElementsAre, testing::HasSubstr;

namespace {

constexpr int capacity = 20;

// Fills a Fortran text block to its full size: padding follows the text, and copy adds no
// terminating null, so nothing is written behind the block.
void setText(char* block, std::size_t size, const std::string& text) {
    Padded(text, size).text.copy(block, size);
}

// A new fixture is made for each test, but gtiinfo_, bail_, comments_ and the text blocks are
// globals that outlive it, so the constructor sets them again. The inputs cover 100 to 110, with a
// gap in the good times from 104 to 106, and 120 to 130.
class Extractor : public testing::Test {
protected:
    Extractor() {
        ScienceFile{100, 110, {{100, 104}, {106, 110}}}.write(folder / "a.fits");
        ScienceFile{120, 130, {{120, 130}}}.write(folder / "b.fits");
        // Tells the routines how many good times goodStarts and goodStops can take, so it must not
        // exceed the arrays' size.
        gtiinfo_.maxgti = capacity;
        bail_ = comments_.ncomments = 0;
        setText(offset_value_, sizeof offset_value_, "INDEF");
        setText(gtistuff_.gtistartcol, sizeof gtistuff_.gtistartcol, "");
        setText(gtistuff_.gtistopcol, sizeof gtistuff_.gtistopcol, "");
    }

    /// Bins of 2 s in two bands, the second with ten times the counts. The first call creates the
    /// file.
    void writeBins(std::vector<double> numbers, bool isLast, const std::string& mode = "RATE") {
        const int count = static_cast<int>(numbers.size()), bands = 2, room = 100, off = 0, one = 1;
        // The second band begins at index room however few bins there are, since the routine is
        // given room as the length of a band.
        std::vector<double> counts(2 * room), exposures(count, 1), divisors(count, 4);
        for (int i = 0; i < count; ++i) {
            counts[i] = 4 * numbers[i];
            counts[room + i] = 40 * numbers[i];
        }
        PaddedArray columns({"XeCnt"}, 40);
        Padded root(folder / "out"), type(mode, 20), extension(".lc", 20), channels("(0~13)", 80),
            other("", 80);
        // unit is 0 until a file is created. isFirst has to be taken before wrtlcfile_, which gets
        // unit by address and sets it on the first call.
        const int fileCount = 2, isFirst = unit == 0;
        const float null = 0;
        if (count > 0)
            wrtlcfile_(inputs.data(), root.data(), &unit, &count, &fileCount, type.data(),
                       extension.data(), &zeroTime, &start, &stop, &onTime, &binSize, &bands, &room,
                       &off, &null, &one, columns.data(), counts.data(), exposures.data(),
                       divisors.data(), numbers.data(), nullptr, &off, &one, other.data(),
                       channels.data(), &off, nullptr, &off, &firstBin, &rows, &status,
                       inputs.length, root.size(), type.size(), extension.size(), columns.length,
                       other.size(), channels.size());
        // This part runs even for an empty chunk, so a curve can be completed without further
        // bins. The good times, their count and lastBin stay in the fixture between calls, which
        // lets an interval go on from one chunk to the next.
        const int last = isLast;
        wrtlcgti_(&unit, nullptr, &start, &stop, &zeroTime, &binSize, &onTime, nullptr, &count,
                  numbers.data(), &isFirst, &last, goodStarts.data(), goodStops.data(), &goodCount,
                  &lastBin, &status);
    }

    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "out.lc", "RATE", name);
    }
    // A missing key becomes NaN, which equals nothing, so a comparison with it fails instead of
    // throwing.
    double key(const std::string& name) const {
        return std::stod(readKey(folder / "out.lc", "RATE", name).value_or("nan"));
    }

    const ScratchFolder folder;
    PaddedArray inputs{{folder / "a.fits", folder / "b.fits"}};
    const double zeroTime = 100, start = 100, stop = 130, binSize = 2;
    int unit = 0, status = 0, rows = 0, goodCount = 0;
    double onTime = 12, firstBin = 0, lastBin = 0;
    std::array<double, capacity> goodStarts{}, goodStops{};
};

}  // namespace

TEST_F(Extractor, SelectsTheTimesOfItsInputs) {
    Padded list(folder / "b.fits" + "," + folder / "a.fits", 400), files("", 999 * 160);
    PaddedArray objects({"", ""}, 80);
    const int yes = 1;
    int count = 0, shallStop = 0, reference = 0, unused = 0;
    double fraction = 0, starts[capacity] = {}, stops[capacity] = {};
    const std::string output = outputOf([&] {
        chkfile_(list.data(), files.data(), &yes, &count, &status, &shallStop, list.size(), 160);
        // A failure here leaves just the lambda: chktime_ is skipped, but the checks below still
        // run.
        ASSERT_EQ(count, 2);
        chktime_(files.data(), objects.data(), "", "", &unused, &fraction, &reference, starts,
                 stops, &count, &status, 160, 80, 0, 0);
    });
    EXPECT_EQ(status, 0) << output;
    EXPECT_EQ(shallStop, 0);
    EXPECT_THAT(files.text, testing::StartsWith(folder / "a.fits"));
    EXPECT_EQ(reference, 49353);
    EXPECT_EQ(fraction, 0.25);
    EXPECT_EQ(timeres_, 0.5);

    // As the user gave them: the other way round.
    gtiorfiles_.count = 2;
    setText(gtiorfiles_.names[0], 160, folder / "b.fits");
    setText(gtiorfiles_.names[1], 160, folder / "a.fits");
    int isMinUnset = 1, isMaxUnset = 1, places[4] = {}, own = 0, common = 0;
    double timeMin = 0, timeMax = 0;
    Padded ranges("103.0-122.0"), orFiles("APPLY"), andFiles("INDEF"), columns("START STOP");
    outputOf([&] {
        gtiminfo_(&isMinUnset, &isMaxUnset, &timeMin, &timeMax, ranges.data(), starts, stops,
                  places, &own, "", &count, orFiles.data(), andFiles.data(), columns.data(), "", "",
                  "", "", "", &common, ranges.size(), 0, orFiles.size(), andFiles.size(),
                  columns.size(), 0, 0, 0, 0, 0);
    });
    // The files' own good times stand in the order of gtiorfiles_: one of b, then two of a. places
    // holds the first and last position, counted from 1, for the files in their sorted order: 2 to
    // 3 for a, 1 to 1 for b. The range 103-122 follows as the one common interval.
    EXPECT_EQ(own, 3);
    EXPECT_EQ(common, 1);
    EXPECT_THAT(places, ElementsAre(2, 3, 1, 1));
    EXPECT_THAT(std::vector(starts, starts + 4), ElementsAre(120, 100, 106, 103));
    EXPECT_THAT(std::vector(stops, stops + 4), ElementsAre(130, 104, 110, 122));
}

TEST_F(Extractor, WritesALightCurveInChunks) {
    const std::string output = outputOf([&] {
        writeBins({1, 2}, false);
        EXPECT_FALSE(std::ifstream(folder / "out.lc")) << "it isn't complete";
        writeBins({3, 7}, false);
        writeBins({}, true);
    });
    ASSERT_EQ(status, 0) << output;
    // Bin n begins at 100 + 2 * (n - 1), so bin 7 gives 112. The rate is counts over exposure, 4 /
    // 1 for bin 1, with the root of the counts as its error; the divisor of 4 doesn't enter.
    // FRACEXP2 is 1 s of exposure in a bin of 2 s.
    EXPECT_THAT(column("TIME"), ElementsAre(100, 102, 104, 112));
    EXPECT_THAT(column("RATE"), ElementsAre(4, 8, 12, 28));
    EXPECT_THAT(column("RATE2"), ElementsAre(40, 80, 120, 280));
    EXPECT_THAT(column("ERROR"), ElementsAre(2, std::sqrt(8), std::sqrt(12), std::sqrt(28)));
    EXPECT_THAT(column("FRACEXP2"), ElementsAre(0.5, 0.5, 0.5, 0.5));
    EXPECT_EQ(key("TSTARTI") + key("TSTARTF"), 100);
    // This is the end of bin 7, 100 + 7 * 2, and not the stop of 130 that was passed.
    EXPECT_EQ(key("TSTOPI") + key("TSTOPF"), 114);
    EXPECT_EQ(key("MJDREFI"), 49353);
    EXPECT_EQ(readKey(folder / "out.lc", "RATE", "FILEN2"), folder / "b.fits");
    EXPECT_EQ(readKey(folder / "out.lc", "STDGTI", "TIMEUNIT"), "s");

    double from = 0, to = 0, starts[capacity], stops[capacity];
    int count = 0;
    const std::string table = folder / "out.lc" + "+2";
    rgtifile_(table.c_str(), "", "", "", "", &from, &to, starts, stops, &count,
              static_cast<int>(table.size()), 0, 0, 0, 0);
    // Bins 1 to 3 make one interval although they came in two chunks, and bin 7 makes another.
    EXPECT_THAT(std::vector(starts, starts + count), ElementsAre(100, 112));
    EXPECT_THAT(std::vector(stops, stops + count), ElementsAre(106, 114));
}

TEST_F(Extractor, CountsTimesAsTheUserWants) {
    // Bins 3 and 4 cover 104 to 108 in all cases. FLOAT puts the zero at the first bin's start, a
    // number is itself the zero, and INDEF leaves it at 0, so the first time reads 0, 14 or 104.
    const struct {
        std::string offset;
        std::vector<double> times;
        double zero, start, stop;
    } cases[] = {{"FLOAT", {0, 2}, 104, 0, 4},
                 {"90", {14, 16}, 90, 14, 18},
                 {"INDEF", {104, 106}, 0, 104, 108}};
    for (const auto& [offset, times, zero, first, last] : cases) {
        setText(offset_value_, sizeof offset_value_, offset);
        std::filesystem::remove(folder / "out.lc");
        // Returns to the state before a first call, so that a new file is begun and no good times
        // of the earlier case are carried over.
        unit = goodCount = 0;
        outputOf([&] { writeBins({3, 4}, true); });
        EXPECT_EQ(column("TIME"), times) << offset;
        EXPECT_EQ(key("TIMEZERI") + key("TIMEZERF"), zero) << offset;
        EXPECT_EQ(key("TSTARTI") + key("TSTARTF"), first) << offset;
        EXPECT_EQ(key("TSTOPI") + key("TSTOPF"), last) << offset;
    }
}

TEST_F(Extractor, NeverReplacesAnInput) {
    inputs = PaddedArray({folder / "a.fits", folder / "out.lc"});
    ScienceFile{120, 130, {{120, 130}}}.write(folder / "out.lc");
    const std::string before = readText(folder / "out.lc");
    const std::string errors = errorsOf([&] { outputOf([&] { writeBins({1}, false); }); });
    EXPECT_EQ(status, 1);
    EXPECT_EQ(unit, 0);
    EXPECT_THAT(errors, HasSubstr("out.lc is also an input"));
    EXPECT_EQ(readText(folder / "out.lc"), before);
}

/// Light curves may begin at time 0, and may have no bins at all.
TEST_F(Extractor, FindsGoodTimesFromTheFirstBinOn) {
    // Creates the file and its unit, which the direct call below needs. That call has an origin
    // and a count of its own, both 0, so bins 1 and 2 become 0-4 and bin 5 becomes 8-10.
    outputOf([&] { writeBins({1}, false); });
    const double origin = 0;
    const int none = 0, first = 1, last = 1;
    int three = 3, count = 0;
    double numbers[] = {1, 2, 5}, previous = 0;
    outputOf([&] {
        wrtlcgti_(&unit, nullptr, &start, &stop, &origin, &binSize, &onTime, nullptr, &three,
                  numbers, &first, &last, goodStarts.data(), goodStops.data(), &count, &previous,
                  &none);
    });
    EXPECT_THAT(readColumn(folder / "out.lc", "STDGTI", "START"), ElementsAre(0, 8));
    EXPECT_THAT(readColumn(folder / "out.lc", "STDGTI", "STOP"), ElementsAre(4, 10));

    std::filesystem::remove(folder / "out.lc");
    unit = 0;
    outputOf([&] {
        // This time the call that completes the file gets no bins, and the extension must still be
        // there, without rows.
        writeBins({1}, false);
        count = 0;
        wrtlcgti_(&unit, nullptr, &start, &stop, &origin, &binSize, &onTime, nullptr, &none,
                  numbers, &first, &last, goodStarts.data(), goodStops.data(), &count, &previous,
                  &none);
    });
    EXPECT_EQ(countRows(folder / "out.lc", "STDGTI"), 0);
}

TEST_F(Extractor, StopsWithoutAFileForTooManyGoodTimes) {
    // Bins 1, 3 and 5 don't touch and so need three intervals, one more than allowed here.
    gtiinfo_.maxgti = 2;
    EXPECT_EXIT(writeBins({1, 3, 5}, true), withFailure, "");
    EXPECT_FALSE(std::ifstream(folder / "out.lc"));
}

namespace {

// Adds spectra to the fixture: write can be called repeatedly for the same file, and finish then
// adds the good times for them.
class Spectra : public Extractor {
protected:
    void write(const std::string& type, int spectrumCount, std::vector<double> exposures = {100}) {
        // Two spectra of three channels lie one after the other, the second at offset 3. A call
        // for one spectrum uses the first three values.
        const double counts[] = {0, 400, -9, 16, 25, 36}, divisors[] = {1, 4, 1, 1, 1, 1},
                     above = 1000;
        // texts joins the inputs, padded to the same length, so the division gives their number.
        const int channels = 3, no = 0, one = 1, offsets[] = {0, 3},
                  fileCount = static_cast<int>(inputs.texts.size()) / inputs.length;
        const float null = -1;
        // A FITS card holds at most 68 characters of a text value, so these 90 have to be spread
        // over several cards.
        Padded root(folder / "out"), kind(type, 20), extension(".pha", 20), binning("INDEF", 80),
            other(std::string(90, 'C'), 100);
        PaddedArray names({"first", "second"}, 40), keys({"SPILL"}, 8);
        const float value = 3;
        if (spectrumCount == 1)
            wrtphafile_(inputs.data(), root.data(), &unit, &channels, &fileCount, kind.data(),
                        extension.data(), &no, &null, &start, &stop, &binSize, exposures.data(),
                        counts, divisors, &above, &no, &one, names.data(), binning.data(),
                        other.data(), &value, &one, keys.data(), &one, nullptr, &isCreated,
                        inputs.length, root.size(), kind.size(), extension.size(), names.length,
                        binning.size(), other.size(), keys.length);
        else
            wrtmultphafile_(inputs.data(), root.data(), &unit, &channels, &spectrumCount,
                            &fileCount, kind.data(), extension.data(), &no, &null, &start, &stop,
                            &binSize, exposures.data(), counts, divisors, &above, nullptr, nullptr,
                            names.data(), offsets, nullptr, nullptr, nullptr, binning.data(),
                            other.data(), &value, &one, keys.data(), &one, nullptr, &isCreated,
                            inputs.length, root.size(), kind.size(), extension.size(), names.length,
                            binning.size(), other.size(), keys.length);
    }
    void finish() {
        // The first three intervals touch and merge to 0-30, while 40-50 stays apart, hence the
        // count of 2.
        double starts[] = {0, 10, 20, 40}, stops[] = {10, 20, 30, 50};
        int count = 4;
        wrtphagti_(&unit, &count, starts, stops, &start, &stop, &onTime);
        EXPECT_EQ(count, 2);
    }
    std::vector<double> column(const std::string& extension, const std::string& name) const {
        return readColumn(folder / "out.pha", extension, name);
    }

    int isCreated = 0;
};

}  // namespace

TEST_F(Spectra, ShareAFileWithTheirGoodTimes) {
    const std::string output = outputOf([&] {
        write("RATE", 1);
        write("MEAN", 1);
        write("SUM", 2, {100, 120});
        finish();
    });
    ASSERT_EQ(isCreated, 1) << output;
    EXPECT_THAT(column("1", "CHANNEL"), ElementsAre(0, 1, 2));
    // RATE divides by the exposure: 400 / 100 = 4, with the error sqrt(400) / 100 = 0.2. MEAN
    // divides by the divisor instead: 400 / 4 = 100, with the error sqrt(100) = 10. For -9 counts
    // the error is taken from 9.
    EXPECT_THAT(column("1", "RATE"), ElementsAre(0, 4, -0.09));
    EXPECT_THAT(column("1", "STAT_ERR"), ElementsAre(0, 0.2, 0.03));
    EXPECT_THAT(column("2", "MEAN"), ElementsAre(0, 100, -9));
    EXPECT_THAT(column("2", "STAT_ERR"), ElementsAre(0, 10, 3));
    EXPECT_THAT(column("3", "CHANNEL"), ElementsAre(0, 1, 2, 0, 1, 2));
    EXPECT_THAT(column("3", "COUNTS"), ElementsAre(0, 400, -9, 16, 25, 36));
    // Spectra that share a table have an exposure for each row, so it is a column here and not a
    // key.
    EXPECT_THAT(column("3", "EXPOSURE"), ElementsAre(100, 120));
    EXPECT_THAT(readTextColumn(folder / "out.pha", "3", "ROWID"), ElementsAre("first", "second"));
    EXPECT_THAT(column("STDGTI", "START"), ElementsAre(0, 40));
    EXPECT_THAT(column("STDGTI", "STOP"), ElementsAre(30, 50));
    const auto keyOf = [&](const char* extension, const char* name) {
        return readKey(folder / "out.pha", extension, name);
    };
    EXPECT_EQ(keyOf("1", "CPIX1"), std::string(90, 'C'));
    EXPECT_EQ(keyOf("1", "TLMAX1"), "2");
    EXPECT_EQ(keyOf("3", "HDUCLAS4"), "COUNT");
    EXPECT_EQ(keyOf("3", "EXPOSURE"), std::nullopt);
    EXPECT_EQ(keyOf("STDGTI", "TIMEUNIT"), "s");
}

TEST_F(Spectra, ThatCantBeWrittenLeaveNoFile) {
    // The type's case matters, so sum is refused while SUM is known. A missing first input and a
    // missing last one give different messages, and neither leaves a file.
    const struct {
        std::string type;
        std::vector<std::string> names;
        std::string message;
    } cases[] = {{"sum", {"a.fits"}, "A spectrum can't have the type sum"},
                 {"SUM", {"a.fits", "none.fits"}, "unable to open last file in infile"},
                 {"SUM", {"none.fits"}, "Failure to open initial input file"}};
    for (auto [type, names, message] : cases) {
        for (std::string& name : names) name = folder / name;
        inputs = PaddedArray(names);
        EXPECT_THAT(errorsOf([&] { outputOf([&] { write(type, 1); }); }), HasSubstr(message));
        EXPECT_EQ(isCreated, 0);
        EXPECT_FALSE(std::ifstream(folder / "out.pha"));
    }
}
