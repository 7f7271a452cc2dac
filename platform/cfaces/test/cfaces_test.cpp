/*
 * Checks the helpers for C and older callers one at a time: texts padded with blanks or ended by a
 * zero byte, arrays that run down their columns, and exceptions turned into statuses. Some tests
 * reuse one buffer or status over several calls, so the order of these matters.
 */
#include "cfaces.h"

#include <gmock/gmock.h>

#include <array>
#include <vector>

TEST(PaddedText, EndsAtItsLastWord) {
    // The last text is built with its length of 10, since a plain literal would end at its zero
    // byte.
    const struct {
        std::string given, read;
    } cases[] = {
        {"events  ", "events"},       {" two words", " two words"}, {"   ", ""}, {"", ""},
        {{"cut  \0here", 10}, "cut"},
    };
    for (const auto& [given, read] : cases)
        EXPECT_EQ(cfaces::fromPadded(given.data(), static_cast<int>(given.size())), read) << given;
}

TEST(PaddedText, FillsJustItsLength) {
    // One byte longer than the length passed, so that a write past the end would show.
    std::string buffer(7, '?');
    EXPECT_TRUE(cfaces::toPadded("PHA", buffer.data(), 6));
    EXPECT_EQ(buffer, "PHA   ?");
    EXPECT_TRUE(cfaces::toPadded("SIXTEE", buffer.data(), 6));
    EXPECT_FALSE(cfaces::toPadded("SEVENTH", buffer.data(), 6));
    EXPECT_EQ(buffer, "SEVENT?");
}

TEST(PaddedText, MayBeAConstantThatHoldsIt) {
    // A literal may lie in memory that can't be written. The second call cuts "PHA " to the three
    // characters already there, so it reports the cut without a write.
    char* const constant = const_cast<char*>("PHA  ");
    EXPECT_TRUE(cfaces::toPadded("PHA", constant, 5));
    EXPECT_FALSE(cfaces::toPadded("PHA ", constant, 3));
}

TEST(TerminatedText, KeepsRoomForItsEnd) {
    std::array<char, 5> buffer;
    EXPECT_TRUE(cfaces::toTerminated("four", buffer.data(), buffer.size()));
    EXPECT_STREQ(buffer.data(), "four");
    EXPECT_FALSE(cfaces::toTerminated("fives", buffer.data(), buffer.size()));
    EXPECT_STREQ(buffer.data(), "five");
}

TEST(ColumnMajor, CountsFromOneDownTheColumns) {
    std::vector<int> values{11, 21, 31, 12, 22, 32};
    const cfaces::ColumnMajor<int> array(values.data(), 3);
    EXPECT_EQ(array(3, 1), 31);
    array(1, 2) = 0;
    EXPECT_THAT(values, testing::ElementsAre(11, 21, 31, 0, 22, 32));
}

TEST(GuardedCall, TurnsExceptionsIntoStatuses) {
    int status = 0;
    std::string message;
    const auto report = [&](const std::exception& error) { message = error.what(); };
    cfaces::guarded(&status, [] {}, report);
    EXPECT_EQ(status, 0);
    cfaces::guarded(&status, [] { throw cfaces::Failure(104, "no such file"); }, report);
    EXPECT_EQ(status, 104);
    EXPECT_EQ(message, "no such file");
    cfaces::guarded(&status, [] { throw std::bad_alloc(); });
    EXPECT_EQ(status, 1);
}
