/// Gives the events of the anti-coincidence detector their pulse heights and energy channels.

#include <cmath>
#include <cstdio>

#include "anticogain.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "toolrun/toolrun.h"

using qmvanticopi::AnticoGain;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;

namespace {

struct Params {
    std::string infile, outfile, gainantfile;
    bool randomize = false;
    int seed = 0;
};

/// TLMIN and TLMAX.
struct Range {
    long long lowest = 0, highest = 0;
};

/// What initialize finds out for doWork.
struct Run {
    // Opened by initialize on the copy, written by doWork and closed by main.
    qorfits::FilePtr events = nullptr;
    Range pha, pi;
    AnticoGain gain;
};

Params getPar() {
    // The braces make the parameters be asked for in this order.
    return Params{qorapp::getParString("infile"), qorapp::getParString("outfile"),
                  qorapp::getParString("gainantfile"), qorapp::getParBool("randomize"),
                  qorapp::getParInt("seed")};
}

Range rangeOf(qorfits::FilePtr events, const std::string& column) {
    Range range;
    // withinRange needs both ends, and gives the upper one to values outside.
    if (!qorfits::columnRange(events, column, range.lowest, range.highest))
        fail("TLMIN/TLMAX undefined or illegal for " + column + " column");
    return range;
}

// Copies infile to outfile first and works on the copy alone. The events are checked before the
// gain is loaded, because the lookup of the gain file needs their DATE-OBS.
void initialize(Params& par, Run& run) {
    qorfits::clone(par.infile, par.outfile, &run.events, true);
    // The keywords and columns below are read from this table, so it has to be selected first.
    qorfits::selectTable(run.events, "EVENTS");
    qormission::checkEmptyTable(run.events, par.infile);
    if (qorfits::getKeyValStr(run.events, "DETNAM") != "ANTICO")
        fail("DETNAM is not ANTICO; aborting task");
    run.pha = rangeOf(run.events, "PHA");
    run.pi = rangeOf(run.events, "PI");
    logInfo(2) << "PHA TLMIN, TLMAX = " << run.pha.lowest << ", " << run.pha.highest << std::endl;
    logInfo(2) << " PI TLMIN, TLMAX = " << run.pi.lowest << ", " << run.pi.highest << std::endl;

    par.gainantfile =
        parametervalues::resolveParameter("gainantfile", par.gainantfile,
                                          {.fileType = "antico gain file",
                                           .instrument = "QMV",
                                           .codeName = "GAINANT",
                                           .date = qorfits::getKeyValStr(run.events, "DATE-OBS")});
    run.gain = qmvanticopi::loadGain(par.gainantfile);
    // Random numbers are drawn only with randomize, so the seed doesn't matter otherwise.
    if (par.randomize) qorgen::seedRandom(par.seed);
    qorapp::writeParametersToLog();
}

/// A row of the event table.
struct Event {
    int processor = 0;
    long long maximum = 0, pedestal = 0;  // a damaged one may have any bit of its column
    qormission::ProcStatus procStatus;
    char isLost = 0, maximumNull = 0, pedestalNull = 0;
    long long pha = 0, pi = 0;
    char phaNull = 0, piNull = 0;

    // The router is tied to these members, so the Event must neither move nor end before the last
    // row is done. A null ZJP_ID comes as -1, which doWork takes for not measured; the samples
    // have null flags of their own.
    void connect(qorfits::Router& row) {
        row.connectScalar(qorfits::readOnly, "ZJP_ID", processor, qorfits::ifNull(-1));
        row.connectScalar(qorfits::readOnly, "ADC_SAMPLE_MAX", maximum, &maximumNull);
        row.connectScalar(qorfits::readOnly, "ADC_SAMPLE_PEDESTAL", pedestal, &pedestalNull);
        row.connectBits(qorfits::readOnly, "FLG_EVENT_LOST", {&isLost, 1});
        procStatus.connect(row, qorfits::readOnly);
        row.connectScalar(qorfits::writeOnly, "PHA", pha, &phaNull);
        row.connectScalar(qorfits::writeOnly, "PI", pi, &piNull);
    }
};

// A row counts as at most one of bad, lost and assigned; a sound one without a processor or a
// sample is only in the total. Values outside are counted for each column among the assigned rows,
// so one event can be in both counts.
struct Counts {
    long long events = 0, badStatus = 0, lost = 0, assigned = 0, phaOutside = 0, piOutside = 0;

