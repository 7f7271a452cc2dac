/*
 * Checks how good times are read from files and ranges, brought to seconds, and combined into the
 * times that are selected. The fixture writes small tables with write, reads them back through
 * rgtifile_ with read, and runs the whole choice through gtiminfo_ with select. That choice has
 * two results: the times of each input file, with places telling which belong to which input, and
 * the common times for all. The library keeps its limit, its list of files and its bail_ switch in
 * globals, which the fixture sets anew for each test.
 */
#include "timeselection.h"

#include <gmock/gmock.h>

#include <cmath>
#include <tuple>

#include "blocks.h"
#include "endings.h"
#include "goodtimes.h"
#include "padded.h"
#include "ranges.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::HasSubstr, testing::Pair;

namespace {

using Spans = std::vector<std::pair<double, double>>;

// Pairs two parallel arrays, so that they can be compared with a list. A count of 0 or less gives
// an empty one.
Spans spans(const double* starts, const double* stops, int count) {
    Spans list;
    for (int i = 0; i < count; ++i) list.emplace_back(starts[i], stops[i]);
    return list;
}

/// Writes tables of good times and selects by them.
class TimeSelection : public testing::Test {
protected:
    // These globals outlive a test, and GoogleTest makes a new fixture for each, so no test sees
    // what another has set. The limit equals the size of the arrays below, which keeps the library
    // from writing past them.
    TimeSelection() {
        gtiinfo_.maxgti = capacity;
        bail_ = gtiorfiles_.count = 0;
    }

    // Returns the path, so it can be used directly as an argument. Tests without interest in the
    // file's limits pass 0 for both start and stop.
    std::string write(const std::string& name, const Spans& times, double start, double stop,
                      const std::string& unit = "s") const {
        FitsTable table("GTI", {{"START", "1D"}, {"STOP", "1D"}});
        table.key("TSTART", start).key("TSTOP", stop).key("TIMEUNIT", unit).key("TIMEZERO", 0.0);
        for (const auto& [from, to] : times) table.row({from, to});
        writeFits(folder / name, {table});
        return folder / name;
    }

    struct Read {
        double start = -1, stop = -1;
        Spans times;
    };
    // Asks for keywords and columns by unusual names. Files made by write don't have them, so
    // these also show that the usual TSTART, TSTOP, START and STOP are taken instead.
    static Read read(const std::string& file) {
        double starts[capacity], stops[capacity];
        int count = -1;
        Read found;
        outputOf([&] {
            rgtifile_(file.c_str(), "BEGIN", "FINISH", "FROM", "TO", &found.start, &found.stop,
                      starts, stops, &count, static_cast<int>(file.size()), 5, 6, 4, 2);
        });
        found.times = spans(starts, stops, count);
        return found;
    }

    // NaN stands for a limit that the user didn't give, and INDEF for a list of files that wasn't
    // given.
    struct Wish {
        std::string ranges = "", orFiles = "INDEF", andFiles = "INDEF";
        double min = NAN, max = NAN;
    };
    struct Selected {
        Spans files, common;
        std::vector<int> places;
        std::string output;
    };
    // Starts and stops go in as the times of the inputs and come back overwritten, first with the
    // files' own times and right behind them with the common ones. Both together must fit into the
    // capacity. places takes two numbers per input, so there may be at most 10 inputs.
    static Selected select(const Spans& inputs, const Wish& wish) {
        int isMinUnset = std::isnan(wish.min), isMaxUnset = std::isnan(wish.max), places[capacity],
            own = 0, common = 0;
        const int count = static_cast<int>(inputs.size());
        double min = wish.min, max = wish.max, starts[capacity], stops[capacity];
        for (int i = 0; i < count; ++i) std::tie(starts[i], stops[i]) = inputs[i];
        // The lists of files get 900 characters; Padded cuts off what is longer.
        Padded ranges(wish.ranges), orFiles(wish.orFiles, 900), andFiles(wish.andFiles, 900),
            columns("START STOP");
        Selected found;
        found.output = outputOf([&] {
            gtiminfo_(&isMinUnset, &isMaxUnset, &min, &max, ranges.data(), starts, stops, places,
                      &own, "", &count, orFiles.data(), andFiles.data(), columns.data(), "", "", "",
                      "", "", &common, ranges.size(), 0, orFiles.size(), andFiles.size(),
                      columns.size(), 0, 0, 0, 0, 0);
        });
        found.files = spans(starts, stops, own);
        // The common times have no array of their own: they begin after the last of the files'
        // times.
        found.common = spans(starts + own, stops + own, common);
        // For each input the first and the last index into files, counted from 1. A last below the
        // first means that it has none.
        found.places.assign(places, places + 2 * inputs.size());
        return found;
    }

