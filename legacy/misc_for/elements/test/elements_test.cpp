/*
 * Checks the selection of elements and the handling of column names through the extern "C"
 * functions, which take numbers by pointer and texts as plain characters with their lengths at the
 * end. For the ranges, parse fills the arrays and visit walks through them, so a case states the
 * visited places and not the arrays themselves. Tests that need a table get it from a fixture that
 * writes a FITS file into a scratch folder; the others work on texts alone.
 */
#include "elements/elements.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using std::string;
using testing::ElementsAre, testing::HasSubstr;

namespace {

int length(const string& text) { return static_cast<int>(text.size()); }

struct Ranges {
    // The 45 places are 15 for each of 3 axes, so no test may parse for more axes than that.
    // status starts at 0 because colparse_ leaves it as it is on success.
    int counts[3] = {}, firsts[45] = {}, lasts[45] = {}, steps[45] = {}, status = 0;
};

Ranges parse(const string& subset, const std::vector<int>& axes) {
    Ranges found;
    const int count = static_cast<int>(axes.size());
    colparse_(subset.data(), &count, axes.data(), found.counts, found.firsts, found.lasts,
              found.steps, &found.status, length(subset));
    return found;
}

/// All that doloops_ visits, as "1,1 2,1 ".
string visit(const Ranges& ranges, int axisCount) {
    string visited;
    // Zeros tell doloops_ to begin. The same array goes into each call, since the next element is
    // found from the current one.
    int places[3] = {}, isFinished = 0;
    // The limit ends a walk that never reports its end; the longest one here visits 6 elements.
    for (int i = 0; i < 100; ++i) {
        doloops_(&axisCount, ranges.counts, ranges.firsts, ranges.lasts, ranges.steps, places,
                 &isFinished);
        // This comes before the places are added, so ranges without elements give an empty text.
        if (isFinished) break;
        for (int axis = 0; axis < axisCount; ++axis)
            visited += std::to_string(places[axis]) + (axis + 1 < axisCount ? ',' : ' ');
    }
    return visited;
}

class TableColumns : public testing::Test {
protected:
    // X1 is the second column, so TDIM2 makes its 20 elements a 4 by 5 array. X2 has exactly the
    // 1024 elements a cell may have for colsubset_, and Y has one more.
    TableColumns() {
        writeFits(
            folder / "a.fits",
            {FitsTable(
                 "T",
                 {{"TIME", "1D"}, {"X1", "20J"}, {"X2", "1024J"}, {"Y", "1025B"}, {"LIST", "1PJ"}})
                 .key("TDIM2", "(4,5)")});
    }
    // Members are initialized before the constructor's body runs, so the folder is there when the
    // file is written.
    const ScratchFolder folder;
};

}  // namespace

// Ranges are cut to the axis: "[0:20]" on 3 elements gives 1 to 3. A step of 0 counts as 1, so
// "9:10:0" gives 9 and 10. In "[5:3,20,4]" the backward range and the one beyond 10 drop out and
// only 4 is left. When nothing is left, as for "[20;1]", the status is still 0.
TEST(Elements, AreVisitedRangeByRange) {
    const struct {
        const char* subset;
        std::vector<int> axes;
        const char* visited;
    } cases[] = {
        {"", {2, 2}, "1,1 2,1 1,2 2,2 "},
        {"[]  ", {3}, "1 2 3 "},
        {"[1:2;1:3]", {10, 4}, "1,1 2,1 1,2 2,2 1,3 2,3 "},
        {"(-3,8-)", {10}, "1 2 3 8 9 10 "},
        {"[0:20]", {3}, "1 2 3 "},
        {"*:2", {5}, "1 3 5 "},
        {"[2-7:3, 9:10:0]", {10}, "2 5 9 10 "},
        {"[5:3,20,4]", {10}, "4 "},
        {"[20;1]", {10, 4}, ""},
    };
    for (const auto& [subset, axes, visited] : cases) {
        const Ranges ranges = parse(subset, axes);
        EXPECT_EQ(ranges.status, 0) << subset;
        EXPECT_EQ(visit(ranges, static_cast<int>(axes.size())), visited) << subset;
    }
}

