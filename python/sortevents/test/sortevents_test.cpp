#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

TEST(SortEvents, EventsOfOneTimeKeepTheirOrder) {
    const ScratchFolder folder;
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}, {"PIXEL", "1I"}});
    for (const auto& [time, pixel] : {std::pair{5, 0}, {7, 1}, {5, 2}, {3, 3}, {5, 4}})
        events.row({time, pixel});
    writeFits(folder / "events.fits", {FitsTable("GTILOST", {{"START", "1D"}}).row({9}), events});
    for (int run = 0; run < 2; ++run) {
        const ProgramResult result = runProgram("sortevents.py", folder.path(), {"events.fits"});
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(readColumn(folder / "events.fits", "EVENTS", "TIME"),
                    ElementsAre(3, 5, 5, 5, 7));
        EXPECT_THAT(readColumn(folder / "events.fits", "EVENTS", "PIXEL"),
                    ElementsAre(3, 0, 2, 4, 1));
        EXPECT_THAT(readColumn(folder / "events.fits", "GTILOST", "START"), ElementsAre(9));
    }
}
