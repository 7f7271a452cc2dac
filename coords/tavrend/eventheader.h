/// What the header of an event table tells about its events.
#pragma once

#include <string>
#include <vector>

#include "eventrow.h"
#include "qorfits.h"
#include "route.h"
#include "windowoffsets.h"

namespace tavrend {

/// The events of a run's output.
struct EventTable {
    qorfits::FilePtr file = nullptr;
    std::string input;  ///< the file that they came from, for messages

    operator qorfits::FilePtr() const { return file; }
};

/// "" when the keyword is missing.
std::string readName(const EventTable& events, const std::string& key);

/// The first of the keywords that is there, as for the nominal pointing. Throws without one.
double readFirst(const EventTable& events, const std::vector<std::string>& keys);

/// The MJD from which the events' times count; reason says what it is needed for.
double readReferenceDate(const EventTable& events, const std::string& reason);
/// The MJD of the observation's start.
double readObservationDate(const EventTable& events);

/// What tells the events' segments for one MULTISEG step.
struct Multisegment {
    WindowOffsets xWindow, yWindow;
    std::vector<std::string> columns;  ///< of the properties; "" for one that is a keyword
};
/// The properties that are keywords go into the cells.
Multisegment readMultisegment(const EventTable& events, const TELDEF2& teldef, const Route& route,
                              int system, SystemCells& cells);

}  // namespace tavrend