    static constexpr int capacity = 20;
    const ScratchFolder folder;
};

}  // namespace

// An open end takes the upper limit, here 1, even if that lies below the start, as in {4, 1}. An
// open beginning is 0. A minus behind an exponent letter is its sign, so 1.5D-3-0.2E-2 runs from
// 0.0015 to 0.002. An empty or wrong list gives one range of zeros, not none.
TEST(Ranges, AreNumbersWithOrWithoutAPoint) {
    const struct {
        std::string list;
        Spans ranges;
    } cases[] = {{"1.5-2.5,4.0-", {{1.5, 2.5}, {4, 1}}},
                 {"-0.5", {{0, 0.5}}},
                 {"100-200, 7", {{100, 200}, {7, 7}}},
                 {"1.5D-3-0.2E-2", {{0.0015, 0.002}}},
                 {"", {{0, 0}}},
                 {"1-x", {{0, 0}}}};
    for (const auto& [list, ranges] : cases) {
        const int upper = 1;
        int count = 0;
        double starts[15], stops[15];
        errorsOf([&] {
            str2real_(list.c_str(), &upper, &count, starts, stops, static_cast<int>(list.size()));
        });
        EXPECT_EQ(spans(starts, stops, count), ranges) << list;
    }
}

// Prefixes can be stacked: "mms" is a thousandth of a thousandth. A year has 365.25 days, 365.25 *
// 86400 = 31557600. An unknown unit counts as seconds, but with a message.
TEST(Units, AreSeconds) {
    const std::pair<std::string, double> cases[] = {
        {"s", 1},       {"sec", 1},      {"d", 86400},       {"ms", 1e-3},   {"us", 1e-6},
        {"h", 3600},    {"y", 31557600}, {"millisec", 1e-3}, {"usec", 1e-6}, {"microsec", 1e-6},
        {"seconds", 1}, {"mms", 1e-6},   {"kelvin", 1}};
    for (const auto& [unit, seconds] : cases) {
        double found = 0;
        const int status = 0;
        const std::string output = outputOf(
            [&] { timeconvert_(unit.c_str(), &found, &status, static_cast<int>(unit.size())); });
        EXPECT_EQ(found, seconds) << unit;
        EXPECT_EQ(output.empty(), unit != "kelvin") << output;
    }
}

// A value just below a whole number counts as that number, so 5.99999999995 gives 6, while 5.7 is
// cut to 5.
TEST(WholeParts, ForgiveRounding) {
    const std::pair<double, double> cases[] = {{5.99999999995, 6}, {5.7, 5}, {0, 0}, {100, 100}};
    for (const auto& [value, whole] : cases) EXPECT_EQ(dtruc_(&value), whole) << value;
    const double a = 7, b = 2;
    EXPECT_EQ(dremain_(&a, &b), 1);
}

// The days are multiplied by 86400, and {3, 3} is dropped since it has no length.
TEST_F(TimeSelection, ReadsGoodTimesInSeconds) {
    const Read days = read(write("days", {{1, 2}, {3, 3}, {4, 5}}, 1, 5, "d"));
    EXPECT_EQ(days.start, 86400);
    EXPECT_EQ(days.stop, 5 * 86400);
    EXPECT_EQ(days.times, (Spans{{86400, 172800}, {345600, 432000}}));
    // Mixes the units: FROM is in milliseconds and TO has none, thus seconds. TIMEZERO is split
    // into 1 + 0.25, which is added after the conversion: 105000 ms becomes 105 + 1.25 = 106.25.
    const auto writeOdd = [&](const Cell& start) {
        writeFits(folder / "odd", {FitsTable("GTI", {{"FROM", "1D", "ms"}, {"TO", "1D"}})
                                       .key("TSTARTI", 100)
                                       .key("TSTARTF", 0.5)
                                       .key("FINISH", 200.0)
                                       .key("TIMEZERI", 1)
                                       .key("TIMEZERF", 0.25)
                                       .row({105000, 106})
                                       .row({start, 121.25})});
    };
    writeOdd(null);
    EXPECT_EQ(read(folder / "odd").times, (Spans{{106.25, 107.25}}));
    // The filter leaves only the row without a start. A table whose rows are all unusable ends the
    // program, unlike one without rows.
    EXPECT_EXIT(read(folder / "odd[1][TO > 110]"), withFailure, "");
    writeOdd(110000);
    const Read odd = read(folder / "odd");
    // 100 + 0.5 from the split keyword and 1.25 from TIMEZERO; the stop is 200 + 1.25.
    EXPECT_EQ(odd.start, 101.75);
    EXPECT_EQ(odd.stop, 201.25);
    EXPECT_EQ(odd.times, (Spans{{106.25, 107.25}, {111.25, 122.5}}));
}

