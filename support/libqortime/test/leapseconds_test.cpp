/*
 * Checks leap second counts and the conversions between mission time, UTC and TT, partly against
 * ERFA and partly against small tables written by hand. Tests with allLeapSeconds() depend on the
 * file that leapSecondFile() names; the others use twoLeapSeconds() or files in a scratch folder,
 * so their numbers hold whatever that file contains. taiOf() and secondsOf() put UTC and TT on
 * even scales of seconds, where results can be subtracted. A table has to be filled before a count
 * or a conversion that needs it.
 */
#include <erfa.h>

#include <cmath>
#include <gmock/gmock.h>

#include "qortime.h"
#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using namespace qortime;
using leapsec::LeapSecTable;
using testing::EndsWith;
using testing::ThrowsMessage;

namespace {

LeapSecTable allLeapSeconds() {
    LeapSecTable table;
    leapsec::load(leapSecondFile(), table);
    return table;
}

/// Leap seconds on 2015-07-01 and 2017-01-01 only.
LeapSecTable twoLeapSeconds() { return {{{20150701, 1}, {20170101, 1}}, {{57204, 1}, {57754, 1}}}; }

/// TAI in seconds since 1972. Fails for a UTC that doesn't exist, such as second 60 on most days.
double taiOf(const QorDateTime& utc) {
    double day = 0, fraction = 0, taiDay = 0, taiFraction = 0;
    EXPECT_EQ(eraDtf2d("UTC", static_cast<int>(utc.year()), static_cast<int>(utc.month()),
                       static_cast<int>(utc.day()), static_cast<int>(utc.hour()),
                       static_cast<int>(utc.minute()),
                       static_cast<double>(utc.second()) + utc.subsecond(), &day, &fraction),
              0)
        << utc.getDateTimeAsStr(3);
    // In ERFA's UTC a day that ends with a leap second is 86401 s long, so the fraction can't be
    // multiplied by 86400 before this step has turned it into TAI.
    eraUtctai(day, fraction, &taiDay, &taiFraction);
    // 2441317.5 is the Julian date of 1972-01-01T00:00:00. Taking it off the large part first
    // keeps the digits of the small one. That midnight in UTC gives 10, as TAI was 10 s ahead by
    // then.
    return (taiDay - 2441317.5) * 86400 + taiFraction * 86400;
}

/// Seconds since 1972 on a scale without leap seconds.
double secondsOf(const QorDateTime& t) {
    // A calendar day counts as 86400 s here, which suits TT. At the UTC midnight that starts 1972,
    // TT reads 00:00:42.184 and this gives 42.184, which is taiOf() plus 32.184.
    double seconds = 0;
    return reformatDateTimeAsSeconds(t, QorDateTime("1972-01-01T00:00:00"), seconds);
}

constexpr double tolerance = 1e-5;  // what ERFA's two-part dates keep

}  // namespace

// Since 1972 UTC has stepped only at the start of a month, so the first of each month is enough to
// see a change. Both overloads are compared because the table keeps separate maps for dates and
// MJDs.
TEST(LeapSeconds, AreThoseThatERFAKnows) {
    LeapSecTable table = allLeapSeconds();
    for (int year = 1972; year <= 2026; ++year)
        for (int month = 1; month <= 12; ++month) {
            // eraDat gives TAI minus UTC, which is 10 at the start of 1972. The count therefore
            // has to include those first 10 s and not only the leap seconds after them.
            double expected = 0;
            eraDat(year, month, 1, 0, &expected);
            const QorDateTime date(year, month, 1, 0, 0, 0, 0);
            QorMJDTime mjd;
            reformatDateTimeAsMJD(date, mjd);
            EXPECT_EQ(numLeapSecBefore(date, table), expected) << date.getDateAsStr();
            EXPECT_EQ(numLeapSecBefore(mjd, table), expected) << mjd.mjd();
        }
}

