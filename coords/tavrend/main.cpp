/// Converts the coordinates of every event of a list from one coordinate system of a telescope
/// definition to another, up or down the chain.

#include <cmath>
#include <optional>

#include "attitudechoice.h"
#include "columnplan.h"
#include "coordchain/definitionfile.h"
#include "editedcopy/editedcopy.h"
#include "eventconversion.h"
#include "eventheader.h"
#include "fitscalls/fitscalls.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "resultkeywords.h"
#include "summary.h"
#include "text/text.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using satellitevelocity::Aberration;
using namespace tavrend;

namespace {

// What the steps of main share. Members are destroyed from last to first, so velocity goes before
// the orbit whose pointer it was given, and events before the output that its file handle came
// from; keep that order.
struct Run {
    Params par;
    std::optional<editedcopy::EditedCopy> output;
    EventTable events;
    coordchain::DefinitionPtr teldef{nullptr, &destroyTelDef2};
    Route route;
    Randomization randomization;
    AttitudeChoice attitudes;
    satellitevelocity::OrbitPtr orbit{nullptr, &closeGenOrbFile};
    satellitevelocity::SatelliteVelocity velocity;
    bool isComplete = false;
};

// The events are those of the output, not of the input file, so run.output has to stay in place as
// long as run.events is used.
void openEvents(Run& run) {
    const Params& par = run.par;
    run.output.emplace(par.infile, par.outfile);
    run.events = {run.output->file(), par.infile};
    qorfits::move(run.events, par.infileext);
}

// A difference is only logged, and the run goes on with the definition chosen. Upper and lower
// case count as equal.
void compareNames(const char* key, const std::string& events, const std::string& teldef,
                  const Run& run) {
    if (text::isEqualNoCase(events, teldef)) return;
    logInfo(2) << "Keyword " << key << "=" << events << " in " << run.par.infile << " but " << key
               << "=" << teldef << " in " << run.teldef->filename << "." << std::endl;
}

// Has to follow openEvents, since the names in the header help to find the definition. A missing
// name gives just a message here, but a definition that can't be read ends the run.
void openDefinition(Run& run) {
    const std::string telescope = readName(run.events, "TELESCOP");
    const std::string instrument = readName(run.events, "INSTRUME");
    if (telescope.empty() || instrument.empty())
        logInfo(2) << "Cannot read TELESCOP and INSTRUME keywords from " << run.par.infile << "."
                   << std::endl;
    const std::string name =
        coordchain::resolveDefinition(run.par.teldeffile, telescope, instrument);
    run.teldef = coordchain::readDefinition(name);
    if (!run.teldef) fail("An error was encountered while reading the TelDef file " + name + ".");
    compareNames("TELESCOP", telescope, run.teldef->mission, run);
    compareNames("INSTRUME", instrument, run.teldef->instrument, run);
}

// A value out of range asks for that of the header: ra = -1 takes RA_NOM or, without it, RA_PNT,
// while 0 and 360 still count as given. The result replaces the parameter, so that later users of
// par see the pointing in use.
void findPointing(Run& run) {
    Params& par = run.par;
    if (par.ra < 0 || par.ra > 360) {
        logInfo(2) << "Right ascension from input parameter ra is outside allowed range 0 to 360 "
                      "degrees; taking that of the event file."
                   << std::endl;
        par.ra = readFirst(run.events, {"RA_NOM", "RA_PNT"});
    }
    if (par.dec < -90 || par.dec > 90) {
        logInfo(2) << "Declination from input parameter dec is outside allowed range -90 to +90 "
                      "degrees; taking that of the event file."
                   << std::endl;
        par.dec = readFirst(run.events, {"DEC_NOM", "DEC_PNT"});
    }
    logInfo(2) << "Using nominal pointing (ra, dec) = (" << par.ra << ", " << par.dec << ")."
               << std::endl;
    setSkyCoordCenterInTelDef2(run.teldef.get(), par.ra, par.dec, par.roll);
}

/// What is still to be done, after what has been done to the attitudes.
Aberration remaining(const Aberration& wanted, const Aberration& earlier) {
    // A correction that the attitudes already have isn't made twice: {true, false} wanted after an
    // earlier {true, false} leaves {false, false}.
    return {wanted.isWanted && !earlier.isWanted, wanted.isInverted && !earlier.isInverted};
}

// With followsun the annual part gets the reference date of the event times, otherwise the one
// date of the observation. The orbit file is opened only if the orbital part is still to be done;
// run.orbit stays null otherwise, from which doWork tells writeResultKeywords whether there was an
// orbit.
void findVelocity(Run& run) {
    const EarlierCorrection& earlier = run.attitudes.earlier;
    const Aberration annual = remaining(run.par.annual, earlier.annual);
    const Aberration orbital = remaining(run.par.orbital, earlier.orbital);
    if (annual.isWanted && run.par.followsun)
        run.velocity.followAnnual(annual,
                                  readReferenceDate(run.events, "aberration=yes followsun=yes"));
    else if (annual.isWanted)
        run.velocity.setAnnual(annual, readObservationDate(run.events));
    if (!orbital.isWanted) return;
    run.orbit = satellitevelocity::openOrbit(run.par.orbfile, run.par.orbext, run.par.orbitColumns);
    keywordcheck::requireSameEpoch(run.events, run.par.orbfile, run.par.orbext);
    run.velocity.setOrbital(orbital, run.orbit.get());
}

/// By their times the events find their attitudes.
void checkTimes(const Run& run) {
    // Event times go to the attitude lookup as they are read, so their unit and epoch are checked
    // beforehand. Sources without a file have no epoch to compare.
    const Params& par = run.par;
    const qorfits::OpenFile events(par.infile, par.infileext);
    fitscalls::requireUnit(qorfits::cfitsioForKeywords(events), {par.timecol.c_str()}, "s");
    for (const AttitudeSource& source : run.attitudes.sources)
        if (source.file) keywordcheck::requireSameEpoch(events, source.name, par.attext);
}

// Each call needs results of earlier ones: the header helps to find the definition, the definition
// gives the route, the route decides on the attitudes, and findVelocity needs the corrections made
// to those.
void initialize(Run& run) {
    logOut() << "Started." << std::endl;
    openEvents(run);
    openDefinition(run);
    const Params& par = run.par;
    const TELDEF2& teldef = *run.teldef;
    run.route = findRoute(teldef, par.startsys, par.stopsys);
    run.randomization = findRandomization(teldef, par.randomize, par.randsys, par.randscalesys);
    run.attitudes = chooseAttitudes(par, teldef, run.route, readName(run.events, "TELESCOP"));
    if (run.attitudes.isNeeded) checkTimes(run);
    const bool usesFile =
        run.attitudes.isNeeded && !(par.attitudeIsIdentity() && par.deltaIsIdentity());
    logInfo(2) << (usesFile ? "Using attitude file." : "Not using attitude file.") << std::endl;
    // Only a route that touches the top system, with an attitude file given, needs pointing and
    // velocity. Other runs can do without the pointing keywords.
    if (run.attitudes.isNeeded && !par.attfile.empty() &&
        run.route.highest() == std::ssize(teldef.steps)) {
        findPointing(run);
        findVelocity(run);
    }
    if (qorlog::get_debug()) printTelDef2(&teldef, stdout);
    writeParametersToLog();
}

/// The sources of the steps' conditions and, for each system, the columns of its properties.
struct Sources {
    std::vector<StepSource> steps;
    std::vector<std::vector<std::string>> properties;
};

// event.systems must have its full size already, because readMultisegment writes into its cells.
Sources findSources(Run& run, EventRow& event) {
    const TELDEF2& teldef = *run.teldef;
    const int count = static_cast<int>(teldef.steps.size());
    Sources sources{std::vector<StepSource>(count), {}};
    // One more than there are steps: the top system has no properties, but planColumns looks up
    // its entry too.
    sources.properties.resize(count + 1);
    // Steps past the route's end are included, since blankcol may plan their systems as well. With
    // 4 steps and a start at 2, these are steps 2 and 3 on the way up, or 0 and 1 on the way down.
    const int first = run.route.way() == coordchain::Way::up ? run.route.start : 0;
    const int last = run.route.way() == coordchain::Way::up ? count : run.route.start;
    for (int i = 0; i < count; ++i) {
        StepSource& step = sources.steps[i];
        // The files remain the property of run.attitudes, which must therefore outlive these
        // sources. Only the step to the top system is given the velocity.
        step.attitude = SkyAttitude(run.attitudes.sources[i].file.get(),
                                    i == count - 1 ? &run.velocity : nullptr);
        if (teldef.trtypes[i] != trMultiseg || i < first || i >= last) continue;
        Multisegment header = readMultisegment(run.events, teldef, run.route, i, event.systems[i]);
        step.xWindow = std::move(header.xWindow);
        step.yWindow = std::move(header.yWindow);
        sources.properties[i] = std::move(header.columns);
    }
    return sources;
}

/// Says every tenth of the way how far a run is, as often as a buffer of rows is full.
class Progress {
public:
    // A positive buffer is taken as it is, 0 means a look at each row, and a negative one means
    // automaticBuffer.
    Progress(long long rows, long buffer)
        : rows_(rows),
          buffer_(buffer > 0    ? buffer
                  : buffer == 0 ? 1
                                : automaticBuffer) {}

