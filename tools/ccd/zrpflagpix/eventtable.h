/// Between the event table, the list of bad-pixel events and the rules for one event.
#pragma once

#include <array>

#include "eventflags.h"
#include "qorfits.h"
#include "qormission.h"

namespace zrpflagpixlib {

/// One row of the event table.
struct EventRow {
    Event event;
    qormission::ProcStatus procStatus;

    // What the list takes over besides.
    int maskAsRead[9] = {};
    double times[3] = {};
    long long counters[3] = {};
    int numbers[18] = {};
    int phasOuter[16] = {}, phasall[25] = {};
};

/// Throws where a column of pixels has another number of them.
void connectEvents(qorfits::FilePtr events, qorfits::Router& table, EventRow& row);
void connectList(qorfits::Router& list, EventRow& row);

/// A column that tells where an event lies.
struct Coordinate {
    const char* column;
    int Event::* value;
    ColumnLimits limits = {};
};
using Coordinates = std::array<Coordinate, 6>;

/// The limits that the table declares, narrowed to the CCDs. Throws where it declares none.
Coordinates readCoordinateLimits(qorfits::FilePtr events);

/// The first coordinate that is null or beyond its limits; null when the event lies on a CCD.
const Coordinate* findIllegal(const Coordinates& coordinates, const Event& event);

/// Sets what copying PHAS_INNER3X3 to PHAS needs to keep nulls null.
void readPhasNulls(qorfits::FilePtr events, FlagSettings& settings);

}  // namespace zrpflagpixlib
