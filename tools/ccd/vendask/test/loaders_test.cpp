/*
 * Puts small FITS tables into a scratch file, lets a loader read them and checks either the stored
 * values or the text of the error. The fixture supplies one observation, from 1000 to 2000 in data
 * mode WINDOW1, and one file path. The cases of a test share both: each writes the file anew
 * before it loads, and some change the start, epoch or data mode first. Failing loads run inside
 * lambdas, as the matcher has to make the call itself to catch the exception.
 */
#include "loaders.h"

#include <cmath>

#include <gmock/gmock.h>

#include "libqorfits_1.0/openfile.h"
#include "testdata/ccdcalibration.h"
#include "testing/scratchfolder.h"

using namespace vendasklib;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// Matches a callable that throws std::runtime_error with this text somewhere in its message, so a
// test needs to quote just the telling part.
auto failsWith(const std::string& message) {
    return ThrowsMessage<std::runtime_error>(HasSubstr(message));
}

class Loaders : public testing::Test {
protected:
    Loaders() {
        observation.start = 1000;
        observation.stop = 2000;
        observation.dataMode = "WINDOW1";
        par.hkfile = file;
        par.hkext = "HK_ZRP";
        par.hkvideoidlist = {'A', 'B', 'C', 'D'};
    }

    // Must stay ahead of file, whose initializer uses it: members are initialized in the order of
    // their declaration.
    ScratchFolder folder;
    std::string file = folder / "file.fits";
    Observation observation;
    Params par;
};

/// One row for each TIME, told apart by SPTH_OFFSET: 0, 1, 2 and so on.
FitsTable splitThresholds(const std::vector<double>& times) {
    FitsTable table("SPLIT_TH", {{"TIME", "1D"},
                                 {"CCD_ID", "1B"},
                                 {"SEGMENT", "1B"},
                                 {"READNODE", "1B"},
                                 {"SPTH_OFFSET", "1D"},
                                 {"SPTH_LINR", "1D"}});
    table.key("INSTRUME", "ZRP");
    // CCD_ID, SEGMENT and READNODE are 0 throughout, which leaves TIME as the one thing that can
    // decide which rows are taken.
    for (size_t i = 0; i < times.size(); ++i) table.row({times[i], 0, 0, 0, i, 0});
    return table;
}

}  // namespace

// The epoch in force is the latest TIME that isn't after the start, and the rows that share it are
// taken in file order, even if they lie apart. With times 0, 100, 2000, 0, 100, 2000 and a start
// of 1000 it is 100, hence rows 1 and 4. A TIME equal to the start already counts.
TEST_F(Loaders, TakeTheEpochInForce) {
    const struct {
        const char* name;
        std::vector<double> times;
        double start;
        std::vector<double> rows;
    } cases[] = {
        {"after the last epoch", {0, 0, 100, 100}, 1000, {2, 3}},
        {"between epochs", {0, 100, 100, 2000}, 1000, {1, 2}},
        {"times with fractions", {100.25, 100.5, 100.5, 100.75}, 100.6, {1, 2}},
        {"at the start of a later epoch", {0, 0, 1000}, 1000, {0, 1}},
        {"at the start of the first epoch", {1000, 1000, 2000}, 1000, {0, 1}},
        {"single row", {0}, 1000, {0}},
        {"the newest first", {2000, 100, 100, 0}, 1000, {1, 2}},
        {"epochs that are mixed", {0, 100, 2000, 0, 100, 2000}, 1000, {1, 4}},
        {"without some times elsewhere", {NAN, 0, 100, 2000, NAN}, 1000, {2}},
        {"as many rows as there may be",
         std::vector<double>(16, 5),
         6,
         {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}},
    };
    for (const auto& [name, times, start, rows] : cases) {
        writeFits(file, {splitThresholds(times)});
        observation.start = start;
        SpThData data;
        loadSpTh(file, observation, data);
        EXPECT_EQ(data.m_spthOffset, rows) << name;
    }
}

