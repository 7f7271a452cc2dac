/*
 * Finds the attitude for a time in a FITS table of quaternions or Euler angles. Opening a file
 * picks the table and column and sets up a TimedTable, which is given hasQuat or hasEuler as its
 * test for rows. A look-up moves that table to the rows around the time, then interpolates between
 * them or holds one of them. GENATTFILE puts its own limits and kind of look-up on top of the same
 * path. The table's position and the last turn are kept between calls, so a look-up changes the
 * handle.
 */
#include "attitudefile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>

#include "arithmetic/angles.h"
#include "attempt.h"
#include "timedrows/turn.h"
#include "timedtable.h"

using trasvfits::attempt;
using trasvfits::TimedRow;
using trasvfits::TimedTable;

namespace {
constexpr double defaultMargin = 32;  // s

// A null quaternion gives 0 and one with a NaN gives NaN, which both fail the first comparison;
// infinite components fail the second.
bool hasQuat(const TimedRow& row) {
    double squares = 0;
    for (int i = 0; i < 4; ++i) squares += row.values[i] * row.values[i];
    return squares > 0 && std::isfinite(squares);
}

// Looks at the first three values, as the column has no more. Unlike a null quaternion, three
// zeros are a proper attitude.
bool hasEuler(const TimedRow& row) {
    return std::all_of(row.values.begin(), row.values.begin() + 3,
                       [](double angle) { return std::isfinite(angle); });
}

// Quaternions are scaled to unit length, so a row must have passed hasQuat before it comes here.
// Euler angles arrive in degrees.
QUAT quatOf(const std::array<double, 6>& values, bool isEuler) {
    if (!isEuler) return QUAT{{values[0], values[1], values[2], values[3]}}.normalized();
    return toQuaternion(
        EULER{angles::radians(values[0]), angles::radians(values[1]), angles::radians(values[2])});
}

/// Where a file keeps its attitudes, and as what.
struct Place {
    std::string extension, column;
    bool isEuler;
};

Place findAttitudes(const std::string& name) {
    const qorfits::OpenFile file(name);
    // The order is the preference: quaternions win over Euler angles in the same table. An
    // ATTITUDE table with neither column doesn't end the search, which goes on to PACKED ATTITUDE.
    for (const Place& place : {Place{"ATTITUDE", "QPARAM", false}, Place{"ATTITUDE", "EULER", true},
                               Place{"PACKED ATTITUDE", "EULER", true}}) {
        if (!qorfits::HDUExists(file, place.extension)) continue;
        qorfits::move(file, place.extension);
        if (qorfits::haveColumn(file, place.column)) return place;
    }
    throw std::runtime_error(name + " has no table ATTITUDE with a column QPARAM or EULER");
}

std::string missionOf(const std::string& name, const std::string& extension) {
    const qorfits::OpenFile file(name, extension);
    // The table's own header comes first, then the primary one. The file is opened separately, so
    // this doesn't move the handle that reads the rows.
    if (!qorfits::keywordExists(file, "TELESCOP")) qorfits::move(file, 1);
    return qorfits::keywordExists(file, "TELESCOP") ? qorfits::getKeyValStr(file, "TELESCOP")
                                                    : "UNKNOWN";
}
}  // namespace

struct AttitudeTable {
    AttitudeTable(const std::string& fileName, const Place& place)
        : name(fileName),
          isEuler(place.isEuler),
          rows(name, place.extension, {{place.column, isEuler ? "deg" : ""}}, isEuler ? 3 : 4,
               isEuler ? hasEuler : hasQuat) {}

    QUAT quat(const TimedRow& row) const { return quatOf(row.values, isEuler); }

    /// The turn between the two rows where the table stands.
    const timedrows::Turn& turn() {
        // Consecutive look-ups often fall between the same two rows, so the turn is worked out
        // anew just when either row number changes.
        const TimedRow &before = rows.before(), &after = rows.after();
        if (before.number != turnStart || after.number != turnEnd) {
            turnStart = before.number;
            turnEnd = after.number;
            lastTurn = timedrows::Turn(quat(before), quat(after));
        }
        return lastTurn;
    }

    // The order of these members matters: the constructor uses name and isEuler to initialize
    // rows.
    std::string name;
    bool isEuler;
    TimedTable rows;
    long turnStart = 0, turnEnd = 0;
    timedrows::Turn lastTurn{rotation::identity, rotation::identity};
};

