#pragma once

#include <map>
#include <source_location>
#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "keywordcheck/keywordcheck.h"
#include "qorfits.h"
#include "qorgain.h"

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

/// Sees to it that events come in the order in which they are grouped.
class TimeSpan {
public:
    /// With good times, which all events are held against in turn, they must be in time order.
    /// Otherwise only those of the same split value are grouped together.
    explicit TimeSpan(bool hasGoodTimes) : hasGoodTimes_(hasGoodTimes) {}

    /// The last events of one file may be a little later than the first ones of the next.
    void beginFile(const std::string& name);
    /// Throws in the caller's name when the event is earlier than the one before.
    void include(const qorgain::EventData& event,
                 const std::source_location& where = std::source_location::current());

    double first = -1, last = 0;  ///< s; the earliest and the latest time, if there is any

private:
    const bool hasGoodTimes_;
    std::string file_;
    std::map<int, keywordcheck::TimeOrder> orders_;
};

/// Opens a file at the table that its name selects, else at EVENTS.
qorfits::FilePtr openEvents(const std::string& name);

/// The files that have rows. Throws when there are none, when one lacks a column, or when they come
/// from different instruments, whose keywords go to instrument, or count from different dates.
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
