/*
 * Checks how lists of ranges and names are read, through the entry points with pointers and hidden
 * lengths. Small wrappers lend them arrays of the promised sizes and gather what comes back into
 * vectors, so that a test compares one list with one result. Messages are caught by starting the
 * capture before the call and fetching it afterwards.
 */
#include "ranges/ranges.h"

#include <gmock/gmock.h>

#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Pairs = std::vector<std::pair<double, double>>;

Pairs realRanges(const std::string& list, double lower, double upper) {
    double starts[15], stops[15];
    int count = 0;
    fcgrgd_(list.c_str(), &lower, &upper, &count, starts, stops, static_cast<int>(list.size()));
    Pairs pairs;
    for (int i = 0; i < count; ++i) pairs.emplace_back(starts[i], stops[i]);
    return pairs;
}

Pairs integerRanges(const std::string& list, int upper) {
    int starts[100], stops[100], count = 0;
    fcgrgs_(list.c_str(), &upper, &count, starts, stops, static_cast<int>(list.size()));
    Pairs pairs;
    for (int i = 0; i < count; ++i) pairs.emplace_back(starts[i], stops[i]);
    return pairs;
}

struct Names {
    std::vector<std::string> names;
    // Neither 0 nor 1, so a call that leaves the flag alone can be told from one that sets it.
    int isExcluded = 7;
};

Names parseNames(const std::string& list) {
    constexpr int room = 11;
    // Room for the 4096 names that may come back, 11 characters each; COUNTS[1,2] just fits.
    std::string items(room * 4096, '?');
    Names found;
    int count = -1;
    fcgcls_(list.c_str(), items.data(), &count, &found.isExcluded, static_cast<int>(list.size()),
            room);
    for (int i = 0; i < count; ++i) {
        const std::string item = items.substr(i * room, room);
        // For an item of blanks, find_last_not_of gives npos, and adding 1 wraps to 0, so the name
        // is empty.
        found.names.push_back(item.substr(0, item.find_last_not_of(' ') + 1));
    }
    return found;
}

}  // namespace

TEST(Ranges, OpenEndsAreTheLimits) {
    EXPECT_EQ(integerRanges("3-7,9,12-  ", 20), (Pairs{{3, 7}, {9, 9}, {12, 20}}));
    // The open start becomes 1, and 25 is drawn back to 20 at both ends.
    EXPECT_EQ(integerRanges("-4,25", 20), (Pairs{{1, 4}, {20, 20}}));
    EXPECT_EQ(integerRanges("9, -4", 20), (Pairs{{9, 9}, {1, 4}}));
    EXPECT_EQ(integerRanges(" ", 20), (Pairs{{1, 20}}));
    // For real numbers a start above the limit stays and its stop is cut, so 5 gives 5 to 2.
    // Blanks within a number are skipped, and D marks an exponent.
    EXPECT_EQ(realRanges("1.5-2.5,5,1 . 5D0", 0, 2), (Pairs{{1.5, 2}, {5, 2}, {1.5, 1.5}}));
    EXPECT_EQ(realRanges("-", -3, 2), (Pairs{{-3, 2}}));
    const float lower = 0, upper = 9;
    float starts[15], stops[15];
    int count = 0;
    fcgrgf_("5-", &lower, &upper, &count, starts, stops, 2);
    EXPECT_THAT((std::vector<float>{starts[0], stops[0]}), ElementsAre(5, 9));
}

TEST(Ranges, ThatCantBeReadEndTheList) {
    testing::internal::CaptureStderr();
    // The 4 after the unreadable x is not read any more.
    EXPECT_EQ(realRanges("3,x,4", 0, 9), (Pairs{{3, 3}, {1, 1}}));
    EXPECT_EQ(integerRanges("2.5", 9), (Pairs{{1, 1}}));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(" Error in parsing ranges x\n"));
}

TEST(Ranges, BeyondTheTableAreReported) {
    testing::internal::CaptureStderr();
    EXPECT_EQ(realRanges("1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,2", 0, 9).size(), 15);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("first 15"));
}

TEST(Names, AreSeparatedByCommasOrBlanks) {
    // Blanks around a comma belong to it, but two commas hold an empty name between them. A quote
    // left open reaches to the end of the list.
    const struct {
        const char* list;
        std::vector<std::string> names;
        int isExcluded;
    } cases[] = {
        {"  -TIME,RATE", {"TIME", "RATE"}, 1},
        {"COUNTS[1,2] ERROR", {"COUNTS[1,2]", "ERROR"}, 0},
        {"A , B,,C  D", {"A", "B", "", "C", "D"}, 0},
        {"\"a, b\",c,\"d e", {"a, b", "c", "d e"}, 0},
        {"  ", {}, 7},
    };
    for (const auto& [list, names, isExcluded] : cases) {
        const Names found = parseNames(list);
        EXPECT_EQ(found.names, names) << list;
        EXPECT_EQ(found.isExcluded, isExcluded) << list;
    }
    testing::internal::CaptureStderr();
    // One name of 13 characters empties the whole list, even though "short" would fit.
    EXPECT_THAT(parseNames("short,much_too_long").names, ElementsAre()) << "another name if cut";
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("much_too_long"));
}

TEST(Names, MayStandInAFile) {
    const ScratchFolder folder;
    const std::string path = folder / std::string(200, 'n');
    // The dash is no part of the first name, and the empty line gives no name, unlike two commas
    // in a row.
    writeText(path, "-one\n\ntwo  \n");
    EXPECT_THAT(parseNames("@" + path).names, ElementsAre("one", "two"));
    std::string many;
    for (int i = 0; i < 5000; ++i) many += "name\n";
    writeText(path, many);
    testing::internal::CaptureStdout();
    EXPECT_EQ(parseNames("@" + path).names.size(), 4096);
    // This warning goes to standard output, the errors to standard error.
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              " WARNING:FCGCLS 3.3: truncating at 4096 items\n");
    testing::internal::CaptureStderr();
    EXPECT_THAT(parseNames("@" + path + "x").names, ElementsAre());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("column list not found"));
}
