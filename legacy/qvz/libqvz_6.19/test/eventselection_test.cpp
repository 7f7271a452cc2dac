/*
 * Checks how channels, phases, bit patterns, event words and table rows are selected, by running
 * the routines on small inputs and comparing what they hand back. The helpers select, selectPhases
 * and sortMasks call in the Fortran manner, with arguments by address and text lengths by value at
 * the end, and gather the results in a struct. Some bad input sets a status, other input ends the
 * process; EXPECT_EXIT tests the latter in a child process. Files are made in a scratch folder.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>

#include "bitmasks.h"
#include "blocks.h"
#include "channels.h"
#include "endings.h"
#include "events.h"
#include "libvuq_2.9/ucl.h"
#include "lightcurves.h"
#include "padded.h"
#include "phases.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::HasSubstr;

namespace {

using Bins = std::vector<std::pair<int, int>>;

struct Channels {
    Bins bins;
    int minimum, maximum, status;
    std::string text;
};

/// Negative limits are unset.
Channels select(const std::string& wish, int minimum = -1, int maximum = -1) {
    // The routine may replace the text, as it does for a file's name, so the wish is padded to
    // leave room for a longer one.
    Padded text(wish, 200);
    int starts[512], stops[512], count = 0;
    const int isMinUnset = minimum < 0, isMaxUnset = maximum < 0;
    Channels found{{}, minimum, maximum, -1, ""};
    outputOf([&] {
        gchninfo_(&found.minimum, &found.maximum, text.data(), starts, stops, &count, &isMinUnset,
                  &isMaxUnset, &found.status, text.size());
    });
    for (int i = 0; i < count; ++i) found.bins.emplace_back(starts[i], stops[i]);
    found.text = text.trimmed();
    return found;
}

}  // namespace

TEST(Channels, AreBinnedAsTheirTextTells) {
    // A width after the semicolon cuts its range: 9~20;4 gives 9-12, 13-16 and 17-20. With a colon
    // the channels stay single and the width is a step, so 1:6;2 gives 1, 3 and 5. The reversed
    // range 3~1;1 adds nothing.
    const struct {
        std::string text;
        Bins bins;
    } cases[] = {{"", {{0, 2047}}},
                 {"(0~4,5,6:8,9~20;4)",
                  {{0, 4}, {5, 5}, {6, 6}, {7, 7}, {8, 8}, {9, 12}, {13, 16}, {17, 20}}},
                 {"(0~4),(5~9)", {{0, 4}, {5, 9}}},
                 {"0-3;2", {{0, 1}, {2, 3}}},
                 {"3~1;1,7", {{7, 7}}},
                 {"1:6;2", {{1, 1}, {3, 3}, {5, 5}}}};
    for (const auto& [text, bins] : cases) EXPECT_EQ(select(text).bins, bins) << text;
    for (const char* text : {"1~2~3", "x", "0~9;0", "0:600", "1,,2"})
        EXPECT_EXIT(select(text), withFailure, "") << text;
}

TEST(Channels, AreCutToTheirLimits) {
    const std::string text = "5~9,10~20";
    // From 7 to 15, 5~9 shrinks to 7-9 and 10~20 to 10-15. From 12 on the first range falls away,
    // and the maximum of 30 comes back as 20. From 30 on nothing is left, which sets a status but
    // doesn't end the process.
    const Channels inside = select(text, 7, 15), above = select(text, 12, 30),
                   none = select(text, 30);
    EXPECT_EQ(inside.bins, (Bins{{7, 9}, {10, 15}}));
    EXPECT_EQ(above.bins, (Bins{{12, 20}}));
    EXPECT_EQ(above.maximum, 20);
    EXPECT_EQ(select(text).minimum, 5);
    EXPECT_EQ(none.status, 1);
    EXPECT_TRUE(none.bins.empty());
}

TEST(Channels, MayComeFromAFile) {
    const ScratchFolder folder;
    // Two numbers on a line make a range, and equal ones a single channel. Text with brackets is
    // joined across its lines without a separator, so a 1 ending one line and a 3 beginning the
    // next read as 13.
    const std::pair<std::string, std::string> cases[] = {{"0 4\n5 5\n6 9\n", "(0~4,5,6~9)"},
                                                         {"(0~4,\n 5~9)\n", "(0~4,5~9)"},
                                                         {"(0~1\n3,14~20)\n", "(0~13,14~20)"},
                                                         {"0, 4\n5, 6\n", "0,4,5,6"}};
    for (const auto& [lines, text] : cases) {
        writeText(folder / "channels", lines);
        EXPECT_EQ(select("@" + folder / "channels").text, text);
    }
    EXPECT_EXIT(select("@" + folder / "none"), withFailure, "");
}

namespace {

struct Phases {
    double epoch = -1, period = -1;
    std::vector<double> starts = std::vector<double>(8, -1), stops = starts;
    int count = 0;
};

Phases selectPhases(const std::string& ranges, const std::string& file) {
    const double fraction = 0.25;
    // The offsets add up to 3, so the first window lands at index 3 and the second at index 4.
    const int day = 50000, offset1 = 2, offset2 = 1;
    Phases found;
    outputOf([&] {
        gphaseinfo_(nullptr, nullptr, &fraction, &day, &found.epoch, &found.period, ranges.c_str(),
                    nullptr, file.c_str(), found.starts.data(), found.stops.data(), &offset1,
                    &offset2, &found.count, static_cast<int>(ranges.size()),
                    static_cast<int>(file.size()));
    });
    return found;
}

}  // namespace

TEST(Phases, ComeFromAListOrAFile) {
    Phases found = selectPhases("INDEF", "INDEF");
    EXPECT_EQ(genphase_, 0);
    EXPECT_EQ(found.starts[3], 0);
    EXPECT_EQ(found.stops[3], 1);
    // An open end is filled up with 0 or 1: -0.3 means 0 to 0.3, and 0.6- means 0.6 to 1.
    found = selectPhases("-0.3,0.6-", "");
    EXPECT_EQ(genphase_, 1);
    EXPECT_EQ(found.count, 2);
    EXPECT_THAT(found.starts, ElementsAre(-1, -1, -1, 0, 0.6, -1, -1, -1));
    EXPECT_THAT(found.stops, ElementsAre(-1, -1, -1, 0.3, 1, -1, -1, -1));
}

/// What is written can be read again.
TEST(Phases, AreKeptInFiles) {
    const ScratchFolder folder;
    // PFILES must be set before OpenDefaultPF, which looks there for tool.par, named after the
    // program in arguments. The output's name begins with the outroot given in it.
    setenv("PFILES", folder.path().c_str(), 1);
    writeText(folder / "tool.par", "outroot,s,h,\"" + folder / "run1" + "\",,,\"\"\n");
    char name[] = "tool", *arguments[] = {name, nullptr};
    OpenDefaultPF(1, arguments);
    const double epoch = 50000.5 * 86400, period = 86.4, starts[] = {0, 0.5}, stops[] = {0.2, 0.7};
    const int count = 2;
    const std::string output =
        outputOf([&] { wrtphasefile_(&epoch, &period, &count, starts, stops); });
    CloseDefaultPF();
    const std::string file = folder / "run1_phase.fil", text = readText(file);
    EXPECT_EQ(std::ranges::count(text, '\n'), 42) << output;
    EXPECT_THAT(text, testing::StartsWith("   14  Windows in this < Tumvel Window File >\n"));
    const Phases found = selectPhases("", file);
    EXPECT_EQ(found.count, 2);
    // The epoch is written as 50000.5 days in seconds and read relative to day 50000 plus the
    // fraction 0.25. The remaining 0.25 days are 21600 s.
    EXPECT_DOUBLE_EQ(found.epoch, 21600);
    EXPECT_DOUBLE_EQ(found.period, 86.4);
    EXPECT_EQ(found.stops[4], 0.7);

    // The windows' own numbers don't count.
    writeText(file, "0\n1\n1 2 3\n2\n10000 0.001\n0 0.2 7\n0.5 0.7 9\n");
    EXPECT_EQ(selectPhases("", file).count, 2);
    writeText(file, text.substr(0, text.find("0.69")));
    EXPECT_EXIT(selectPhases("", file), withFailure, "incomplete");
    EXPECT_EXIT(selectPhases("", folder / "none"), withFailure, "missing");
    // The failing call ran in a child process but on the same disk, so a file created by its
    // attempt to open one would show here.
    EXPECT_FALSE(std::ifstream(folder / "none"));
}

namespace {

struct Masks {
    int status = -1;
    std::vector<std::string> patterns;
    std::vector<int> comparisons, leading, digits, trailing, values;
    std::string output;
};

Masks sortMasks(const std::vector<std::string>& given) {
    constexpr int room = 500;
    // One line can become several patterns, which are written back over the lines, so there is
    // room for 500. count goes in as the number of lines and comes out as that of the patterns.
    std::vector<std::string> padded = given;
    padded.resize(room);
    PaddedArray lines(padded, 80);
    Padded column("Event", 20);
    int count = static_cast<int>(given.size()), numbers[5][room];
    Masks found;
    found.output = outputOf([&] {
        bitmasksort_(&count, numbers[0], numbers[1], numbers[2], numbers[3], numbers[4],
                     lines.data(), column.data(), &found.status, 80, column.size());
    });
    if (found.status) return found;
    for (int i = 0; i < count; ++i) found.patterns.push_back(lines.at(i));
    int row = 0;
    for (auto* list :
         {&found.comparisons, &found.leading, &found.digits, &found.trailing, &found.values}) {
        list->assign(numbers[row], numbers[row] + count);
        ++row;
    }
    return found;
}

}  // namespace

TEST(BitMasks, BecomeOnePatternForEachRunOfBits) {
    // The 1 and the 0 of b1x0xxxx are separate runs and become two patterns, while bXXXXXXX has no
    // bits and vanishes. Leading, digits and trailing add up to the 7 places, as in 2 + 1 + 4 for
    // XX0XXXX. Strict limits move by one: > 0011, or 3, becomes code 5 with the value 4, and <
    // 0100, or 4, becomes code 4 with the value 3.
    const Masks found =
        sortMasks({"EVENT == b1x0xxxx & Event > bxxx0011", "EVENT < b0100XXX", "Event>=bXXXXXXX"});
    EXPECT_EQ(found.status, 0) << found.output;
    EXPECT_THAT(found.patterns, ElementsAre("1XXXXXX", "XX0XXXX", "XXX0011", "0100XXX"));
    EXPECT_THAT(found.comparisons, ElementsAre(1, 1, 5, 4));
    EXPECT_THAT(found.leading, ElementsAre(0, 2, 3, 0));
    EXPECT_THAT(found.digits, ElementsAre(1, 1, 4, 4));
    EXPECT_THAT(found.trailing, ElementsAre(6, 4, 0, 3));
    EXPECT_THAT(found.values, ElementsAre(1, 0, 4, 3));
    for (const char* line : {"EVENT == b1 || EVENT == b0", "(EVENT == b1)", "EVENT == 1", "b12"})
        EXPECT_EQ(sortMasks({line}).status, 1) << line;
    EXPECT_EXIT(sortMasks({"EVENT == b10", "EVENT == b1"}), withFailure, "");
}

TEST(BitMasks, AreReadFromFilesThatExist) {
    const ScratchFolder folder;
    writeText(folder / "mask", "EVENT == b1\nEVENT == b0");
    const auto read = [&](const std::string& file, std::string& first) {
        PaddedArray lines({"", "", ""}, 80);
        int count = -1, status = 0;
        outputOf([&] {
            rstringfile_(file.c_str(), &count, lines.data(), &status, static_cast<int>(file.size()),
                         80);
        });
        first = lines.at(0);
        return std::pair(count, status);
    };
    std::string line;
    EXPECT_EQ(read(folder / "mask", line), std::pair(2, 0));
    EXPECT_EQ(line, "EVENT == b1");
    EXPECT_EQ(read(folder / "none", line), std::pair(0, 1));
    EXPECT_FALSE(std::ifstream(folder / "none"));
}

TEST(EventWords, HoldAUnitAndATime) {
    // The three bits after the top one hold the unit: 0xB is 1011, so 3. In 0x7123 the top bit is
    // 0, which gives -1.
    EXPECT_EQ(ZWU_ID(0xB123), 3);
    EXPECT_EQ(ZWU_ID(0x7123), -1);
    // The low 12 bits may differ by one, also around their end: 0xFFF and 0 pass, 5 and 7 don't.
    // The pairs with a word that lacks the top bit pass as well.
    const struct {
        unsigned short a, b;
        int isSame;
    } cases[] = {
        {0x8FFF, 0x8000, 1}, {0x8005, 0x8007, 0}, {0x1234, 0x0FFF, 1}, {0x8001, 0x0123, 1}};
    for (const auto& [a, b, isSame] : cases) EXPECT_EQ(Check_Time(a, b), isSame) << a;
}

/// Units 1 and 2; the second word of the first event belongs to a later one.
TEST(EventWords, AreExchangedOnce) {
    unsigned short first[] = {0, 0x9005, 0x9005, 0x9005, 0x9005};
    unsigned short second[] = {0, 0xA005, 0x9005, 0x9006, 0xA005};
    unsigned short* words[] = {first, second};
    // Entry 1 pairs units 1 and 2, so its second word is swapped with the 0x9005 of entry 2. Entry
    // 2 then pairs both units itself and is left so.
    EXPECT_EQ(Reorder_Events(words, 1, 4, 2), 1);
    EXPECT_THAT(second, ElementsAre(0, 0x9005, 0xA005, 0x9006, 0xA005));
    // Now entries 1 and 2 both hold 0xA005, so no exchange between them can help. The message
    // gives that word in decimal.
    second[1] = 0xA005;
    const std::string output = outputOf([&] { EXPECT_EQ(Reorder_Events(words, 1, 2, 2), 0); });
    EXPECT_THAT(output, HasSubstr("Switching failed 1 1 40965"));
}

TEST(EventLists, MayTakeSeveralRows) {
    using List = std::vector<double>;
    const ScratchFolder folder;
    FitsTable table("EVENTS", {{"Timestamp", "1D"},
                               {"Number", "1J"},
                               {"Lost", "1J"},
                               {"SpillageFlag", "1B"},
                               {"triggerFlags", "1B"},
                               {"PartRowSeq", "1J"},
                               {"List", "2J"}});
    table.row({1, 0, 7, 8, 9, 1, List{0, 0}}).row({2, 3, 0, 0, 0, 1, List{11, 12}});
    table.row({3, 3, 5, 6, 7, 2, List{13, 99}}).row({4, 3, 0, 0, 0, 2, List{0, 0}});
    writeFits(folder / "events", {table});
    const FitsUnit unit(folder / "events" + "[1]");
    int row = 0, lost = 0, events[4] = {}, status = 0;
    double time = 0;
    unsigned char trigger = 0, spillage = 0;
    const auto read = [&] {
        int count = 0;
        outputOf([&] {
            count = Read_Line(unit.number, &row, &time, &lost, &trigger, &spillage, events, 2, 7,
                              &status);
        });
        return count;
    };
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(row, 0) << "the caller goes on to the next row";
    EXPECT_EQ(lost, 7);
    // row counts from 0, so this reads the table's rows 2 and 3, which share a list of three
    // events, and leaves row at the last one. The 99 behind the third event isn't copied, and
    // spillage comes from the last row too.
    row = 1;
    EXPECT_EQ(read(), 3);
    EXPECT_EQ(row, 2);
    EXPECT_THAT(events, ElementsAre(11, 12, 13, 0));
    EXPECT_EQ(spillage, 6);
    row = 3;
    EXPECT_EXIT(read(), withFailure, "") << "it isn't the first row of a list";
}

TEST(EventRows, HoldTheirBitsBackwards) {
    const ScratchFolder folder;
    writeFits(
        folder / "out",
        {FitsTable("OUT", {{"TIME", "1D"}, {"BITS", "24X"}}).row({0, std::vector<double>(24)})});
    {
        const FitsUnit unit(folder / "out" + "[1]", READWRITE);
        int bits[24] = {1, 1, 0};
        Add_Event_X(unit.number, 1, bits, 5.5);
    }
    // bits[0] ends up in the last of the 24 places and bits[1] in the one before it.
    std::vector<double> wanted(24);
    wanted[22] = wanted[23] = 1;
    EXPECT_EQ(readColumn(folder / "out", "OUT", "BITS"), wanted);
    EXPECT_THAT(readColumn(folder / "out", "OUT", "TIME"), ElementsAre(5.5));

    writeFits(folder / "timesonly", {FitsTable("OUT", {{"TIME", "1D"}}).row({1})});
    const auto addRow = [&] {
        int bits[24] = {};
        Add_Event_X(FitsUnit(folder / "timesonly" + "[1]", READWRITE).number, 2, bits, 5.5);
    };
    EXPECT_EXIT(addRow(), withFailure, "");
    EXPECT_EQ(countRows(folder / "timesonly", "OUT"), 1);
}

TEST(Cycles, ShareTheBinsOfALightCurve) {
    // The intervals are pairs of a gap and a number of bins: 1500 bins from 0 on, then a gap of 10
    // and 1000 more bins, which end at 2510.
    const double intervals[] = {0, 1500, 10, 1000}, stops[] = {1500, 2510}, start = 0, size = 1;
    const int room = 1000, curves = 1, last = 2;
    double bins = 2500, ends[5] = {}, starts[5] = {}, cycleStops[5] = {};
    int count = 0;
    const std::string output = outputOf([&] {
        timeinterval_(&room, &count, ends, starts, cycleStops, &bins, intervals, &curves, stops,
                      &start, &size, &last);
    });
    // The room of 1000 bins cuts the 2500 into three cycles. ends counts bins without the gap,
    // while starts and cycleStops are times with it: the second cycle ends at 1999 bins but at
    // time 2009.
    EXPECT_EQ(count, 3);
    EXPECT_EQ(bins, 1000);
    EXPECT_THAT(starts, ElementsAre(0, 999, 2009, 0, 0));
    EXPECT_THAT(cycleStops, ElementsAre(999, 2009, 2510, 0, 0));
    EXPECT_THAT(ends, ElementsAre(0, 999, 1999, 2499, 0));
    EXPECT_THAT(output, HasSubstr("Setup           2  time cycles, continuing."));
    const int none = 0;
    EXPECT_EXIT(timeinterval_(&none, &count, ends, starts, cycleStops, &bins, intervals, &curves,
                              stops, &start, &size, &last),
                withFailure, "");
}
