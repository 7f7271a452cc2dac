/*
 * Runs spectrum.py on small event files and checks the spectrum it writes, the exposure it finds
 * and the complaints it makes. events() and times() build the usual tables, run() writes them to
 * source.evt and calls the program, and key() reads the header of the resulting source.pha. The
 * folder stays the same within a test, so a source.pha from an earlier run is still there when a
 * later run fails.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/program.h"
#include "testing/scratchfolder.h"
#include "testing/testevents.h"

using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

namespace {

FitsTable events(const std::string& instrument, const std::vector<int>& channels) {
    // Names of columns may be in small letters, too.
    FitsTable table("EVENTS", {{"TIME", "1D", "s"}, {"pi", "1J", "", -1}});
    // Each event is at 100 s, just where the interval of times() begins. The limits set below
    // belong to the second column, so the channels run from 0 to 3.
    for (const int channel : channels) table.row({100, channel});
    return table.key("TELESCOP", std::string("QORVAN"))
        .key("INSTRUME", instrument)
        .key("TLMIN2", 0)
        .key("TLMAX2", 3);
}

FitsTable times(const std::string& name, double seconds) {
    return FitsTable(name, {{"START", "1D", "s"}, {"STOP", "1D", "s"}}).row({100, 100 + seconds});
}

class Spectrum : public testing::Test {
protected:
    ProgramResult run(const std::vector<FitsTable>& tables,
                      const std::vector<std::string>& keywords = {}) const {
        writeFits(folder / "source.evt", tables);
        std::vector<std::string> arguments{"source", "35"};
        arguments.insert(arguments.end(), keywords.begin(), keywords.end());
        return runProgram("spectrum.py", folder.path(), arguments);
    }
    std::string key(const std::string& name) const {
        return readKey(folder / "source.pha", "SPECTRUM", name).value_or("none");
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(Spectrum, CountsEachChannelAndNamesWhatFitsWant) {
    // Which an archive may have brought.
    writeText(folder / "notes.txt", "mine");
    // Written through the link, the spectrum would end up in notes.txt, so the link itself has to
    // be replaced.
    std::filesystem::create_symlink("notes.txt", folder / "source.pha");
    // Only the first = ends a keyword's name, so a=b.rmf is a value. The event with -1 is in no
    // channel: 0 and 1 count one each, and 3 counts two.
    const ProgramResult result = run({events("QMV", {1, 3, 3, -1, 0}), times("GTI", 50)},
                                     {"RESPFILE=a=b.rmf", "AREASCAL=0.9"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(readColumn(folder / "source.pha", "SPECTRUM", "CHANNEL"), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT(readColumn(folder / "source.pha", "SPECTRUM", "COUNTS"), ElementsAre(1, 1, 0, 2));
    const std::pair<const char*, const char*> keys[] = {
        {"TELESCOP", "QORVAN"},   {"INSTRUME", "QMV"},  {"HDUCLASS", "OGIP"},
        {"HDUCLAS1", "SPECTRUM"}, {"CHANTYPE", "PI"},   {"POISSERR", "T"},
        {"EXPOSURE", "50.0"},     {"BACKSCAL", "35.0"}, {"RESPFILE", "a=b.rmf"},
        {"AREASCAL", "0.9"}};
    for (const auto& [name, value] : keys) EXPECT_EQ(key(name), value) << name;
    EXPECT_EQ(readText(folder / "notes.txt"), "mine");
}

TEST_F(Spectrum, MapsTheEventsOfTheCcdCamera) {
    FitsTable events("EVENTS", {{"PI", "1J"}, {"DETX", "1J"}, {"DETY", "1J"}});
    events.row({0, 9, 1}).row({0, 16, 8});
    // The limits give a detector of 16 by 32 pixels, so the expected map of 2 columns and 4 rows
    // has blocks of 8 by 8. Counted from 0, (9, 1) is pixel (8, 0) and (16, 8) is (15, 7), both in
    // column 1 of row 0, hence the 2.
    for (const auto& [number, pixels] : {std::pair{"1", 3}, {"2", 16}, {"3", 32}})
        events.key(std::string("TLMIN") + number, 1).key(std::string("TLMAX") + number, pixels);
    for (const char* name : {"TELESCOP", "INSTRUME", "DATAMODE", "CISTATUS", "DATE-OBS"})
        events.key(name, std::string("ZRP"));
    events.key("TIMEDEL", std::string("1.0"));  // some files have it in quotes
    for (const char* name :
         {"TIMTRANB", "EXPDEADB", "FLUSHIMB", "TIMTRANA", "EXPDEADA", "TSTART", "TSTOP"})
        events.key(name, 1.0);
    const ProgramResult result = run({events, times("GTI", 50)});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(
        readPixelRows(folder / "source.pha", "WMAP"),
        ElementsAre(ElementsAre(0, 2), ElementsAre(0, 0), ElementsAre(0, 0), ElementsAre(0, 0)));
}

TEST_F(Spectrum, ExposureIsTheLengthOfTheGoodTimes) {
    const auto source = [] { return events("QMV", {1}); };
    // For the overlaps, 100 to 150, 120 to 130 and 140 to 160 join to 60 s, and 300 to 400 adds
    // 100, which makes 160; the row that ends before it starts and the one without an end add
    // nothing. For the dead time, 80 / 100 of 50 s is 40.
    const struct {
        const char* moment;
        std::vector<FitsTable> tables;
        double exposure;
    } cases[] = {
        {"names count in their order, not that of the tables",
         {times("ALLGTI", 900), times("STDGTI", 40), source()},
         40},
        {"a chip's digits belong to a name, other letters don't",
         {times("GTILOST", 1), source(), times("GTI0", 50)},
         50},
        {"a name without digits counts before one with them",
         {times("GTI1", 10), times("GTI", 80), source()},
         80},
        {"a name counts before a class",
         {source(), times("NIGHT", 7).key("HDUCLAS1", std::string("GTI")), times("ALLGTI", 60)},
         60},
        {"a class will do",
         {times("NIGHT", 7), source(), times("DAY", 70).key("HDUCLAS1", std::string("gti"))},
         70},
        {"other units",
         {source(), FitsTable("GTI", {{"START", "1D", "d"}, {"STOP", "1D", "d"}}).row({1, 1.5})},
         43200},
        {"thousands of seconds",
         {source(), FitsTable("GTI", {{"START", "1D", "ks"}, {"STOP", "1D", "ks"}}).row({1, 1.5})},
         500},
        {"the header's unit",
         {source(), FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}})
                        .key("TIMEUNIT", std::string("d"))
                        .row({1, 1.5})},
         43200},
        {"overlaps count once, and rows that are no good times don't",
         {source(), times("GTI", 50)
                        .row({300, 400})
                        .row({120, 130})
                        .row({140, 160})
                        .row({500, 450})
                        .row({600, null})},
         160},
        {"dead time", {source().key("ONTIME", 100.0).key("LIVETIME", 80.0), times("GTI", 50)}, 40},
    };
    for (const auto& [moment, tables, exposure] : cases) {
        const ProgramResult result = run(tables);
        // A failed run would leave the exposure of the case before in source.pha, so the test must
        // stop here.
        ASSERT_EQ(result.status, 0) << moment << result.err;
        EXPECT_DOUBLE_EQ(std::stod(key("EXPOSURE")), exposure) << moment;
    }
}

TEST_F(Spectrum, TellsWhereEventsAndGoodTimesDoNotFit) {
    const FitsTable halves = times("GTI", 100).row({300, 400});
    std::vector<double> lost, frames, burst;
    for (int i = 0; i < 50; ++i) {
        // These events end at 149 s, so 51 s of the first interval, 100 to 200, and all 100 s of
        // the second, 300 to 400, are empty: together 151.
        lost.push_back(100 + i);
        burst.push_back(i < 25 ? 100 + 4 * i : 200 + 4 * i);
        // There are 50 events at each of 50 moments 4 s apart. Taken singly, 2500 events in 200 s
        // would be 0.08 s apart on average, and each pause of 4 s would look like a loss.
        frames.insert(frames.end(), 50, burst.back());
    }
    // This comes after the loop, so frames has none of these. 100 events within 1 s raise the mean
    // rate, though the faint source still sends only one in 4 s.
    for (int i = 0; i < 100; ++i) burst.push_back(330 + 0.01 * i);
    const struct {
        const char* moment;
        FitsTable goodTimes;
        std::vector<double> moments;
        std::string message;
    } cases[] = {
        {"lost telemetry", halves, lost,
         "source.evt has no events in 151 s of its good times, as from 149 to 400."},
        {"all events of a frame have one time", halves, frames, ""},
        {"a burst over a faint source", halves, burst, ""},
        {"events without a choice of good times",
         times("GTI", 50).row({110, 120}).row({300, 400}),
         {99, 100, 130, 150, 200, 400, 401, NAN},
         "source.evt: 4 of 8 events lie outside its good times"},
        {"good times that meet", times("GTI", 50).row({150, 200}), {100, 150, 200}, ""},
    };
    for (const auto& [moment, goodTimes, moments, message] : cases) {
        FitsTable source = events("QMV", {});
        // In the case with 4 of 8 events outside, 100, 130, 150 and 400 lie inside, as both ends
        // of an interval belong to it; 99, 200, 401 and NAN don't.
        for (const double time : moments) source.row({time, 1});
        const ProgramResult result = run({source, goodTimes});
        EXPECT_EQ(result.status, 0) << moment;
        EXPECT_THAT(result.err, StartsWith(message)) << moment;
        EXPECT_EQ(result.err.empty(), message.empty()) << moment << result.err;
    }
}

TEST_F(Spectrum, TellsThatDeadTimeCounts) {
    const std::string message = "source.evt has no LIVETIME from zqlivetime";
    // The notice depends on the instrument: events of QMV without LIVETIME bring none in the quiet
    // cases above.
    EXPECT_THAT(run({events("JVD1", {1}), times("GTI", 50)}).err, StartsWith(message));
    EXPECT_EQ(run({events("JVD1", {1}).key("LIVETIME", 45.0), times("GTI", 50)}).err, "");
}

TEST_F(Spectrum, ABackgroundMayHaveNoEventsButNeedsAnExposure) {
    // This run leaves the source.pha whose 50 s the failing runs below must not touch.
    ASSERT_EQ(run({events("QMV", {}), times("GTI", 50)}).status, 0);
    EXPECT_THAT(readColumn(folder / "source.pha", "SPECTRUM", "COUNTS"), ElementsAre(0, 0, 0, 0));

    for (const auto& [tables, reason] :
         {std::pair{std::vector{events("QMV", {1}), times("GTI", 0)}, "an exposure of 0 s"},
          {std::vector{events("QMV", {1}), times("SLEWS", 50)}, "source.evt has no good times"}}) {
        const ProgramResult result = run(tables);
        EXPECT_EQ(result.status, 1);
        EXPECT_THAT(result.err, HasSubstr(reason));
        EXPECT_EQ(key("EXPOSURE"), "50.0") << "the old file stays";
    }
    const auto files = std::filesystem::directory_iterator(folder.path());
    EXPECT_EQ(std::distance(begin(files), end(files)), 2) << "no draft is left";
}

TEST_F(Spectrum, TheRateOfOtherEventsStandsForAnArea) {
    run({events("QMV", {1}), times("GTI", 50)});
    writeFits(folder / "source.far", {events("QMV", {1, 2, -1}), times("GTI", 20)});
    // 3 events in 20 s are 0.15 a second, which becomes BACKSCAL; the one in channel -1 counts
    // here, too.
    EXPECT_EQ(runProgram("spectrum.py", folder.path(), {"source", "source.far"}).out,
              "source.pha: 1 events in 50 s; source.far has 3\n");
    EXPECT_EQ(key("BACKSCAL"), "0.15");
}

TEST_F(Spectrum, TellsWhatAFileLacks) {
    for (const auto& [column, reason] :
         {std::pair{"PI", "source.evt has no TLMIN2"}, {"PHA", "source.evt has no column PI"}}) {
        const FitsTable bare = FitsTable("EVENTS", {{"TIME", "1D", "s"}, {column, "1J"}})
                                   .key("INSTRUME", std::string("QMV"));
        EXPECT_THAT(run({bare, times("GTI", 50)}).err, HasSubstr(reason));
    }
    run({events("QMV", {1}), times("GTI", 50)});
    const std::string file = folder / "source.evt";
    // FITS files consist of blocks of 2880 bytes, so this removes exactly one, and the length is
    // still a whole number of blocks.
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 2880);
    EXPECT_THAT(runProgram("spectrum.py", folder.path(), {"source", "35"}).err,
                HasSubstr("source.evt is cut short"));
}
