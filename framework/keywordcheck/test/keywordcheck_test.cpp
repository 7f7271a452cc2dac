/*
 * Runs the checks on small FITS files in a scratch folder, one folder per test. Refusals must be a
 * std::runtime_error whose message tells the file or place and the legal values or the reason.
 * Where a message must contain TestBody, the function that GoogleTest makes of a test, this shows
 * that the location of the caller got through the overloads.
 */
#include "keywordcheck.h"

#include <gmock/gmock.h>

#include <map>

#include "libqorfits_1.0/openfile.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using qorfits::OpenFile;

TEST(RequireKeyword, NamesTheCallerThePlaceAndTheLegalValues) {
    const ScratchFolder folder;
    writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D"}}).key("DETNAM", "B")});
    const OpenFile events(folder / "events.fits", "EVENTS");
    EXPECT_EQ(keywordcheck::requireKeyword(events, "DETNAM", {"A", "B"}, "input file"), "B");
    // One, two and three legal values, as the message joins them differently. EndsWith leaves room
    // for the location before the text.
    const struct {
        std::vector<std::string> legal;
        const char* message;
    } cases[] = {
        {{"A"}, "DETNAM keyword in input file should be A, not B"},
        {{"A", "C"}, "DETNAM keyword in input file should be A or C, not B"},
        {{"A", "C", "D"}, "DETNAM keyword in input file should be A, C, or D, not B"},
    };
    for (const auto& [legal, message] : cases)
        EXPECT_THAT([&] { keywordcheck::requireKeyword(events, "DETNAM", legal, "input file"); },
                    testing::ThrowsMessage<std::runtime_error>(testing::AllOf(
                        testing::HasSubstr("TestBody"), testing::EndsWith(message))));
}

TEST(RequireSameEpoch, ComparesTheDatesFromWhichTimesCount) {
    const ScratchFolder folder;
    const auto write = [&](const char* name, const std::map<std::string, double>& keys) {
        FitsTable table("TIMES", {{"TIME", "1D"}});
        for (const auto& [key, value] : keys) table.key(key, value);
        writeFits(folder / name, {table});
    };
    // The reference for all cases is 56658 + 0.25 days, without a TIMEZERO.
    write("events.fits", {{"MJDREFI", 56658}, {"MJDREFF", 0.25}});
    const OpenFile events(folder / "events.fits", "TIMES");
    // 56658.25001 is 0.86 s off and still counts as the same. TIMEZERO is in seconds: 56658.5 days
    // less 21600 s, a quarter of a day, is 56658.25 again. Where MJDREF stands beside MJDREFI and
    // MJDREFF, the pair counts. A table that tells nothing is accepted, and so is one with just a
    // TIMEZERO of 0, but 50 s without a date are not.
    const struct {
        std::map<std::string, double> keys;
        bool isSame;
    } cases[] = {
        {{{"MJDREFI", 56659}, {"MJDREFF", 0.25}}, false},
        {{{"MJDREF", 56658.25001}}, true},
        {{{"MJDREF", 56658}, {"MJDREFI", 56658}, {"MJDREFF", 0.25}}, true},
        {{{"MJDREF", 56658.25}, {"TIMEZERO", 50}}, false},
        {{{"MJDREF", 56658.5}, {"TIMEZERO", -21600}}, true},
        {{{"MJDREFI", 56658}}, false},
        {{{"MJDREFI", 56659}}, false},
        {{{"TIMEZERO", 50}}, false},
        {{{"TIMEZERO", 0}}, true},
        {{}, true},
    };
    for (const auto& [keys, isSame] : cases) {
        // Replaces the file of the round before, whose handle went out of scope with that round.
        write("joined.fits", keys);
        const OpenFile joined(folder / "joined.fits", "TIMES");
        if (isSame)
            EXPECT_NO_THROW(keywordcheck::requireSameEpoch(events, joined))
                << testing::PrintToString(keys);
        else
            EXPECT_THAT([&] { keywordcheck::requireSameEpoch(events, joined); },
                        testing::ThrowsMessage<std::runtime_error>(
                            testing::HasSubstr("joined.fits and the other input count from")));
    }
}

TEST(RequireSameEpoch, OpensFilesAtTheirTable) {
    const ScratchFolder folder;
    const auto table = [](const char* name, int date) {
        return FitsTable(name, {{"TIME", "1D"}}).key("MJDREFI", date);
    };
    writeFits(folder / "events.fits", {table("EVENTS", 56658)});
    // Just the second table fits the events. It is found by its name or, with [2], by its number
    // after the primary header. Without either, the first table is taken, and its date is refused.
    writeFits(folder / "delays.fits", {table("OLD", 51544), table("NEW", 56658)});
    const OpenFile events(folder / "events.fits", "EVENTS");
    EXPECT_NO_THROW(keywordcheck::requireSameEpoch(events, folder / "delays.fits", "NEW"));
    EXPECT_NO_THROW(keywordcheck::requireSameEpoch(events, folder / "delays.fits[2]"));
    EXPECT_THAT([&] { keywordcheck::requireSameEpoch(events, folder / "delays.fits"); },
                testing::ThrowsMessage<std::runtime_error>(testing::AllOf(
                    testing::HasSubstr("TestBody"), testing::HasSubstr("delays.fits"))));
}

TEST(ConvertTime, CountsFromTheOtherTablesDate) {
    const ScratchFolder folder;
    const auto table = [](const char* name) { return FitsTable(name, {{"TIME", "1D"}}); };
    writeFits(folder / "events.fits", {table("EVENTS").key("MJDREFI", 56658).key("TIMEZERO", 5)});
    // The dates are one day earlier, none at all, and 0.0000579 days later, which is 5.0026 s and
    // so nearly the events' TIMEZERO of 5.
    writeFits(folder / "delays.fits", {table("EARLIER").key("MJDREFI", 56657), table("NONE"),
                                       table("ROUNDED").key("MJDREF", 56658.0000579)});
    const OpenFile events(folder / "events.fits", "EVENTS");
    // The events count from 56658 and 5 s, the other table from a day before: 100 + 86400 + 5 =
    // 86505.
    EXPECT_EQ(keywordcheck::convertTime(100, events, folder / "delays.fits"), 86505);
    EXPECT_EQ(keywordcheck::convertTime(100, events, folder / "delays.fits", "NONE"), 100);
    // The 0.0026 s left between the two are taken for rounding, so the time comes back exactly as
    // it was.
    EXPECT_EQ(keywordcheck::convertTime(100, events, folder / "delays.fits", "ROUNDED"), 100);
}

TEST(RequireTimes, WantsOneRowWithATime) {
    const ScratchFolder folder;
    // A null in the column is read as NaN, which isn't a time. SOME begins with one, so the search
    // must go on to its second row.
    writeFits(folder / "events.fits",
              {FitsTable("SOME", {{"TIME", "1D"}}).row({null}).row({5}),
               FitsTable("NONE", {{"TIME", "1D"}}).row({null}).row({null})});
    EXPECT_NO_THROW(
        keywordcheck::requireTimes(OpenFile(folder / "events.fits", "SOME"), "raw.fits"));
    // The message has the name given by the caller, raw.fits, and not that of the file that is
    // open.
    EXPECT_THAT(
        [&] { keywordcheck::requireTimes(OpenFile(folder / "events.fits", "NONE"), "raw.fits"); },
        testing::ThrowsMessage<std::runtime_error>(
            testing::HasSubstr("no row of raw.fits has a TIME; qortime gives them")));
}
