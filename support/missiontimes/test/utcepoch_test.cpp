/*
 * Writes small event files with an epoch in TT and checks the UTC that is read back from their
 * keywords.
 */
#include "utcepoch.h"

#include <gmock/gmock.h>

#include "libqorfits_1.0/openfile.h"
#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

TEST(UtcEpoch, IsTheMomentThatTheKeywordsMean) {
    qortime::leapsec::LeapSecTable leapSeconds;
    qortime::leapsec::load(leapSecondFile(), leapSeconds);
    const ScratchFolder folder;
    // TT is ahead of UTC by 32.184 s plus the leap seconds, 35 in 2014 and 32 in 2000. The first
    // two epochs are therefore midnight in UTC; the third is midnight in TT, 64.184 s earlier.
    const struct {
        int day;
        double secondsOfTT;
        const char* utc;
    } cases[] = {{56658, 35 + 32.184, "2014-01-01T00:00:00.000000"},
                 {51544, 32 + 32.184, "2000-01-01T00:00:00.000000"},
                 {51544, 0, "1999-12-31T23:58:55.816000"}};
    for (const auto& [day, secondsOfTT, utc] : cases) {
        const std::string path = folder / "events.fits";
        writeFits(path, {FitsTable("EVENTS", {{"TIME", "1D"}})
                             .key("MJDREFI", day)
                             .key("MJDREFF", secondsOfTT / 86400)});
        const qorfits::OpenFile events(path + "[EVENTS]");
        const qortime::QorDateTime epoch = missiontimes::readUtcEpoch(events, leapSeconds);
        // At mission time 0 the date is the epoch itself.
        EXPECT_EQ(qortime::calcDateObs(0, epoch, leapSeconds), utc);
    }
}
