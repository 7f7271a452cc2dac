/// Finds the pixels of an X-ray CCD that flicker, and writes the events without them or only
/// theirs.

#include <algorithm>
#include <optional>
#include <stdexcept>
#include <unordered_set>

#include "columns.h"
#include "events.h"
#include "outputfile.h"
#include "parameters.h"
#include "phase.h"
#include "phasereport.h"
#include "qorfits.h"
#include "qorlog.h"
#include "text/text.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"

using namespace flenzor;

namespace {

// Runs the search from parameters to finished output, with one Run handed from step to step.
// initialize opens the input, plans the phases and creates the output; doWork then searches one
// phase at a time and reads its events again to copy those that are kept. The pixels and report
// lines of each phase wait in memory until the event table is complete, and only then become the
// table PIXELS. The numbering of written events and pixels goes on across phases.
struct Run {
    FlickParams par;
    // Null until the files are opened and created, by which finalize tells whether the run got
    // that far.
    qorfits::FilePtr input = nullptr, output = nullptr;
    ColumnInfo columns;
    std::vector<Phase> phases;
    std::unordered_set<long long> copiedOnBorders;  ///< rows of events that two phases may hold
    long long nextEvent = 1, nextPixel = 1;  ///< numbers of what the output gets, in all phases
};

void openEvents(Run& run) {
    // Follows the step being tried, so that the one handler below logs the message that fits the
    // failure.
    const char* problem = "failed to open ZRP EVENT file\n";
    try {
        qorlog_info(1, "initialize", "Opening input file %s\n", run.par.infile.c_str());
        qorfits::open(run.par.infile, "", &run.input);
        problem = "Unable to move to extension EVENTS.\n";
        qorfits::move(run.input, "EVENTS");
    } catch (const std::exception&) {
        qorlog_err("initialize", "%s", problem);
        throw;
    }
    qorlog_info(1, "initialize", "Opening EVENTS extension\n");
}

// Without a time column there is one phase and n_division isn't looked at. Otherwise there are no
// more phases than events: 3 events with n_division 10 give 3 phases, and an empty table gives 1.
// The check comes first because clamp needs an upper bound that isn't below the lower one.
std::vector<Phase> planPhases(const ColumnInfo& columns, int n_division, long long events) {
    if (!columns.time.empty() && n_division < 1)
        throw std::runtime_error("n_divsion must be an integer >= 1");
    // Pipelines divide all observations alike, also those with hardly an event.
    const int count =
        columns.time.empty() ? 1 : static_cast<int>(std::clamp<long long>(events, 1, n_division));
    qorlog_info(3, "initialize", "Number of phases = %d\n", count);
    qorlog_info(3, "initialize", "Length of each phase = %f\n",
                (columns.tstop - columns.tstart) / count);
    return dividePhases(columns.tstart, columns.tstop, count);
}

/// A larger neighbourhood would be the whole chip, with which the first step compares, and take
/// hours. The usual one is small enough for any chip.
void checkCellSize(qorfits::FilePtr events, const ColumnInfo& columns, int cellsize) {
    constexpr long long usual = 5;
    const auto sizeOf = [&](const RangedColumn& column) {
        const std::string number = std::to_string(column.number);
        return qorfits::getKeyValLLong(events, "TLMAX" + number) -
               qorfits::getKeyValLLong(events, "TLMIN" + number) + 1;
    };
    const long long width = sizeOf(columns.x), height = sizeOf(columns.y);
    // The longer side sets the limit, and sizes up to 5 pass on any chip. TLMIN 1 and TLMAX 1024
    // make a side of 1024.
    if (cellsize > std::max({width, height, usual}))
        throw std::runtime_error("cellsize=" + std::to_string(cellsize) +
                                 " is too large for a chip of " + std::to_string(width) + " by " +
                                 std::to_string(height) + " pixels");
}

// The checks stand before create_flickering_file, so that bad parameters or missing keywords leave
// no new file behind. checkCellSize reads TLMIN and TLMAX, which requireColumnKeywords has to have
// found by then.
void initialize(Run& run) {
    openEvents(run);
    run.columns = findColumns(run.input, run.par);
    run.phases = planPhases(run.columns, run.par.n_division, qorfits::numRows(run.input));
    checkSearchParameters(run.par);
    requireColumnKeywords(run.input, run.columns);
    checkCellSize(run.input, run.columns, run.par.cellsize);
    create_flickering_file(run.input, run.par, run.output);
    writeParametersToLog();
}

void logCopy(const Event& event, const char* kind, const char* extension, long long number) {
    // The number runs through all phases, so this marks every thousandth row written, not every
    // thousandth of a phase.
    if (number % 1000 == 0 && qorlog_get_chatter() >= 3)
        qorlog_info(3, "doWork", "    Writing event %lli to %s extension\n", number, extension);
    if (qorlog_get_debug())
        qorlog_debug("doWork", __FILE__, __LINE__,
                     "    Writing %s pixel (chip,x,y) = (%i,%i,%i) to %s extension\n", kind,
                     event.chip, event.x, event.y, extension);
}

/// Copies the phase's events. Returns its flickering pixels in the order of their first events.
std::vector<FlickeringPixel> writeEvents(Run& run, const Phase& phase, PhaseSearch& search,
                                         RowCopier& copier) {
    qorlog_info(1, "doWork", "  Writing output results in %s\n",
                qorfits::fileName(run.output).c_str());
    qorlog_info(3, "doWork",
                run.par.cleanimg ? "  cleanimg=yes: Non-flickering events are written\n"
                                 : "  cleanimg=no: Only flickering events are written\n");
    // Places in found(), in the order in which their pixels first turn up among the events; isMet
    // keeps a pixel from being listed twice.
    std::vector<std::size_t> met;
    std::vector<bool> isMet(search.found().size());
    EventReader reader(run.input, run.columns, phase.middle(), phase.rows);
    reader.forEach([&](const Event& event) {
        if (!phase.holds(event.time)) return;
        const std::optional<std::size_t> pixel = search.findPixel(event);
        // Events outside the ranges of chip, x and y are left out of the output whatever cleanimg
        // says.
        if (!pixel) return;
        const std::optional<std::size_t> place = search.findFlickering(*pixel);
        const bool isFlickering = place && search.found()[*place].countEvent(event, run.columns);
        const bool isOnBorder = event.time == phase.start || event.time == phase.stop;
        // With cleanimg the events that don't flicker pass, without it those that do. The set is
        // asked last, so a border event enters it only when it is really copied: one that is
        // dropped in the first phase can still be kept by the next, and one that was copied isn't
        // copied again.
        if (isFlickering != run.par.cleanimg &&
            (!isOnBorder || run.copiedOnBorders.insert(event.row).second)) {
            logCopy(event, run.par.cleanimg ? "non-flickering" : "flickering", "first",
                    run.nextEvent++);
            copier.copy(event.row);
        }
        // This doesn't depend on isFlickering: an event on a flickering pixel lists that pixel
        // even where countEvent turns the event down.
        if (place && !isMet[*place]) {
            logCopy(event, "flickering", "second", run.nextPixel++);
            isMet[*place] = true;
            met.push_back(*place);
        }
    });
    std::vector<FlickeringPixel> pixels;
    // Copied after the pass, when countEvent has seen all events of the phase, and before the next
    // search.run clears found().
    for (const std::size_t place : met) pixels.push_back(search.found()[place]);
    return pixels;
}

/// What PIXELS gets from a phase.
struct PhaseRecord {
    std::vector<FlickeringPixel> pixels;
    std::vector<std::string> report;
};

std::vector<std::string> reportPhase(const Phase& phase, const std::vector<ChipResult>& results,
                                     const RangedColumn& chip) {
    qorlog_out("doWork", "Phase %i\n", phase.number);
    qorlog_out("doWork", "Start time = %f\n", phase.start);
    qorlog_out("doWork", "Stop time  = %f\n", phase.stop);
    std::vector<std::string> report{"Phase " + std::to_string(phase.number),
                                    "Start time " + std::to_string(phase.start),
                                    "Stop time  " + std::to_string(phase.stop)};
    // The log gets each line whole, while the history gets it in pieces that brokenForHistory
    // makes.
    for (const std::string& line :
         describeResults(results, chip.isUsed() ? chip.name : "CCD", chip.minimum)) {
        qorlog_out("doWork", "%s\n", line.c_str());
        std::ranges::move(brokenForHistory(line), std::back_inserter(report));
    }
    return report;
}

void writePixelsTable(const Run& run, const std::vector<PhaseRecord>& records) {
    const PixelsColumns numbers = addPixelsTable(run.input, run.columns, run.par, run.output);
    fitsfile* const table = qorfits::cfitsio(run.output);
    // CFITSIO calls do nothing once status holds an error, so the first failure survives the loop
    // and one check after it is enough.
    int status = 0;
    for (const auto& [pixels, report] : records) {
        if (!pixels.empty()) writePixels(table, numbers, run.columns, pixels);
        for (const std::string& line : report) fits_write_history(table, line.c_str(), &status);
    }
    if (status != 0) throw std::runtime_error("Unable to write the report to extension PIXELS");
}

// findRows comes first, as it narrows the rows that each later pass over a phase reads. The copier
// must finish before PIXELS is added, since its pending rows belong to the event table. The good
// times come last because finding them moves the input away from EVENTS, whose header PIXELS still
// needs.
void doWork(Run& run) {
    PhaseSearch search(run.input, run.columns, run.par);
    RowCopier copier(run.input, run.output);
    std::vector<PhaseRecord> records;
    findRows(run.input, run.columns, run.phases);
    for (const Phase& phase : run.phases) {
        qorlog_info(2, "doWork", "Phase %i\n", phase.number);
        qorlog_info(3, "doWork", "  Start = %f\n", phase.start);
        qorlog_info(3, "doWork", "  Stop  = %f\n", phase.stop);
        search.run(phase);
        std::vector<FlickeringPixel> pixels = writeEvents(run, phase, search, copier);
        // The report is made here because the next search.run overwrites the results.
        records.push_back(
            {std::move(pixels), reportPhase(phase, search.results(), run.columns.chip)});
    }
    copier.finish();
    writePixelsTable(run, records);
    copyGoodTimes(run.input, run.output);
}

void finalize(Run& run) {
    // Asked before the handles are closed, so that the closing message appears only when both
    // files were there.
    const bool isComplete = run.input && run.output;
    qorfits::close(run.input);
    qorfits::close(run.output);
    if (isComplete) qorlog_out("finalize", "Finished.\n");
}

}  // namespace

int main(int argc, char** argv) {
    // The steps share this by reference, each relying on what the earlier ones put in.
    Run run;
    return zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