// An empty message fits whatever was written, so those cases check the status alone. The list of
// ones has 16 ranges, one more than an axis has places for.
TEST(Elements, UnusableSubsetsAreRefused) {
    const struct {
        string subset;
        int status;
        const char* message;
    } cases[] = {
        {"[1,]", 10, "COLPARSE1.2: Error parsing requested subset [1,]\n"},
        {"[:5]", 10, ""},
        {"[3:]", 10, ""},
        {"[a]", 10, ""},
        {"[1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1]", 11, "COLPARSE1.2: Too many ranges requested[1,1"},
        {"[1;1]", 12, "COLPARSE1.2: Too many dimensions requested\n"},
    };
    for (const auto& [subset, status, message] : cases) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(parse(subset, {10}).status, status) << subset;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(message));
    }
    // Too few axes are refused with the same status as too many.
    EXPECT_EQ(parse("[1]", {10, 10}).status, 12);
}

// The first axis runs fastest: on 4 by 5 elements "(2,3)" is 2 + (3 - 1) * 4 = 10, and "[4;5]" is
// the last, 20. "(5,1)" lies outside although 5 is a valid element number. Eleven places give 11
// and not 12, though they also differ from the two axes.
TEST_F(TableColumns, OneElement) {
    const FitsUnit unit(folder / "a.fits[T]");
    const int column = 2;
    const struct {
        string places;
        int element, status;
    } cases[] = {
        {"(2,3)", 10, 0}, {" ", 1, 0},      {"[4;5]", 20, 0}, {"(5,1)", 0, 10},
        {"(0,1)", 0, 10}, {"(x,1)", 0, 10}, {"(2)", 0, 12},   {"1,1,1,1,1,1,1,1,1,1,1", 0, 11}};
    for (const auto& [places, element, status] : cases) {
        // Starting from -1 shows that the call itself writes the zeros.
        int found = -1, failed = -1;
        elemparse_(places.data(), &unit.number, &column, &found, &failed, length(places));
        EXPECT_EQ(std::pair(found, failed), std::pair(element, status)) << places;
    }
    // LIST has cells of variable length, and its format gives no size that would rule out 7.
    const int list = 5;
    int found = 0, failed = 0;
    elemparse_("(7)", &unit.number, &list, &found, &failed, 3);
    EXPECT_EQ(found, 7);
}

TEST_F(TableColumns, SubsetsOfAColumn) {
    const FitsUnit unit(folder / "a.fits[T]");
    // Each format fills 5 characters, the formatLength passed below. LIST has none here, so no
    // case may select it.
    const string formats = "1D   20J  1024J1025B";
    const struct {
        string selection;
        int column, status;
        std::vector<int> firsts, lasts;
    } cases[] = {
        {"TIME", 1, 0, {1}, {1}},     {"x1[-]", 2, 0, {1}, {20}},
        {"X1[]", 2, 0, {1}, {20}},    {"X1[5-8,12]", 2, 0, {5, 12}, {8, 12}},
        {"X2", 3, 0, {1}, {1024}},    {"X1[0]", 2, 1, {1}, {20}},
        {"X1[5,0]", 2, 1, {1}, {20}}, {"X1[5,]", 2, 1, {1}, {20}},
        {"X1[1:4]", 2, 1, {1}, {20}}, {"X1[1", 0, 1, {}, {}},
        {"Z", 0, 219, {}, {}},        {"Y", 4, 1, {}, {}},
    };
    // A list that can't be used, such as "[5,0]", gives status 1 but still the column and its
    // whole cell, 1 to 20. An unclosed bracket gives no column at all. Y is found, but its 1025
    // elements are too many and no range comes back. 219 is the FITS library's status for a
    // missing column.
    for (const auto& [selection, column, status, firsts, lasts] : cases) {
        int found = 0, repeat = 0, count = 0, starts[100], stops[100], failed = -1;
        const int heedsCase = 0;
        colsubset_(&unit.number, selection.data(), &heedsCase, formats.data(), &found, &repeat,
                   &count, starts, stops, &failed, length(selection), 5);
        EXPECT_EQ(std::pair(found, failed), std::pair(column, status)) << selection;
        EXPECT_EQ(std::vector(starts, starts + count), firsts) << selection;
        EXPECT_EQ(std::vector(stops, stops + count), lasts) << selection;
    }
}

