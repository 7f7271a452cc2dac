/*
 * Checks how time references, good time intervals and time spans are found, read in seconds and
 * written back. The tests write small files into the fixture's folder, open them by name, often
 * with the extension in brackets, and compare the results and the exact warnings on stderr. The
 * fixture's status is shared by the calls of a test, so a test that expects an error resets it
 * before it goes on.
 */
#include "fitscalls/times.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>

#include "openfiles.h"
#include "text/formatted.h"

using testing::ElementsAre;
using text::formatted;

namespace {

// Gives these tests a suite name of their own.
class Times : public FitsCalls {};

}  // namespace

TEST_F(Times, TellsWhetherTimesCountFromTheSameDate) {
    const auto table = [](const char* name) { return FitsTable(name, {{"TIME", "1D"}}); };
    // Tables that should agree with TT name the same moment in different ways. DAYS has 56657.5
    // and a TIMEZERO of 1 day, which makes 56658.5. NONE has no date at all, which counts as
    // agreement, and only UTC differs, by its leap seconds.
    writeFits("x.fits",
              {table("TT")
                   .key("MJDREF", 56658.0)
                   .key("MJDREFI", 56658)
                   .key("MJDREFF", 0.5)
                   .key("TIMESYS", "TT"),
               table("TDB").key("MJDREF", 56658.5).key("TIMESYS", "TDB"),
               table("UTC").key("MJDREF", 56658.5).key("TIMESYS", "UTC"),
               table("ANY").key("MJDREF", 56658.5), table("NONE"),
               table("DAYS").key("MJDREF", 56657.5).key("TIMEZERO", 1).key("TIMEUNIT", "d")});
    const OpenFile times = open("x.fits[TT]");
    // MJDREFI and MJDREFF give 56658 + 0.5, and win over the MJDREF of 56658.0.
    EXPECT_EQ(fitscalls::readTimeKey(times.get(), "MJDREF"), 56658.5)
        << "the rounded one is beside";
    for (const auto& [name, isSame] :
         {std::pair("TDB", true), {"UTC", false}, {"ANY", true}, {"NONE", true}, {"DAYS", true}})
        EXPECT_EQ(
            fitscalls::isSameEpoch(fitscalls::readEpoch(times.get()),
                                   fitscalls::readEpoch(open(formatted("x.fits[%s]", name)).get())),
            isSame)
            << name;
}

TEST_F(Times, GoodTimesAreInSeconds) {
    // STOP stands before START, so columns that were taken by position would swap the ends.
    const auto table = [](const char* name, const char* unit) {
        return FitsTable(name, {{"STOP", "1D", unit}, {"START", "1D", unit}})
            .row({2, 1})
            .row({1, null});
    };
    writeFits("x.fits", {table("S", ""), table("KEY", "").key("TIMEUNIT", "d"),
                         table("H", "h").key("TIMEUNIT", "d"), table("BAD", "keV")});
    // The factor is 1 without a unit, 86400 from the header's TIMEUNIT, and 3600 for H, where the
    // column's own h wins over the header's d.
    for (const auto& [name, unit] : {std::pair("S", 1), {"KEY", 86400}, {"H", 3600}}) {
        const auto times =
            fitscalls::readIntervals(open(formatted("x.fits[%s]", name)).get(), &status);
        ASSERT_EQ(times.size(), 2);
        EXPECT_EQ(times[0], (intervals::Interval{1.0 * unit, 2.0 * unit}));
        // A null start becomes NaN and leaves the stop of that row as it is.
        EXPECT_TRUE(std::isnan(times[1].start));
        EXPECT_EQ(times[1].stop, unit);
    }
    EXPECT_EQ(status, 0);
    // A unit that can be read but is no time throws, unlike one that can't be read.
    EXPECT_THAT([&] { fitscalls::readIntervals(open("x.fits[BAD]").get(), &status); },
                testing::ThrowsMessage<std::runtime_error>(
                    testing::EndsWith(": START must be in s, not keV")));
}

