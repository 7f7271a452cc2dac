/*
 * Tests the check of the format by itself, then the whole tool on a small attitude file. The
 * fixture writes two rows with a pointing and one with a null attitude, and its parameters send
 * the list to the standard output. The tests run the tool with some of these changed and compare
 * the text, the files or the message.
 */
#include <gmock/gmock.h>

#include "lineformat.h"
#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

TEST(LineFormat, TakesFourRealNumbersOnly) {
    // In the second format %% is plain text, so that the s behind it is no conversion. What counts
    // is %-12.3e, %+G, % 08.f and %#.3g.
    for (const char* good : {"%f %f %f %f", "%%%-12.3e,%+G,% 08.f%%s,%#.3g%%", "%f%f%f%f"})
        EXPECT_TRUE(takesFourNumbers(good)) << good;
    // A star would take an int from the arguments and %Lf a long double. A percent sign at the end
    // has no conversion behind it.
    for (const char* bad : {"", "%f %f %f", "%f %f %f %f %f", "%f %f %f %d", "%f %f %f %s",
                            "%f %f %f %*f", "%f %f %f %Lf", "%f %f %f %f %", "%f %f %f %1$f"})
        EXPECT_FALSE(takesFourNumbers(bad)) << bad;
}

struct Melzadar : ToolTest {
    Melzadar()
        : ToolTest("melzadar", {"infile=att.fits", "outfile=-", "format=%.1f %.3f %.3f %.3f"}) {
        FitsTable table = attitudeTable({{100, {80, -20, 33}}, {101, {359.5, 45, 0}}});
        // Four zeros are a null quaternion, which the list shows as nan.
        table.row({102, std::vector<double>(4), std::vector<double>(3), std::vector<double>(3)});
        writeFits(folder / "att.fits", {table});
    }
};

TEST_F(Melzadar, ListsTimesAndPointings) {
    const char* const list =
        "100.0 80.000 -20.000 33.000\n101.0 359.500 45.000 0.000\n102.0 nan nan nan\n";
    EXPECT_EQ(run().out, list);
    EXPECT_EQ(run({"outfile=STDOUT"}).out, list);
    writeText(folder / "list.txt", "old");
    EXPECT_EQ(run({"outfile=list.txt"}).out, "");
    EXPECT_EQ(readText(folder / "list.txt"), list);
    const std::string longName(200, 'l');
    EXPECT_EQ(run({"outfile=" + longName}).status, 0);
    EXPECT_EQ(readText(folder / longName), list);

    FitsTable alignment = alignmentHeader(0, 10);
    writeFits(folder / "align.fits", {alignment});
    // The alignment turns the roll by 10 degrees, from 33 to 23.
    EXPECT_THAT(run({"alignfile=align.fits"}).out, testing::StartsWith("100.0 80.000 -20.000 23."));
}

TEST_F(Melzadar, SaysWhatIsWrong) {
    const struct {
        const char *change, *message;
    } cases[] = {
        {"infile=none.fits", "Could not open attitude file none.fits"},
        {"alignfile=none.fits", "Could not read alignment file none.fits"},
        {"format=%f %f %f", "The format '%f %f %f' must hold four conversions"},
        {"outfile=att.fits", "att.fits is named by the parameters"},
        {"outfile=no/list.txt", "no/list.txt"},
    };
    for (const auto& [change, message] : cases) expectError({change}, message);
    // The run that named its input as its output must have left the three rows there.
    EXPECT_EQ(countRows(folder / "att.fits", "ATTITUDE"), 3);
}
