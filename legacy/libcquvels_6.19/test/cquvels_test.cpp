/*
 * Checks the line limit, the task name in error lines and the trimming by reading back what was
 * written.
 */
#include "cquvels.h"

#include <gmock/gmock.h>

#include "testing/captured.h"

TEST(TerminatedTexts, LinesAreWrittenUnderTheTasksName) {
    const std::string longText(2000, 'x');
    EXPECT_EQ(outputOf([&] { c_fcecho(longText.c_str()), c_fcecho(nullptr); }),
              longText.substr(0, 1023) + "\n");
    EXPECT_EQ(errorsOf([] { c_fcerr("early"); }), " : early\n");
    c_ptaskn("task\t");
    char name[41];
    c_gtaskn(name);
    EXPECT_STREQ(name, "task\t");
    // The prefix "task : " takes 7 of the 1023 characters, which leaves 1016 for the message.
    EXPECT_EQ(errorsOf([&] { c_fcerr(longText.c_str()); }),
              "task : " + longText.substr(0, 1016) + "\n");
}

TEST(TerminatedTexts, FirstByteIsNeverTrimmed) {
    char word[] = "ab \t", blank[] = " ";
    c_trimstr(word, 5);
    c_trimstr(blank, 2);
    EXPECT_STREQ(word, "ab");
    EXPECT_STREQ(blank, " ");
}