TEST_F(TableColumns, TemplatesOfNames) {
    const FitsUnit unit(folder / "a.fits[T]");
    const int heedsCase = 0;
    const auto expand = [&](int capacity) {
        string names(24, '?');
        // count goes in as the number of templates and comes back as the number of names.
        int columns[4] = {-1, -1, -1, -1}, count = 3;
        fcecls_(&unit.number, &heedsCase, "TIME  NOSUCHX*    ", names.data(), columns, &count,
                &capacity, 6, 6);
        EXPECT_EQ(count, capacity);
        // X* fits X1 and X2. With 3 places X2 is left out, and its number and name keep what they
        // held before.
        EXPECT_THAT(columns, ElementsAre(1, 0, 2, capacity == 4 ? 3 : -1));
        return names;
    };
    EXPECT_EQ(expand(4), "TIME  NOSUCHX1    X2    ");
    EXPECT_EQ(expand(3), "TIME  NOSUCHX1    ??????");
}

// Taking "time" from the table's three names leaves PHA and PI, so the list can grow; names has
// room for all three. The third place isn't touched.
TEST(ColumnNames, Complement) {
    const int tableCount = 3, isExcluded = 1;
    int count = 1, areFound = -1;
    string names = "time????????";
    fccmpl_(&count, &tableCount, names.data(), "TIMEPHA PI  ", &isExcluded, &areFound, 4, 4);
    EXPECT_EQ(std::tuple(names, count, areFound), std::tuple("PHA PI  ????", 2, 1));
    testing::internal::CaptureStdout();
    // The first call replaced both the names and their count, so they are set again.
    names = "NO  ????????";
    count = 1;
    fccmpl_(&count, &tableCount, names.data(), "TIMEPHA PI  ", &isExcluded, &areFound, 4, 4);
    EXPECT_EQ(std::tuple(names, count, areFound), std::tuple("NO  ????????", 1, 0));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "FCCMPL: not found in table: NO\n");
}

// Both kinds of bracket begin a subset, and a name without one gets a blank subset.
TEST(ColumnNames, AreSplitFromTheirSubsets) {
    const int count = 3;
    string names = "A[1]B(2)CD  ", subsets(12, '?');
    rmsubset_(&count, names.data(), subsets.data(), nullptr, 4, 4);
    EXPECT_EQ(names, "A   B   CD  ");
    EXPECT_EQ(subsets, "[1] (2)     ");
}

// A tab separates words like a blank does. Making one quote of the two in "it''s" shortens the
// line by a character, so the unclosed last word, which runs to the line's end, takes in a blank.
TEST(ColumnNames, Tokens) {
    string line = " a\t'b c' 'it''s' d 'open";
    const int capacity = 5;
    int count = 0, starts[5], lengths[5];
    gtoken_(&capacity, line.data(), &count, starts, lengths, length(line));
    std::vector<string> tokens;
    for (int i = 0; i < count; ++i) tokens.push_back(line.substr(starts[i] - 1, lengths[i]));
    EXPECT_THAT(tokens, ElementsAre("a", "b c", "it's", "d", "open "));
    const int two = 2;
    // The line was changed by the first call, so only the count is checked, which must stop at the
    // capacity.
    gtoken_(&two, line.data(), &count, starts, lengths, length(line));
    EXPECT_EQ(count, 2);
}
