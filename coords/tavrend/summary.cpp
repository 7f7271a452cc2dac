/*
 * Logs the closing report of a conversion: the totals, then the reasons for problems step by step
 * along the route, then the aberration counts. The numbers come from counters that the conversion
 * and the velocity object have kept, so logSummary belongs after the last event. It returns early
 * where a part doesn't apply: without problems, without a need for attitudes, or without a need
 * for an orbit.
 */
#include "summary.h"

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;
using qorlog::logWarning;

namespace tavrend {
namespace {

// Zero counts are dropped, so callers can pass every possible reason and only those that occurred
// are shown.
void logCount(const std::string& what, long long count) {
    if (count > 0) logInfo(2) << "   Number of events " << what << ": " << count << std::endl;
}

// Rows count from 1, which leaves 0 in first to mean that none matched. Of 500 rows, 1 to 500 is
// reported as all, and 20 to 480 as "Events 20-480".
void logSpan(const RowSpan& span, long long rows, const std::string& file) {
    const std::string where = "within the extrapolated time range of the " + file + ".";
    if (span.first == 0)
        logInfo(2) << "No event times were " << where << std::endl;
    else if (span.first == 1 && span.last == rows)
        logInfo(2) << "All event times were " << where << std::endl;
    else
        logInfo(2) << "Events " << span.first << "-" << span.last << " were " << where << std::endl;
}

void logAttitudes(const StepCounters& step, const std::string& name, const std::string& file) {
    // The count joins events whose time has no attitude with events that have no time, while the
    // warning is about the former only: 3 and 2 give a count of 5 and a warning for 3.
    logCount("without attitude from the " + file, step.noAttitude + step.noTime);
    if (step.noAttitude > 0)
        logWarning(1) << step.noAttitude << " events have no place, as " << name
                      << " has no attitude for their times" << std::endl;
}

void logVelocities(const satellitevelocity::SatelliteVelocity::Counters& counters,
                   bool needsOrbit) {
    // The texts after this one are padded to equal length so that the numbers stand in one column.
    const char* const text = "Number of event times with ";
    logInfo(2) << text
               << "successful annual-only aberration calculation:      " << counters.annualOnly
               << std::endl;
    // The first line appears even with a count of 0, but the others could say nothing in a run
    // without orbital velocities.
    if (!needsOrbit) return;
    logInfo(2) << text
               << "successful annual + orbital aberration calculation: " << counters.bothGood
               << std::endl;
    logInfo(2) << text
               << "failed annual + orbital aberration calculation:     " << counters.bothFailed
               << std::endl;
    logInfo(2) << text
               << "successful orbital-only aberration calculation:     " << counters.orbitalOnlyGood
               << std::endl;
    logInfo(2) << text << "failed orbital-only aberration calculation:         "
               << counters.orbitalOnlyFailed << std::endl;
}

}  // namespace

void logSummary(const Conversion& conversion, const satellitevelocity::SatelliteVelocity& velocity,
                const TELDEF2& teldef, const Route& route, const AttitudeChoice& attitudes,
                const std::string& orbfile) {
    const Counters& counters = conversion.counters();
    logInfo(2) << "Total number of events processed: " << counters.processed << std::endl;
    logInfo(2) << "Number of events processed successfully: " << counters.good << std::endl;
    logInfo(2) << "Number of events processed with problems: " << counters.problems << std::endl;
    // The time spans and aberration counts below are left out as well when no event had a problem.
    if (counters.problems == 0) return;
    logCount("with out-of-range coordinates", counters.outOfRange);
    // Goes from the lowest step upwards whatever the direction of the route. highest is a system,
    // not a step, and is excluded: a route from 3 to 1 covers steps 1 and 2.
    for (int i = route.lowest(); i < route.highest(); ++i) {
        const std::string step = stepName(teldef, route, i);
        // The type only chooses the wording, and logCount prints neither text for a step that
        // missed no segment.
        logCount(teldef.trtypes[i] == trMultiseg
                     ? "without matching " + step + " MULTISEG properties in TelDef table"
                     : "without valid " + step + " RAWTODET segments",
                 counters.steps[i].noSegment);
    }
    if (!attitudes.isNeeded) return;
    logCount("with NULL time", counters.nullTimes);
    for (int i = route.lowest(); i < route.highest(); ++i) {
        // A step without an attitude file has no time range to report on.
        if (!attitudes.sources[i].file) continue;
        const std::string file =
            stepName(teldef, route, i) + " attitude file " + attitudes.sources[i].name;
        logAttitudes(counters.steps[i], attitudes.sources[i].name, file);
        // The number of processed events serves as the number of the last row, against which the
        // span is compared.
        logSpan(counters.steps[i].withAttitude, counters.processed, file);
    }
    logVelocities(velocity.counters(), velocity.needsOrbit());
    if (!velocity.needsOrbit()) return;
    logCount("without orbital velocity from orbit file " + orbfile, counters.noVelocity);
    logSpan(counters.withVelocity, counters.processed, "orbit file " + orbfile);
}

}  // namespace tavrend
