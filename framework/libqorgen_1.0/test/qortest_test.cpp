/*
 * Captures the routing streams in two string streams to check the reports and the test status;
 * both local streams are disconnected at the end because the log keeps pointers to them.
 */
#include "qortest.h"

#include <gmock/gmock.h>

#include <sstream>

#include "qorlog.h"

namespace {

TEST(Reporting, GoesThroughTheLog) {
    std::ostringstream out, err;
    qorlog::stout.connect(out);
    qorlog::sterr.connect(err);
    qorgen::testReport({"first", "", {}, true});
    // A failed case is split: title and detail go to the error stream, notes to plain output.
    qorgen::testReport({"second", "why", {"a", "b"}, false});
    EXPECT_EQ(out.str(), "INFO: Passed: first\nINFO:    --- a\nINFO:    --- b\n");
    EXPECT_EQ(err.str(), "ERROR: Failed: second\n    why\n");

    out.str("");
    EXPECT_EQ(qorgen::finalReport(), 0);
    qorgen::setTestStatus(3);
    EXPECT_EQ(qorgen::setTestStatus(0), 3);
    EXPECT_EQ(qorgen::finalReport(), 3);
    EXPECT_EQ(out.str(), "Unit test PASSED\nUnit test FAILED  (Status: 3)\n");
    qorgen::resetTestStatus();
    EXPECT_EQ(qorgen::getTestStatus(), 0);
    qorlog::stout.disconnect(out);
    qorlog::sterr.disconnect(err);
}

}  // namespace