// The count changes at the midnight after a leap second, not inside it: 2016-12-31T23:59:60 still
// has 11 before it.
TEST(LeapSeconds, CountUpToTheDate) {
    LeapSecTable table = twoLeapSeconds();
    const struct {
        const char* time;
        long before;
    } cases[] = {{"2015-06-30T23:59:59", 10},
                 {"2015-07-01T00:00:00", 11},
                 {"2016-12-31T23:59:60", 11},
                 {"2017-01-01T00:00:00", 12}};
    for (const auto& [time, before] : cases) {
        EXPECT_EQ(numLeapSecBefore(QorDateTime(time), table), before) << time;
        // The default time comes after the initial 10 and before both leap seconds of the table,
        // so the interval has 10 fewer: 12 - 10 = 2 for 2017-01-01.
        EXPECT_EQ(numLeapSecInInterval(QorDateTime(), QorDateTime(time), table), before - 10);
    }
    // The start is left out and the end included: the leap second of 57204 already counts at the
    // start and that of 57754 is new, so 12 - 11 = 1.
    EXPECT_EQ(numLeapSecInInterval(QorMJDTime(57204.0), QorMJDTime(57754.0), table), 1);
    // 41316.9 is before 1972, where the count is still 0, so the initial 10 belong to this
    // interval. At 57753.9 the count is 11.
    EXPECT_EQ(numLeapSecInInterval(QorMJDTime(41316.9), QorMJDTime(57753.9), table), 11);

    // Without data the count has to throw, since a quiet 0 would shift converted times by whole
    // seconds.
    LeapSecTable empty;
    const auto noData = ThrowsMessage<std::runtime_error>(
        EndsWith("qortime::numLeapSecBefore() -> no leap second data loaded!"));
    EXPECT_THAT([&] { numLeapSecBefore(QorDateTime(), empty); }, noData);
    EXPECT_THAT([&] { numLeapSecBefore(QorMJDTime(), empty); }, noData);
}

// Case of the names, column order, number type and text width differ from the tables in the tests
// below. The first ten characters of the date make the key: 2035-01-01 becomes 20350101.
TEST(LeapSeconds, LoadFromAnyWidthOfDate) {
    const ScratchFolder folder;
    writeFits(folder / "leap.fits",
              {FitsTable("L", {{"leapsecs", "1I"}, {"Date", "40A"}, {"mjd", "1D"}})
                   .row({0, "1972-01-01T00:00:00.000000000000000", 41317})
                   .row({-1, "2035-01-01", 64328})});
    // The table starts with other entries, so the exact matches below also show that loading
    // replaces old content and doesn't merge with it.
    LeapSecTable table = twoLeapSeconds();
    leapsec::load(folder / "leap.fits", table);
    EXPECT_TRUE(leapsec::isLoaded(table));
    EXPECT_THAT(table.leapsByDate,
                testing::ElementsAre(std::pair(19720101, 0), std::pair(20350101, -1)));
    EXPECT_THAT(table.leapsByMJD, testing::ElementsAre(std::pair(41317, 0), std::pair(64328, -1)));
}

TEST(LeapSeconds, AreThoseOfTheSelectedTable) {
    const ScratchFolder folder;
    const FitsTable none("L", {{"DATE", "10A"}, {"MJD", "1D"}, {"LEAPSECS", "1D"}});
    // Only the second table has a row. In the file name [2] picks the second extension, as [0] is
    // the primary one; without a number the first extension is read, which has no rows here.
    writeFits(folder / "leap.fits", {none, FitsTable(none).row({"2015-07-01", 57204, 1})});
    LeapSecTable table;
    leapsec::load(folder / "leap.fits[2]", table);
    EXPECT_EQ(table.leapsByDate.size(), 1u);
    // A table without rows loads without an exception and clears the entry of the load before.
    leapsec::load(folder / "leap.fits", table);
    EXPECT_EQ(table.leapsByDate.size(), 0u);
}

