/*
 * Runs the tool on small generated FITS files and checks the counter column it writes. A test puts
 * events and time packets into the fixture's folder, starts the program and reads the result back.
 * Expected counters come from the simulated clock that also made the packets, or are spelled out
 * where rounding or the wrap decides them.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/clocktables.h"
#include "testing/tooltest.h"

using testing::ElementsAre;

namespace {

/// The counter passes its middle at 100 s and wraps at 33554532 s.
const SimulatedClock onboard{-33554332};

class Qorcalcl32tiTest : public ToolTest {
protected:
    Qorcalcl32tiTest()
        : ToolTest("qorcalcl32ti",
                   {"infile=events.fits", "outfile=out.fits", "timfile=clock.fits"}) {}
    // The column name can be changed so that a case can do without S_TIME. PHA gives the output
    // column an existing name to clash with.
    void writeEvents(const std::vector<Cell>& times, const char* column = "S_TIME") {
        FitsTable events("EVENTS", {{column, "1D", "s"}, {"PHA", "1J"}});
        for (const Cell& time : times) events.row({time, 7});
        writeFits(folder / "events.fits", {withEpoch(events)});
    }
    void writePackets(const std::vector<double>& times) {
        writeFits(folder / "clock.fits", {timePackets(onboard, times)});
    }
};

}  // namespace

TEST_F(Qorcalcl32tiTest, GivesTheCountersBackOverTheWholeRange) {
    // The packets are not in time order, and the wrap lies between those at 33554500 s and
    // 33554600 s.
    writePackets({0, 33554600, 200, 33554400, 33554500, 100, 33554700});
    // Rounding goes to the nearest tick, halves up; rows may lie outside the packets.
    writeEvents({-1, 100, 100 + 12.5 / 64, 100 + 12.49 / 64, 33554450, 33554600, 33554710, 50});
    const ProgramResult result = run({"l32ticol=TICKS"});
    ASSERT_EQ(result.status, 0) << result.err;
    const auto at = [](double time) { return static_cast<double>(onboard.counter(time)); };
    // At 100 s the counter is 2147483648, so 12.5 ticks later gives 2147483661 and 12.49 ticks
    // later 2147483660.
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "TICKS"),
                ElementsAre(at(-1), 2147483648, 2147483661, 2147483660, at(33554450), at(33554600),
                            at(33554710), at(50)));
    EXPECT_THAT(columnNames(folder / "out.fits", "EVENTS"), ElementsAre("S_TIME", "PHA", "TICKS"));
}

TEST_F(Qorcalcl32tiTest, ExtendsTheRoundBeforeAWrap) {
    writePackets({33554300, 33554500, 33554600});
    // One second to either side of the wrap: (33554531 + 33554332) * 64 = 4294967232, and 128
    // ticks later 4294967360 - 4294967295 = 65.
    writeEvents({33554531, 33554533});
    ASSERT_EQ(run().status, 0);
    // The counter starts again after 2^32 - 1 ticks here, not 2^32.
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "L32TI"), ElementsAre(4294967232, 65));
    // Both events are nearest to the packet at 33554500 s, 31 s and 33 s away against 69 s and 67
    // s. The first run has left an out.fits, hence clobber.
    ASSERT_EQ(run({"interp=nearest", "clobber=yes"}).status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "L32TI"),
                ElementsAre(onboard.counter(33554500), onboard.counter(33554500)));
}

TEST_F(Qorcalcl32tiTest, LeavesNoOutputAfterAnError) {
    // Where the fault lies in the data rather than in an argument, chatter=2 only fills the place.
    const struct {
        std::vector<Cell> times;
        const char* column;
        std::vector<double> packets;
        const char *argument, *message;
    } cases[] = {
        {{1}, "S_TIME", {0, 100}, "interp=cubic", "invalid interpolation type"},
        {{1}, "S_TIME", {0, 100}, "l32ticol=PHA", "Output column, PHA, already exists in file"},
        {{1}, "S_TIME", {0, 100}, "timfile=events.fits", "TIME_PACKETS"},
        {{1}, "S_TIME", {0, 100}, "timfile=later.fits", "times in later.fits and the other input"},
        {{1}, "S_TIME", {0}, "chatter=2", "fewer than two time packets in clock.fits"},
        {{1}, "TIME", {0, 100}, "chatter=2", "S_TIME"},
        {{1, null}, "S_TIME", {0, 100}, "chatter=2", "S_TIME is null in row 2"},
        {{1}, "S_TIME", {0, 100}, "outfile=!events.fits", "events.fits"},
    };
    writeFits(folder / "later.fits", {timePackets(onboard, {0, 100}).key("MJDREFI", 56659)});
    for (const auto& [times, column, packets, argument, message] : cases) {
        writeEvents(times, column);
        writePackets(packets);
        expectError({argument}, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
        // This matters most for the last case, whose output file is the input itself.
        EXPECT_EQ(readColumn(folder / "events.fits", "EVENTS", column).size(), times.size());
    }
}
