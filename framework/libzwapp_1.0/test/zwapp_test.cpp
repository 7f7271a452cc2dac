#include "zwapp.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cstdarg>
#include <string>
#include <vector>

using testing::ElementsAre;
using testing::internal::CaptureStderr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStderr;
using testing::internal::GetCapturedStdout;

namespace {

// Global because callbacks are plain function pointers and can carry no state of their own; the
// fixture clears it.
std::vector<std::string> events;

/// Stands for a log that takes over a record's printers.
int log(int level, const char* function, const char* format, ...) {
    std::array<char, 600> text{};
    std::va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    va_end(arguments);
    events.push_back(std::to_string(level) + " " + function + ": " + text.data());
    return length;
}

int connectLog(AppData* record) {
    record->printinfo = log;
    events.push_back("log\n");
    return 0;
}
int breakDown(AppData*) { return 7; }
int neverReached(AppData*) { return 8; }
void endFirst(AppData*) { events.push_back("first"); }
void endSecond(AppData*) { events.push_back("second"); }

struct Record : testing::Test {
    Record() {
        events.clear();
        zovapp_construct_appdata(&record, 1, arguments.data());
    }
    // A flush without a record drops what is still kept and writes nothing.
    ~Record() { record.flush(nullptr); }

    std::string name = "/opt/bin/mytool";
    // Points into name, which therefore has to be declared first.
    std::array<char*, 2> arguments{name.data(), nullptr};
    AppData record;
};

TEST_F(Record, KeepsMessagesUntilTheLogTakesThem) {
    // Nine characters: two words of three and three newlines. The empty line between them is
    // counted here but not written later.
    EXPECT_EQ(record.printinfo(2, "reader", "%s", "one\n\ntwo\n"), 9);
    EXPECT_EQ(record.addinit(&record, connectLog), 0);
    EXPECT_EQ(zovapp_initialize(&record), 0);
    EXPECT_THAT(events, ElementsAre("log\n", "2 reader: one\n", "2 reader: two\n"));
    EXPECT_EQ(zovapp_finalize(&record), 0);
    // Finalizing flushes again, but the first flush emptied the store, so nothing arrives twice.
    EXPECT_EQ(events.size(), 3);
}

TEST_F(Record, WritesToTheTerminalWithoutALog) {
    record.printout("reader", "%d\n", 1);
    // A null function name and an empty one both leave out the part before the text.
    record.printinfo(3, nullptr, "%d\n", 2);
    record.printerr("startUp", "unable\n");
    record.printwarn(3, "", "careful\n");
    CaptureStdout();
    CaptureStderr();
    EXPECT_EQ(zovapp_finalize(&record), 0);
    EXPECT_EQ(GetCapturedStdout(), "mytool: reader: 1\nmytool: 2\n");
    EXPECT_EQ(GetCapturedStderr(), "mytool: startUp: unable\nmytool: careful\n");
}

TEST_F(Record, CutsLongMessagesAndKeepsLaterOnes) {
    record.printinfo = nullptr;
    // The field is 600 wide with its digit at the far end, so the 511 characters kept are all
    // spaces.
    EXPECT_EQ(record.printout("", "%600d", 1), 511);
    // With the long message before them these 511 fill the store, and the next one is refused.
    for (int i = 1; i < 512; ++i) EXPECT_EQ(record.printout("", "next"), 4);
    EXPECT_EQ(record.printout("", "too many"), -1);
    CaptureStdout();
    record.flush(&record);
    const std::string text = GetCapturedStdout();
    EXPECT_TRUE(text.starts_with("mytool: " + std::string(511, ' ') + "\nmytool: next\n"));
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 512);
    EXPECT_EQ(record.printout("", "again"), 5);
}

TEST_F(Record, StopsAtTheFirstFailureAndEndsInReverse) {
    record.addinit(&record, breakDown);
    record.addinit(&record, neverReached);
    record.addfinalize(&record, endFirst);
    record.addfinalize(&record, endSecond);
    // The 7 of the first callback ends the start-up before the second could return 8. The
    // finalisers run all the same.
    EXPECT_EQ(zovapp_initialize(&record), 7);
    EXPECT_EQ(zovapp_finalize(&record), 0);
    EXPECT_THAT(events, ElementsAre("second", "first"));
}

TEST_F(Record, HasRoomFor32Callbacks) {
    for (int i = 0; i < 32; ++i) EXPECT_EQ(record.addinit(&record, breakDown), 0);
    EXPECT_EQ(record.addinit(&record, breakDown), 1);
    // Refused for the null callback, as the finaliser slots are all free.
    EXPECT_EQ(record.addfinalize(&record, nullptr), 1);
    EXPECT_EQ(record.addfinalize(nullptr, endFirst), 1);
}

TEST(Zovapp, AcceptsARecordOfZerosButNotNone) {
    AppData record{};
    EXPECT_EQ(zovapp_initialize(&record), 0);
    EXPECT_EQ(zovapp_finalize(&record), 0);
    EXPECT_EQ(zovapp_initialize(nullptr), 1);
    EXPECT_EQ(zovapp_finalize(nullptr), 1);
}

}  // namespace