// Each case has a single defect, so its message can have one cause only. The messages count rows
// from 1.
TEST(LeapSeconds, RefuseABadFile) {
    const std::vector<Column> columns{{"DATE", "10A"}, {"MJD", "1D"}, {"LEAPSECS", "1D"}};
    // These tables have no rows, so a missing column has to be noticed before any row is read.
    const auto without = [&](size_t column) {
        std::vector<Column> rest = columns;
        rest.erase(rest.begin() + static_cast<long>(column));
        return FitsTable("L", rest);
    };
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{}, "unable to move to first extension of leap second file"},
        {{without(0)}, "unable to get column number for DATE column in leapsecond file"},
        {{without(1)}, "unable to get column number for MJD column in leapsecond file"},
        {{without(2)}, "unable to get column number for LEAPSECS column in leapsecond file"},
        {{FitsTable("L", columns).row({"2015-07-01", 57204, 1}).row({"1 Jan 2017", 57754, 1})},
         "unable to read DATE column for row 2"},
        {{FitsTable("L", columns).row({"2015-07-01", null, 1})},
         "unable to read MJD column for row 1"},
        {{FitsTable("L", columns).row({"2015-07-01", 57204, 2})},
         "leap second file has invalid number of leapseconds; must be 0, +/- 1"},
    };
    const ScratchFolder folder;
    const std::string path = folder / "leap.fits";
    for (const auto& wrong : cases) {
        writeFits(path, wrong.tables);
        // Filled at first, so that isLoaded() below proves that a failed load doesn't leave the
        // earlier leap seconds in use.
        LeapSecTable table = twoLeapSeconds();
        EXPECT_THAT([&] { leapsec::load(path, table); },
                    ThrowsMessage<std::runtime_error>(EndsWith(wrong.message)));
        EXPECT_FALSE(leapsec::isLoaded(table)) << wrong.message;
    }
    LeapSecTable table;
    EXPECT_THAT([&] { leapsec::load(folder / "absent.fits", table); },
                ThrowsMessage<std::runtime_error>(
                    EndsWith("leapsec::load() -> unable to open leap second file for reading: " +
                             (folder / "absent.fits"))));
}

// Walks from 100 s before to 100 s after each midnight in steps of 0.25 s, and so through second
// 60. 2018-01-01 follows no leap second and shows that none is invented, as taiOf() would fail for
// a second 60 there.
TEST(TimeSystems, AgreeWithERFAAroundLeapSeconds) {
    LeapSecTable table = allLeapSeconds();
    // Earlier than the leap second of July 1972, so the count since the epoch starts at 0, and
    // with a fraction, so that fractions have to carry.
    const QorDateTime epoch("1972-06-05T04:03:02.25");
    for (const char* midnight : {"1972-07-01T00:00:00", "1999-01-01T00:00:00",
                                 "2017-01-01T00:00:00", "2018-01-01T00:00:00"}) {
        const double start = taiOf(QorDateTime(midnight)) - taiOf(epoch);
        for (double missionTime = start - 100; missionTime < start + 100; missionTime += 0.25) {
            QorDateTime utc, tt, back;
            convertMissionTimeToUTC(missionTime, epoch, table, utc);
            const double tai = taiOf(utc);
            ASSERT_NEAR(tai - taiOf(epoch), missionTime, tolerance) << utc.getDateTimeAsStr(3);
            double seconds = 0;
            // Tighter than tolerance, since ERFA's dates take no part in this round trip.
            ASSERT_NEAR(convertUTCToMissionTime(utc, epoch, table, seconds), missionTime, 1e-6);

            convertUTCToTT(utc, table, tt);
            ASSERT_NEAR(secondsOf(tt), tai + 32.184, tolerance) << utc.getDateTimeAsStr(3);
            convertTTToUTC(tt, table, back);
            // As text, second 60 has to come back as second 60 and not as the next midnight. Six
            // digits leave out rounding noise.
            ASSERT_EQ(back.getDateTimeAsStr(6), utc.getDateTimeAsStr(6));
        }
    }
}

