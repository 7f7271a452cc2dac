/// Corrects the pulse heights of the calorimeter's secondary events for the tails of the pulses
/// that came shortly before them.

#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "pulsechain.h"
#include "qorapp.h"
#include "qormission.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using outputcolumns::requireNullValue;
using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using namespace qmvseccor;

namespace {

struct Params {
    std::string infile, outfile, pulsefile, itypecol, phaout;
};

// Refuses PHA as the output column, since the heights from the file have to stay beside the
// corrected ones.
Params getPar() {
    using qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    const Params par{getParString("infile"), getParString("outfile"), getParString("pulsefile"),
                     getParString("itypecol"), getParString("phaout")};
    // Names of columns don't mind the case of letters.
    if (text::isEqualNoCase(par.phaout, "PHA")) fail("phaout parameter cannot be PHA");
    return par;
}

void checkInput(qorfits::FilePtr events) {
    for (const auto& [key, expected] : {std::pair("INSTRUME", "QMV"), {"DETNAM", "PIXEL"}})
        if (!text::isEqualNoCase(qorfits::getKeyValStr(events, key), expected))
            fail(std::string("input file must have ") + key + "=" + expected);
    // correctEvent needs the group to tell a secondary that can be corrected from an orphan.
    if (!qorfits::haveColumn(events, "GROUPS")) fail("GROUPS column not found; run qmvsecid");
}

// Gives the new column the null value and the range of PHA, so that corrected heights can be read
// in the same way. The run ends if the input defines either of them not at all.
void createOutputColumn(const std::string& column, qorfits::FilePtr events) {
    long long null = 0, lowest = 0, highest = 0;
    if (!qorfits::columnNull(events, "PHA", null)) fail("PHA column needs to have TNULL defined");
    if (!qorfits::columnRange(events, "PHA", lowest, highest))
        fail("PHA column needs to have TLMIN/TLMAX defined");
    outputcolumns::addChosenColumn(events,
                                   {.name = column,
                                    .format = "J",
                                    .description = "qmvseccor",
                                    .null = null,
                                    .lowest = lowest,
                                    .highest = highest},
                                   "PHA2");
    requireNullValue(events, column);
}

// The checks come before the output column and the search for the pulse file, because both rely on
// columns and keywords of a proper event table.
void initialize(Params& par, qorfits::FilePtr& events, AllPulseInfo& pulses) {
    qorfits::clone(par.infile, par.outfile, &events, true);
    qorfits::selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, par.infile);
    checkInput(events);
    // The tails depend on the threshold from which on pulses are told apart.
    const std::string expression =
        par.pulsefile == "QUIRN" ? "DEVPTHRE.EQ." + qorfits::getKeyValStr(events, "DEVPTHRE") : "";
    createOutputColumn(par.phaout, events);
    keywordcheck::requireTimes(events, par.infile);
    // With QUIRN the expression ties the search to the DEVPTHRE of the events. A file that the
    // user names is taken with an empty expression.
    par.pulsefile =
        parametervalues::resolveParameter("pulsefile", par.pulsefile,
                                          {.fileType = "QMV Secondary Pulse Amplitudes",
                                           .instrument = qorfits::getKeyValStr(events, "INSTRUME"),
                                           .codeName = "SECPULSE",
                                           .date = qorfits::getKeyValStr(events, "DATE-OBS"),
                                           .expression = expression});
    loadPulseFile(par.pulsefile, pulses);
    qorapp::writeParametersToLog();
}

/// A row of the event table.
struct Event {
    int pixel = 0, grade = 0, pha = 0, correctedPha = 0;
    double time = 0;
    long long group = 0;
    char timeNull = 0, phaNull = 0, correctedPhaNull = 0;
    qormission::ProcStatus procStatus;

