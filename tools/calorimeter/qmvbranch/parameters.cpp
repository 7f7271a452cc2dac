/*
 * Collects the tool's parameters in a Par and later settles the intervals used for grading. getPar
 * asks for them in a fixed order in which earlier answers decide what is asked next: infile tells
 * whether there is an input at all, and filetype selects the questions for real or simulated
 * events. The interval parameters stay as text at first, because each can be a number or refer to
 * a delta-time file. getdt turns them into seconds and has to run before anything reads the fields
 * ending in Sec.
 */
#include "parameters.h"

#include <limits>
#include <sstream>

#include "deltatimes/deltatimes.h"
#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qorgen.h"
#include "text/text.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParString;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;

namespace branchlib {
namespace {

constexpr double secondsPerMillisecond = 0.001;

// The parameters are asked for in the order of these functions.

void readFiles(Par& par) {
    par.infile = getParString("infile");
    // hasInput looks at infile, so that must be read first. Capitals let an answer of "real" match
    // isReal. With "NONE" both isReal and isSimulated are false.
    par.filetype = par.hasInput() ? qorgen::strtoupper(getParString("filetype")) : "NONE";
    par.outfile = getParString("outfile");
    if (!par.hasInput()) {
        par.countrate = getParDouble("countrate");
        par.exposure = getParDouble("exposure");
    }
    par.pixfrac = getParString("pixfrac");
    par.pixmask = getParString("pixmask");
    par.ctelpixfile = getParString("ctelpixfile");
}

void readGrading(Par& par) {
    par.dtprimary = getParString("dtprimary");
    par.dtmidhigh = getParString("dtmidhigh");
    par.dtlowmid = getParString("dtlowmid");
    par.calpixrate = getParDouble("calpixrate");
    par.ctphafrac1 = getParDouble("ctphafrac1");
    par.ctphafrac2 = getParDouble("ctphafrac2");
    if (par.isSimulated()) {
        par.debin = getParDouble("debin");
        par.enrgthr = getParDouble("enrgthr");
    }
}

void readMerging(Par& par) {
    par.flagmerge = getParBool("flagmerge");
    // dtmerge and dtmax then stay 0, and as no gap between events in time order is below 0,
    // Group::takes joins none of them.
    if (!par.flagmerge) return;
    par.dtmerge = getParDouble("dtmerge") * secondsPerMillisecond;
    par.dtmax = getParDouble("dtmax") * secondsPerMillisecond;
    if (par.isSimulated()) par.maxenergy = getParDouble("maxenergy");
}

void readBurst(Par& par) {
    par.flagburst = getParBool("flagburst");
    if (!par.flagburst) return;
    par.ratburst = getParDouble("ratburst");
    const std::pair<const char*, double*> times[] = {
        {"tburst", &par.tburst}, {"trise", &par.trise}, {"tdecay", &par.tdecay}};
    for (const auto& [name, value] : times) {
        *value = getParDouble(name);
        // Written as a negation so that NaN is refused too; 0 is allowed.
        if (!(*value >= 0)) fail(std::string(name) + " must not be negative");
    }
}

void announceSource(const Par& par) {
    logOut() << "Calculate branching ratios for source distribution described in " << par.pixfrac
             << ", count rate = " << par.countrate << ", exposure = " << par.exposure << std::endl;
    constexpr double manyEvents = 3600000;
    // This is advice and doesn't stop the run: 10 counts/s over 400000 s make 4000000 events and
    // bring up the message.
    if (par.countrate * par.exposure > manyEvents)
        logOut() << "Branching ratios depend only on the count rate consider reducing exposure time"
                 << std::endl;
}

// The number of events has to fit an int. With 32 bits, 3000 counts/s over 1000000 s are refused,
// since 3000000000 is above 2147483647. A NaN fails the first comparison and is refused as well.
// With an input file both factors are still 0, so the check passes.
void checkEventCount(const Par& par) {
    const double count = par.countrate * par.exposure;
    if (count >= 0 && count <= std::numeric_limits<int>::max()) return;
    std::ostringstream text;
    text << "countrate = " << par.countrate << " and exposure = " << par.exposure
         << " give an impossible number of events, " << count;
    fail(text.str());
}

}  // namespace

bool Par::hasInput() const { return !text::isNone(infile); }

Par getPar() {
    Par par;
    readFiles(par);
    readGrading(par);
    // Merging applies to simulated files and to simulated sources, a burst just to the latter.
    if (!par.isReal()) readMerging(par);
    if (!par.hasInput()) readBurst(par);
    if (par.isReal()) {
        par.rtmax = getParDouble("rtmax");
        par.dmmin = getParDouble("dmmin");
    }
    par.seed = qorapp::getParInt("seed");

    if (par.hasInput())
        logOut() << "Calculate branching ratios for "
                 << (par.isReal() ? "real file " : "simulated infile ") << par.infile << std::endl;
    else
        announceSource(par);
    checkEventCount(par);
    logInfo(2) << "Parameters Acquired." << std::endl;
    return par;
}

void getdt(Par& par, qorfits::FilePtr events, double time, const std::string& date) {
    using Intervals = qorqmv::qmvdt::QMVTimeIntervals;
    // The members are references into par, so writing to value.seconds below sets the field in par
    // even though value is const.
    const struct {
        const char* name;
        const std::string& text;
        double& seconds;
        double Intervals::* fromFile;
    } values[] = {{"dtmidhigh", par.dtmidhigh, par.dtmidhighSec, &Intervals::midHigh},
                  {"dtprimary", par.dtprimary, par.dtprimarySec, &Intervals::primary},
                  {"dtlowmid", par.dtlowmid, par.dtlowmidSec, &Intervals::lowMid}};
    deltatimes::DeltaTimeFile file("time interval QUIRN file names must be consistent");
    for (const auto& value : values) {
        // -1 marks an interval that is still to come from the file. It can't be mistaken for a
        // given number, because those must be above 0. A given 35 ms becomes 0.035 s.
        value.seconds = -1;
        const auto number = file.numberIn(value.text);
        if (!number) continue;
        value.seconds = *number * secondsPerMillisecond;
        if (!(value.seconds > 0))
            fail(std::string(value.name) + " parmater must be greater than zero");
    }
    // One load serves all the intervals that are still open. Those given as numbers keep their
    // value, as they are no longer negative.
    if (file.isNamed()) {
        const Intervals intervals = file.load(events, date, time);
        for (const auto& value : values)
            if (value.seconds < 0)
                value.seconds = file.require(intervals.*value.fromFile, value.name);
    }
    // Equal intervals are refused too. This check has to wait until both values are known,
    // whichever source they come from.
    if (!(par.dtlowmidSec < par.dtmidhighSec)) fail("dtlowmid must be smaller than dtmidhigh");
}

}  // namespace branchlib
