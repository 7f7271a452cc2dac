/*
 * Checks and orders the event files before their events are grouped, and watches the order of the
 * events as they are read. examineEventFiles drops files without rows and compares the rest with
 * the first one kept; sortByTime then refuses overlaps and sorts what is left. A TimeSpan is told
 * of each file by beginFile and of each event by include, and keeps the overall first and last
 * time.
 */
#include "eventfiles.h"

#include <algorithm>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/formatted.h"

using qorfits::OpenFile;
using qorlog::fail;
using qorlog::logInfo;

namespace gaingroups {
namespace {

Instrument readInstrument(qorfits::FilePtr events) {
    const auto keyword = [&](const char* key) {
        // In upper case, so that files differing only in case still match.
        return qorgen::strtoupper(qorfits::getKeyValStr(events, key));
    };
    return {keyword("TELESCOP"), keyword("INSTRUME"), keyword("DETNAM")};
}

void requireColumns(qorfits::FilePtr events, const std::string& name,
                    const std::vector<std::string>& columns) {
    // All missing columns are gathered first, so that one message names them all.
    std::string missing;
    for (const std::string& column : columns) {
        if (qorfits::haveColumn(events, column)) continue;
        logInfo(3) << "input file, " << name << ", missing " << column << " column" << std::endl;
        missing += " " + column;
    }
    if (!missing.empty())
        fail("Input file, " + name + ", missing columns... stopping program. Missing:" + missing);
}

}  // namespace

void TimeSpan::beginFile(const std::string& name) {
    file_ = "Event file " + name;
    // Forgets the last times of the file before, while first and last go on over all files.
    orders_.clear();
}

void TimeSpan::include(const qorgain::EventData& event, const std::source_location& where) {
    // With good times all events share queue 0. Without them, an event at 5 s with split value 0
    // may be followed by one at 3 s with split value 1, as each value has its own order.
    const int queue = hasGoodTimes_ ? 0 : event.splitValue;
    // Makes a checker only for a queue's first event; later ones meet the checker that remembers
    // the time before. It comes before the span is widened, so a refused event leaves first and
    // last alone.
    orders_.try_emplace(queue, file_).first->second.check(event.time, where);
    first = first < 0 ? event.time : std::min(first, event.time);
    last = std::max(last, event.time);
}

qorfits::FilePtr openEvents(const std::string& name) {
    qorfits::FilePtr events = nullptr;
    qorfits::open(name, "", &events);
    qorfits::selectTable(events, "EVENTS");
    return events;
}

std::vector<EventFile> examineEventFiles(const qorfits::ListStringType& names,
                                         const std::vector<std::string>& columns,
                                         Instrument& instrument) {
    std::vector<EventFile> files;
    for (const std::string& name : names) {
        const OpenFile events(openEvents(name));
        // Comes before the checks, so an empty file may lack columns or name another instrument.
        if (qorfits::numRows(events) == 0) continue;
        const Instrument found = readInstrument(events);
        if (files.empty()) instrument = found;
        if (found != instrument)
            fail("Mismatch of TELESCOP, INSTRUME, & DETNAM between input files");
        requireColumns(events, name, columns);
        keywordcheck::requireTimes(events, name);
        // The current file isn't in the list yet, so files[0] is an earlier one, opened again for
        // its epoch.
        if (!files.empty())
            keywordcheck::requireSameEpoch(OpenFile(openEvents(files[0].name)), events);
        files.push_back(
            {name,
             {qorfits::getKeyValDbl(events, "TSTART"), qorfits::getKeyValDbl(events, "TSTOP")}});
    }
    if (files.empty()) fail("all input FITS tables contain no rows; tool cannot continue");
    return files;
}

void sortByTime(std::vector<EventFile>& files) {
    std::string overlap;
    const auto describe = [](const EventFile& file) {
        return text::formatted("%s (TSTART %.15g, TSTOP %.15g)", file.name.c_str(),
                               file.times.start, file.times.stop);
    };
    for (size_t i = 0; i < files.size(); ++i) {
        // Takes each pair once. Every overlap is logged, but the error names the last pair found.
        // The numbers logged are places in the list as given, so sorting has to wait.
        for (size_t j = 0; j < i; ++j) {
            if (!meet(files[i].times, files[j].times)) continue;
            logInfo(2) << "Illegal: files " << i << " and " << j << " overlap in time."
                       << std::endl;
            overlap = describe(files[j]) + " and " + describe(files[i]);
        }
    }
    logInfo(3) << "File list has been sorted." << std::endl;
    if (!overlap.empty())
        fail("Overlapping files found... stopping program. Overlapping: " + overlap);
    // Files that share even one moment were refused above, so no two starts are equal and the
    // order is unique.
    std::ranges::sort(files, {}, [](const EventFile& file) { return file.times.start; });

    logInfo(3) << std::endl;
    logInfo(3) << "After sorting, following files will be processed in order: " << std::endl;
    for (const EventFile& file : files) logInfo(3) << "  " << file.name << std::endl;
    logInfo(3) << std::endl;
}

void compareEpochs(const std::string& events, const std::string& gtifile) {
    keywordcheck::requireSameEpoch(OpenFile(openEvents(events)), gtifile);
}

void copyObservation(const std::string& name, const std::vector<std::string>& tables,
                     qorfits::FilePtr output) {
    const OpenFile events(openEvents(name));
    for (const std::string& table : tables) {
        // The keywords go to the table at which the output stands, so it must be moved first.
        qorfits::move(output, table);
        qormission::keyword::copyAllKeywords(events, output, qormission::keyword::events);
    }
}

}  // namespace gaingroups
