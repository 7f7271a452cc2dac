/*
 * Takes the occurrences of the input table one at a time through screening, merging, sequence
 * tests and tie-breaking, and writes an event row for each one processed. One row buffer and one
 * occurrence serve the whole run: the routers are bound to their members at construction, so
 * reading a row fills them and writing a row takes what they hold at that moment. An occurrence
 * therefore has to be reset, reconstructed and written before the next row is read. Once a step
 * marks the occurrence complete, later steps can be skipped, but the writing is not. Counters kept
 * on the way feed the closing summary.
 */
#include "occurrenceloop.h"

#include <cmath>
#include <optional>

#include "clusters.h"
#include "eventlikelihood.h"
#include "field.h"
#include "libqorlog_1.0/report.h"
#include "merging.h"
#include "screening.h"
#include "sequencetests.h"
#include "tiebreaking.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logRow;

namespace wkzevtidlib {
namespace {

// Numbers the signals that still count as hits in the order of their signal index: if signals 2
// and 5 are hits, they become hits 0 and 1. The numbering continues from hits.count, so the
// occurrence must have been reset and this must run once per occurrence.
void collectHits(bool withTrace, Occurrence& occurrence) {
    const RowSignals& signals = occurrence.signals;
    const int count = countHits(signals);
    debugLine("Number of hits after merging: ", count);
    // The merging steps settle occurrences outside this range themselves, so a wrong count here is
    // a logic error. The check must come before the loop, because the trace arrays have room for
    // maxHits entries only.
    if (count < 2 || count > maxHits)
        fail<std::logic_error>("hitarray has too few or too many hits.");
    debugLine("         Hit   Signal       EPI                     delta-EPI");
    for (int i = 0; i < signals.size(); ++i) {
        if (!signals[i].hit) continue;
        const int number = occurrence.hits.count++;
        Hits::Hit& hit = occurrence.hits.hits[number];
        hit = {i, signals[i].energy, std::sqrt(signals[i].variance)};
        debugLine("--HIT: ", Field{number, 5}, Field{i, 9}, Field{hit.energy, 24, 15},
                  Field{hit.error, 24, 15});
        if (!withTrace) continue;
        HitColumns& trace = occurrence.trace.hits;
        trace.signal[number] = i;
        trace.epi[number] = static_cast<float>(hit.energy);
        trace.deltaepi[number] = static_cast<float>(hit.error);
        // Clears the null flag that the signal, energy and error columns share for this slot.
        trace.null[number] = 0;
    }
}

// Holds the row buffer, the current occurrence, the routers and the counters of one run. The
// routers are bound to members of this same object, so a copy would have routers that still refer
// to the first one. The parameters, calibration and files are held by reference and must outlive
// the loop.
class OccurrenceLoop {
public:
    OccurrenceLoop(const Par& par, Calibration& calibration, const Files& files)
        : par_(par), calibration_(calibration), files_(files) {
        debugLine("Connecting input columns");
        row_.connectOccurrence(reading_, qorfits::readOnly);
        row_.connectSignals(reading_);
        debugLine("Connecting main output columns");
        // The row buffer that the input fills is also bound to the output, so the occurrence
        // columns pass through without being copied in the code.
        connectEventColumns(row_, occurrence_.output, writing_);
        if (!par_.writetrace) return;
        debugLine("Connecting extra output columns");
        tracing_.emplace(files_.trace);
        connectTraceColumns(row_, occurrence_.trace, *tracing_);
    }

    void run();
    void logSummary() const;

private:
    // An occurrenceid of zero or less selects all occurrences.
    bool isWanted() const {
        return par_.occurrenceid <= 0 || row_.m_occurrence_id == par_.occurrenceid;
    }
    void logProgress(long long rows) const;
    void processRow();
    void reconstruct();
    void reconstructSignals();
    void writeEvent();
    void writeTraceRow();
    void logEvent() const;
    void logLastEvent() const;

