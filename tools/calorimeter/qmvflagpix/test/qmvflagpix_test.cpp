/*
 * Runs the whole tool on small FITS files written to a scratch folder and compares the columns,
 * the log and the error messages with what is expected. The fixture supplies a parameter list with
 * the checks off, and each test turns on what it needs. Coincidences are compared with a plain
 * search through all pairs of random events; the other tests use a few events placed at the edges
 * of windows and intervals.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <random>

#include "qorqmv.h"
#include "testdata/calorimetercalibration.h"
#include "testdata/calorimeterevents.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::NanSensitiveDoubleEq;
using testing::Not;

namespace {

using Values = std::vector<double>;

// The header spans 1000 to 2000 whatever the rows say. Tests that need another span set the
// keywords again.
FitsTable intervals(const std::string& extension,
                    const std::vector<std::pair<double, double>>& times) {
    FitsTable table(extension, {{"START", "1D"}, {"STOP", "1D"}});
    table.key("TSTART", 1000.0).key("TSTOP", 2000.0);
    for (const auto& [start, stop] : times) table.row({start, stop});
    return table;
}

// Every window is 1 s and the antico shift 0 unless a test changes them, so expected times can be
// worked out from the events alone.
class QmvflagpixTest : public ToolTest {
protected:
    /// All checks are off but for those in the changes.
    QmvflagpixTest()
        : ToolTest("qmvflagpix", {"infile=events.fits",
                                  "inantfile=antico.fits",
                                  "outfile=out.fits",
                                  "gtifile=NONE",
                                  "calcant=no",
                                  "calcctrec=no",
                                  "calcctel=no",
                                  "calcctel2=no",
                                  "calcprox=no",
                                  "calczdq=no",
                                  "antshift=0",
                                  "antdtpre=1",
                                  "antdtfol=1",
                                  "ctrecdt=1",
                                  "cteldt=1",
                                  "cteldt2=1",
                                  "zdqdt=1",
                                  "proxdt=1",
                                  "dtflag=yes",
                                  "pixdeffile=map.fits",
                                  "inzdqgti=zdq.fits",
                                  "clobber=yes"}) {}
    // Gives every test a pixel map and an antico file with one pulse; tests that need other pulses
    // write antico.fits anew.
    void SetUp() override {
        writeFits(folder / "map.fits", {pixelMap()});
        writeFits(folder / "antico.fits", {anticoEvents({{{"PHA", 100}}})});
    }

    Values column(const char* name) { return readColumn(folder / "out.fits", "EVENTS", name); }

    // STATUS comes back as one flat list of bits, row after row. With 16 bits to a row, flag 2 of
    // the second event is at 18.
    Values flags(qorqmv::StatusFlag flag) {
        const Values status = column("STATUS");
        Values result;
        for (size_t i = flag; i < status.size(); i += qorqmv::statusBits)
            result.push_back(status[i]);
        return result;
    }

    void writeEvents(const std::vector<double>& times, const EventValues& others = {}) {
        std::vector<EventValues> events;
        for (const double time : times) {
            events.push_back(others);
            // Replaces a TIME that the other values may hold, so the times given here win.
            events.back().insert_or_assign("TIME", time);
        }
        writeFits(folder / "events.fits", {calorimeterEvents(events)});
    }
};

constexpr int badBit = 1, outOfOrderBit = 22;  // the second one does no harm

struct RandomEvent {
    double time;
    int pixel, type, riseTime;
    int procBit;  ///< one set in PROC_STATUS; 0 is none

    // Without the mark these are the bits written to the input; with it, those expected in the
    // output, where the tool has added bit 17 to events without a pixel.
    std::vector<double> procStatus(bool pixelIsMarked) const {
        std::vector<int> bits;
        if (procBit > 0) bits.push_back(procBit);
        if (pixelIsMarked && pixel < 0) bits.push_back(17);
        return bitCell(32, bits);
    }

    // States the conditions for an event to take part in a coincidence separately from the tool's
    // own code. An event that fails one can neither be flagged nor serve as a partner.
    bool counts() const { return pixel >= 0 && type <= 4 && riseTime <= 127 && procBit != badBit; }
};

}  // namespace

TEST_F(QmvflagpixTest, FindsTheSameCoincidencesAsAComparisonOfAllPairs) {
    // The fixed seed repeats the same events in every run, so a failure can be reproduced.
    std::mt19937 random(5);
    const auto draw = [&](int lowest, int highest) {
        return std::uniform_int_distribution(lowest, highest)(random);
    };
    // Steps of 0 to 8 eighths average half a second, so about 1000 events are drawn, some of them
    // at equal times.
    std::vector<RandomEvent> events;
    std::vector<EventValues> rows, pulses;
    // Eighths of a second, so that many differences equal a window.
    for (double time = 1000; time < 1500; time += 0.125 * draw(0, 8)) {
        // The draws go past each limit: -1 becomes a null pixel, type 5 and rise times above 127
        // don't count, and one in five events on average has the bad bit.
        events.push_back({time, draw(-1, 35), draw(0, 5), draw(100, 130),
                          std::array{0, 0, 0, badBit, outOfOrderBit}[draw(0, 4)]});
        const RandomEvent& event = events.back();
        rows.push_back({{"TIME", time},
                        {"PIXEL", event.pixel < 0 ? Cell(null) : Cell(event.pixel)},
                        {"ITYPE", event.type},
                        {"RISE_TIME", event.riseTime},
                        {"EPI", 5000},
                        {"PROC_STATUS", event.procStatus(false)}});
    }
    // Holds only the pulses that reach antphathr. Those with a PHA of 99 are written to the file
    // too and must have no effect.
    Values pulseTimes;
    for (double time = 1000; time < 1500; time += 0.125 * draw(0, 60)) {
        const bool isUsed = draw(0, 3) > 0;
        if (isUsed) pulseTimes.push_back(time);
        pulses.push_back({{"TIME", time}, {"PHA", isUsed ? 100 : 99}, {"ZJP_ID", 2}});
    }
    writeFits(folder / "events.fits", {calorimeterEvents(rows)});
    writeFits(folder / "antico.fits", {anticoEvents(pulses)});
    // All coincidence checks are on in one run, each with a window of its own except that proxdt
    // equals antdtpre, so a mix-up of windows would show in the flags.
    const ProgramResult result =
        run({"calcant=yes", "antzjp=zjp-b", "antphathr=100", "antdtpre=0.25", "antdtfol=0.5",
             "antshift=0.125", "calcprox=yes", "proxdt=0.25", "calcctrec=yes", "ctrecdt=0.5",
             "calcctel=yes", "cteldt=0.375", "ctelnear=2", "calcctel2=yes", "cteldt2=0.75",
             "ctelnear2=3"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;

    const auto areNeighbours = [](int a, int b, int distance) {
        // Nine pixels in a row form a group: 8 and 9 are next to each other as numbers but belong
        // to groups 0 and 1, so they are no neighbours.
        return a / 9 == b / 9 && std::abs(a - b) <= distance;
    };
    Values antico, proximate, recoil, electrical, secondElectrical;
    for (size_t i = 0; i < events.size(); ++i) {
        const RandomEvent& event = events[i];
        // Looks through all other events for a partner. Slow but plain, it uses no time order or
        // grouping that it could get wrong in the same way as the tool.
        const auto hasPartner = [&](auto isPartner) {
            for (size_t k = 0; k < events.size(); ++k)
                if (k != i && event.counts() && events[k].counts() &&
                    isPartner(events[k], std::abs(events[k].time - event.time)))
                    return true;
            return false;
        };
        antico.push_back(event.counts() && std::ranges::any_of(pulseTimes, [&](double time) {
                             // The shift of 0.125 moves both ends: the window opens 0.25 before
                             // the pulse, at -0.125, and closes 0.5 after it, at 0.625. The
                             // opening belongs to it, the close doesn't.
                             return event.time >= time - 0.125 && event.time < time + 0.625;
                         }));
        // Events exactly one window apart aren't partners, here and in the checks below; times in
        // eighths of a second make that case common.
        proximate.push_back(
            hasPartner([](const RandomEvent&, double apart) { return apart < 0.25; }));
        recoil.push_back(hasPartner([&](const RandomEvent& other, double apart) {
            // True if exactly one of the two is in pixel 12, the calibration pixel.
            return apart < 0.5 && (event.pixel == 12) != (other.pixel == 12);
        }));
        electrical.push_back(hasPartner([&](const RandomEvent& other, double apart) {
            return apart < 0.375 && areNeighbours(event.pixel, other.pixel, 2);
        }));
        secondElectrical.push_back(hasPartner([&](const RandomEvent& other, double apart) {
            return apart < 0.75 && areNeighbours(event.pixel, other.pixel, 3);
        }));
    }
    // Makes sure that the comparison means something: without coincidences, lists of zeros would
    // agree as well.
    EXPECT_GT(std::ranges::count(electrical, 1), 50);
    EXPECT_EQ(flags(qorqmv::anticoincidence), antico);
    EXPECT_EQ(flags(qorqmv::proximity), proximate);
    EXPECT_EQ(flags(qorqmv::recoilCandidate), recoil);
    EXPECT_EQ(flags(qorqmv::electricalCrosstalk), electrical);
    EXPECT_EQ(flags(qorqmv::secondElectricalCrosstalk), secondElectrical);
    // The bits of all events in a row, as column gives them. Bits that were set in the input must
    // still be there.
    Values procStatus;
    for (const RandomEvent& event : events)
        for (const double bit : event.procStatus(true)) procStatus.push_back(bit);
    EXPECT_EQ(column("PROC_STATUS"), procStatus);
}

TEST_F(QmvflagpixTest, WritesTheTimesBetweenEvents) {
    // The first two events lie 0.25 s apart in pixels 12 and 13, so they are both electrical and
    // recoil partners. The third has no pixel and must get no values, though it shares its time
    // with the fourth.
    writeFits(folder / "events.fits",
              {calorimeterEvents({{{"TIME", 1100}, {"PIXEL", 12}, {"PHA", 500}, {"EPI", 5895}},
                                  {{"TIME", 1100.25}, {"PIXEL", 13}, {"PHA", 100}, {"EPI", 3000}},
                                  {{"TIME", 1500.5}, {"PIXEL", null}},
                                  {{"TIME", 1500.5}, {"PIXEL", 3}}})});
    const ProgramResult result = run({"calcant=yes", "calcctrec=yes", "calcctel=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    const auto missing = NanSensitiveDoubleEq(NAN);
    // The pulse height of 500 ranks first in the pair and gets 20; the 100 gets 21 and the delay
    // of 0.25.
    EXPECT_THAT(column("CTMULT"), ElementsAre(20, 21, 0, 0));
    EXPECT_THAT(column("DTCTEL"), ElementsAre(missing, 0.25, missing, missing));
    // Only the event outside pixel 12 gets a recoil delay.
    EXPECT_THAT(column("DTCTREC"), ElementsAre(missing, 0.25, missing, missing));
    // The 0.5 at 1500.5 is counted from the pulse that SetUp wrote, which puts that pulse at 1500.
    EXPECT_THAT(column("DTANT"), ElementsAre(missing, missing, missing, 0.5));
    EXPECT_THAT(result.out, HasSubstr("Creating column: DTCTREC"));
    // calcctel2 is off, so its column must not be made.
    EXPECT_THAT(result.out, Not(HasSubstr("CTMULT2")));
}

TEST_F(QmvflagpixTest, EndsTheAnticoincidenceWindowByDurationOnRequest) {
    // One pulse has a null duration, which must neither stop the run nor disturb the pulse after
    // it.
    writeFits(folder / "antico.fits",
              {anticoEvents({{{"TIME", 1400}, {"PHA", 100}, {"DURATION", null}},
                             {{"TIME", 1500}, {"PHA", 100}, {"DURATION", 12500}}})});
    writeEvents({1498.5, 1499, 1500.875, 1501});
    const ProgramResult result = run({"calcant=yes", "antswitch=0", "antdurthr=12500"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // 1499 is a full second before the pulse and still inside, as the opening of the window
    // belongs to it. 1501 is already outside.
    EXPECT_THAT(flags(qorqmv::anticoincidence), ElementsAre(0, 1, 1, 0));
}

TEST_F(QmvflagpixTest, FlagsEventsOutsideGoodTimes) {
    // A is the general list. B is for everybody too and would put all events outside if it
    // replaced A. C is for a pixel number that must be ignored, and D is an empty list for pixel
    // 7.
    writeFits(folder / "gti.fits",
              {intervals("A", {{1000.5, 1002.25}, {1002.5, 1002.75}}).key("DETNAM", "PIXEL"),
               intervals("B", {}).key("DETNAM", "PIXEL"), intervals("C", {}).key("DETNAM", "PIX40"),
               intervals("D", {}).key("DETNAM", "PIX07")});
    const Values times = {1000.25, 1000.5, 1002.25, 1002.375, 1002.625, 1003};
    for (const int pixel : {7, 40}) {
        writeEvents(times, {{"PIXEL", pixel}});
        const ProgramResult result = run({"gtifile=gti.fits"});
        ASSERT_EQ(result.status, 0) << result.out << result.err;
        // Both ends of an interval are good times, so 1000.5 and 1002.25 stay clear, while
        // 1002.375 falls into the gap between the two.
        EXPECT_THAT(flags(qorqmv::outsideGeneralGti), ElementsAre(1, 0, 0, 1, 0, 1));
        // The comparison gives the expected flag: 1 throughout for pixel 7, whose list is empty,
        // and 0 for pixel 40, which has none.
        EXPECT_EQ(flags(qorqmv::outsidePixelGti), Values(times.size(), pixel == 7));
    }
}

TEST_F(QmvflagpixTest, FlagsPulsesOfTheCalibrationSource) {
    // Each table is a case of its own. LED 2 has its pulses out of order, LED 3 a name in small
    // letters and times in ms, and LED 4 no rows. The second table of LED 1 would light every
    // event if it were used.
    writeFits(folder / "zdq.fits",
              {intervals("GTIZDQFNON2", {{1020, 1021}, {1010, 1011}}),
               intervals("gtizdqfnon3", {{1030e3, 1031e3}}).key("TUNIT1", "ms").key("TUNIT2", "ms"),
               intervals("GTIZDQFNON1", {{1040, 1041}}), intervals("GTIZDQFNON1", {{1000, 2000}}),
               intervals("GTIZDQFNON4", {}), FitsTable("NAMELESS", {{"NOTE", "1J"}})});
    // The name is deleted through CFITSIO to get a table without EXTNAME, which findLeds has to
    // pass over.
    fitsfile* file = nullptr;
    // The calls hand the status on and a failure stays in it, so one assertion behind the last
    // call covers them all.
    int status = 0;
    fits_open_file(&file, (folder / "zdq.fits[NAMELESS]").c_str(), READWRITE, &status);
    fits_delete_key(file, "EXTNAME", &status);
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
    writeEvents({1009, 1010, 1011, 1011.5, 1012, 1020, 1030, 1031.5, 1040, 1050});
    const ProgramResult result = run({"calczdq=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // 1011 is the stop of a pulse and still on. 1020 and 1040 come from LED 2 and LED 1, which
    // share this flag.
    EXPECT_THAT(flags(qorqmv::sourceOn), ElementsAre(0, 1, 1, 0, 0, 1, 0, 0, 1, 0));
    // With zdqdt at 1 s, 1011.5 is in the afterglow of the pulse that stops at 1011; 1012 is just
    // behind it.
    EXPECT_THAT(flags(qorqmv::sourceAfterglow), ElementsAre(0, 0, 0, 1, 0, 0, 0, 0, 0, 0));
    // LED 3 has its own pair of flags, so 1030 and 1031.5 show up here and below but not in the
    // two above.
    EXPECT_THAT(flags(qorqmv::switchedSourceOn), ElementsAre(0, 0, 0, 0, 0, 0, 1, 0, 0, 0));
    EXPECT_THAT(flags(qorqmv::switchedSourceAfterglow), ElementsAre(0, 0, 0, 0, 0, 0, 0, 1, 0, 0));
    EXPECT_THAT(result.out, HasSubstr("Duplicate extension found for ZDQ LED1"));
}

TEST_F(QmvflagpixTest, KeepsOldFlagsOnRequest) {
    // Bits count from 1 here, so 3 and 16 are at 2 and 15 in the list that column gives.
    writeEvents({1100, 1200}, {{"STATUS", bitCell(16, {3, 16})}});
    for (const auto& [reset, rest] : {std::pair("resetflags=yes", 0), {"resetflags=no", 1}}) {
        ASSERT_EQ(run({reset, "calcant=yes"}).status, 0);
        EXPECT_EQ(column("STATUS")[15], rest) << reset;
        // Cleared in both runs: the antico check writes its own flag anew and finds no pulse near
        // the events. Only the flag at 15, which no check in this run writes, depends on
        // resetflags.
        EXPECT_EQ(column("STATUS")[2], 0) << reset;
    }
}

TEST_F(QmvflagpixTest, WritesNoFileWithoutAnyCheck) {
    writeEvents({1100});
    // Clearing the flags counts as a change too, so it has to be off as well for the tool to do
    // nothing.
    const ProgramResult result = run({"resetflags=no"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}

TEST_F(QmvflagpixTest, TakesWindowsFromTheDeltaTimeFile) {
    std::vector<Column> columns;
    std::vector<Cell> cells;
    for (const char* name : {"TIME", "DTPRIMARY", "DTLOWMID", "DTMIDHIGH", "ANTDTPRE", "ANTDTFOL",
                             "ANTSHIFTA", "ANTSHIFTB", "PROXDT", "CTRECDT", "CTELDT", "ZDQDT"}) {
        // Each cell holds the number of its column, counted from 0, so a value in the log tells
        // which column it was read from: ANTDTPRE is 4, ANTSHIFTB 7 and PROXDT 8.
        cells.push_back(columns.size());
        columns.push_back({name, "1D"});
    }
    writeFits(folder / "delta.fits", {FitsTable("DELTIMES", columns).row(cells)});
    writeEvents({1100});
    const ProgramResult result = run({"calcant=yes", "antzjp=B", "antshift=delta.fits",
                                      "antdtpre=delta.fits", "calcprox=yes", "proxdt=delta.fits"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // antshift is 7 and not 6 because the board is B. antdtfol keeps the 1 from the parameter list
    // although antdtpre names the file, and ctrecdt is -1 as its check is off.
    for (const char* line : {"antdtpre = 4\n", "antdtfol = 1\n", "proxdt =   8\n",
                             "ctrecdt =  -1\n", "antshift = 7\n", "'proxdt=8'"})
        EXPECT_THAT(result.out, HasSubstr(line));
    // The file has no CTEL2DT column. That did no harm above and matters only now that the second
    // electrical check asks for it.
    EXPECT_THAT(run({"calcctel2=yes", "cteldt2=delta.fits"}).err,
                HasSubstr("flagging 2nd electrical cross-talk, but CTEL2DT column missing"));
}

TEST_F(QmvflagpixTest, SaysWhatIsWrong) {
    writeEvents({1100, 1200});
    writeFits(folder / "other.fits", {calorimeterEvents({{}}).key("INSTRUME", "ZRP")});
    // Renaming columns makes STATUS the name of a column with a single bit, so the width check has
    // something to refuse.
    writeFits(folder / "narrow.fits",
              {calorimeterEvents({{}}).key("TTYPE13", "OTHER").key("TTYPE7", "STATUS")});
    writeFits(folder / "unsorted.fits", {calorimeterEvents({{{"TIME", 1200}}, {{"TIME", 1100}}})});
    // PI has two characters, too few for a pixel number to follow.
    writeFits(folder / "gti.fits", {intervals("SHORT", {}).key("DETNAM", "PI")});
    // Its only list is empty but valid, so the run with unsorted events gets as far as the
    // comparison of their times.
    writeFits(folder / "good.fits", {intervals("GTI", {}).key("DETNAM", "PIXEL")});
    // The table has an interval but is for the anti-coincidence detector, so it counts neither as
    // general nor as a pixel's.
    writeFits(folder / "antigti.fits", {intervals("GTI", {{1000, 2000}}).key("DETNAM", "ANTICO")});
    writeFits(folder / "untimed.fits", {anticoEvents({{{"TIME", null}}})});
    // The pulse lies inside the file's own span, so it is only the lack of a common time with the
    // events that can fail.
    writeFits(folder / "past.fits",
              {anticoEvents({{{"TIME", 500}}}).key("TSTART", 100.0).key("TSTOP", 900.0)});
    writeFits(folder / "zdq.fits",
              {intervals("GTIZDQFNON1", {{1, 2}}).key("TSTART", 1.0).key("TSTOP", 2.0)});
    // Differs by one day from later.fits below, which is enough for the two to be refused
    // together.
    writeFits(folder / "dated.fits", {calorimeterEvents({{}}).key("MJDREFI", 56658)});
    writeFits(folder / "kev.fits", {calorimeterEvents({{}}).key("TUNIT11", "keV")});
    writeFits(folder / "later.fits",
              {intervals("GTIZDQFNON1", {{1010, 1011}}).key("MJDREFI", 56659)});
    // Kept to show at the end that none of the failing runs has altered the input.
    const std::string before = readText(folder / "events.fits");
    // Each message is the part of the error that tells this cause from the others.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"antzjp=C"}, "invalid value for antzjp parameter; should be A or B"},
        {{"infile=other.fits"}, "INSTRUME keyword in input file should be QMV, not ZRP"},
        {{"infile=narrow.fits", "calcprox=yes"}, "STATUS column should have 16 bits, not 1"},
        {{"infile=antico.fits"}, "should be PIXEL or BASELINE, not ANTICO"},
        {{"calcant=yes", "inantfile=events.fits"}, "should be ANTICO, not PIXEL"},
        {{"calcant=yes", "inantfile=untimed.fits"}, "no row of untimed.fits has a TIME"},
        {{"calcant=yes", "inantfile=past.fits"},
         "TSTART/TSTOP range for input and Antico files not compatible"},
        {{"calcprox=yes", "proxdt=-0.5"}, "Parameter value cannot be negative"},
        {{"calcprox=yes", "proxdt=a.fits", "calcctrec=yes", "ctrecdt=b.fits"},
         "Parameter filenames must be the same"},
        {{"gtifile=gti.fits"}, "gti.fits[SHORT]"},
        {{"gtifile=antigti.fits"}, "GTI file, antigti.fits, has no valid GTI extension"},
        {{"calczdq=yes"}, "TSTART/TSTOP range for input and GTI files not compatible"},
        {{"infile=dated.fits", "calczdq=yes", "inzdqgti=later.fits"},
         "later.fits and the other input count from different dates"},
        {{"infile=kev.fits", "calcctrec=yes"}, "EPI must be in eV, not keV"},
        {{"infile=unsorted.fits", "gtifile=good.fits"}, "Event TIMEs are not sorted."},
        {{"infile=unsorted.fits", "calcant=yes"}, "Event file is not sorted by TIME"},
        {{"infile=unsorted.fits", "calcprox=yes"}, "Event file is not sorted by TIME"},
        {{"outfile=map.fits", "calcctel=yes"}, "map.fits is named by the parameters"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        // Nothing may be left at the output's name, not even by unsorted events, which the
        // good-time check notices only after the output has been created.
        EXPECT_ANY_THROW(countRows(folder / "out.fits", "EVENTS")) << message;
    }
    EXPECT_EQ(readText(folder / "events.fits"), before);
}