TEST(TimeSystems, AgreeBetweenMJDAndDateTime) {
    LeapSecTable table = allLeapSeconds();
    const QorDateTime epoch("1999-01-01T00:00:00");
    const QorMJDTime mjdEpoch(51179, 0);
    const QorDateTime day("2017-01-01T00:00:00");
    double start = 0, seconds = 0;
    // With the five leap seconds from 2006 to 2017 this is 6575 * 86400 + 5 = 568080005 s.
    convertUTCToMissionTime(day, epoch, table, start);
    for (double missionTime = start - 100; missionTime < start + 100; missionTime += 0.7) {
        QorDateTime utc, tt;
        QorMJDTime mjdUTC, mjdTT, expected, back;
        convertMissionTimeToUTC(missionTime, epoch, table, utc);
        convertMissionTimeToUTC(missionTime, mjdEpoch, table, mjdUTC);
        // reformatDateTimeAsMJD() puts all of second 60 on the next midnight, while the MJD
        // conversion runs on by fractions, so the two can't be compared there.
        if (utc.second() == 60) continue;  // no MJD of its own
        reformatDateTimeAsMJD(utc, expected);
        ASSERT_NEAR(reformatMJDAsSeconds(mjdUTC, expected, seconds), 0, 1e-6) << missionTime;
        ASSERT_NEAR(convertUTCToMissionTime(mjdUTC, mjdEpoch, table, seconds), missionTime, 1e-6);

        convertUTCToTT(utc, table, tt);
        convertUTCToTT(mjdUTC, table, mjdTT);
        reformatDateTimeAsMJD(tt, expected);
        ASSERT_NEAR(reformatMJDAsSeconds(mjdTT, expected, seconds), 0, 1e-6) << missionTime;
        convertTTToUTC(mjdTT, table, back);
        ASSERT_NEAR(reformatMJDAsSeconds(back, mjdUTC, seconds), 0, 1e-6) << missionTime;
    }
}

TEST(TimeSystems, LabelTheLeapSecond) {
    LeapSecTable table = twoLeapSeconds();
    const QorDateTime epoch("2014-01-01T00:00:00");
    // 365 + 365 + 366 = 1096 days from the epoch. The leap second of 2015 makes UTC lag by one, so
    // this mission time is labelled 23:59:59, the next second 23:59:60, and midnight comes two
    // seconds later.
    const double newYear2017 = 1096 * 86400.;  // in calendar days
    const char* expected[] = {"2016-12-31T23:59:59", "2016-12-31T23:59:60", "2017-01-01T00:00:00"};
    for (int i = 0; i < 3; ++i) {
        QorDateTime utc;
        convertMissionTimeToUTC(newYear2017 + i, epoch, table, utc);
        EXPECT_EQ(utc.getDateTimeAsStr(0), expected[i]);
    }
    EXPECT_EQ(calcDateObs(0, epoch, table), "2014-01-01T00:00:00.000000");
    EXPECT_EQ(calcDateObs(newYear2017 + 1.25, epoch, table), "2016-12-31T23:59:60.250000");
    QorDateTime utc;
    EXPECT_THAT(
        [&] { convertMissionTimeToUTC(-1, epoch, table, utc); },
        ThrowsMessage<std::runtime_error>(EndsWith("can only add positive seconds/subseconds")));
    // NaN compares false with any number, so a plain test for negative seconds wouldn't catch it.
    EXPECT_THROW(convertMissionTimeToUTC(NAN, epoch, table, utc), std::runtime_error);
}

TEST(TimeSystems, StandARemovedSecond) {
    LeapSecTable table = twoLeapSeconds();
    // The count falls from 12 to 11 at 2035-01-01. Both maps need the entry, or dates and MJDs
    // would disagree.
    table.leapsByDate[20350101] = table.leapsByMJD[64328] = -1;
    // 23:59:58 is followed by 00:00:00.
    for (const char* time : {"2034-12-31T23:58:59", "2034-12-31T23:59:58", "2035-01-01T00:00:00",
                             "2035-01-01T00:01:00"}) {
        QorDateTime tt, back;
        convertUTCToTT(QorDateTime(time), table, tt);
        convertTTToUTC(tt, table, back);
        EXPECT_EQ(back.getDateTimeAsStr(0), time);
    }
    const QorDateTime epoch("2030-01-01T00:00:00"), later("2036-01-01T00:00:00");
    double seconds = 0;
    QorDateTime back;
    // 2191 days less the removed second are 2191 * 86400 - 1 = 189302399 s; the way back has to
    // make up for that second.
    convertUTCToMissionTime(later, epoch, table, seconds);
    convertMissionTimeToUTC(seconds, epoch, table, back);
    EXPECT_EQ(back.getDateTimeAsStr(0), "2036-01-01T00:00:00");
}
