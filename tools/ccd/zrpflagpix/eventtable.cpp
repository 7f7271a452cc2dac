/*
 * Ties the columns of two tables to one EventRow, so that a row read from the event table can be
 * written to the list without being copied field by field. Both go through connect and differ in
 * the access modes and in the array behind PHAS_MASK. The other functions read from the header
 * what the rules for one event rely on: the limits that findIllegal tests before a pixel is looked
 * up, and the nulls needed when PHAS is filled from PHAS_INNER3X3.
 */
#include "eventtable.h"

#include <algorithm>

#include "libqorfits_1.0/columnlength.h"
#include "libqorlog_1.0/report.h"
#include "statuscolumn.h"

using qorlog::fail;
using qorlog::logDebug;

namespace zrpflagpixlib {
namespace {

// Name i belongs to element i of EventRow::times, and likewise for the two lists below with
// counters and numbers. A new name needs a longer array there.
constexpr const char* timeColumns[] = {"TIME", "S_TIME5X5", "S_TIME"};
constexpr const char* counterColumns[] = {"L32TI", "L32TI5X5", "SEQSTARTTIME"};
constexpr const char* numberColumns[] = {"ADU_CNT",
                                         "ADU_CNT5X5",
                                         "CATEGORY",
                                         "CATEGORY5X5",
                                         "EVENTNUMBER",
                                         "EVENTNUMBER5X5",
                                         "ADCAVE",
                                         "P_OUTER_MOST",
                                         "SUM_OUTER_MOST",
                                         "DETX",
                                         "DETY",
                                         "FOCX",
                                         "FOCY",
                                         "X",
                                         "Y",
                                         "PHA",
                                         "PI",
                                         "GRADE"};

// Both arrays share the parameter count, so a list of names that is longer or shorter than its
// fields doesn't compile.
template <typename Value, int count>
void connectScalars(qorfits::Router& table, int mode, const char* const (&columns)[count],
                    Value (&values)[count]) {
    for (int i = 0; i < count; ++i) table.connectScalar(mode, columns[i], values[i]);
}

// The length comes from the field, not from the table; connectEvents therefore compares the two
// before it connects anything.
template <int count>
void connectArray(qorfits::Router& table, int mode, const char* column, int (&values)[count]) {
    table.connectFixedLengthArray(mode, column, values, nullptr, count);
}

/// mode is for the columns that flagging leaves alone, changeMode for those that it may change.
void connect(qorfits::Router& table, int mode, int changeMode, EventRow& row) {
    Event& event = row.event;
    connectScalars(table, mode, timeColumns, row.times);
    connectScalars(table, mode, counterColumns, row.counters);
    connectScalars(table, mode, numberColumns, row.numbers);
    table.connectScalar(mode, "CCD_ID", event.ccdid);
    table.connectScalar(mode, "SEGMENT", event.segment);
    table.connectScalar(mode, "READNODE", event.readnode);
    table.connectScalar(mode, "RAWX", event.rawx);
    table.connectScalar(mode, "RAWY", event.rawy);
    table.connectScalar(mode, "ACTX", event.actx);
    table.connectScalar(mode, "ACTY", event.acty);
    connectArray(table, mode, "PHAS_INNER3X3", event.phasInner);
    connectArray(table, mode, "PHAS_OUTER5X5", row.phasOuter);
    connectArray(table, mode, "PHASALL", row.phasall);
    // PHAS and the status are the columns here that flagEvent may change, so the event table must
    // take them back, while the rest is only read from it.
    connectArray(table, changeMode, "PHAS", event.phas);
    row.procStatus.connect(table, mode);
    ccdstatus::connectStatus(table, changeMode, event.status);
}

// For columns that can't do without a null value. Where a missing TNULL is acceptable,
// readPhasNulls asks columnNull itself.
long long nullOf(qorfits::FilePtr events, const std::string& column) {
    long long null = 0;
    if (!qorfits::columnNull(events, column, null)) fail(column + " column lacks TNULL");
    return null;
}

void readRange(qorfits::FilePtr events, Coordinate& coordinate) {
    ColumnLimits& limits = coordinate.limits;
    if (!qorfits::columnRange(events, coordinate.column, limits.lowest, limits.highest))
        fail("Failed to get TLMIN or TLMAX in column " + std::string(coordinate.column));
}

// Keeps the overlap of both ranges: a declared 0 to 700 narrowed to 1 to 640 becomes 1 to 640, a
// declared 10 to 600 stays. Without any overlap lowest ends up above highest, and allow turns
// every value down.
void narrow(ColumnLimits& limits, long long lowest, long long highest) {
    limits.lowest = std::max(limits.lowest, lowest);
    limits.highest = std::min(limits.highest, highest);
}

}  // namespace

void connectEvents(qorfits::FilePtr events, qorfits::Router& table, EventRow& row) {
    const std::pair<const char*, int> arrays[] = {{"PHAS_INNER3X3", 9},
                                                  {"PHAS_OUTER5X5", 16},
                                                  {"PHAS", 9},
                                                  {"PHASALL", 25},
                                                  {"PHAS_MASK", 9}};
    for (const auto& [column, length] : arrays) qorfits::checkLength(events, column, length);
    connect(table, qorfits::readOnly, qorfits::readWrite, row);
    // Connected apart from the others because the list takes its PHAS_MASK from another array.
    connectArray(table, qorfits::readWrite, "PHAS_MASK", row.event.phasMask);
}

// The list gets PHAS_MASK as it was read, from maskAsRead, but PHAS and the status as they stand
// in the row when it is written, that is, after flagging.
void connectList(qorfits::Router& list, EventRow& row) {
    connect(list, qorfits::writeOnly, qorfits::writeOnly, row);
    connectArray(list, qorfits::writeOnly, "PHAS_MASK", row.maskAsRead);
}

Coordinates readCoordinateLimits(qorfits::FilePtr events) {
    // The order matters twice: the narrowing below picks CCD_ID, ACTX and ACTY by index, and
    // findIllegal reports the first entry that fails.
    Coordinates coordinates{{{"CCD_ID", &Event::ccdid},
                             {"ACTX", &Event::actx},
                             {"ACTY", &Event::acty},
                             {"RAWX", &Event::rawx},
                             {"RAWY", &Event::rawy},
                             {"SEGMENT", &Event::segment}}};
    // A loop of its own, so that a missing TNULL in any of the columns is reported before a
    // missing range.
    for (Coordinate& coordinate : coordinates)
        coordinate.limits.null = nullOf(events, coordinate.column);
    for (Coordinate& coordinate : coordinates) {
        readRange(events, coordinate);
        const ColumnLimits& limits = coordinate.limits;
        logDebug() << coordinate.column << " MIN: " << limits.lowest << " MAX: " << limits.highest
                   << " NULL: " << limits.null << std::endl;
    }
    // PixelStatusMap::at doesn't check its arguments, so whatever the header declares, CCD_ID must
    // stay within 0 to 3 and ACTX and ACTY within 1 to 640. RAWX, RAWY and SEGMENT index nothing
    // in the map and keep their declared limits. The log above shows the limits before this step.
    narrow(coordinates[0].limits, 0, ccdCount - 1);
    narrow(coordinates[1].limits, 1, ccdSize);
    narrow(coordinates[2].limits, 1, ccdSize);
    return coordinates;
}

// The result points into coordinates and is valid only as long as that array.
const Coordinate* findIllegal(const Coordinates& coordinates, const Event& event) {
    const auto found = std::ranges::find_if(coordinates, [&](const Coordinate& coordinate) {
        return !coordinate.limits.allow(event.*coordinate.value);
    });
    return found == coordinates.end() ? nullptr : &*found;
}

// PHAS must declare a null. Without one for PHAS_INNER3X3, innerNull stays empty and equals no
// value, so copying takes all values over unchanged.
void readPhasNulls(qorfits::FilePtr events, FlagSettings& settings) {
    settings.phasNull = static_cast<int>(nullOf(events, "PHAS"));
    long long innerNull = 0;
    if (qorfits::columnNull(events, "PHAS_INNER3X3", innerNull)) settings.innerNull = innerNull;
}

}  // namespace zrpflagpixlib
