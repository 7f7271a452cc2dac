/// Corrects one position on the sky for the aberration of light. The result is left in the
/// parameters outra and outdec.

#include <cmath>

#include "arithmetic/day.h"
#include "atmissiontime.h"
#include "fitscalls/times.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameterqueries.h"
#include "libvuq_2.9/parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/referencefile.h"
#include "satellitevelocity/orbitchoice.h"
#include "satellitevelocity/satellitevelocity.h"
#include "text/text.h"
#include "utctime.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using namespace quarnest;

namespace {

// The parameters of a run as getPar reads them, and in outra and outdec the result, which doWork
// fills and finalize saves.
struct QuarnestParams {
    double ra = 0, dec = 0;
    std::string time, orbfile;
    satellitevelocity::Aberration annual, orbital;
    std::string leapsecfile, orbext, orbcol, orbform;
    double outra = 0, outdec = 0;
};

// What the steps of main hand on to each other. The orbit stays null unless the orbital aberration
// is wanted, and unique_ptr calls closeGenOrbFile only for a pointer that isn't null.
struct Run {
    QuarnestParams par;
    satellitevelocity::OrbitPtr orbit{nullptr, &closeGenOrbFile};
    bool isComplete = false;
};

QuarnestParams getPar() {
    vuq::ParameterQueries ask;
    QuarnestParams par;
    par.ra = ask.angle("ra");
    par.dec = ask.angle("dec");
    par.time = ask.text("time");
    par.orbfile = ask.text("orbfile");
    // "yes" gives a wanted aberration, "invert" one that is both wanted and inverted, "no"
    // neither.
    par.annual = satellitevelocity::findAberration("annaber", ask.text("annaber"));
    par.orbital = satellitevelocity::findAberration("orbaber", ask.text("orbaber"));
    par.leapsecfile = ask.text("leapsecfile");
    par.orbext = ask.text("orbext");
    par.orbcol = ask.text("orbcol");
    par.orbform = ask.text("orbform");
    zwapprun::requireAll(ask);
    return par;
}

// Replaces the words QUIRN and REFDATA, in any letter case, by the name of a file. Any other value
// comes back as it is, including "none" for the built-in table.
std::string resolveLeapSecondFile(const std::string& value) {
    const bool isQuery = text::isEqualNoCase(value, "QUIRN");
    if (!isQuery && !text::isEqualNoCase(value, "REFDATA")) return value;
    logInfo(2) << (isQuery ? "Querying QUIRN for leap second file"
                           : "Using leap second file from REFDATA area")
               << std::endl;
    const std::string name =
        isQuery ? parametervalues::queryCalibrationFile(parametervalues::leapSecondQuery)
                : parametervalues::findReferenceFile(value, "leapsec.fits");
    logInfo(2) << "Leap second file = " << name << std::endl;
    return name;
}

void initialize(Run& run) {
    const QuarnestParams& par = run.par;
    const std::string leapSeconds = resolveLeapSecondFile(par.leapsecfile);
    // The parameter gets the resolved name before writeParametersToLog runs at the end of this
    // step.
    vuq::set("leapsecfile", leapSeconds);
    // In place of a file that it can't read it takes its own table, "none", which is out of date.
    const char* const table = atMissionTimeInit(leapSeconds.c_str(), 0);
    // The name that comes back must be the one asked for. So "none" passes, as the built-in table
    // was requested, but a file none.fits that can't be read yields "none" and ends the run.
    if (!table || !text::isEqualNoCase(leapSeconds, table))
        fail("Unable to read the leap second file " + leapSeconds);
    // Only the orbital part needs the file, so orbfile may be "none" when just the annual
    // aberration is corrected.
    if (par.orbital.isWanted)
        run.orbit =
            satellitevelocity::openRequiredOrbit(par.orbfile, par.orbext, par.orbform, par.orbcol);
    writeParametersToLog();
}

/// Where the orbit file, or else this program, starts to count times.
struct Epoch {
    double mjdref;    ///< TT
    double day;       ///< the UTC day that starts then
    double zero = 0;  ///< s; times are less by that
};

Epoch findEpoch(const Run& run) {
    // MJD 41317 is 1972-01-01. TT was then ahead of UTC by 32.184 s plus 10 leap seconds, hence
    // 42.184 s.
    constexpr double startOfLeapSeconds = 41317, ttFromUtc = 42.184 / day::seconds;
    if (!run.orbit) return {startOfLeapSeconds + ttFromUtc, startOfLeapSeconds};
    const qorfits::OpenFile orbit(run.par.orbfile, run.par.orbext);
    // The reference in TT lies about a minute after the UTC midnight it stands for, so rounding
    // down finds the day: 56658.00077759 gives 56658. A file without TIMEZERO counts from the
    // reference itself, with zero as 0.
    return {run.orbit->mjdref, std::floor(run.orbit->mjdref),
            fitscalls::readTimeKey(qorfits::cfitsioForKeywords(orbit), "TIMEZERO").value_or(0)};
}

void correct(Run& run) {
    QuarnestParams& par = run.par;
    const std::optional<AtTimeD> utc = parseUtcTime(par.time);
    // fail doesn't return, so utc holds a value from here on.
    if (!utc) fail("The time '" + par.time + "' is no date such as 2016-02-17T12:00:00");
    const Epoch epoch = findEpoch(run);
    double time = 0;
    atAtTimeDToMission(epoch.day, &*utc, &time);
    qorlog_info(3, "doWork", "mission_time = %20.6f\n", time);
    qorlog_info(3, "doWork", "MJD(TT) = %20.10f MJDREF(TT) = %20.10f\n",
                time / day::seconds + epoch.mjdref, epoch.mjdref);

    satellitevelocity::SatelliteVelocity velocity;
    satellitevelocity::SatelliteVelocity::Shift shift;
    // The velocity is asked for in the file's own times, which are less by epoch.zero, so the
    // reference date moves on by the same amount. With TIMEZERO 67132800, which is 777 days, a
    // mission time of 67133400 is looked up as 600, and the date is still mjdref + 777 days + 600
    // s.
    velocity.followAnnual(par.annual, epoch.mjdref + epoch.zero / day::seconds);
    // The run keeps the orbit and closes it; velocity just borrows the pointer and is gone before
    // that.
    velocity.setOrbital(par.orbital, run.orbit.get());
    if (!velocity.find(time - epoch.zero, shift))
        fail("Orbit file " + par.orbfile + " has no velocity at the time " + par.time);
    const auto& [speed, direction] = shift;
    qorlog_info(3, "doWork", "v_sat_total = %.8g  vhat_sat_total = %.8g %.8g %.8g\n", speed,
                direction[0], direction[1], direction[2]);
    // Works in place on the copy of the input position that doWork put into outra and outdec.
    satellitevelocity::correctPosition(shift, par.outra, par.outdec);
}

void doWork(Run& run) {
    QuarnestParams& par = run.par;
    // The result starts as the input, so the branches without a correction need do no more, and
    // values left by an earlier run are replaced.
    par.outra = par.ra;
    par.outdec = par.dec;
    // The time is parsed only if a correction needs it. The placeholder 9999-99-99T99:99:99 has to
    // be caught before correct, which would refuse it as no date of the calendar.
    if (!par.annual.isWanted && !par.orbital.isWanted) {
        logInfo(2) << "No aberration correction specified. Returning input RA and Dec."
                   << std::endl;
    } else if (par.time == "9999-99-99T99:99:99") {
        logInfo(2) << "No input time specified. Returning input RA and Dec." << std::endl;
    } else {
        correct(run);
        qorlog_info(2, "doWork", "Input:   RA   = %11.6f   Dec %11.6f\n", par.ra, par.dec);
        qorlog_info(2, "doWork", "Output:  RA   = %11.6f   Dec %11.6f\n", par.outra, par.outdec);
    }
    // Set last, so that a step that fails earlier leaves it false and finalize saves nothing.
    run.isComplete = true;
}

void finalize(const Run& run) {
    if (!run.isComplete) return;
    const auto save = [](const char* name, double value) {
        if (vuq_trad_set_double(name, value) == 0) return true;
        logError() << "Unable to set parameter " << name << "." << std::endl;
        return false;
    };
    // Both are tried before the check, so that a failure of the first doesn't hide one of the
    // second.
    const bool savesRa = save("outra", run.par.outra), savesDec = save("outdec", run.par.outdec);
    if (!savesRa || !savesDec) fail("The corrected position could not be saved.");
}

}  // namespace

int main(int argc, char** argv) {
    Run run;
    return zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
