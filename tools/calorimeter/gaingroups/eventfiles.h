#pragma once

#include <source_location>
#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "keywordcheck/keywordcheck.h"
#include "qorfits.h"

namespace gaingroups {

/// Where the events come from; all input files must agree.
struct Instrument {
    std::string telescope = "N/A", instrument = "N/A", detector = "N/A";
    bool operator==(const Instrument&) const = default;
};

struct EventFile {
    std::string name;
    intervals::Interval times;  ///< from TSTART to TSTOP, s
};

/// TSTART and TSTOP of the output: the first and the latest time seen, -1 and 0 when there was
/// none.
struct TimeSpan {
    double first = -1, last = 0;
    keywordcheck::TimeOrder order{"Event file"};
    /// Throws in the caller's name when the time is earlier than the one before.
    void include(double time, std::source_location where = std::source_location::current()) {
        order.check(time, where);
        if (first < 0) first = time;
        last = time;
    }
};

/// Opens a file at the table that its name selects, else at EVENTS.
qorfits::FilePtr openEvents(const std::string& name);

/// The files that have rows. Throws when there are none, when one lacks a column, or when they come
/// from different instruments, whose keywords go to instrument.
std::vector<EventFile> examineEventFiles(const qorfits::ListStringType& names,
                                         const std::vector<std::string>& columns,
                                         Instrument& instrument);

/// Puts the files in the order of their start; throws when two overlap, also by a single moment.
void sortByTime(std::vector<EventFile>& files);

/// Throws when the times of a GTI file can't be compared with those of an event file.
void compareEpochs(const std::string& events, const std::string& gtifile);

/// Copies what a file says of its observation into tables of the output, which ends on the last
/// one.
void copyObservation(const std::string& name, const std::vector<std::string>& tables,
                     qorfits::FilePtr output);

}  // namespace gaingroups