TEST_F(Times, GoodTimesAreFoundByNameThenClassThenColumns) {
    const auto table = [](const char* name, const char* kind = "") {
        return FitsTable(name, {{"START", "1D"}, {"STOP", "1D"}})
            .key("HDUCLAS1", std::string(kind));
    };
    const FitsTable events("EVENTS", {{"TIME", "1D"}}), led("LED", {{"TIME", "1D"}});
    // Each case lists the tables in the order of the file and the one that must be chosen. Where a
    // better table stands behind a worse one, the search has to go on past its first match.
    const struct {
        const char* what;
        std::vector<FitsTable> tables;
        const char* found;  ///< empty where there is none
    } cases[] = {
        {"the best name, not the first",
         {table("ALLGTI"), table("PIXELS"), table("STDGTI"), table("GTI")},
         "GTI"},
        {"times before screening come last", {table("ALLGTI"), table("STDGTI")}, "STDGTI"},
        {"a chip's number belongs to the name", {table("GTILOST"), events, table("GTI0")}, "GTI0"},
        {"and is for a part of the events", {table("GTI1"), table("GTI"), table("GTI2")}, "GTI"},
        {"a name counts before a class", {table("NIGHT", "GTI"), table("allgti")}, "allgti"},
        {"a class counts before columns",
         {table("PIXELS"), events, table("NIGHT", "gti")},
         "NIGHT"},
        {"columns alone", {led, table("NIGHT"), table("DAY")}, "NIGHT"},
        {"columns beside events are something else", {events, table("PIXELS")}, ""},
        {"such as bursts", {FitsTable("EVENT", {{"TIME", "1D"}}), table("BURSTS")}, ""},
        {"nothing", {led}, ""},
    };
    for (const auto& [what, tables, found] : cases) {
        writeFits("x.fits", tables);
        const OpenFile file = open("x.fits");
        // An empty name begins with the terminating null, so it stands for the case where
        // BAD_HDU_NUM is expected.
        EXPECT_EQ(fitscalls::moveToGoodTimes(file.get(), &status), *found ? 0 : BAD_HDU_NUM)
            << what;
        // Without a match the file is back at the primary HDU, which has no EXTNAME, and this
        // reads as empty.
        EXPECT_EQ(extension(file), found) << what;
        // The expected error would otherwise stop the next case at its first call.
        status = 0;
    }
    writeFits("x.fits", {table("GTI"), table("NIGHT")});
    // GTI has the better name, but an extension that the caller has opened is kept.
    const OpenFile file = open("x.fits[NIGHT]");
    EXPECT_EQ(fitscalls::selectGoodTimes(file.get(), &status), 0);
    EXPECT_EQ(extension(file), "NIGHT");
    // All three have the class GTI. STDGTI is good enough to be used in spite of the unreadable
    // HDU behind it. ALLGTI holds times before screening and SLEWS has only its class, so for them
    // the error stays.
    for (const std::string name : {"STDGTI", "ALLGTI", "SLEWS"}) {
        status = 0;
        writeFits("y.fits", {table(name.c_str(), "GTI")});
        // 2880 bytes are one FITS block, here filled with what can't be a header.
        std::ofstream("y.fits", std::ios::app) << std::string(2880, 'x');
        fitscalls::moveToGoodTimes(open("y.fits").get(), &status);
        EXPECT_EQ(status != 0, name != "STDGTI") << "the broken HDU may be called GTI";
    }
}

TEST_F(Times, RowsThatAreNoGoodTimesAreTold) {
    // Each table begins with a sound row and one with two nulls, neither of which is reported, so
    // the added rows start at number 3.
    const auto table = [](const char* name) {
        return FitsTable(name, {{"START", "1D"}, {"STOP", "1D"}}).row({1, 2}).row({null, null});
    };
    // Equal ends, as in 5 to 5, are accepted. In REVERSED rows 3, 4 and 5 are broken and row 6 is
    // sound, hence one message with a count of 3.
    writeFits("x.fits", {table("SOUND").row({5, 5}), table("LACKS").row({370, null}),
                         table("REVERSED").row({2e8, 1e8}).row({null, 1}).row({4, 3}).row({5, 6})});
    testing::internal::CaptureStderr();
    for (const char* name : {"SOUND", "LACKS", "REVERSED"})
        fitscalls::readIntervals(open(formatted("x.fits[%s]", name)).get(), &status);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "x.fits[LACKS]: row 3 is no good time, with START 370 and STOP nan\n"
              "x.fits[REVERSED]: row 3 is no good time, with START 200000000 and STOP 100000000 "
              "(the first of 3 such rows)\n");
}

/// Whatever could hold the old ones.
TEST_F(Times, GoodTimesAreWrittenToTheirLastDigit) {
    // Near 1e8 single precision steps by 8, and whole numbers lose the .125, so the values come
    // back equal only if the column was changed to doubles.
    const std::vector<intervals::Interval> times{{1e8 + 0.125, 1e8 + 31.25}, {2e8, 2e8 + 0.5}};
    for (const char* format : {"1D", "1E", "1J", "2D"}) {
        // FLAG has to go, Stop must be found in spite of its case, and its ms must be applied when
        // writing and again when reading.
        writeFits("x.fits", {FitsTable("GTI", {{"FLAG", "1J"},
                                               {"Stop", format, "ms", format[1] == 'J' ? -1 : 0},
                                               {"START", format}})});
        const OpenFile file = open("x.fits[GTI]", READWRITE);
        EXPECT_EQ(fitscalls::writeIntervals(file.get(), times, &status), 0) << format;
        EXPECT_EQ(fitscalls::readIntervals(file.get(), &status), times) << format;
        // With FLAG deleted, Stop is the first column. Its spelling and unit outlast the change of
        // type.
        EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "TTYPE1"), "Stop");
        EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "TUNIT1"), "ms");
    }
    fitsfile* made = nullptr;
    fitscalls::createNamed("ascii.fits", &made, &status);
    // Takes over the closing, while made is still used for the calls below.
    const OpenFile file(made);
    // One decimal couldn't hold the .25 of the first stop, so this format has to be replaced as
    // well.
    char start[] = "START", stop[] = "STOP", format[] = "F12.1";
    char *names[] = {start, stop}, *formats[] = {format, format};
    fits_create_tbl(made, ASCII_TBL, 0, 2, names, formats, nullptr, "GTI", &status);
    fitscalls::writeIntervals(made, times, &status);
    EXPECT_NEAR(fitscalls::readIntervals(made, &status).at(0).stop, times[0].stop, 1e-6);
}

