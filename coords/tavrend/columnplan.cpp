/*
 * Works out which columns of the event table a run reads or writes, and readies the table for
 * them. planColumns goes through the systems in question and lists names, modes and addresses
 * within one EventRow; prepareColumns checks the table, adds missing output columns and sets null
 * values; connect then ties the plan to a row router. The calls need that order, so that output
 * columns exist once they are connected. The plan holds bare pointers into the EventRow, whose
 * vectors must therefore keep their size from planning until the last row.
 */
#include "columnplan.h"

#include <algorithm>
#include <limits>

#include "eventconversion.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;

namespace tavrend {
namespace {

class Planner {
public:
    Planner(const Params& par, const TELDEF2& teldef, const Route& route)
        : par_(par), teldef_(teldef), route_(route) {}

    // Coordinates are read at the route's start and written elsewhere; after them comes what the
    // step up from this system needs to tell an event's segment. cells.properties must already be
    // as long as properties, since the addresses of its elements go into the plan.
    void addSystem(int system, const std::vector<std::string>& properties, SystemCells& cells) {
        const bool isStart = system == route_.start;
        const bool startsExact = isStart && par_.startwithfloat;
        if (hasCoordinates(teldef_, system)) {
            const int mode = isStart ? qorfits::readOnly : qorfits::writeOnly;
            const COORDDEF& names = teldef_.systems[system];
            if (!startsExact) {
                add(names.x_column, mode, &cells.x, &cells.xIsNull);
                add(names.y_column, mode, &cells.y, &cells.yIsNull);
            }
            // The sky system's own unrounded columns stay as they are, but must be there.
            const bool isKept =
                isStart && !startsExact && par_.inclfloatskycol && system == teldef_.sky_coordsys;
            // The unrounded columns are planned for a start from them, for sky columns that are
            // kept, and for output systems where writesExact holds. Kept ones are opened as
            // readWrite, which makes findProblem refuse a table without them, whereas a missing
            // writeOnly column would simply be added.
            if (startsExact || isKept || (!isStart && writesExact(par_, teldef_, system))) {
                const int exactMode = isKept ? qorfits::readWrite : mode;
                add(names.x_column + par_.floatcolsuffix, exactMode, &cells.exactX,
                    &cells.exactXIsNull);
                add(names.y_column + par_.floatcolsuffix, exactMode, &cells.exactY,
                    &cells.exactYIsNull);
            }
        }
        // The top system has no step above it, so its number would run past the end of steps and
        // trtypes.
        if (system == std::ssize(teldef_.steps)) return;
        const TRRAWTODET& rawtodet = teldef_.steps[system].rawtodet;
        if (teldef_.trtypes[system] == trRawToDet && !rawtodet.single_segment)
            add(rawtodet.segment_column, qorfits::readOnly, &cells.segment, nullptr);
        // An empty name marks a property that comes from a keyword; its cell has the value already
        // and no column may overwrite it.
        for (size_t i = 0; i < properties.size(); ++i)
            if (!properties[i].empty())
                add(properties[i], qorfits::readOnly, &cells.properties[i], nullptr);
    }
    void add(const std::string& name, int mode, PlannedColumn::Value value, char* isNull) {
        plan_.push_back({name, mode, value, isNull});
    }
    std::vector<PlannedColumn> plan() && { return std::move(plan_); }

private:
    const Params& par_;
    const TELDEF2& teldef_;
    const Route& route_;
    std::vector<PlannedColumn> plan_;
};

// True for pixel columns only. Segments and properties go to int cells, and so get neither the
// integer check nor a null value.
bool isWhole(const PlannedColumn& column) {
    return std::holds_alternative<long long*>(column.value);
}

/// What makes a column useless; "" for none.
std::string findProblem(qorfits::FilePtr events, const PlannedColumn& column) {
    // The first letter is left off so that the messages can put C or c before it.
    const std::string name = "olumn " + column.name;
    if (!qorfits::haveColumn(events, column.name)) {
        if (column.mode == qorfits::writeOnly) return "";
        return column.mode == qorfits::readOnly
                   ? "Input c" + name + " not found in the event extension."
                   : "Could not search for c" + name + " in event extension.";
    }
    const long long repeat = qorfits::columnRepeat(events, column.name);
    if (repeat != 1)
        return "The format of c" + name + " of the input event extension has a repeat count of " +
               std::to_string(repeat) + " instead of the required count of 1.";
    const auto hasType = [type = qorfits::columnType(events, column.name)](const char* letters) {
        return type > 0 && std::string(letters).find(static_cast<char>(type)) != std::string::npos;
    };
    if (isWhole(column) && !hasType("BIJK"))
        return "C" + name +
               " of the input event extension must have an integer format (1B, 1I, 1J, or 1K), but "
               "its format is of a different type.";
    if (std::holds_alternative<double*>(column.value) && !hasType("ED"))
        return "C" + name +
               " of the input event extension must have a floating-point format (1E or 1D), but "
               "its format is of a different type.";
    return "";
}

// Goes through the whole plan before it fails, so that one run reports all unusable columns.
void checkColumns(qorfits::FilePtr events, const std::vector<PlannedColumn>& plan) {
    bool isGood = true;
    for (const PlannedColumn& column : plan) {
        const std::string problem = findProblem(events, column);
        if (problem.empty()) continue;
        logError() << problem << std::endl;
        isGood = false;
    }
    if (!isGood)
        fail(
            "There were problems finding, creating, or using the necessary columns in the event "
            "extension.");
}

// Runs after checkColumns, so a column that is missing here is one that is only written. The
// pointers in added stay valid because the plan doesn't change meanwhile.
void addMissingColumns(qorfits::FilePtr events, const std::vector<PlannedColumn>& plan) {
    std::vector<const PlannedColumn*> added;
    for (const PlannedColumn& column : plan) {
        if (qorfits::haveColumn(events, column.name)) continue;
        logInfo(3) << "Output column " << column.name
                   << " not found in the event extension. Adding that column." << std::endl;
        qorfits::insertColAfter(events, column.name, isWhole(column) ? "1J" : "1D", "");
        added.push_back(&column);
    }
    for (const PlannedColumn* column : added)
        qorfits::setTDisp(events, column->name, isWhole(*column) ? "I5" : "F14.8");
}

/// The null value of a type of whole numbers, as it is stored, and what it may be.
struct NullChoice {
    int type;  ///< CFITSIO's
    long value;
    long long lowest, highest;
};

// Stored has the range of the cells on disk, which is why unsigned kinds use signed types: FITS
// keeps an unsigned short as a signed one with an offset of 32768, and a signed byte as an
// unsigned one with an offset of -128.
template <typename Stored>
NullChoice choice(int type, long value) {
    return {type, value, std::numeric_limits<Stored>::min(), std::numeric_limits<Stored>::max()};
}

/// Throws for a column whose scale makes real numbers of whole ones.
NullChoice chooseNull(qorfits::FilePtr events, const std::string& column, const NullValues& nulls) {
    const int number = qorfits::name2Num(events, column);
    fitsfile* const fits = qorfits::cfitsio(events);
    int type = 0, storedType = 0, status = 0;
    // The equivalent type allows for the column's scale and offset; the one fetched next is the
    // bare type on disk.
    fits_get_eqcoltype(fits, number, &type, nullptr, nullptr, &status);
    fits_get_coltype(fits, number, &storedType, nullptr, nullptr, &status);
    const NullChoice choices[] = {
        choice<unsigned char>(TBYTE, nulls.unsignedByte),
        choice<unsigned char>(TSBYTE, nulls.signedByte),
        choice<short>(TSHORT, nulls.short16),
        choice<short>(TUSHORT, nulls.unsignedShort),
        choice<int>(TINT, nulls.int32),
        choice<int>(TLONG, nulls.int32),
        choice<int>(TUINT, nulls.unsignedInt),
        choice<int>(TULONG, nulls.unsignedInt),
        choice<long long>(TLONGLONG, nulls.int64),
    };
    const NullChoice* const found = std::ranges::find(choices, type, &NullChoice::type);
    if (found == std::end(choices))
        fail("Column " + column +
             " of the input event extension must have an integer equivalent type, but does not.");
    // With an offset the values may need a wider type than the one that has to hold the null.
    const NullChoice* const stored = std::ranges::find(choices, storedType, &NullChoice::type);
    // Equal upper limits mean equal width on disk. A 1I column with offset 32768 is TUSHORT over
    // TSHORT, both up to 32767 here, and gets unsignedShort. With offset 100000 it counts as
    // TLONG, whose limit 2147483647 isn't 32767, so the choice for TSHORT is used.
    return found->highest == stored->highest ? *found : *stored;
}

// A null value that the column already has is kept, though chooseNull still checks the type first.
// A new one has to fit the cells: 40000 for a 1I column exceeds 32767 and ends the run before its
// TNULL is written.
void giveNullValue(qorfits::FilePtr events, const std::string& column, const NullValues& nulls) {
    const auto [type, value, lowest, highest] = chooseNull(events, column, nulls);
    long long existing = 0;
    if (qorfits::columnNull(events, column, existing)) return;
    if (value < lowest || value > highest)
        fail("Attempt to set null value " + std::to_string(value) + " for typecode " +
             std::to_string(type) + ", of column " + column + ".");
    const std::string key = "TNULL" + std::to_string(qorfits::name2Num(events, column));
    int status = 0;
    fits_update_key_lng(qorfits::cfitsio(events), key.c_str(), value, "Null value for this column",
                        &status);
    if (status != 0) fail("Could not insert the " + key + " keyword into the events extension.");
    logInfo(3) << "Set null value keyword " << key << " = " << value << " in the event extension."
               << std::endl;
}

}  // namespace

bool writesExact(const Params& par, const TELDEF2& teldef, int system) {
    return par.inclfloatcol || (par.inclfloatskycol && system == teldef.sky_coordsys);
}

std::vector<PlannedColumn> planColumns(const Params& par, const TELDEF2& teldef, const Route& route,
                                       const std::vector<std::vector<std::string>>& properties,
                                       bool usesTime, EventRow& event) {
    int first = route.lowest(), last = route.highest();
    // With blankcol the plan reaches past the route's end, to the top or down to 0. No step fills
    // those cells, so they are written as null: in a chain of systems 0 to 4, a run from 1 to 3
    // plans 1 to 4.
    if (par.blankcol && route.way() == coordchain::Way::up)
        last = static_cast<int>(teldef.steps.size());
    if (par.blankcol && route.way() == coordchain::Way::down) first = 0;
    logInfo(2) << "Minimum system number = " << first << "; maximum system number = " << last << "."
               << std::endl;
    Planner planner(par, teldef, route);
    if (usesTime) planner.add(par.timecol, qorfits::readOnly, &event.time, &event.timeIsNull);
    for (int system = first; system <= last; ++system)
        planner.addSystem(system, properties[system], event.systems[system]);
    return std::move(planner).plan();
}

// The checks come first, so that a table with an unusable column gets no new ones. Null values
// come last because added columns need them too.
void prepareColumns(qorfits::FilePtr events, const std::vector<PlannedColumn>& plan,
                    const NullValues& nulls) {
    checkColumns(events, plan);
    addMissingColumns(events, plan);
    for (const PlannedColumn& column : plan)
        if (isWhole(column)) giveNullValue(events, column.name, nulls);
}

// Columns without a null mark are those of segments and properties; their undefined cells read as
// -1.
void connect(qorfits::Router& row, const std::vector<PlannedColumn>& plan) {
    constexpr int nowhere = -1;  // no definition has such a segment or property
    for (const PlannedColumn& column : plan)
        std::visit(
            [&](auto* value) {
                row.connectScalar(
                    column.mode, column.name, *value,
                    column.isNull ? qorfits::NullMark(column.isNull) : qorfits::ifNull(nowhere));
            },
            column.value);
}

}  // namespace tavrend
