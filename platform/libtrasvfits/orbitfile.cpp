/*
 * Answers where the satellite is, or how it moves, at a given time, from a table with one row a
 * time. Opening a handle chooses units and a row test by the table's form, then keeps the accepted
 * rows in a TimedTable. A look-up moves that table to the wanted time, takes a vector from the
 * rows before and after, and turns from the one to the other. The handle owns the table, so it
 * must be closed with closeGenOrbFile.
 */
#include "orbitfile.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "attempt.h"
#include "orbitmotion.h"
#include "timedtable.h"
#include "zwutils.h"

using trasvfits::TimedRow;
using vector3::Vector;

namespace {
Vector vectorOf(const TimedRow& row) { return vector3::fromArray(row.values.data()); }

/// No planet is that far away; what is farther comes of a damaged row.
constexpr double farthest = 1e10;  // km

// A NaN component makes the length NaN, and both comparisons are then false. The lower bound also
// keeps zero vectors away from turnBetween, which divides by the length.
bool hasVector(const TimedRow& row) {
    const double size = length(vectorOf(row));
    return size > 0 && size < farthest;
}

// propagate takes roots of 1 / axis and 1 - eccentricity squared, so both must be in range here.
// The last test covers the four angles.
bool hasElements(const TimedRow& row) {
    return row.values[0] > 0 && row.values[0] < farthest && row.values[1] >= 0 &&
           row.values[1] < 1 &&
           std::ranges::all_of(row.values, [](double value) { return std::isfinite(value); });
}

/// In which units the columns are wanted, for each form from ORBIT_POSITION_COMPONENTS on.
const std::vector<const char*> unitsOfForms[] = {{"km", "km", "km"},
                                                 {"km"},
                                                 {"km/s", "km/s", "km/s"},
                                                 {"km/s"},
                                                 {"km", "", "deg", "deg", "deg", "deg"}};

std::vector<trasvfits::TimedColumn> columnsOf(int form, const char* const* names) {
    // Form 3 is entry 0 of unitsOfForms and form 7 is entry 4; another number would index outside
    // the array.
    if (form < ORBIT_POSITION_COMPONENTS || form > ORBIT_KEPLERIAN)
        throw std::runtime_error("there is no form " + std::to_string(form) + " of orbit files");
    std::vector<trasvfits::TimedColumn> columns;
    for (const char* unit : unitsOfForms[form - ORBIT_POSITION_COMPONENTS])
        columns.push_back({*names++, unit});
    return columns;
}

double readMjdref(qorfits::FilePtr file) {
    int status = 0;
    const double mjdref = ZWget_frac_time(qorfits::cfitsio(file), "MJDREF", &status);
    if (status)
        throw std::runtime_error(qorfits::fileName(file) +
                                 ": the orbit table has no keyword MJDREF or MJDREFI and MJDREFF");
    return mjdref;
}
}  // namespace

struct OrbitTable {
    OrbitTable(const std::string& name, const std::string& extension, const char* const* columns,
               int dataForm)
        : form(dataForm),
          rows(name, extension, columnsOf(form, columns), form == ORBIT_KEPLERIAN ? 6 : 3,
               form == ORBIT_KEPLERIAN ? hasElements : hasVector) {}

    // For vectors the two flags must agree: form 3 asked for a position compares false with false
    // and tells it.
    bool tells(bool velocity) const {
        if (form == ORBIT_KEPLERIAN) return true;
        return velocity == (form == ORBIT_VELOCITY_COMPONENTS || form == ORBIT_VELOCITY_VECTOR);
    }

    /// The data of one row, carried on to another time where its form allows.
    Vector vectorAt(const TimedRow& row, bool wantsVelocity, double time) const {
        if (form != ORBIT_KEPLERIAN) return vectorOf(row);
        const auto& [axis, eccentricity, inclination, node, perigee, anomaly] = row.values;
        // The difference is negative for the row after the wanted time, whose ellipse is thus
        // followed backwards.
        const trasvfits::OrbitState state = trasvfits::propagate(
            {axis, eccentricity, inclination, node, perigee, anomaly}, time - row.time);
        return wantsVelocity ? state.velocity : state.position;
    }

    // Must stay declared before rows: members are initialised in this order, and the initialiser
    // of rows reads form.
    int form;
    trasvfits::TimedTable rows;
};

namespace {
std::optional<Vector> find(GENORBFILE* orbit, bool velocity, double time) {
    // The null test comes first because the others dereference the handle. A NaN time fails the
    // range test.
    if (!orbit || !orbit->table->tells(velocity) || !isTimeWithinGenOrbFile(orbit, time)) return {};
    OrbitTable& table = *orbit->table;
    trasvfits::TimedTable& rows = table.rows;
    rows.moveTo(time);
    const TimedRow &before = rows.before(), &after = rows.after();
    // Rows at 100 and 160 give a fraction of 0.25 for time 115. Where both rows have the same
    // time, the fraction is 0 rather than a division by zero.
    const double interval = after.time - before.time;
    // Both rows' ellipses count, so that what perturbs them doesn't add up until the next row.
    return trasvfits::turnBetween(table.vectorAt(before, velocity, time),
                                  table.vectorAt(after, velocity, time),
                                  interval > 0 ? (time - before.time) / interval : 0);
}
}  // namespace

GENORBFILE* openGenOrbFile(const char* name, const char* extension, const char* const* columns,
                           int form, int) {
    return trasvfits::attempt(nullptr, [&] {
        // Held by a unique_ptr so that an exception from the checks below frees it.
        auto table = std::make_unique<OrbitTable>(name, extension, columns, form);
        trasvfits::TimedTable& rows = table->rows;
        rows.requireRows(extension, "orbit data");
        const double mjdref = readMjdref(rows.file());
        // The handle is allocated before its initialisers run, so the table is released only when
        // there is an owner for it.
        return new GENORBFILE{mjdref, rows.start(), rows.stop(), table.release()};
    });
}

void closeGenOrbFile(GENORBFILE* orbit) {
    if (!orbit) return;
    delete orbit->table;
    delete orbit;
}

int isTimeWithinGenOrbFile(const GENORBFILE* orbit, double time) {
    return time >= orbit->start && time <= orbit->stop;
}

ORBPOSITION* allocateOrbPosition() { return new ORBPOSITION{}; }
void destroyOrbPosition(ORBPOSITION* position) { delete position; }

int findOrbPositionInGenOrbFile(GENORBFILE* orbit, ORBPOSITION* position, double time) {
    const std::optional<Vector> found = find(orbit, false, time);
    if (!found) return 1;
    toArray(*found, position->position);
    return 0;
}

int findSplitOrbVelocityInGenOrbFile(GENORBFILE* orbit, double* speed, double* direction,
                                     double time) {
    const std::optional<Vector> found = find(orbit, true, time);
    if (!found) return 1;
    *speed = length(*found);
    // Divides by the speed just stored: a velocity of (0, 3, 4) gives 5 and (0, 0.6, 0.8).
    toArray(*found / *speed, direction);
    return 0;
}