    const Par& par_;
    Calibration& calibration_;
    const Files& files_;
    jvdwkzevtid::SFFRowData row_{"WKZ"};
    Occurrence occurrence_;
    // Both routers are initialised from files_, so files_ must stay declared above them.
    qorfits::Router reading_{files_.input}, writing_{files_.output};
    // Stays empty without a trace, since files_.trace may then be null.
    std::optional<qorfits::Router> tracing_;
    long long unattempted_ = 0, trivial_ = 0, multiple_ = 0;
    long long events_ = 0, withoutPI_ = 0, traceRows_ = 0;
};

void OccurrenceLoop::run() {
    const qorfits::FilePtr input = files_.input;
    const long long rows = qorfits::numRows(input);
    logInfo(2) << "Processing input BINTABLE of " << rows << " rows." << std::endl;
    debugLine("Starting event loop");
    for (long long number = 1; qorfits::readRowAt(input, number); ++number) {
        // Must precede isWanted, which compares the shortened number with the requested one.
        row_.shortenOccurrenceId();
        if (!isWanted()) continue;
        row_.m_row_count = number;
        logProgress(rows);
        processRow();
        // Only the first row with the requested number is processed; the rest of the input is not
        // read.
        if (par_.occurrenceid > 0) break;
    }
    // The last occurrence is still in the members here, because nothing resets them after the
    // final write.
    if (events_ > 0) logLastEvent();
}

void OccurrenceLoop::logProgress(long long rows) const {
    constexpr long long interval = 25000;
    // With 60000 rows, messages come at rows 1, 25001 and 50001; an input of 25000 rows or fewer
    // gives none.
    if (rows > interval && row_.m_row_count % interval == 1)
        logOut() << "Processing row " << row_.m_row_count << "/" << rows << " of input SFF"
                 << std::endl;
}

void OccurrenceLoop::processRow() {
    debugLine("--PROCESS_ROW: ", row_.m_row_count);
    debugLine("--OCCURRENCE_ID: ", row_.m_occurrence_id);
    debugLine("--TIME: ", Field{row_.m_time, 0, 15});
    // Clears what the previous occurrence left behind, which would otherwise reach this one's
    // output row through the bound members.
    occurrence_.reset(par_.writetrace);
    reconstruct();
    if (par_.occurrenceid > 0 && occurrence_.hits.count > 1)
        prSeq(occurrence_.signals, occurrence_.hits);
    writeEvent();
    if (par_.writetrace) writeTraceRow();
}

// Runs both screenings, then the full reconstruction if neither settled the occurrence. Exactly
// one of the three counters goes up per call, which makes their sum the number of occurrences
// processed.
void OccurrenceLoop::reconstruct() {
    screenOccurrence(par_, row_, calibration_.fullReadout, occurrence_);
    if (!occurrence_.complete) screenSignals(par_, row_, calibration_, occurrence_);
    if (!occurrence_.complete) {
        ++multiple_;
        reconstructSignals();
    } else if (occurrence_.output.reco_status[RECO_ONE_SIGNAL] ||
               occurrence_.output.reco_status[RECO_ONE_GOOD_SIGNAL]) {
        ++trivial_;
    } else {
        ++unattempted_;
    }
}

// Runs the steps in a fixed order, since each works on what the previous one left in occurrence_:
// merging reduces the signals to 2 to 4 hits, and the tests need those hits collected. A return
// leaves the occurrence as it stands for writeEvent.
void OccurrenceLoop::reconstructSignals() {
    const Camera& camera = calibration_.camera;
    const auto announce = [this](const char* step) {
        debugLine("About to call ", step, " in row ", row_.m_row_count);
    };
    announce("mergeAdjacentSignals");
    mergeAdjacentSignals(par_, camera, occurrence_);
    if (occurrence_.complete) return;
    announce("mergeFluorAndScatter");
    mergeFluorAndScatter(par_, camera, occurrence_);
    if (occurrence_.complete) return;

    collectHits(par_.writetrace, occurrence_);
    announce("performFGProbTest");
    // The callback lets the tests write trace rows of their own, besides the one that processRow
    // writes at the end, so one occurrence can have several.
    performFGProbTests(par_, camera, occurrence_, [this] { writeTraceRow(); });
    // Being complete is not enough to stop here: with a best order chosen (hits.best of 0 or
    // more), tie-breaking and the field-of-view step still run.
    if (occurrence_.complete && occurrence_.hits.best < 0) return;
    announce("performTieBreaking");
    performTieBreaking(par_, camera, occurrence_);
    announce("getProbFOV");
    getProbFOV(calibration_.fieldOfView, occurrence_);
}

void OccurrenceLoop::writeEvent() {
    OutputRowData& event = occurrence_.output;
    // Events without a PI are counted and skip the sequence lookup, but still get their row.
    if (event.pi.null)
        ++withoutPI_;
    else
        event.seq_hits = wkzprobseq::lookupMechanism(
            occurrence_.sequence.layerClass, occurrence_.escape, calibration_.camera.sequences);
    logEvent();
    if (event.reco_status[RECO_BAD_PROC_STATUS])
        logRow() << "Writing output row " << events_ + 1 << '\n';
    qorfits::writeRow(files_.output);
    qorfits::nextRow(files_.output);
    ++events_;
}

// Copies the signal count from the event, because the trace table has its own NUMSIGNAL column
// bound to its own member.
void OccurrenceLoop::writeTraceRow() {
    occurrence_.trace.numsignal = occurrence_.output.numsignal;
    debugLine("Writing extra output row ", traceRows_ + 1);
    qorfits::writeRow(files_.trace);
    qorfits::nextRow(files_.trace);
    ++traceRows_;
}

void OccurrenceLoop::logEvent() const {
    if (!qorlog::get_debug()) return;
    const OutputRowData& event = occurrence_.output;
    const auto show = [](const char* label, const auto& cell) {
        // The null flag is a char, so it is widened to int to print as a number rather than as a
        // character.
        debugLine(label, cell.value, " (NULL: ", int{cell.null}, ")");
    };
    show("outrow.m_pi:            ", event.pi);
    show("outrow.m_compton_th:    ", event.compton_th);
    show("outrow.m_compton_ph:    ", event.compton_ph);
    show("outrow.m_distance0:     ", event.distance0);
    show("outrow.m_offaxis:       ", event.offaxis);
    show("outrow.m_camerax:       ", event.camera[0]);
    show("outrow.m_cameray:       ", event.camera[1]);
    show("outrow.m_cameraz:       ", event.camera[2]);
    if (event.ene_total.null)
        debugLine("--EVENT_EPI: NULL");
    else
        debugLine("--EVENT_EPI: ", event.ene_total.value);
    if (event.pi.null)
        debugLine("--EVENT_PI: NULL");
    else
        debugLine("--EVENT_PI: ", event.pi.value);
    debugLine("Writing output row ", events_ + 1);
}

void OccurrenceLoop::logLastEvent() const {
    const OutputRowData& event = occurrence_.output;
    const std::pair<const char*, char> nulls[] = {
        {"outrow.m_pi_null          = ", event.pi.null},
        {"outrow.m_compton_th_null  = ", event.compton_th.null},
        {"outrow.m_compton_ph_null  = ", event.compton_ph.null},
        {"outrow.m_distance0_null   = ", event.distance0.null},
        {"outrow.m_offaxis_null     = ", event.offaxis.null},
        {"outrow.m_camerax_null     = ", event.camera[0].null},
        {"outrow.m_cameray_null     = ", event.camera[1].null},
        {"outrow.m_cameraz_null     = ", event.camera[2].null},
    };
    for (const auto& [label, null] : nulls) debugLine(label, int{null});
    debugLine("outrow.m_occurrence_id    = ", row_.m_occurrence_id);
    if (!par_.writetrace) return;
    occurrence_.trace.logLengths();
    debugLine("extraoutrow.m_occurrence_id    = ", row_.m_occurrence_id);
}

void OccurrenceLoop::logSummary() const {
    const auto show = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    show("Input SFF rows:                             ", events_);
    logInfo(2) << "   Counts accumulated during processing:" << std::endl;
    show("   No reconstruction attempted:                 ", unattempted_);
    show("   Trival reconstruction (1 signal):            ", trivial_);
    show("   Multiple-signal reconstruction attempted:    ", multiple_);
    // Equals the number of event rows, as processRow adds one to a single counter and writes one
    // event row.
    show("   TOTAL:                             ", unattempted_ + trivial_ + multiple_);
    show("Output event file rows:  ", events_);
    show("   PI set to NULL on output: ", withoutPI_);
    show("Extra output file rows: ", traceRows_);
    prReco(occurrence_.counts);
}

}  // namespace

void reconstructOccurrences(const Par& par, Calibration& calibration, const Files& files) {
    OccurrenceLoop loop(par, calibration, files);
    loop.run();
    loop.logSummary();
}

}  // namespace wkzevtidlib
