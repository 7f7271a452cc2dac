/*
 * Gets the events of a run and counts them by pixel and grade. Without an input file drawEvents
 * makes them up; gradeEvents then adds cross-talk to simulated events, grades the lot and counts
 * it. Real events take another path: countReal reads them row by row and trusts the grades in the
 * file, sorting out by flags and limits what isn't good. Both paths end in an Nevtgr, which
 * logCounts prints.
 */
#include "eventpass.h"

#include <algorithm>

#include "eventtimes.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"

using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logRow;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

/// Counts the current row, whose pixel is one of the calorimeter's.
void countRow(const Par& par, const infileData& row, Nevtgr& counts) {
    // Each row ends in exactly one branch, and the first that fits wins, so the order of the tests
    // decides. A lost row that is also a quick double counts as lost, and cross-talk with a rise
    // time above rtmax still counts as cross-talk.
    const int pixel = row.m_pixel;
    ++counts.m_all[pixel];
    if (row.m_itype == rejected) {
        ++counts.m_rejected[pixel];
    } else if (row.m_itype == lost) {
        ++counts.m_lost[pixel];
        // One such row stands for several events: an EL_LOST_CNT of 7 adds 7 to the total, while
        // m_lost grows by 1.
        if (!row.m_elLostCntNull) counts.m_total[pixel] += row.m_elLostCnt;
    } else if (row.m_itype == baseline) {
        ++counts.m_baseline[pixel];
    } else if (row.m_quickDouble) {
        ++counts.m_quickDouble[pixel];
        // Two pulses in one record, hence two events in the total for a single row.
        counts.m_total[pixel] += 2;
    } else if (const EventClass kind = classifyStatus(row.m_status);
               kind == EventClass::crosstalk) {
        // Comes ahead of the limits on pulse shape, which thus sort only events that aren't
        // cross-talk. The negated comparisons there make a NaN bad.
        counts.addCrosstalk(pixel, row.m_itype);
    } else if (row.m_slopeDiffer || !(row.m_riseTime <= par.rtmax) ||
               !(row.m_derivMax >= par.dmmin) || kind == EventClass::bad) {
        ++counts.m_bad[pixel];
    } else {
        counts.addGood(pixel, row.m_itype);
        ++counts.m_total[pixel];
    }
}

}  // namespace

simevents drawEvents(const Par& par, const PixelValues& cumFrac) {
    // The fraction is cut off: 10.5 s at 3 counts/s give 31 events, not 31.5. The number doesn't
    // scatter from run to run; only the times do.
    const int count = static_cast<int>(par.exposure * par.countrate);
    logOut() << "Number of events to process: " << count << std::endl;
    std::vector<double> times =
        par.flagburst ? timeset_burst(count, par) : timeset(count, par.exposure);
    // The times are drawn in no order, but the event list has to ascend.
    std::ranges::sort(times);
    logOut() << "Time assignment complete" << std::endl;
    logOut() << "Assign pixel randomly following distribution in pixfrac file" << std::endl;
    simevents events(count);
    for (int i = 0; i < count; ++i) {
        events[i].m_time = times[i];
        // The sum of all fractions may end barely below 1.
        const auto end = cumFrac.end() - 1;
        // Finds the first pixel whose cumulated fraction reaches the draw: with sums 0.2, 0.5, 0.6
        // a draw of 0.3 gives pixel 1. Leaving the last sum out of the search sends any larger
        // draw to the last pixel instead of past the array.
        events[i].m_pixel =
            std::lower_bound(cumFrac.begin(), end, qorgen::getRandom()) - cumFrac.begin();
    }
    return events;
}

Nevtgr gradeEvents(const Par& par, const PixelNumbers& quadrant, simevents& events) {
    // Each entry keeps in original the index of the event it came from, so the order of events
    // must not change before the loop below has written the grades back.
    std::vector<PixelEvent> all = addCrosstalk(par, quadrant, events);
    grade(par, all);
    Nevtgr counts;
    for (const PixelEvent& event : all) {
        ++counts.m_all[event.pixel];
        // A cross-talk entry has a grade of its own, which must not overwrite that of the event
        // that caused it.
        if (event.isCrosstalk) {
            counts.addCrosstalk(event.pixel, event.itype);
        } else {
            counts.addGood(event.pixel, event.itype);
            events[event.original].m_itype = event.itype;
        }
    }
    return counts;
}

Nevtgr countReal(const Par& par, qorfits::FilePtr events, infileData& input) {
    logOut() << "Processing real event file with " << input.m_nrows << " events" << std::endl;
    Nevtgr counts;
    for (qorfits::firstRow(events); qorfits::readOK(events); qorfits::nextRow(events)) {
        const long long row = qorfits::currentRow(events);
        if (row % 1000 == 0)
            logOut() << "Processed " << row << " events out of " << input.m_nrows << std::endl;
        qorfits::readRow(events);
        // The pixel serves as an index into the counters, so this test has to precede countRow.
        const bool hasPixel =
            !input.m_pixelNull && input.m_pixel >= 0 && input.m_pixel < pixelCount;
        if (hasPixel)
            countRow(par, input, counts);
        else
            logRow() << "Row " << row << ": leaving out an event without a valid PIXEL\n";
    }
    return counts;
}

EventClass classifyStatus(const char* status) {
    using namespace qorqmv;
    // One of these flags is enough, and they are looked at first: an event with both such a flag
    // and residual cross-talk is bad.
    for (const int flag : {anticoincidence, proximity, recoilCandidate, recoilEnergyMatch, sourceOn,
                           sourceAfterglow, secondElectricalCrosstalk, secondElectricalPrime})
        if (status[flag]) return EventClass::bad;
    return has_status_electrical_crosstalk_residual(status) ? EventClass::crosstalk
                                                            : EventClass::good;
}

void logCounts(const Nevtgr& counts) {
    logInfo(2) << "The number of each type of event in each pixel, Crosstalk events will not be "
                  "present for real event files"
               << std::endl;
    // The pairs refer to the arrays in counts rather than copying them, so each label stays next
    // to the one array that it prints.
    const std::pair<const char*, const Nevtgr::Counts&> lines[] = {
        {"Total number of events: ", counts.m_all},
        {"Good events: ", counts.m_good},
        {"cross talk events: ", counts.m_crosstalk},
        {"high primary events: ", counts.m_goodByGrade[highPrimary]},
        {"mid primary events: ", counts.m_goodByGrade[midPrimary]},
        {"low primary events: ", counts.m_goodByGrade[lowPrimary]},
        {"mid secondary events: ", counts.m_goodByGrade[midSecondary]},
        {"low secondary events: ", counts.m_goodByGrade[lowSecondary]},
        {"high primary crosstalk: ", counts.m_crosstalkByGrade[highPrimary]},
        {"mid primary crosstalk: ", counts.m_crosstalkByGrade[midPrimary]},
        {"low primary crosstalk: ", counts.m_crosstalkByGrade[lowPrimary]},
        {"mid secondary crosstalk: ", counts.m_crosstalkByGrade[midSecondary]},
        {"low secondary crosstalk: ", counts.m_crosstalkByGrade[lowSecondary]}};
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        logInfo(2) << "Pixel Number: " << pixel << std::endl;
        for (const auto& [label, values] : lines) logInfo(2) << label << values[pixel] << std::endl;
        logInfo(2) << "********************************" << std::endl;
    }
}

}  // namespace branchlib