    void connect(const Params& par, qorfits::Router& row) {
        using qorfits::readOnly;
        // Missing values become ones that later steps sort out: pixel -1 is out of range, a
        // rejected grade is no pulse, and group 0 makes a secondary an orphan.
        row.connectScalar(readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
        row.connectScalar(readOnly, par.itypecol, grade, qorfits::ifNull(qorqmv::rejected));
        row.connectScalar(readOnly, "TIME", time, &timeNull);
        row.connectScalar(readOnly, "PHA", pha, &phaNull);
        row.connectScalar(qorfits::writeOnly, par.phaout, correctedPha, &correctedPhaNull);
        row.connectScalar(readOnly, "GROUPS", group, qorfits::ifNull(0));
        procStatus.connect(row, readOnly);
    }
};

// The values index Counts, and counters gives its size, so it must stay last. A new entry also
// needs a line in logCounts to be shown.
enum Counter {
    read,
    badStatus,
    nullTime,
    notAPulse,
    nullPha,
    primaries,
    secondaries,
    midSecondaries,
    lowSecondaries,
    orphans,
    midOrphans,
    lowOrphans,
    corrected,
    nullOutput,
    farPairs,
    counters
};
using Counts = std::array<long long, counters>;

void logCounts(const Counts& counts) {
    constexpr std::pair<Counter, const char*> lines[] = {
        {read, "Number of events read:"},
        {badStatus, "Number skipped b/c bad PROC_STATUS:"},
        {nullTime, "Number skipped b/c TIME=NULL:"},
        {notAPulse, "Number skipped b/c baseline/lost/rejected:"},
        {nullPha, "Number skipped b/c PHA=NULL:"},
        {primaries, "Number of primaries:"},
        {secondaries, "Number of secondaries:"},
        {midSecondaries, "Number of mid-res secondaries (ITYPE=2):"},
        {lowSecondaries, "Number of low-res secondaries (ITYPE=4):"},
        {orphans, "Number of orphans (no correction):"},
        {midOrphans, "Number of mid-res orphans:"},
        {lowOrphans, "Number of low-res orphans:"},
        {corrected, "Number of corrections made:"},
        {nullOutput, "Number of output PHA=NULL b/c out-of-range:"},
        {farPairs, "Number skipped b/c delta-time out-of-range:"},
    };
    // Pads the labels so that the numbers line up. resize would cut a longer label; the longest
    // now takes 45 characters with its indent.
    constexpr size_t width = 47;
    logInfo(2) << "Results of secondary assignment: " << std::endl;
    for (const auto& [counter, text] : lines) {
        std::string label = std::string("  ") + text;
        label.resize(width, ' ');
        logInfo(2) << label << counts[counter] << std::endl;
    }
}

/// Says why an event keeps its pulse height; null if it may need a correction.
const char* findObjection(const Event& event, Counts& counts) {
    const auto object = [&](Counter counter, const char* text) {
        ++counts[counter];
        return text;
    };
    // The first objection is the only one counted, so the order of these tests decides the totals.
    // An event with a bad status and no time adds to badStatus alone.
    if (!event.procStatus.isGood())
        return object(badStatus, ": skipping event with bad PROC_STATUS");
    if (event.timeNull) return object(nullTime, ": skipping event with TIME=NULL");
    // The grades of pulses are numbered below gradeCount. Missing grades were read as rejected and
    // end here too.
    if (event.grade >= qorqmv::gradeCount)
        return object(notAPulse, ": skipping baseline/lost/rejected event");
    if (event.phaNull) return object(nullPha, ": skipping event with PHA=NULL");
    // The pixel picks the chain in doWork, so none outside the range may get past this test.
    if (event.pixel < 0 || event.pixel >= qorqmv::pixelCount)
        return ": skipping event without a valid PIXEL";
    return nullptr;
}

/// Corrects an event by those before it on its pixel, and adds it to them.
void correctEvent(long long row, Event& event, PulseChain& chain, Counts& counts) {
    using enum qorqmv::EventType;
    // What happens hangs on the grade: a primary begins its pixel's chain anew, a medium
    // resolution secondary is corrected by the chain and joins it, and a low resolution one joins
    // it without a correction.
    const int grade = event.grade;
    Pulse pulse{row, event.time, event.pha};
    if (grade == highPrimary || grade == midPrimary || grade == lowPrimary) {
        ++counts[primaries];
        chain.clear();
        // Nothing follows a high resolution pulse closely enough.
        if (grade != highPrimary) chain.add(pulse);
        return;
    }
    // After a high resolution primary the chain is empty, so a secondary there is an orphan. One
    // without a group is an orphan even if the chain holds pulses.
    const bool isOrphan = chain.isEmpty() || event.group < 1;
    const bool isMid = grade == midSecondary, isLow = grade == lowSecondary;
    ++counts[secondaries];
    counts[midSecondaries] += isMid;
    counts[lowSecondaries] += isLow;
    counts[orphans] += isOrphan;
    counts[midOrphans] += isOrphan && isMid;
    counts[lowOrphans] += isOrphan && isLow;
    // An orphan keeps its pulse height and stays out of the chain, so it can't take part in
    // correcting later events.
    if (isOrphan) return;
    if (isMid) {
        ++counts[corrected];
        // Has to run before the pulse is added, or it would be among those that correct it. An
        // empty result stands for a height out of range and is written as null.
        pulse.pha = chain.correct(pulse, counts[farPairs]);
        counts[nullOutput] += !pulse.pha;
        event.correctedPhaNull = !pulse.pha;
        // The 0 only fills the field behind a set null flag.
        event.correctedPha = pulse.pha.value_or(0);
    }
    // Later pulses thus see the corrected height of a medium resolution event, or none if it was
    // out of range, and the height from the file for a low resolution one.
    chain.add(pulse);
}

void doWork(const Params& par, qorfits::FilePtr events, const AllPulseInfo& pulses) {
    Event event;
    qorfits::Router router(events);
    event.connect(par, router);
    std::vector<PulseChain> chains;
    // The index in chains has to equal the pixel number, so the chains are made in order of
    // pixels, each with the pulse data of its own.
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel)
        chains.emplace_back(pixel, pulses[pixel]);
    Counts counts{};
    // Shared by all pixels, so the order in time is checked over the whole file and not chain by
    // chain.
    keywordcheck::TimeOrder order("Event file");
    qorfits::forEachRow(events, [&] {
        // Raised before use, so the number of events read is also the current row's number,
        // counted from 1.
        const long long row = ++counts[read];
        // Copied before anything is decided, so events that are skipped, orphaned or not corrected
        // go out with the PHA they had, null included.
        event.correctedPha = event.pha;
        event.correctedPhaNull = event.phaNull;
        if (const char* objection = findObjection(event, counts)) {
            debugLine("Row ", row, objection);
        } else {
            // A chain holds the pulses before an event only if the rows come in order of time.
            // Skipped events are not checked, as their time may be null.
            order.check(event.time);
            correctEvent(row, event, chains[event.pixel], counts);
        }
        // Runs for skipped events as well, so that their copied pulse height reaches the output
        // column.
        qorfits::writeRow(events);
    });
    logCounts(counts);
}

}  // namespace

int main(int argc, char** argv) {
    // initialize fills these three and doWork reads them, each through a reference, so they have
    // to live until runTool returns.
    Params par;
    qorfits::FilePtr events = nullptr;
    AllPulseInfo pulses;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, events, pulses); },
        [&] { doWork(par, events, pulses); }, [&] { qorfits::close(events); },
        {.tag = zwutils::laterReleaseTag,
         .parameterList = toolrun::RunDifferences::ParameterList::never});
}