// The file counts from one day, 86400 s, before the events do. The start of 1000 is therefore
// 87400 in the file's times, which lies between 86500 and 90000 and selects row 1. Compared
// without the shift, 1000 would select row 0.
TEST_F(Loaders, FindTheEpochWhateverTheDateThatTimesCountFrom) {
    writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D"}}).key("MJDREF", 56658)});
    const qorfits::OpenFile events(folder / "events.fits", "EVENTS");
    observation.epoch = keywordcheck::Epoch(events);
    writeFits(file, {splitThresholds({0, 86500, 90000}).key("MJDREF", 56657)});
    SpThData data;
    loadSpTh(file, observation, data);
    EXPECT_THAT(data.m_spthOffset, testing::ElementsAre(1));
}

// A missing TIME is refused when it lies between rows of the epoch in force, and the message
// counts rows from 1. If no row has a TIME, the error is the same as when the first epoch comes
// too late. Seventeen rows of one epoch are one more than the 16 accepted above.
TEST_F(Loaders, RefuseTablesThatDoNotServe) {
    const struct {
        const char* message;
        FitsTable table;
    } cases[] = {
        {"No rows in ZRP split threshold QUIRN file", splitThresholds({})},
        {"INSTRUME keyword in split threshold param file should be ZRP, not zrp",
         splitThresholds({0}).key("INSTRUME", "zrp")},
        {"should not be greater than TSTART in event file", splitThresholds({1000.5, 2000})},
        {"has no TIME in row 2", splitThresholds({0, NAN, 0})},
        {"should not be greater than TSTART in event file", splitThresholds({NAN})},
        {"Invalid number of split threshold data.", splitThresholds(std::vector<double>(17, 5))},
    };
    for (const auto& [message, table] : cases) {
        writeFits(file, {table});
        SpThData data;
        EXPECT_THAT([&] { loadSpTh(file, observation, data); }, failsWith(message));
    }
}

TEST_F(Loaders, TakeTheTableOfTheDataMode) {
    // Differs from the first table in PH_REF alone, so the 7 shows which of the two was read. The
    // mode is given in mixed case on purpose.
    FitsTable second = ccdChargeTrail();
    second.key("PH_REF", 7.0);
    writeFits(file, {ccdChargeTrail(), second});
    ChargeTrailData data;
    observation.dataMode = "Window2";
    loadChargeTrail(file, observation, data);
    EXPECT_EQ(data.m_keyPHRef, 7);
    observation.dataMode = "WINDOW3";
    EXPECT_THAT([&] { loadChargeTrail(file, observation, data); },
                failsWith("must be either Window1 or Window2"));
}

TEST_F(Loaders, GiveEachColumnItsOwnAnomaly) {
    CTIData data;
    AnomRegData anomalies;
    const auto load = [&](const FitsTable& table) {
        writeFits(file, {ccdTransferLoss(), table});
        loadCTI(file, observation, data, anomalies);
    };
    // The second row for CCD_ID 2, ACTX 5 repeats a key: the first one, 10 to 20, is what the
    // search has to return.
    load(ccdAnomalies().row({2, 5, 10, 20}).row({2, 5, 30, 40}).row({2, 640, 50, 60}));
    const auto range = [&](int ccdId, int actx) {
        const RowRange found = searchAnomReg(anomalies, ccdId, actx);
        return std::pair(found.first, found.last);
    };
    EXPECT_EQ(range(0, 100), std::pair(100, 150));
    // A column without an anomaly gives the empty range 0 to 0.
    EXPECT_EQ(range(0, 101), std::pair(0, 0));
    EXPECT_EQ(range(2, 5), std::pair(10, 20));
    EXPECT_EQ(range(2, 640), std::pair(50, 60));

    EXPECT_THAT([&] { load(ccdAnomalies().row({4, 5, 10, 20})); }, failsWith("not recognized"));
    EXPECT_THAT([&] { load(ccdAnomalies().row({2, 5, -1, 20})); }, failsWith("ACTX 5: -1 to 20"));
    FitsTable tooLong = ccdAnomalies();
    // These 640 rows come on top of the one that ccdAnomalies() has for CCD_ID 0, ACTX 100, which
    // takes the count past the limit.
    for (int i = 0; i < 640; ++i) tooLong.row({0, 1, 10, 20});
    EXPECT_THAT([&] { load(tooLong); }, failsWith("more than 640 rows for CCD_ID 0"));
}