TEST_F(TimeSelection, HasNoGoodTimesFromABrokenFile) {
    const std::string file = write("gti", {{1, 2}}, 1, 2);
    promiseRows(file);
    // Starts with an entry, so an empty list at the end shows that read did return.
    Spans times{{0, 0}};
    errorsOf([&] { times = read(file).times; });
    EXPECT_EQ(times, Spans());
}

// With limits of 100 and 200, {90, 150} becomes {100, 150} and {50, 80} is dropped. Times that
// merely touch a limit, such as {90, 100} and {200, 210}, are kept whole.
TEST_F(TimeSelection, CutsGoodTimesToTheirFile) {
    const struct {
        Spans times, kept;
    } cases[] = {{{{50, 80}, {90, 150}, {160, 250}}, {{100, 150}, {160, 200}}},
                 {{{50, 250}, {260, 270}}, {{100, 200}}},
                 {{{90, 100}, {120, 130}, {200, 210}}, {{90, 100}, {120, 130}, {200, 210}}},
                 {{}, {}}};
    for (const auto& [times, kept] : cases)
        EXPECT_EQ(read(write("gti", times, 100, 200)).times, kept);
    // Both limits are 0, so nothing is cut here. Times that overlap each other end the program;
    // otherwise the stop is that of the last good time.
    const std::string file = write("gti", {{10, 20}, {15, 30}}, 0, 0);
    EXPECT_EXIT(read(file), withFailure, "");
    EXPECT_EQ(read(write("gti", {{10, 20}, {25, 30}}, 0, 0)).stop, 30);
}

// Without a wish the common time runs from the first start to the last stop, and so it does for
// the empty range 5-5. Ranges win over min and max. If only one of these is given, the other is 0
// or 999999999.
TEST_F(TimeSelection, TakesWholeFilesOrTheUsersRanges) {
    const Spans inputs{{10, 20}, {30, 40}, {50, 60}};
    // A pair may go on in the next line, like 3 and 4, and what follows a pair in its line is
    // ignored. Reading ends at the first line that isn't a number, so 8 9 is never reached.
    writeText(folder / "ranges", "1 2 ignored\n3,\n4\n5.5D0 6\nx 7\n8 9\n");
    const struct {
        Wish wish;
        Spans common;
    } cases[] = {{{}, {{10, 60}}},
                 {{.ranges = "100-200"}, {{100, 200}}},
                 {{.ranges = "15.0-"}, {{15, 60}}},
                 {{.ranges = "5-5"}, {{10, 60}}},
                 {{.ranges = "@" + folder / "ranges"}, {{1, 2}, {3, 4}, {5.5, 6}}},
                 {{.min = 15}, {{15, 999999999}}},
                 {{.max = 55}, {{0, 55}}},
                 {{.ranges = "1-2", .min = 15}, {{1, 2}}}};
    for (const auto& [wish, common] : cases) {
        const Selected found = select(inputs, wish);
        EXPECT_EQ(found.files, inputs);
        EXPECT_THAT(found.places, ElementsAre(1, 1, 2, 2, 3, 3));
        EXPECT_EQ(found.common, common) << wish.ranges;
    }
    // The file that starts last doesn't end last, so the largest stop has to be searched for.
    const Spans nested{{10, 100}, {30, 40}};
    EXPECT_EQ(select(nested, {}).common, (Spans{{10, 100}}));
    EXPECT_EQ(select(nested, {}).files, nested);
}

// The tables are matched to the inputs by their times, not by their order. No table is listed for
// 50-60, so its places are 1 and 0, and the next input goes on at 4.
TEST_F(TimeSelection, GivesEachInputItsOwnFile) {
    const std::string first = write("a", {{10, 12}, {13, 14}, {15, 20}}, 10, 20),
                      second = write("b", {{30, 32}, {33, 40}}, 30, 40),
                      other = write("c", {}, 50, 60);
    // As the user gave them.
    gtiorfiles_.count = 3;
    for (int i = 0; const std::string& name : {other, first, second})
        Padded(name).text.copy(gtiorfiles_.names[i++], 160);
    const Selected found =
        select({{10, 20}, {50, 60}, {30, 40}}, {.orFiles = first + " " + second});
    EXPECT_THAT(found.places, ElementsAre(1, 3, 1, 0, 4, 5));
    EXPECT_EQ(found.common, (Spans{{10, 40}}));
    EXPECT_THAT(found.output, HasSubstr("It gives no data:\n" + other));
    // Two tables for a single input don't match and end the program.
    EXPECT_EXIT(select({{10, 20}}, {.orFiles = first + " " + second}), withFailure, "");
}

