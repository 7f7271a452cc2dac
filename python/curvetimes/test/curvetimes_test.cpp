/*
 * Runs curvetimes.py on a light curve whose keys are in days and checks that it rewrites the file
 * to count in seconds from the events' zero. This is done for a curve without TIMEDEL and for one
 * with it, and a second run on the same file must fail.
 */
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

TEST(CurveTimes, CountAsTheEventsDoAlsoForBinsOfDifferentWidths) {
    const ScratchFolder folder;
    writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D", "s"}})
                                           .key("MJDREFI", 40009)
                                           .key("MJDREFF", 0.5)
                                           .key("TIMEZERO", 100.0)
                                           .key("TIMESYS", std::string("TT"))});
    // The first bin's middle is 10 days after the modified Julian date 40000.
    auto curve = FitsTable("RATE", {{"TIME", "1D", "s"}, {"RATE1", "1E"}})
                     .row({0, 1})
                     .row({30, 2})
                     .key("TIMEUNIT", std::string("d"))
                     .key("TIMEZERO", 10.0)
                     .key("TSTART", 10.0)
                     .key("TSTOP", 10.5);
    const auto run = [&] {
        return runProgram("curvetimes.py", folder.path(), {"curve.fits", "events.fits"});
    };
    const auto key = [&](const char* name) { return readKey(folder / "curve.fits", "RATE", name); };
    for (const bool isEven : {false, true}) {
        if (isEven) curve.key("TIMEDEL", 0.25);
        writeFits(folder / "curve.fits", {curve});
        const ProgramResult first = run();
        EXPECT_EQ(first.status, 0) << first.err;
        EXPECT_EQ(run().status, 1) << "once is enough";
        // Day 40010 is half a day, or 43200 s, after the events' reference of 40009.5; less their
        // TIMEZERO of 100 s, that is 43100. The column is in seconds already, so the second bin
        // stays 30 s later.
        EXPECT_THAT(readColumn(folder / "curve.fits", "RATE", "TIME"), ElementsAre(43100, 43130));
        // 0.25 days are 21600 s; a curve without the key must not get one.
        EXPECT_EQ(key("TIMEDEL").value_or("none"), isEven ? "21600.0" : "none");
    }
    // TSTOP is half a day after TSTART: 43100 + 43200 = 86300.
    const std::pair<const char*, const char*> keys[] = {
        {"TIMEUNIT", "s"}, {"MJDREFI", "40009"}, {"TSTART", "43100.0"}, {"TSTOP", "86300.0"}};
    for (const auto& [name, value] : keys) EXPECT_EQ(key(name), value) << name;
}
