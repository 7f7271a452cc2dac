/*
 * Catches what the writers print and compares it with the exact lines expected, then checks what
 * the text helpers leave in the caller's buffer. Long messages are built from repeated letters, so
 * that each break can be counted out by column. The lengths passed by hand leave out the
 * terminating zero of the literals.
 */
#include "writers/writers.h"

#include <gmock/gmock.h>

#include "libjyv/messages.h"
#include "testing/captured.h"

using testing::HasSubstr;

namespace {

std::string info(int indent, const std::string& message) {
    return outputOf([&] { quvels::writeInfo(indent, message); });
}

std::string text(char letter, int count) { return std::string(count, letter); }

}  // namespace

TEST(Writers, InfoIsBrokenBetweenWords) {
    EXPECT_EQ(info(0, text('a', 70) + " " + text('b', 29)),
              " " + text('a', 70) + "\n " + text('b', 29) + "\n");
    // The deepest mark takes 11 columns and leaves 69 on each line: 150 is 69 + 69 + 12.
    EXPECT_EQ(info(3, text('x', 150)), " ......... " + text('x', 69) + "\n" + text(' ', 11) +
                                           text('x', 69) + "\n" + text(' ', 11) + text('x', 12) +
                                           "\n");
    // The first line has 79 columns behind its mark, later ones stop at 71: 160 is 79 + 71 + 10.
    EXPECT_EQ(info(0, text('x', 160)),
              " " + text('x', 79) + "\n " + text('x', 71) + "\n " + text('x', 10) + "\n");
    EXPECT_EQ(info(1, "short  "), " ... short\n");
    EXPECT_EQ(info(2, ""), " ......\n");
}

TEST(Writers, BlocksNameTheRoutine) {
    // The heading takes 19 columns and leaves 61; behind the 9 blanks below it there is room for
    // 71, and 68 of the 200 remain.
    EXPECT_EQ(outputOf([] { quvels::writeError(" part ", "1.0", text('m', 200)); }),
              " ERROR - part 1.0: " + text('m', 61) + "\n" + text(' ', 9) + text('m', 71) + "\n" +
                  text(' ', 9) + text('m', 68) + "\n");
    const int chatter = 1, seen = 1, hidden = 2, status = 104;
    EXPECT_EQ(outputOf([&] {
                  wtwarm_("part", "1.0", &chatter, &hidden, "no", 4, 3, 2);
                  wtwarm_("part", "1.0", &chatter, &seen, "yes ", 4, 3, 4);
              }),
              " WARNING - part 1.0: yes\n");
    EXPECT_THAT(outputOf([&] { wtferr_("part", "1.0", &status, "broken", 4, 3, 6); }),
                testing::MatchesRegex(" ERROR - part 1.0: broken\n ... fitsio +[0-9.]+ error "
                                      "message: could not open the named file\n"));
}

TEST(Writers, BannersTellTheTaskAndItsEnd) {
    char name[] = "  tool ", version[] = " 2.1";
    const int quiet = 0, chatter = 1, good = 0, bad = 3;
    EXPECT_EQ(outputOf([&] { wtbegm_(name, version, &chatter, 7, 4); }), " ** tool 2.1\n");
    EXPECT_STREQ(name, "tool   ");
    EXPECT_EQ(jyv::taskName(), "tool 2.1");
    EXPECT_EQ(outputOf([&] { wtendm_(name, version, &good, &quiet, 7, 4); }), "");
    EXPECT_EQ(outputOf([&] { wtendm_(name, version, &good, &chatter, 7, 4); }),
              " ** tool 2.1 completed successfully\n");
    testing::internal::CaptureStderr();
    // A failed task is reported even though chatter is 0.
    EXPECT_EQ(outputOf([&] { wtendm_(name, version, &bad, &quiet, 7, 4); }),
              " ERROR - tool 2.1: INCOMPLETE EXECUTION\n ** tool 2.1 stop\n");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), " tool 2.1 : FAILED\n");
}

TEST(Writers, TextsChangeInPlace) {
    char blanks[] = " a b c \0";
    // The zero byte at the end is no blank: clenact_ counts it, and crmvblk_ leaves it in its
    // place.
    EXPECT_EQ(clenact_(blanks, 8), 8);
    crmvblk_(blanks, 8);
    EXPECT_EQ(std::string(blanks, 8), std::string("abc    \0", 8));
    char upper[] = "MiX [É] ";
    clocase_(upper, 4);
    EXPECT_STREQ(upper, "mix [É] ");
}
