/*
 * Captures what the message functions write and checks the program status they leave. The task
 * name, the program status and the FITS message stack are shared by the whole process, so the test
 * of FITS statuses sets or clears all three before it starts.
 */
#include "messages/messages.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include "libjyv/messages.h"
#include "testing/captured.h"

TEST(Messages, TaskNameLeadsErrors) {
    // No task name is set yet, so nothing stands before the separator.
    EXPECT_EQ(errorsOf([] { fcerr_("early  ", 7); }), " : early\n");
    const std::string name(45, 'n'), kept(40, 'n');
    ptaskn_(name.c_str(), 45);
    char copy[41] = {};
    gtaskn_(copy, 40);
    EXPECT_EQ(copy, kept);
    EXPECT_EQ(errorsOf([] { fcerr_(std::string(1200, 'x').c_str(), 1200); }),
              kept + " : " + std::string(1024 - 43, 'x') + "\n");
    // Zero byte and blanks both count as padding, so three of the six characters stay.
    ptaskn_("old\0  ", 6);
    gtaskn_(copy, 40);
    EXPECT_EQ(copy, "old" + std::string(37, ' '));
}

TEST(Messages, FitsStatusBecomesTheProgramStatus) {
    ptaskn_("tool", 4);
    jyv::resetStatus();
    fits_clear_errmsg();
    // The numbers lie on both sides of the range 1 to 505.
    for (int other : {0, -1, 506}) fcerrm_(&other);
    EXPECT_EQ(jyv::programStatus(), 0);
    fits_write_errmsg("first");
    fits_write_errmsg("second");
    EXPECT_EQ(errorsOf([] {
                  const int status = 107;
                  fcerrm_(&status);
              }),
              "tool : Error Status Returned :  107\n"
              "tool : tried to move past end of file\n\n"
              "tool :  ***** FITSIO Error Stack Dump *****\n"
              "first\nsecond\n");
    EXPECT_EQ(jyv::programStatus(), 107);
}

TEST(Messages, PaddingDoesntCount) {
    EXPECT_EQ(fcstln_("abc\0 \0", 6), 3);
    EXPECT_EQ(fcstln_("    ", 4), 0);
    EXPECT_EQ(fcstln_("abc", -1), -1);
}