    void note(long long row) {
        if (row % buffer_ != 0 && row != rows_) return;
        const double percent = 100.0 * static_cast<double>(row) / static_cast<double>(rows_);
        // Logs when a new tenth has been reached since the last look. With 1000 rows and a buffer
        // of 30, row 90 is at 9% and silent, row 120 at 12% is logged, and row 150 at 15% is
        // silent again. The last row is logged in any case.
        if (std::floor(percent / 10) > std::floor(last_ / 10) || row == rows_)
            logInfo(2) << percent << "% done." << std::endl;
        last_ = percent;
    }

private:
    static constexpr long automaticBuffer = 10000;
    const long long rows_;
    const long buffer_;
    double last_ = 0;
};

// event is the one buffer between table and conversion: a row's cells arrive in it, are converted
// in place and are written back. The plan must point into this same event.
void convertRows(Run& run, const std::vector<PlannedColumn>& plan, EventRow& event,
                 Conversion& conversion) {
    qorfits::Router row(run.events);
    connect(row, plan);
    Progress progress(qorfits::numRows(run.events), run.par.buffer);
    long long number = 0;
    qorfits::forEachRow(run.events, [&] {
        // Numbers start at 1, because a RowSpan takes 0 for no row.
        conversion.convert(event, ++number);
        qorfits::writeRow(run.events);
        progress.note(number);
    });
}

void doWork(Run& run) {
    const Params& par = run.par;
    TELDEF2& teldef = *run.teldef;
    qorgen::seedRandom(par.seed);

    EventRow event;
    // Sized once, before findSources fills in cells and the plan takes pointers to them; a later
    // resize could leave those pointers dangling.
    event.systems.resize(teldef.systems.size());
    Sources sources = findSources(run, event);
    // Coordinates in systems beyond the route stay null.
    for (SystemCells& cells : event.systems)
        cells.xIsNull = cells.yIsNull = cells.exactXIsNull = cells.exactYIsNull = 1;
    const std::vector<PlannedColumn> plan =
        planColumns(par, teldef, run.route, sources.properties, run.attitudes.isNeeded, event);
    // Comes before convertRows, whose router connects the columns added here.
    prepareColumns(run.events, plan, par.nulls);
    if (run.attitudes.isNeeded) keywordcheck::requireTimes(run.events, par.infile, par.timecol);

    Conversion conversion(teldef, run.route,
                          {par.startwithfloat, run.randomization, qorgen::getRandom},
                          std::move(sources.steps), run.velocity);
    convertRows(run, plan, event, conversion);
    logSummary(conversion, run.velocity, teldef, run.route, run.attitudes, par.orbfile);
    writeResultKeywords(run.events, par, teldef, run.route, run.attitudes, run.orbit != nullptr);
    // Reached only when nothing above has thrown, so finalize can tell a finished run from a
    // broken one.
    run.isComplete = true;
}

void finalize(Run& run) {
    // There is no output if the run ended before openEvents made one.
    if (run.output) run.output->finish(run.isComplete);
    logOut() << "Finished." << std::endl;
}

}  // namespace

int main(int argc, char** argv) {
    Run run;
    return zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