// The row without a TIME is left out, and so is that of 1010, since it follows 2100. A missing
// voltage doesn't cost the row its place: it is stored as NaN, here for the fourth video board.
TEST_F(Loaders, StoreHousekeepingRowsThatHaveARightTime) {
    HKData hk;
    writeFits(file, {ccdHousekeeping()
                         .row({null, 1, 2, 3, 4})
                         .row({2100, 1, 2, 3, null})
                         .row({1010, 1, 2, 3, 4})});
    loadHK(par, observation, hk);
    EXPECT_THAT(hk.m_time, testing::SizeIs(22));
    EXPECT_EQ(hk.m_time[1], 1050);
    EXPECT_EQ(hk.m_time.back(), 2100);
    EXPECT_EQ(hk.m_vt[2].back(), 3);
    EXPECT_TRUE(std::isnan(hk.m_vt[3].back()));
}

// The keyword cases miss the observation of 1000 to 2000 by half a second at either end. One row
// that goes back in time is dropped in the test above, but three falling times in succession make
// the load fail.
TEST_F(Loaders, RefuseHousekeepingThatDoesNotServe) {
    const struct {
        const char* message;
        FitsTable table;
    } cases[] = {
        {"INSTRUME keyword should be ZRP, not XYZ", ccdHousekeeping().key("INSTRUME", "XYZ")},
        {"HK and event do not overlap", ccdHousekeeping().key("TSTART", 2000.5)},
        {"HK and event do not overlap", ccdHousekeeping().key("TSTOP", 999.5)},
        {"the rows aren't in the order of TIME",
         ccdHousekeeping().row({1400, 1, 2, 3, 4}).row({1300, 1, 2, 3, 4}).row({1200, 1, 2, 3, 4})},
        {"No rows in input HK file", FitsTable("HK_ZRP", {{"TIME", "1D"}})},
    };
    for (const auto& [message, table] : cases) {
        writeFits(file, {table});
        HKData hk;
        EXPECT_THAT([&] { loadHK(par, observation, hk); }, failsWith(message));
    }
}

// A 1 at index i of PATTERN sets bit i of the index into m_grade: hits at 0 and 2 give 0b101, hits
// at 0 and 8 give 0b100000001. Grades 3 and 4 have the same pattern, and the first row wins. The
// pattern with a 0 in it doesn't give its grade 6 to the lone centre pixel, whose entry stays 0.
TEST_F(Loaders, GradeByTheFirstRowOfAPattern) {
    using Pattern = std::vector<double>;
    writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D"}}).key("MJDREF", 56658)});
    const qorfits::OpenFile events(folder / "events.fits", "EVENTS");
    observation.epoch = keywordcheck::Epoch(events);
    writeFits(file, {FitsTable("HIT_PATTERN", {{"GRADE", "1J"}, {"PATTERN", "9J"}})
                         .key("INSTRUME", "ZRP")
                         .key("MJDREF", 50814)  // patterns have no times that would count from it
                         .row({3, Pattern{1, 2, 1, 2, 2, 2, 2, 2, 2}})
                         .row({4, Pattern{1, 2, 1, 2, 2, 2, 2, 2, 2}})
                         .row({5, Pattern{1, 2, 2, 2, 2, 2, 2, 2, 1}})
                         .row({6, Pattern{1, 0, 2, 2, 2, 2, 2, 2, 2}})});
    GradeData grades;
    loadGrade(file, observation, grades);
    EXPECT_EQ(grades.m_grade[0b101], 3);
    EXPECT_EQ(grades.m_grade[0b100000001], 5);
    EXPECT_EQ(grades.m_grade[0b1], 0);

    // A PATTERN of 8 values can't describe the 9 pixels, so the column's width has to be refused.
    writeFits(file, {FitsTable("HIT_PATTERN", {{"GRADE", "1J"}, {"PATTERN", "8J"}})
                         .key("INSTRUME", "ZRP")
                         .row({3, Pattern(8, 1)})});
    EXPECT_THAT([&] { loadGrade(file, observation, grades); }, failsWith("PATTERN"));
}
