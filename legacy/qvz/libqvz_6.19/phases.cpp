/*
 * Supplies the phase windows, epoch and period for phase filtering, and writes them to a window
 * file. gphaseinfo_ decides where the windows come from: a typed list goes before a file, and
 * without both the whole phase is used. Files hold days and callers hold seconds, so rphasefile_
 * and wrtphasefile_ convert at the border. An unreadable phase file stops the program, while a
 * failure to write one is only reported.
 */
#include "phases.h"

#include <cstdio>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "arithmetic/day.h"
#include "blocks.h"
#include "cfaces/cfaces.h"
#include "inputs.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "outputfiles/outputfiles.h"
#include "ranges.h"
#include "ranges/ranges.h"
#include "reports.h"

namespace qvz {
namespace {

constexpr std::size_t mostWindows = 128;
/// Files of windows count their days from here.
constexpr double firstDay = 40000;

struct Phases {
    double epoch = 0, period = 0;  ///< as the file has them, in days
    Intervals windows;
};

/// Nothing when the file lacks something.
std::optional<Phases> readPhases(const std::string& name) {
    NumberFile file(name);
    Phases phases;
    // A missing record becomes -1. Loops over such a count don't run, and the check further down
    // rejects it.
    const auto readCount = [&] { return file.nextRecord(1).value_or(std::vector{-1.0})[0]; };
    if (!file.nextRecord(1)) return std::nullopt;
    const double timeWindows = readCount();
    // Time windows are read only to get past them.
    for (double i = 0; i < timeWindows; ++i)
        if (!file.nextRecord(3)) return std::nullopt;
    const double count = readCount();
    const auto ephemeris = file.nextRecord(2);
    // More than 128 windows are refused as a whole, not cut off.
    if (timeWindows < 0 || count < 0 || count > mostWindows || !ephemeris) return std::nullopt;
    phases.epoch = (*ephemeris)[0];
    phases.period = (*ephemeris)[1];
    for (double i = 0; i < count; ++i) {
        const auto window = file.nextRecord(3);
        if (!window) return std::nullopt;
        // The third number of the row isn't used.
        phases.windows.push_back({(*window)[0], (*window)[1]});
    }
    return phases;
}

Phases requirePhases(const std::string& name) {
    const auto phases = readPhases(name);
    if (!phases) {
        jyv::error("The phase file is missing or incomplete: " + name);
        // stop must not return, since the next step takes the value out of the empty optional.
        stop({"Cannot continue.... Aborting"});
    }
    return *phases;
}

std::string onlyName(const std::string& list) {
    const auto names = quvels::parseNames(list).names;
    // This also holds for an empty list, which then yields an empty name.
    if (names.size() != 1)
        echo({"Error only one PHASEFILE can be processed", "Proceeding using the first one only!"});
    if (names.size() > 100) echo({" Only 1 (one) phasefil can be processed."});
    return names.empty() ? "" : names[0];
}

// --- Output ---

void writeSeries(std::ostream& file, int series) {
    // The number in front tells how many rows follow the title: none for the intensities, one for
    // the exposures, written right after it.
    const auto title = [&](int count, const char* what, const char* end) {
        file << formatted("%5d %s%5d %s\n", count, what, series, end);
    };
    const char* intensities = ": min  max (c/s)         max   10";
    const char* exposures = ": min  max (0->50)       max    1";
    title(0, "Ints. Wind. for Orig. Bins in Series ", intensities);
    title(0, "Ints. Wind. for New Bins in Series ", intensities);
    title(0, "Ints. Wind. for Intervals in Series ", intensities);
    title(1, "Exps. Wind. for Orig. Bins in Series ", exposures);
    file << " 0.25 50.0 1\n";
    title(1, "Exps. Wind. for New Bins in Series ", exposures);
    file << " 0.01 50.0 1\n";
    file << " 1 " << series << "\n 0.5 50.0 1\n";
}

void writeWindows(std::ostream& file, const Phases& phases) {
    // Every series adds three exposure windows to the total, so two phase windows make 2 + 4 * 3 =
    // 14.
    constexpr int seriesCount = 4, perSeries = 3;
    const int count = static_cast<int>(phases.windows.size());
    // The records up to the phase windows keep the order in which readPhases takes them. 17 digits
    // bring back the same doubles.
    file << formatted("%5d  Windows in this < Tumvel Window File >\n",
                      count + seriesCount * perSeries)
         << " 0 Time Wind.: start       stop  (days)\n"
         << formatted(
                "%5d Phase Wind.: epoch  period  (days)/ start stop (0-> 1) phases    "
                "max   10\n",
                count)
         << formatted(" %.17g %.17g\n", phases.epoch, phases.period);
    for (int i = 0; i < count; ++i)
        file << formatted(" %.17g %.17g %d\n", phases.windows[i].start, phases.windows[i].stop,
                          i + 1);
    for (int series = 1; series <= seriesCount; ++series) writeSeries(file, series);
}

// The name is the parameter outroot, without blanks at its end, plus "_phase.fil". If the
// parameter can't be had, the program stops.
std::string outputName() {
    try {
        return zwutils::madeUpName(std::string(jyv::trimmedEnd(vuq::queryText("outroot"))) +
                                   "_phase.fil");
    } catch (const std::exception& error) {
        jyv::error(std::string("could not get OUTROOT prefix parameter: ") + error.what());
        jyv::stop();
    }
}

void writeFile(std::string name, const Phases& phases) {
    const bool mayReplace = quvels::mayReplace(name);
    zwutils::OutputDraft draft(name, mayReplace);
    std::ofstream file(draft.path());
    writeWindows(file, phases);
    // Closing flushes the buffer, so the test after it also catches late write errors, as well as
    // a file that never opened. Only then may the draft take its name.
    file.close();
    if (!file) throw std::runtime_error("The output " + name + " can't be written");
    draft.finish();
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void gphaseinfo_(const void*, const void*, const double* mjdRef, const int* mjdRefInteger,
                 double* epoch, double* period, const char* ranges, const void*, const char* file,
                 double* starts, double* stops, const int* offset1, const int* offset2, int* count,
                 int rangesLength, int fileLength) {
    const std::string list = fromPadded(ranges, rangesLength), files = fromPadded(file, fileLength);
    // The windows go behind entries that are already there: offsets 2 and 3 put the first one at
    // index 5.
    starts += *offset1 + *offset2;
    stops += *offset1 + *offset2;
    // A shared flag, set anew by each call, that tells whether phases were asked for.
    genphase_ = qvz::isGiven(list) || qvz::isGiven(files);
    // One window from 0 to 1 lets every phase pass. Here, as with a typed list, epoch and period
    // keep what the caller put there.
    if (!genphase_) return qvz::deliver({{0, 1}}, starts, stops, count);
    qvz::echo({" ", "Phase filtering can cause problems!!!"});
    if (qvz::isGiven(list)) {
        qvz::deliver(qvz::parseRanges(list, 1), starts, stops, count);
        return qvz::echo(
            {"We are working on this. The problem is", "the excessive number of GTIs that may be",
             "created. This will be fixed in the next", "version. Output DATA is correct."});
    }
    qvz::echo({"We are working on this."});
    const std::string name = qvz::onlyName(files);
    rphasefile_(name.c_str(), mjdRef, mjdRefInteger, epoch, period, count, starts, stops,
                static_cast<int>(name.size()));
}

void rphasefile_(const char* file, const double* mjdRef, const int* mjdRefInteger, double* epoch,
                 double* period, int* count, double* starts, double* stops, int fileLength) {
    // The file's epoch counts from day 40000, and the result is in seconds from the reference
    // date. Epoch 10000.5 with reference 50000 gives half a day, 43200 s.
    const qvz::Phases phases = qvz::requirePhases(fromPadded(file, fileLength));
    *epoch = (phases.epoch + qvz::firstDay - (*mjdRefInteger + *mjdRef)) * day::seconds;
    *period = phases.period * day::seconds;
    qvz::deliver(phases.windows, starts, stops, count);
}

void wrtphasefile_(const double* epoch, const double* period, const int* count,
                   const double* starts, const double* stops) {
    // Takes the epoch as seconds from day 0, with no reference date involved: 4320043200 s are
    // 50000.5 days and are written as 10000.5. An epoch from rphasefile_ is relative to its
    // reference instead.
    qvz::Phases phases{*epoch / day::seconds - qvz::firstDay, *period / day::seconds, {}};
    for (int i = 0; i < *count; ++i) phases.windows.push_back({starts[i], stops[i]});
    const std::string name = qvz::outputName();
    qvz::echo({" ", "Output PHASE_FILE has the name:", name, " ", std::string(40, '%')});
    std::printf(" EPHEM and Period are  %.17g %.17g\n", *epoch, *period);
    for (int i = 0; i < *count; ++i)
        std::printf(" PHases are  %d %.17g %.17g\n", i + 1, starts[i], stops[i]);
    // A failed write isn't passed on to the caller, who can continue without the file.
    try {
        qvz::writeFile(name, phases);
    } catch (const std::runtime_error& error) {
        qvz::echo(
            {" ", "Could not create PHASE file!", "No file will be written.", "Returning..."});
        jyv::error(error.what());
    }
}