namespace {
ATTFILE* openTable(const std::string& name, const Place& place) {
    auto table = std::make_unique<AttitudeTable>(name, place);
    const TimedTable& rows = table->rows;
    auto file = std::make_unique<ATTFILE>();
    file->fits = qorfits::cfitsio(rows.file());
    // This points into the table's string, so it is valid until closeAttFile deletes the table.
    file->name = table->name.c_str();
    // The copy adds no terminator; the record starts zeroed, and leaving out the last byte keeps a
    // zero there. Longer names are cut to 71 characters.
    missionOf(name, place.extension).copy(file->mission, sizeof file->mission - 1);
    file->rows = rows.rowCount();
    // NaN carries over into the extrapolation limits, and comparisons with it are false, so a
    // table without attitudes accepts no time.
    const double none = std::numeric_limits<double>::quiet_NaN();
    file->start = rows.hasRows() ? rows.start() : none;
    file->stop = rows.hasRows() ? rows.stop() : none;
    resetAttFileExtrapolationLimits(file.get(), defaultMargin);
    file->max_distance = -1;
    file->table = table.release();
    return file.release();
}

// Being close to either row is enough. With a distance of 5 and rows at 100 and 120, the time 104
// passes and 110 doesn't.
bool isNearRow(const ATTFILE& file, double time) {
    const TimedTable& rows = file.table->rows;
    return file.max_distance < 0 || std::abs(time - rows.before().time) <= file.max_distance ||
           std::abs(time - rows.after().time) <= file.max_distance;
}

QUAT quatAt(AttitudeTable& table, double time, bool interpolates) {
    const TimedRow &before = table.rows.before(), &after = table.rows.after();
    // The earlier row holds up to, but not including, the time of the later one. Beyond the last
    // row the later one goes on holding.
    if (!interpolates) return table.quat(time < after.time ? before : after);
    const double interval = after.time - before.time;
    // The fraction may leave 0 to 1, which extrapolates: rows at 100 and 110 give 1.5 for 115.
    // Without an interval between the rows it is 0, which avoids a division by zero.
    return table.turn().at(interval > 0 ? (time - before.time) / interval : 0);
}

bool findQuat(ATTFILE* file, QUAT* q, double time, bool interpolates) {
    // Set first, so that each early return leaves a null quaternion behind.
    setNullQuat(q);
    TimedTable& rows = file->table->rows;
    if (!rows.hasRows() || !std::isfinite(time)) return false;
    // Must come before isNearRow and quatAt, which both read the rows where the table stands.
    rows.moveTo(time);
    if (!isNearRow(*file, time)) return false;
    *q = quatAt(*file->table, time, interpolates);
    return true;
}
}  // namespace

ATTFILE* openAttFile(const char* name) {
    return attempt(nullptr, [&] { return openTable(name, findAttitudes(name)); });
}

void closeAttFile(ATTFILE* file) {
    if (!file) return;
    delete file->table;
    delete file;
}

void resetAttFileExtrapolationLimits(ATTFILE* file, double margin) {
    file->extrapolated_start = file->start - margin;
    file->extrapolated_stop = file->stop + margin;
}

int isInExtrapolatedAttFile(const ATTFILE* file, double time) {
    return time >= file->extrapolated_start && time <= file->extrapolated_stop;
}

void requireTimeNearAttFileRecord(ATTFILE* file, double distance) { file->max_distance = distance; }

// The extrapolation limits aren't applied here; callers ask isInExtrapolatedAttFile themselves.
// The distance set by requireTimeNearAttFileRecord does count.
int findQuatInAttFile(ATTFILE* file, QUAT* q, double time) {
    return findQuat(file, q, time, true) ? 0 : -1;
}

int readTimeFromAttFile(ATTFILE* file, double* time, long row) {
    return attempt(1, [&] {
        *time = file->table->rows.read(row).time;
        return 0;
    });
}

int readQuatFromAttFile(ATTFILE* file, QUAT* q, long row) {
    return attempt(1, [&] {
        AttitudeTable& table = *file->table;
        const TimedRow& found = table.rows.read(row);
        // The test comes before the conversion, which couldn't scale a null quaternion. A row
        // without an attitude still counts as read: the result is 0 with a null quaternion.
        if (table.isEuler ? hasEuler(found) : hasQuat(found))
            *q = table.quat(found);
        else
            setNullQuat(q);
        return 0;
    });
}

GENATTFILE* openGenAttFile(const char* name, const char* extension, const char* column, int isEuler,
                           int interpolates, int checksGaps, double marginBefore,
                           double marginAfter) {
    return attempt(nullptr, [&] {
        // Closes the file again if requireRows throws.
        std::unique_ptr<ATTFILE, decltype(&closeAttFile)> file(
            openTable(name, {extension, column, isEuler != 0}), closeAttFile);
        file->table->rows.requireRows(extension, std::string("an attitude in ") + column);
        // Replaces the default margin that openTable has set.
        file->extrapolated_start = file->start - marginBefore;
        file->extrapolated_stop = file->stop + marginAfter;
        // The larger margin counts on both sides of a gap: with 10 and 30, gaps of up to 60 s are
        // served throughout.
        if (checksGaps)
            requireTimeNearAttFileRecord(file.get(), std::max(marginBefore, marginAfter));
        return new GENATTFILE{file.release(), interpolates};
    });
}

void closeGenAttFile(GENATTFILE* attitude) {
    if (!attitude) return;
    closeAttFile(attitude->file);
    delete attitude;
}

void printGenAttFile(const GENATTFILE* attitude, FILE* stream) {
    const ATTFILE& file = *attitude->file;
    std::fprintf(stream,
                 "attitude file %s\n  mission      %s\n  rows         %ld\n"
                 "  attitudes    %s, %s\n"
                 "  from, to     %.15g, %.15g\n  extrapolated %.15g, %.15g\n",
                 file.name, file.mission, file.rows,
                 file.table->isEuler ? "Euler angles" : "quaternions",
                 attitude->interpolates ? "interpolated" : "held until the next", file.start,
                 file.stop, file.extrapolated_start, file.extrapolated_stop);
    if (file.max_distance >= 0)
        std::fprintf(stream, "  no further than %g s from a row\n", file.max_distance);
}

int findQuatInGenAttFile(GENATTFILE* attitude, QUAT* q, double time) {
    // A NaN time fails this test too. Here success is non-zero, the reverse of findQuatInAttFile.
    if (isInExtrapolatedAttFile(attitude->file, time))
        return findQuat(attitude->file, q, time, attitude->interpolates != 0);
    setNullQuat(q);
    return 0;
}