/// The tables don't tell to which times their files belong. Where files have the same times, the
/// one given last comes first.
TEST_F(TimeSelection, AppliesTheInputsOwnTables) {
    const std::pair<double, double> inputs[] = {{50, 60}, {10, 20}, {10, 30}, {10, 20}};
    // File i has its good time from start + i to start + i + 1, which tells the files apart in the
    // result. The headers hold times less 5, so TIMEZERO must be added to match them.
    for (const auto& [start, stop] : inputs) {
        const int i = gtiorfiles_.count++;
        const std::string name = folder / std::to_string(i);
        writeFits(name, {FitsTable("QVZ_SA", {{"Time", "1D"}})
                             .key("TSTART", start - 5)
                             .key("TSTOP", stop - 5)
                             .key("TIMEZERO", 5),
                         FitsTable("SPARE", {{"X", "1D"}}),
                         FitsTable("STDGTI", {{"START", "1D"}, {"STOP", "1D"}})
                             .key("TIMEZERO", 5)
                             .row({start + i - 5, start + i - 4})});
        Padded(name).text.copy(gtiorfiles_.names[i], 160);
    }
    const Spans ordered{{10, 20}, {10, 30}, {10, 20}, {50, 60}};
    const Selected found = select(ordered, {.orFiles = "APPLY"});
    ASSERT_THAT(found.places, testing::SizeIs(8));
    Spans own;
    // Takes the first good time of each input; the places count from 1.
    for (int file = 0; file < 4; ++file) own.push_back(found.files.at(found.places[2 * file] - 1));
    EXPECT_EQ(own, (Spans{{13, 14}, {12, 13}, {11, 12}, {50, 51}})) << found.output;
    // The number names the extension. STDGTI is the third, which APPLY finds by itself; the first
    // has no good times, so each file keeps its whole time.
    EXPECT_EQ(select(ordered, {.orFiles = "APPLY3"}).files, found.files);
    EXPECT_EQ(select(ordered, {.orFiles = "APPLY1"}).files, ordered)
        << "that extension has no good times";
    EXPECT_EQ(select(ordered, {.andFiles = folder / "0"}).common, (Spans{{50, 51}}));
}

// Times that touch are joined: {5, 10} and {10, 20} become {5, 20}. Several files, and the user's
// ranges too, leave only what they have in common.
TEST_F(TimeSelection, SharesTheTimesForAll) {
    const std::string first = write("a", {{5, 10}, {10, 20}, {30, 100}}, 0, 0),
                      second = write("b", {{50, 200}}, 0, 0), none = write("c", {}, 0, 0),
                      late = write("d", {{300, 400}}, 0, 0);
    const struct {
        Wish wish;
        Spans common;
    } cases[] = {{{.andFiles = first}, {{5, 20}, {30, 100}}},
                 {{.andFiles = first + "," + second}, {{50, 100}}},
                 {{.ranges = "40-60,80-120", .andFiles = first}, {{40, 60}, {80, 100}}},
                 {{.ranges = "100-200", .andFiles = first}, {{5, 20}, {30, 100}}}};
    for (const auto& [wish, common] : cases)
        EXPECT_EQ(select({{0, 500}}, wish).common, common) << wish.ranges << wish.andFiles;
    // Files without a common time, an empty table and files that can't be read each end the
    // program.
    for (const std::string& files : {first + " " + late, first + " " + none, none,
                                     folder / "missing", "@" + folder / "missing"})
        EXPECT_EXIT(select({{0, 500}}, {.andFiles = files}), withFailure, "") << files;
    // A range that doesn't even touch the good times ends the program whatever bail_ is.
    EXPECT_EXIT(select({{0, 500}}, {.ranges = "300-400", .andFiles = first}), withFailure, "");
    bail_ = 1;
    EXPECT_EXIT(select({{0, 500}}, {.ranges = "100-200", .andFiles = first}), withFailure, "");
    bail_ = 0;
    // The table has three rows, one more than the limit now allows.
    gtiinfo_.maxgti = 2;
    EXPECT_EXIT(select({{0, 500}}, {.andFiles = first}), withFailure, "");
}
