/*
 * Writes small FITS tables and reads them back through the time functions: good-time intervals are
 * cleaned up on reading and then searched, and keywords are put together from their parts.
 * CFITSIO's message stack is shared by the whole process, so the tests clear it where leftovers
 * would disturb a check.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zwutils.h"

using testing::ElementsAre;

TEST(GoodTimes, HoldTheirStartButNotTheirStop) {
    const ScratchFolder folder;
    const std::string path = folder / "good.gti";
    // The rows are out of order on purpose. Reading has to give two intervals: 100-150, 120-200
    // and 200-210 merge into [100, 210), the empty one at 250 vanishes, and [300, 350) gets index
    // 1.
    writeFits(path, {FitsTable("OTHER", {{"X", "1J"}}),
                     FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}})
                         .row({300, 350})
                         .row({100, 150})
                         .row({120, 200})  // overlaps the one before
                         .row({250, 250})
                         .row({200, 210})});  // goes on where that one stops
    ZWgti intervals = {};
    int status = 0;
    EXPECT_EQ(
        ZWgti_read(path.c_str(), &intervals, "GTI", nullptr, nullptr, nullptr, nullptr, &status),
        0);
    const std::vector<double> times{99.9, 100, 199, 200, 210, 250, 349.9, 350, NAN};
    std::vector<long> where(times.size());
    ZWgti_where(&intervals, static_cast<long>(times.size()), times.data(), where.data(), &status);
    // 200 is a stop in one row but lies inside the merged interval 0, while the true stops 210 and
    // 350 belong to none. NaN is in no interval either.
    EXPECT_THAT(where, ElementsAre(-1, 0, 0, 0, -1, -1, 1, -1, -1));
    ZWgti_free(&intervals);

    EXPECT_NE(
        ZWgti_read(path.c_str(), &intervals, "OTHER", nullptr, nullptr, nullptr, nullptr, &status),
        0);
    // A failed read leaves no array behind, so there is nothing to free.
    EXPECT_EQ(intervals.start, nullptr);
    // The failure above left a status that would make the next call return at once, without trying
    // the file.
    status = 0;
    EXPECT_EQ(ZWgti_read((folder / "absent").c_str(), &intervals, "GTI", nullptr, nullptr, nullptr,
                         nullptr, &status),
              FILE_NOT_OPENED);
    fits_clear_errmsg();
}

TEST(SplitKeyword, AddsItsParts) {
    const ScratchFolder folder;
    const std::string path = folder / "keys.fits";
    writeFits(path, {FitsTable("KEYS", {{"X", "1J"}})
                         .key("MJDREFI", 51910)
                         .key("MJDREFF", 0.5)
                         .key("TIMEZERI", 7)
                         .key("TIMEZERF", 0.25)
                         .key("TSTART", 3.5)
                         .key("TSTARTI", 99)
                         .key("TSTARTF", 0.0)});
    fitsfile* file = nullptr;
    int status = 0;
    fits_clear_errmsg();  // of other tests
    fits_open_table(&file, path.c_str(), READONLY, &status);
    EXPECT_EQ(ZWget_frac_time(file, "MJDREF", &status), 51910.5);
    EXPECT_EQ(ZWget_frac_time(file, "TIMEZERO", &status), 7.25);
    // The parts would give 99 + 0 = 99.
    EXPECT_EQ(ZWget_frac_time(file, "TSTART", &status), 3.5) << "the whole keyword comes first";
    EXPECT_EQ(status, 0);
    ZWget_frac_time(file, "TSTOP", &status);
    EXPECT_EQ(status, KEY_NO_EXIST);
    char message[FLEN_ERRMSG];
    // fits_read_errmsg returns 0 when the stack is empty, so even the failed look-up of TSTOP has
    // to clean up after itself.
    EXPECT_EQ(fits_read_errmsg(message), 0) << "a look-up left the message " << message;
    status = 0;
    fits_close_file(file, &status);
}
