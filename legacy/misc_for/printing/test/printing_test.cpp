/*
 * Plays a user whose answer to the paging question stands in a parameter file, and counts the
 * lines until the listing stops. startTool sets the answer and clears the line count, which
 * outlives a single test; linesUntilStop then writes until pgfout_ sets mustStop or 50 lines are
 * out. Index lists and the removal of blanks are checked without a tool.
 */
#include "printing/printing.h"

#include <gmock/gmock.h>

#include "libjyv/textunits.h"
#include "libvuq_2.9/ucl.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

namespace {

/// A listing tool whose user gives an answer at the end of each page.
class Paging : public testing::Test {
protected:
    Paging() { setenv("PFILES", folder.path().c_str(), 1); }
    ~Paging() override { CloseDefaultPF(); }

    void startTool(const std::string& parameters) {
        writeText(folder / "tool.par", parameters + "mode,s,h,\"h\",,,\"\"\n");
        char name[] = "tool";
        char* arguments[] = {name, nullptr};
        OpenDefaultPF(1, arguments);
        pgfcount_.lines = 0;
    }

    /// The lines written before the tool was told to stop, at most 50.
    static int linesUntilStop(int unit, int* mustStop) {
        const int toTerminal = 0;
        int lines = 0;
        outputOf([&] {
            // A line is counted after pgfout_ returns, so the one that led to the stop is
            // included.
            for (; lines < 50 && !*mustStop; ++lines)
                pgfout_(&unit, &toTerminal, "line", mustStop, 4);
        });
        return lines;
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(Paging, StopsWhenTheUserHasSeenEnough) {
    for (const std::string answer : {"no", "q", "F"}) {
        startTool("more,s,h,\"" + answer + "\",,,\"\"\n");
        int mustStop = 0;
        EXPECT_EQ(linesUntilStop(-1, &mustStop), 23) << answer;
        EXPECT_EQ(mustStop, 1);
        mustStop = 0;
        EXPECT_EQ(linesUntilStop(-1, &mustStop), 50) << "the next listing goes on";
    }
}

TEST_F(Paging, AsksOnlyOnATerminalWithPages) {
    startTool("more,s,h,\"no\",,,\"\"\n");
    int mustStop = 0;
    EXPECT_EQ(linesUntilStop(1, &mustStop), 50);
    const int unit = 60, toUnit = 1, pagedUnit = -1;
    const std::string path = folder / "listing";
    ASSERT_EQ(jyv::open(unit, path, jyv::Mode::fresh), 0);
    pgfout_(&unit, &toUnit, "to the file  ", &mustStop, 13);
    fprint_(&unit, &toUnit, "   ", 3);
    jyv::close(unit);
    EXPECT_EQ(readText(path), "to the file\n\n");
    // The 50 lines of the terminal are still counted, and the two for the file aren't.
    EXPECT_EQ(pgfcount_.lines, 50);
    // Neither the negative unit nor the full count brings a question when the line isn't for the
    // terminal.
    pgfout_(&pagedUnit, &toUnit, "lost", &mustStop, 4);
    EXPECT_EQ(mustStop, 0);
}

TEST(Printing, WritesIndicesWithoutBlanks) {
    const int indices[] = {3, 12}, count = 2;
    char text[25] = {}, narrow[] = "old";
    idxfmt_(&count, indices, text, nullptr, 24);
    EXPECT_EQ(std::string(text), "[3;12]" + std::string(18, ' '));
    EXPECT_THAT(errorsOf([&] { idxfmt_(&count, indices, narrow, nullptr, 3); }),
                testing::HasSubstr("[3;12]"));
    EXPECT_STREQ(narrow, "   ");
    char spaced[] = "a b  c";
    frmblk_(spaced, 6);
    EXPECT_STREQ(spaced, "abc   ");
}