    void log() const;
};

void Counts::log() const {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    logInfo(2) << "Counters: " << std::endl;
    line("  Total number of events:            ", events);
    line("  Number with bad PROC_STATUS:       ", badStatus);
    line("  Number flagged as lost:            ", lost);
    line("  Number with PHA/PI assigned:       ", assigned);
    line("  Number of PHA values out-of-range: ", phaOutside);
    line("  Number of PI values out-of-range:  ", piOutside);
}

/// For row messages, which are formatted only where they are shown. A channel may be NaN or huge.
struct WholeNumber {
    double value;
};

// Prints all digits without an exponent. NaN and infinity come out as words, where a conversion to
// an integer would be undefined.
std::ostream& operator<<(std::ostream& stream, WholeNumber number) {
    char text[400];  // of the largest double
    std::snprintf(text, sizeof text, "%.0f", number.value);
    return stream << text;
}

/// The channel as a whole number. Outside its range, also below it, it becomes the highest one and
/// is counted.
long long withinRange(double channel, const Range& range, const char* column, long long row,
                      long long& outside) {
    // Compared before it is converted: NaN and huge values have no integer.
    if (channel >= static_cast<double>(range.lowest) &&
        channel <= static_cast<double>(range.highest))
        return static_cast<long long>(channel);
    // NaN gets here too, since both comparisons are false for it.
    ++outside;
    logRow() << "Row " << row << ": " << column << " value of " << WholeNumber{channel}
             << " out-of-range; setting to TLMAX = " << range.highest << '\n';
    return range.highest;
}

void assignChannels(const Run& run, bool randomize, long long row, Event& event, Counts& counts) {
    // Subtracted as doubles, because damaged samples far apart could overflow a long long. The
    // result is a whole number, so the conversion in withinRange cuts nothing off.
    const double pha = static_cast<double>(event.maximum) - event.pedestal;
    // The random offset goes into the energy only; PHA keeps the height as measured.
    const double energy =
        run.gain.energyOf(randomize ? pha + (qorgen::getRandom() - 0.5) : pha, event.processor);
    // Channels are 0.5 wide and channel 1 starts at 0.5: an energy of 9 gives 1 + 17 = 18, and
    // 0.49 gives floor(0.98) = 0.
    const double pi = std::floor(1 + (energy - 0.5) / 0.5);
    event.pha = withinRange(pha, run.pha, "PHA", row, counts.phaOutside);
    // PI follows from the measured height and not from a replaced PHA: with a gain of 0.01 a
    // height of 20000 has an energy of 200 and gets channel 400, even if the PHA was out of range.
    event.pi = withinRange(pi, run.pi, "PI", row, counts.piOutside);
}

void doWork(const Params& par, const Run& run) {
    // One Event serves all rows: the router reads each row into it and takes the channels to be
    // written from it.
    Event event;
    qorfits::Router router(run.events);
    event.connect(router);
    Counts counts;
    qorfits::forEachRow(run.events, [&] {
        const long long row = ++counts.events;
        const bool isGood = event.procStatus.isGood();
        const bool isMeasured = event.processor >= 0 && !event.maximumNull && !event.pedestalNull;
        // Set anew for each row, since event still holds the flags and channels of the row before.
        // Where the flags are set, those old channels remain in event but count as null.
        event.phaNull = event.piNull = !isGood || event.isLost || !isMeasured;
        // The order decides the counter: an event both bad and lost counts as bad only.
        if (!isGood) {
            ++counts.badStatus;
            logInfo(2) << "Row " << row << ": bad PROC_STATUS; setting PHA/PI = NULL" << std::endl;
        } else if (event.isLost) {
            ++counts.lost;
        } else if (isMeasured) {
            ++counts.assigned;
            assignChannels(run, par.randomize, row, event, counts);
        }
        // Done for null channels as well, since the copy would otherwise keep what infile had
        // there.
        qorfits::writeRow(run.events);
    });
    counts.log();
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    Run run;
    // par and run are declared outside the stages because they carry the results from one to the
    // next: the parameters, the open table and the gain.
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { qorfits::close(run.events); },
        {.tag = zwutils::laterReleaseTag});
}