TEST_F(Times, ASpanReplacesTheOldOneInWhicheverKeywords) {
    // The start is given in halves only, the stop both whole and in halves, which together read as
    // 300.5.
    writeFits("x.fits", {goodTimes(1)
                             .key("TSTARTI", 100)
                             .key("TSTARTF", 0.5)
                             .key("TSTOP", 300)
                             .key("TSTOPI", 300)
                             .key("TSTOPF", 0.5)});
    const OpenFile file = open("x.fits[GTI]", READWRITE);
    fitscalls::updateSpan(file.get(), {50, 600}, &status);
    EXPECT_EQ(fitscalls::readSpan(file.get()), (intervals::Interval{50, 600}));
    // A half that was left would matter, as whole and fraction are read before TSTOP itself.
    EXPECT_FALSE(fitscalls::readKey<double>(file.get(), "TSTOPI"));
    EXPECT_EQ(status, 0);
}

TEST_F(Times, PackedGoodTimesArentNone) {
    writeFits("x.fits", {goodTimes(1)});
    {
        // The block closes the file, so that the changed header is on disk before it is opened
        // again.
        const OpenFile file = open("x.fits[GTI]", READWRITE);
        fits_update_key_log(file.get(), "ZTABLE", 1, nullptr, &status);
    }
    EXPECT_THAT(
        [&] { fitscalls::readIntervals(open("x.fits[GTI]").get(), &status); },
        testing::ThrowsMessage<std::runtime_error>("x.fits[GTI] is packed; funpack unpacks it"));
}

TEST_F(Times, TimesWhoseOwnUnitCantBeReadHaveTheHeaders) {
    // N/A counts as no unit and gives no warning, while Flurp does. Both columns then take the
    // header's days, so 2 becomes 172800 s.
    writeFits(
        "x.fits",
        {FitsTable("GTI",
                   {{"START", "1D", "Flurp"}, {"STOP", "1D", "N/A"}, {"ENERGY", "1D", "Flurp"}})
             .key("TIMEUNIT", "d")
             .row({2, 3, 4})});
    const OpenFile file = open("x.fits[GTI]");
    testing::internal::CaptureStderr();
    EXPECT_THAT(fitscalls::readIntervals(file.get(), &status),
                ElementsAre(intervals::Interval{2 * 86400., 3 * 86400.}));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "x.fits[GTI]: START has a unit that can't be read, Flurp; its numbers are taken to "
              "be in d\n");
    // For a column that isn't a time, an unreadable unit leaves the numbers alone: 4 stays 4.
    fitscalls::convertColumns(file.get(), {"ENERGY"}, "keV");
    EXPECT_THAT(fitscalls::readColumn<double>(file.get(), "ENERGY", -7, &status), ElementsAre(4));
}

TEST_F(Times, GoodTimesTellOnceOfAUnitThatCantBeReadAndNotWhenWritten) {
    // Both files have the unreadable unit, so a warning that names copy.fits would come from
    // writing.
    for (const char* name : {"x.fits", "copy.fits"})
        writeFits(
            name,
            {FitsTable("GTI", {{"START", "1D", "Flurp"}, {"STOP", "1D", "ms"}}).row({2, 3000})});
    testing::internal::CaptureStderr();
    // The second round would repeat the warning if it weren't held back.
    for (int again = 0; again < 2; ++again) {
        const auto times = fitscalls::readIntervals(open("x.fits[GTI]").get(), &status);
        fitscalls::writeIntervals(open("copy.fits[GTI]", READWRITE).get(), times, &status);
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "x.fits[GTI]: START has a unit that can't be read, Flurp; its numbers are taken to "
              "be in s\n");
    EXPECT_THAT(readColumn("copy.fits", "GTI", "START"), ElementsAre(2));
    // 3000 ms are read as 3 s and turned back into 3000 for the ms of the copy.
    EXPECT_THAT(readColumn("copy.fits", "GTI", "STOP"), ElementsAre(3000));
}
