/*
 * Checks the loaders of calibration tables against small FITS files written into a scratch folder:
 * splines, delays, clock tables and the choice among several versions of a table. The rows are
 * laid out so that a wrong reading would show in the numbers: they belong to another detector,
 * stand out of order, hold nulls or use other units. The tests load such a file by its path or
 * through an open handle and compare the exact values. Refusals are checked by a piece of the
 * runtime_error's message.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "calibrationtable.h"
#include "delay.h"
#include "libqorfits_1.0/openfile.h"
#include "spline.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "timfile.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;
using Coef = std::vector<double>;

namespace {
// COEF holds a cubic's coefficients from the constant term up. The two keywords are what the
// loader is asked to match, so tables that differ only in DETNAM can share one file.
FitsTable gainTable(const char* detector) {
    return FitsTable("GAIN", {{"READOUT", "1J"}, {"LOW", "1D"}, {"HIGH", "1D"}, {"COEF", "4D"}})
        .key("INSTRUME", "WKZ")
        .key("DETNAM", detector);
}
}  // namespace

TEST(Spline, GivesTheCoefficientsAroundAValue) {
    const ScratchFolder folder;
    const std::string path = folder / "gain.fits";
    // The table of CC1 covers part of the same range with nines, so taking the wrong detector's
    // table would change the results. In that of CC2, the row of function 7 stands between those
    // of function 5, so neighbouring rows needn't belong together.
    writeFits(path, {gainTable("CC1").row({5, 0, 1, Coef{9, 9, 9, 9}}),
                     gainTable("CC2")
                         .row({5, 0, 10, Coef{1, 2, 0, 0}})
                         .row({7, -1, 1, Coef{0, 0, 0, 1}})
                         .row({5, 10, 20, Coef{1, 0, 0.5, 0.25}})
                         .row({5, 20, 30, Coef{1, 0, NAN, 0}})});
    qormission::spline::SplineSetMap functions;
    qormission::spline::load(path, "GAIN", "READOUT", "WKZ", "CC2", functions);

    // The polynomials are in x itself, not in the distance from LOW: at 12 the second interval
    // gives 1 + 0.5 * 144 + 0.25 * 1728 = 505. Where two intervals meet, at 10, the lower one
    // gives the value, 1 + 2 * 10 = 21. At 20 the flag stays false, since the interval above lacks
    // a coefficient and counts as missing. Status 1 goes with zeros throughout.
    const struct {
        const char* where;
        int key;
        double x;
        int status;
        bool atBoundary;
        double constant, linear, value;
    } cases[] = {
        {"lower end", 5, 0, 0, false, 1, 2, 1},
        {"first interval", 5, 4, 0, false, 1, 2, 9},
        {"where two meet", 5, 10, 0, true, 1, 2, 21},
        {"second interval", 5, 12, 0, false, 1, 0, 505},
        {"upper end", 5, 20, 0, false, 1, 0, 2201},
        {"missing coefficient", 5, 25, 1, false, 0, 0, 0},
        {"below", 5, -0.1, 1, false, 0, 0, 0},
        {"above", 5, 30.1, 1, false, 0, 0, 0},
        {"missing value", 5, NAN, 1, false, 0, 0, 0},
        {"another function", 7, -1, 0, false, 0, 0, -1},
        {"unknown function", 6, 1, 1, false, 0, 0, 0},
    };
    for (const auto& expected : cases) {
        bool atBoundary = false;
        // Made anew for each case, so that no coefficients of the case before can pass for results
        // of this one.
        double a[4] = {}, b[4] = {}, value = 0;
        EXPECT_EQ(
            qormission::spline::get_coeff(functions, expected.key, expected.x, atBoundary, a, b),
            expected.status)
            << expected.where;
        EXPECT_EQ(qormission::spline::evaluate(functions, expected.key, expected.x, value),
                  expected.status)
            << expected.where;
        EXPECT_EQ(atBoundary, expected.atBoundary) << expected.where;
        EXPECT_EQ(a[0], expected.constant) << expected.where;
        EXPECT_EQ(a[1], expected.linear) << expected.where;
        // b takes the coefficients of the upper interval where two meet; 0.5 is the quadratic term
        // of the one from 10 to 20. Elsewhere this element is 0.
        EXPECT_EQ(b[2], expected.atBoundary ? 0.5 : 0) << expected.where;
        EXPECT_EQ(value, expected.value) << expected.where;
    }
    // No table has this detector, and the message must say what was looked for.
    EXPECT_THAT([&] { qormission::spline::load(path, "GAIN", "READOUT", "WKZ", "CC3", functions); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no table GAIN for WKZ CC3")));
}

TEST(Spline, RefusesAGapBetweenIntervals) {
    const ScratchFolder folder;
    // The first interval ends at 10 and the next begins at 11, so no polynomial would cover 10.5.
    // The message names the row that begins too late, counted from 1.
    writeFits(
        folder / "gain.fits",
        {gainTable("CC1").row({5, 0, 10, Coef{1, 2, 0, 0}}).row({5, 11, 20, Coef{1, 2, 0, 0}})});
    qormission::spline::SplineSetMap functions;
    EXPECT_THAT(
        [&] {
            qormission::spline::load(folder / "gain.fits", "GAIN", "READOUT", "WKZ", "CC1",
                                     functions);
        },
        ThrowsMessage<std::runtime_error>(HasSubstr("GAIN row 2")));
}

TEST(Spline, TakesNoOtherEnergies) {
    const ScratchFolder folder;
    for (const char* unit : {"adu", "keV", "eV"}) {
        // These tables have neither INSTRUME nor DETNAM, yet they load when asked for WKZ CC1: a
        // table without the keywords isn't ruled out. Only HIGH has a unit, so the check can't
        // rest on LOW alone.
        writeFits(
            folder / "gain.fits",
            {FitsTable("GAIN",
                       {{"READOUT", "1J"}, {"LOW", "1D"}, {"HIGH", "1D", unit}, {"COEF", "4D"}})
                 .row({5, 0, 10, Coef{1, 2, 0, 0}})});
        qormission::spline::SplineSetMap functions;
        // Kept as a callable, so that the load runs inside the expectation that judges it.
        const auto load = [&] {
            qormission::spline::load(folder / "gain.fits", "GAIN", "READOUT", "WKZ", "CC1",
                                     functions);
        };
        if (std::string(unit) == "eV")
            EXPECT_THAT(load, ThrowsMessage<std::runtime_error>(
                                  HasSubstr("gain.fits: HIGH must be in keV, not eV")));
        else
            EXPECT_NO_THROW(load());
    }
}

TEST(Delay, IsTheLatestOneThatHolds) {
    const ScratchFolder folder;
    const std::string path = folder / "delay.fits";
    // The rows aren't in order of time, one has no time at all, and the two delays come in
    // different units. The sevens would show up if the row with the null time were used.
    writeFits(
        path,
        {FitsTable(
             "DELAY",
             {{"SYSTEM", "8A"}, {"TIME", "1D", "s"}, {"DELAY1", "1D", "s"}, {"DELAY2", "1D", "ms"}})
             .row({"JVD", null, 7, 7})
             .row({"JVD", 1000, 0.5, 750})
             .row({"JVD", 0, 0.1, 200})
             .row({"ZRP", 1500, 3, 4})});
    double delay1 = 0, delay2 = 0;
    // The row of 1000 is the latest at or before 2000; its 750 ms come out as 0.75 s. One second
    // before that row begins, at 999, the row of 0 still holds.
    qormission::delay::loadAndGet(path, "JVD", 2000, delay1, delay2);
    EXPECT_THAT(std::vector({delay1, delay2}), ElementsAre(0.5, 0.75));
    qormission::delay::loadAndGet(path, "JVD", 999, delay1, delay2);
    EXPECT_THAT(std::vector({delay1, delay2}), ElementsAre(0.1, 0.2));
    // The only row of ZRP begins at 1500. Those of JVD, which began earlier, must not stand in for
    // it.
    EXPECT_THAT([&] { qormission::delay::loadAndGet(path, "ZRP", 1499, delay1, delay2); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no delay of ZRP")));
}

TEST(TimFile, JoinsItsClockTables) {
    const ScratchFolder folder;
    const std::string path = folder / "clock.fits";
    const std::vector<Column> columns{{"TIME", "1D", "s"}, {"L32TI", "1D"}, {"STATUS", "10X"}};
    // Ten flags with one of them set, or none for a negative argument. Flag 0 alone decides
    // whether a row may be used.
    const auto flags = [](int set) {
        Coef bits(10);
        if (set >= 0) bits[set] = 1;
        return bits;
    };
    // The first one goes on behind the second, which counts from a day later.
    const double day = 86400;
    // Less one day, the older table's times are 1, 5, 11, 19 and 30. The usable rows of the newer
    // one span 10 to 20, so 11 and 19 give way to it. The last row of the newer table has flags 0,
    // 3 and 4 and the counter of the row before, which makes it a repetition. TIME_PACKETS lacks
    // TIME and STATUS and isn't taken for a clock table.
    writeFits(path, {FitsTable("TIM_LOOKUP", columns)
                         .row({day + 1, 64, flags(-1)})
                         .row({day + 5, 300, flags(0)})
                         .row({day + 11, 7, flags(-1)})
                         .row({day + 19, 7, flags(0)})
                         .row({day + 30, 1920, flags(-1)})
                         .key("MJDREFI", 56658),
                     FitsTable("TIM_NEW", columns)
                         .row({0, 7, flags(0)})  // the time can be wrong, too
                         .row({10, 640, flags(4)})
                         .row({null, 650, flags(-1)})
                         .row({15, null, flags(-1)})
                         .row({20, 1280, flags(-1)})
                         .row({20, 1280, Coef{1, 0, 0, 1, 1, 0, 0, 0, 0, 0}})
                         .key("MJDREFI", 56659),
                     FitsTable("TIME_PACKETS", {{"S_TIME", "1D"}, {"L32TI", "1D"}})});
    qormission::timfile::TimFileData data;
    qormission::timfile::loadTimFile(path, data);
    // Five rows and six: those with nulls, the repetition and the replaced ones count as well.
    EXPECT_EQ(data.rowCount, 11);
    // The 0 stands behind the 5 without an error, since both rows have flag 0 and the check of the
    // order passes over such rows.
    EXPECT_THAT(data.time, ElementsAre(1, 5, 0, 10, 20, 30));
    EXPECT_THAT(data.l32ti, ElementsAre(64, 300, 7, 640, 1280, 1920));
    // Flag 4 by itself doesn't make a row unusable; only the first five of the ten flags are kept.
    EXPECT_THAT(data.status[3], ElementsAre(0, 0, 0, 0, 1));
    EXPECT_FALSE(qormission::timfile::isTimStatusIllegal(data.status[3].data()));
    EXPECT_TRUE(qormission::timfile::isTimStatusIllegal(data.status[2].data()));

    // With a table selected in the name, nothing is joined and the times stay as that table has
    // them. The data of the load before are replaced, not added to.
    qormission::timfile::loadTimFile(path + "[TIM_NEW]", data);
    EXPECT_THAT(data.time, ElementsAre(0, 10, 20));
    EXPECT_THAT([&] { qormission::timfile::loadTimFile(path + "[TIME_PACKETS]", data); },
                ThrowsMessage<std::runtime_error>(HasSubstr("TIME")));
}

TEST(TimFile, MayHaveAWrongTimeWhereANewerTableIsRight) {
    const ScratchFolder folder;
    const std::string path = folder / "clock.fits";
    // Times are given in seconds but stored in ms, so each load also converts them; the counter
    // runs at 64 ticks a second.
    const auto table = [](const std::vector<double>& times) {
        FitsTable clock("TIM", {{"TIME", "1D", "ms"}, {"L32TI", "1D"}, {"STATUS", "10X"}});
        for (const double time : times) clock.row({1000 * time, 64 * time, Coef(10)});
        return clock;
    };
    qormission::timfile::TimFileData data;
    // Row 4 of the older table should say 40. A time too early is itself the row that runs
    // backwards; one too late, 900, is noticed only at the next row, 50.
    for (const auto& [wrong, row] : {std::pair(1., "row 4"), {900., "row 5"}}) {
        const FitsTable older = table({10, 20, 30, wrong, 50, 60, 70, 80});
        // The newer table covers 30 to 50 and so replaces rows 3 to 5, the wrong one among them.
        // The edges are placed so that the fewest times lie on the wrong side, so a single 1 or
        // 900 doesn't move them.
        writeFits(path, {older, table({30, 40, 50})});
        qormission::timfile::loadTimFile(path, data);
        EXPECT_THAT(data.time, ElementsAre(10, 20, 30, 40, 50, 60, 70, 80));

        // Now only 70 and 80 are replaced and the wrong time stays in, so the load must fail. The
        // [1] in the message is the older table, counted with the primary header as 0.
        writeFits(path, {older, table({70, 80})});
        const std::string message = std::string("clock.fits[1]: TIME runs backwards in ") + row;
        EXPECT_THAT([&] { qormission::timfile::loadTimFile(path, data); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
}

TEST(TimFile, LeavesOutRepeatedReadingsButNotThoseOfAClockThatBeganAnew) {
    const ScratchFolder folder;
    FitsTable clock("TIM", {{"TIME", "1D", "s"}, {"L32TI", "1D"}, {"STATUS", "10X"}});
    const Coef good(10), repetition{1, 0, 0, 1, 1, 0, 0, 0, 0, 0};
    const double round = 4294967296;
    // The counter passes 2^32 between the first two rows: from 64 ticks before the round ends to
    // 128.5 is 192.5 ticks, about 3 s. The row of 100.5 lies 192.5 ticks and 2.5 s before that of
    // 103, which agrees to about half a second, so it is dropped. The row of 108 is half a tick
    // from the latest usable counter and is dropped too. At 112 the counter is 2 s behind where 9
    // s have passed, so that row stays, although it has the same flags.
    clock.row({100, round - 64, good})
        .row({103, 128.5, good})               // rebuilt
        .row({100.5, round - 64, repetition})  // a packet that came again
        .row({108, 128, repetition})           // a counter that wasn't read anew
        .row({112, 0, repetition})
        .row({116, 256, repetition})
        .row({120, 1216, good});
    writeFits(folder / "clock.fits", {clock});
    const qorfits::OpenFile file(folder / "clock.fits");
    std::filesystem::remove(folder / "clock.fits");  // as a pipe, it can't be opened again
    qormission::timfile::TimFileData data;
    qormission::timfile::loadTimFile(file, data);
    EXPECT_THAT(data.time, ElementsAre(100, 103, 112, 116, 120));
    // The two rows left out still count.
    EXPECT_EQ(data.rowCount, 7);
}

TEST(CalibrationTable, IsTheSelectedVersion) {
    const ScratchFolder folder;
    const auto table = [](const char* name, const char* detector) {
        return FitsTable(name, {{"X", "1D"}}).key("DETNAM", std::string(detector));
    };
    // With the primary header as HDU 1, the tables are HDUs 2 to 7. GAIN exists twice for each
    // detector, LOWER once.
    writeFits(folder / "gains.fits", {table("GAIN", "A"), table("GAIN", "B"), table("LOWER", "A"),
                                      table("GAIN", "A"), table("GAIN", "B"), table("LOWER", "B")});
    // In a file name, [4] means HDU 5, as extensions count from 0 at the primary header. The
    // selected HDU is where the search begins: from there GAIN of B is 6, not 3. LOWER of A has no
    // table further on, so the earlier one, 4, is found.
    const struct {
        const char *file, *extension, *detector;
        int number;
    } cases[] = {
        {"gains.fits", "GAIN", "A", 2},        {"gains.fits", "GAIN", "B", 3},
        {"gains.fits[4]", "GAIN", "A", 5},     {"gains.fits[4]", "GAIN", "B", 6},
        {"gains.fits[4]", "LOWER", "A", 4},    {"gains.fits[4]", "LOWER", "B", 7},
        {"gains.fits[LOWER]", "GAIN", "B", 6},
    };
    for (const auto& [name, extension, detector, number] : cases) {
        const qorfits::OpenFile file(folder / name);
        qormission::moveToTable(file, extension, {{"DETNAM", detector}});
        int found = 0;
        fits_get_hdu_num(qorfits::cfitsio(file), &found);
        EXPECT_EQ(found, number) << name << extension << detector;
    }
}
