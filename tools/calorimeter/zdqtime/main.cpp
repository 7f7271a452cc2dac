/// Times the calorimeter's calibration source, whose four LEDs shine in pulses: turns the counters
/// of their switches into times, and these into good-time intervals.

#include <cmath>
#include <sstream>

#include "deltatimes/deltatimes.h"
#include "gtifiles.h"
#include "housekeeping.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqormission/delay.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "missiontimes/utcepoch.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logInfo;
using namespace zdqtime;

namespace {

// What the stages pass on to each other: initialize opens the files and loads the clock and the
// leap seconds, doWork adds the calendar's epoch, and finalize closes the files. Without calcgti,
// coarse and fine stay null.
struct Run {
    qorfits::FilePtr housekeeping = nullptr;  ///< the output copy with calctime, else the input
    qorfits::FilePtr coarse = nullptr, fine = nullptr;
    Clock clock;
    Calendar calendar;
};

// Stops the run before an output is made when a column is absent. The time columns are demanded
// only without calctime, since with it createTimedCopy adds them.
void checkColumns(const Par& par, qorfits::FilePtr table) {
    if (!qorfits::haveColumn(table, par.stimecol)) fail("missing S_TIME column in infile");
    for (int led = 1; led <= ledCount; ++led) {
        for (const std::string& column : {par.tioncol, par.tioffcol, par.plslencol, par.plsspccol})
            if (const std::string name = formColName(column, led);
                !qorfits::haveColumn(table, name))
                fail("input column, " + name + ", missing from infile");
        for (const std::string& column : {par.timeoncol, par.timeoffcol})
            if (!par.calctime && !qorfits::haveColumn(table, formColName(column, led)))
                fail("gti operation requires time assignment");
    }
}

// Needs TSTART, TSTOP and DATE-OBS in the table's header. The delay is looked up for TSTART alone
// and then holds for the whole run.
void loadClock(Par& par, qorfits::FilePtr table, Clock& clock) {
    const qorfits::OpenFile file(par.timfile);
    qormission::timfile::loadTimFile(file, clock.table);
    keywordcheck::requireSameEpoch(table, file);
    const std::vector<double>& times = clock.table.time;
    // Has to come before front() and back() below, which are undefined for an empty vector.
    if (times.size() < 2) fail("TIM file, " + par.timfile + ", has fewer than two good rows");
    const double start = qorfits::getKeyValDbl(table, "TSTART");
    // Takes the times as ascending, so that the first and the last bound them. Ranges that merely
    // touch pass: when the TIM file ends at 100 s, a TSTART of 100 is accepted and one of 101 is
    // not.
    if (start > times.back() || times.front() > qorfits::getKeyValDbl(table, "TSTOP"))
        fail("TIM file does not overlap input file in time");
    par.delayfile =
        parametervalues::resolveParameter("delayfile", par.delayfile,
                                          {.fileType = "delay",
                                           .instrument = "GEN",
                                           .codeName = "DELAY_FW",
                                           .date = qorfits::getKeyValStr(table, "DATE-OBS")});
    double unused = 0;
    qormission::delay::loadAndGet(par.delayfile, "FW",
                                  keywordcheck::convertTime(start, table, par.delayfile),
                                  clock.delay, unused);
    // A NaN added to the clock's times would make them NaN as well.
    if (std::isnan(clock.delay)) fail("the delay of FW is null in " + par.delayfile);
}

// Sets par.afterglowTime in one of two ways: dtdecay is itself a number, or the value is loaded
// for the table's date and start. Without this call it stays 0, and the pulses keep their plain
// length.
void settleAfterglow(Par& par, qorfits::FilePtr table) {
    deltatimes::DeltaTimeFile file("");
    if (const auto number = file.numberIn(par.dtdecay)) {
        par.afterglowTime = *number;
        return;
    }
    logInfo(2) << "Loading delta-time FITS file" << std::endl;
    const auto intervals = file.load(table, qorfits::getKeyValStr(table, "DATE-OBS"),
                                     qorfits::getKeyValDbl(table, "TSTART"));
    par.afterglowTime = file.require(intervals.sourceAfterglow, "dtdecay");
    // From here on dtdecay in par names the file, while the parameter of that name gets the number
    // as text. The stream writes six significant digits by default; the periods are made with the
    // full value in par.afterglowTime.
    par.dtdecay = file.name();
    std::ostringstream text;
    text << par.afterglowTime;
    vuq::set("dtdecay", text.str());
}

/// Checks the input and reads all that the run needs besides it.
void examineInput(Par& par, Run& run) {
    const qorfits::OpenFile input(par.infile);
    qorfits::selectTable(input, "HK_QMV_QNW");
    qormission::checkEmptyTable(input, par.infile);
    logInfo(2) << "Input file, extension = " << par.infile << ", "
               << qorfits::getKeyValStr(input, "EXTNAME") << std::endl;
    checkColumns(par, input);
    if (par.calctime) loadClock(par, input, run.clock);
    // A TSTART of 0 is taken to mean that no times have been assigned yet, even if the time
    // columns exist.
    if (!par.calctime && qorfits::getKeyValDbl(input, "TSTART") == 0)
        fail("gti operation requires time assignment");
    par.leapsecfile = parametervalues::resolveParameter("leapsecfile", par.leapsecfile,
                                                        parametervalues::leapSecondQuery);
    // Needed with and without calctime, since doWork reads the epoch with these leap seconds.
    qortime::leapsec::load(par.leapsecfile, run.calendar.leapSeconds);
    if (par.calcgti && par.afterglow) settleAfterglow(par, input);
}

void addTimeColumn(qorfits::FilePtr table, const std::string& column, const std::string& neighbour,
                   const std::string& description) {
    if (addColumn(table, {column, "D", description}, neighbour))
        logInfo(2) << "Creating column: " << column << std::endl;
}

void createTimedCopy(const Par& par, qorfits::FilePtr& table) {
    qorfits::clone(par.infile, par.outfile, &table, true);
    qorfits::selectTable(table, "HK_QMV_QNW");
    for (int led = 1; led <= ledCount; ++led) {
        const std::string on = formColName(par.timeoncol, led), name = "LED " + std::to_string(led);
        // The on column has to be added first, because the off column names it as its neighbour.
        addTimeColumn(table, on, formColName(par.tioffcol, led), name + " on time");
        addTimeColumn(table, formColName(par.timeoffcol, led), on, name + " off time");
    }
}

void initialize(Par& par, Run& run) {
    // Goes first because it settles values in par and stops a bad run before outputs are created.
    examineInput(par, run);
    // An outgti of led_#.gti is filled in as led_cs.gti and led_fn.gti.
    const std::string coarse = zwutils::madeUpName(fillTemplate(par.outgti, "cs")),
                      fine = zwutils::madeUpName(fillTemplate(par.outgti, "fn"));
    if (par.calctime) {
        createTimedCopy(par, run.housekeeping);
    } else {
        qorfits::open(par.infile, "", &run.housekeeping);
        qorfits::selectTable(run.housekeeping, "HK_QMV_QNW");
    }
    if (par.calcgti) {
        create_gti_file(coarse, GtiKind::coarse, run.housekeeping, run.coarse);
        create_gti_file(fine, GtiKind::fine, run.housekeeping, run.fine);
    }
    qorapp::writeParametersToLog();
}

void doWork(const Par& par, Run& run) {
    run.calendar.epoch = missiontimes::readUtcEpoch(run.housekeeping, run.calendar.leapSeconds);
    const double start = qorfits::getKeyValDbl(run.housekeeping, "TSTART"),
                 stop = qorfits::getKeyValDbl(run.housekeeping, "TSTOP");
    std::vector<LedHistory> histories;
    // Without calcgti no history is made, so the loops below do nothing and the GTI files, still
    // null, are not used.
    for (int led = 1; par.calcgti && led <= ledCount; ++led)
        histories.emplace_back(led, start, stop, Corrections{par.zdqoffset, par.afterglowTime});
    followSwitches(par, run.housekeeping, run.clock, histories);
    for (const LedHistory& history : histories) history.logCounts();
    // The histories were added in the order of the LEDs, so index 0 belongs to LED 1.
    for (size_t i = 0; i < histories.size(); ++i) {
        const std::vector<OnPeriod>& periods = histories[i].periods();
        writeGti(par, GtiKind::coarse, i + 1, periods, run.calendar, run.coarse);
        writeGti(par, GtiKind::fine, i + 1, periods, run.calendar, run.fine);
    }
}

void finalize(Run& run) {
    qorfits::close(run.housekeeping);
    qorfits::close(run.coarse);
    qorfits::close(run.fine);
}

}  // namespace

int main(int argc, char** argv) {
    // Both outlive runTool, and the lambdas hold them by reference, so one stage finds what
    // another has stored.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
