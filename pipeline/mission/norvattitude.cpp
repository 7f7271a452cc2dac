/*
 * Opens a table or text of timed attitudes and gives the attitude at a requested time by
 * interpolating between two neighbouring rows. openAttFile picks the reader, and readEnds then
 * finds the first and last usable rows and sets up the first pair. Later requests go from Euler
 * angles to the quaternion to the row search, and each level keeps its last answer in the record,
 * so repeated times cost little. Inside, errors travel as a thrown Failed, which the exported
 * functions that open or search turn into null or -1.
 */
#include "norvattitude.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "arithmetic/angles.h"
#include "failure.h"
#include "fitscalls/fitscalls.h"
#include "fitstables.h"
#include "timedrows/rowsearch.h"

using pranzel::fail;
using pranzel::Failed;

namespace {

constexpr double defaultMargin = 32;  // seconds

/// The record with what its pointers lead to.
struct OpenAttitude : att_file_record {
    std::string name;
    std::vector<att_file_text_row> texts;
    long firstRow = 0, lastRow = 0;  ///< that have a time and an attitude
    bool isPairInOrder = false;      ///< known for the current pair

    explicit OpenAttitude(const char* path) : att_file_record{}, name(path) {
        filename = name.data();
        std::snprintf(telescope_text, sizeof telescope_text, "UNKNOWN");
    }
    // A copy would close the same fitsfile twice, and its pointers would still lead into the first
    // object.
    OpenAttitude(const OpenAttitude&) = delete;
    // Also runs when openAttFile gives up halfway, so fits may still be null. An error in closing
    // is dropped.
    ~OpenAttitude() {
        int status = 0;
        if (fits != nullptr) fits_close_file(fits, &status);
    }
};

[[noreturn]] void failWith(int status, const char* step, const att_file_record& file) {
    std::fprintf(stderr, "attfile: FITSIO error while %s file '%s'", step, file.filename);
    fits_report_error(stderr, status);
    throw Failed{status};
}

void check(int status, const char* step, const att_file_record& file) {
    if (status != 0) failWith(status, step, file);
}

AtQuat fromDegrees(const double degrees[3]) {
    const AtEuler euler{angles::radians(degrees[0]), angles::radians(degrees[1]),
                        angles::radians(degrees[2])};
    AtQuat quaternion{};
    atEulerToQuat(&euler, &quaternion);
    return quaternion;
}

// --- Texts ---

void readText(OpenAttitude& file) {
    std::ifstream text(file.name);
    if (!text) failWith(FILE_NOT_OPENED, "opening attitude file in", file);
    for (std::string line; std::getline(text, line);) {
        // "100 10 20 30 # note" yields four numbers, so the last three are Euler angles in
        // degrees; a fifth number makes it a quaternion. Blank lines and headings yield fewer and
        // are skipped.
        double v[5];
        // Longer lines have comments at their end.
        const int count = std::sscanf(line.substr(0, 255).c_str(), "%lf%lf%lf%lf%lf", &v[0], &v[1],
                                      &v[2], &v[3], &v[4]);
        if (count == 5) file.texts.push_back({v[0], {v[1], v[2], v[3], v[4]}});
        if (count == 4) file.texts.push_back({v[0], fromDegrees(v + 1)});
    }
    file.rows = static_cast<long>(file.texts.size());
    if (file.rows < 3) fail(-1, "attfile: only %ld lines in file '%s'", file.rows, file.filename);
    file.format = ATT_FILE_TEXT;
    // Taken only now, since push_back can move the elements.
    file.text_rows = file.texts.data();
}

// --- Tables ---

bool moveTo(fitsfile* fits, const char* extension) {
    const fitscalls::Quiet quiet;
    int status = 0;
    return fitscalls::moveToTable(fits, extension, &status) == 0;
}

void findColumns(OpenAttitude& file) {
    int status = 0;
    file.time_column = pranzel::findColumn(file.fits, "TIME", 1, &status);
    if (status == 0 && file.format == ATT_FILE_QPARAM) {
        const fitscalls::Quiet quiet;
        file.attitude_column = pranzel::findColumn(file.fits, "QPARAM", 4, &status);
        // A table ATTITUDE without QPARAM may hold EULER instead. Other errors stay in status and
        // reach check.
        if (status == COL_NOT_FOUND) {
            status = 0;
            file.format = ATT_FILE_EULER;
        }
    }
    if (file.format == ATT_FILE_EULER)
        file.attitude_column = pranzel::findColumn(file.fits, "EULER", 3, &status);
    check(status, "locating columns in", file);
    pranzel::convertColumns(file.fits, {"TIME"}, "s");
    pranzel::convertColumns(file.fits, {"EULER"}, "deg");
}

void readTelescope(OpenAttitude& file) {
    const auto name = fitscalls::readKey<std::string>(file.fits, "TELESCOP");
    if (!name) return;
    std::snprintf(file.telescope_text, sizeof file.telescope_text, "%s", name->c_str());
    file.telescope = file.telescope_text;
}

void readTable(OpenAttitude& file) {
    // Comes first because the keyword is read from the HDU that is current after opening, before
    // moveTo leaves it.
    readTelescope(file);
    if (moveTo(file.fits, "ATTITUDE"))
        file.format = ATT_FILE_QPARAM;
    else if (moveTo(file.fits, "PACKED ATTITUDE"))
        file.format = ATT_FILE_EULER;
    else
        failWith(BAD_HDU_NUM, "finding ATTITUDE extension in", file);
    int status = 0;
    file.rows = static_cast<long>(fitscalls::countRows(file.fits, &status));
    check(status, "reading NAXIS2 from", file);
    findColumns(file);
}

// --- Rows ---

bool isRow(const att_file_record& file, long row) { return row >= 1 && row <= file.rows; }

/// A row's time and attitude; the number 0 stands for none.
struct Attitude {
    long number = 0;
    double time = 0;
    AtQuat quaternion{};

    /// Others count as missing.
    bool isPresent() const {
        // A NaN or infinite element carries over into the sum of squares, so one test covers all
        // four. A quaternion of zeros fails the last condition.
        const auto& [x, y, z, w] = quaternion;
        const double squares = x * x + y * y + z * z + w * w;
        return std::isfinite(time) && std::isfinite(squares) && squares > 0;
    }
};

/// Throws where the row can't be read.
Attitude readRow(OpenAttitude& file, long number) {
    int status = 0;
    // The time is read first, and a bad status from it makes readQuatFromAttFile return at once,
    // so either failure ends in the throw.
    Attitude row{.number = number, .time = readTimeFromAttFile(&file, number, &status)};
    if (readQuatFromAttFile(&file, number, &row.quaternion, &status) != 0) throw Failed{status};
    return row;
}

/// The first row from a number on, upwards or downwards, that isn't missing.
Attitude findPresent(OpenAttitude& file, long number, int direction) {
    // Ends with number 0 once the walk leaves the table, also when it starts outside.
    for (; isRow(file, number); number += direction)
        if (const Attitude row = readRow(file, number); row.isPresent()) return row;
    return {};
}

/// Makes the row and the next one the current pair. Returns the next one's number.
long usePair(OpenAttitude& file, const Attitude& before) {
    // Read before anything is changed: if this throws, the old pair remains whole.
    const Attitude after = findPresent(file, before.number + 1, 1);
    file.isPairInOrder = false;
    file.row = before.number;
    file.time0 = before.time;
    file.quaternion0 = before.quaternion;
    file.time1 = after.time;
    file.quaternion1 = after.quaternion;
    return after.number;
}

void readEnds(OpenAttitude& file) {
    if (file.rows < 2)
        failWith(BAD_ROW_NUM, file.rows < 1 ? "reading last row in" : "reading second row in",
                 file);
    Attitude first, last;
    try {
        // The handler depends on this order: while last.number is 0, it takes the search from the
        // end for the one that failed.
        last = findPresent(file, file.rows, -1);
        first = findPresent(file, 1, 1);
    } catch (const Failed& failed) {
        failWith(failed.status, last.number == 0 ? "reading last row in" : "reading first row in",
                 file);
    }
    // Covers a table with one usable row, found from both sides, and one with none, where both
    // numbers are 0.
    if (first.number == last.number)
        fail(-1, "attfile: fewer than two rows have a time and an attitude in file '%s'\n",
             file.filename);
    if (first.time > last.time)
        fail(-1, "attfile: the rows aren't in the order of TIME in file '%s'\n", file.filename);
    file.firstRow = first.number;
    file.first_time = first.time;
    file.lastRow = last.number;
    file.last_time = last.time;
    resetAttFileExtrapolationLimits(&file, defaultMargin);
    usePair(file, first);
    // Seeds the cached result, on which norv_att_init relies for its first angles.
    file.result_time = file.time0;
    file.result = file.quaternion0;
}

// time1 is left out, as it belongs to the next pair.
bool isWithinPair(const OpenAttitude& file, double time) {
    return time >= file.time0 && time < file.time1;
}

/// The row to start the current pair from. Beyond the ends, that is of the last two there.
Attitude rowBefore(OpenAttitude& file, double time) {
    // Written as a negation so that NaN, too, ends here.
    if (!(time >= file.first_time)) return readRow(file, file.firstRow);
    // Starts below lastRow because the pair needs a next row. With rows 1 to 10 and row 9 missing,
    // the pair starts at row 8.
    if (time >= file.last_time) return findPresent(file, file.lastRow - 1, -1);
    // A missing row passes for the one before it, so that the search can step on it.
    const long row = timedrows::findRowBefore(
        time, {file.firstRow, file.first_time}, {file.lastRow, file.last_time},
        [&](long number) { return findPresent(file, number, -1).time; });
    // The row found may be a missing one that only passed for an earlier row.
    return findPresent(file, row, -1);
}

/// One wrong time leads the search astray, so the rows beside the new pair are looked at, too.
void moveTo(OpenAttitude& file, double time) {
    if (file.isPairInOrder && isWithinPair(file, time)) return;
    const Attitude before = rowBefore(file, time);
    // A time beyond the ends isn't within its pair, yet the pair may already be the right one.
    if (file.isPairInOrder && before.number == file.row) return;
    const long next = usePair(file, before);
    const Attitude earlier = findPresent(file, before.number - 1, -1),
                   later = findPresent(file, next + 1, 1);
    const bool isBeyond = !(time >= file.first_time) || time >= file.last_time;
    // The times of up to four rows must not fall: with 10 before a pair of 20 and 30, and 25 after
    // it, the last comparison fails. A neighbour that doesn't exist is no obstacle. While the flag
    // is false, the next call searches again.
    file.isPairInOrder =
        (earlier.number == 0 || earlier.time <= file.time0) && file.time0 <= file.time1 &&
        (later.number == 0 || file.time1 <= later.time) && (isBeyond || isWithinPair(file, time));
    if (!file.isPairInOrder)
        fail(-1, "attfile: the rows around row %ld aren't in the order of TIME in file '%s'\n",
             before.number, file.filename);
}

AtQuat interpolated(const att_file_record& file, double time) {
    // Two rows with the same time leave no interval to divide, so the first one is used. An exact
    // hit returns the stored quaternion without rounding.
    if (time == file.time0 || file.time0 == file.time1) return file.quaternion0;
    if (time == file.time1) return file.quaternion1;
    AtQuat quaternion{};
    atInterpolateQuat(file.time0, &file.quaternion0, file.time1, &file.quaternion1, time,
                      &quaternion);
    return quaternion;
}

// Borrowed, not owned: closeAttFile resets it when this file goes.
att_file_record* present = nullptr;

}  // namespace

att_file_record* openAttFile(const char* filename) {
    auto file = std::make_unique<OpenAttitude>(filename);
    int status = 0;
    try {
        {
            // The inner block ends quiet before the readers run. A file that CFITSIO can't open is
            // then tried as text.
            const fitscalls::Quiet quiet;
            fitscalls::openNamed(filename, READONLY, &file->fits, &status);
        }
        if (status == 0)
            readTable(*file);
        else
            readText(*file);
        readEnds(*file);
    } catch (const Failed&) {
        return nullptr;
    }
    return file.release();
}

void closeAttFile(att_file_record* file) {
    if (file == present) present = nullptr;
    // The record has no virtual destructor, so the cast is what makes ~OpenAttitude run. Only
    // pointers from openAttFile fit here.
    delete static_cast<OpenAttitude*>(file);
}

double readTimeFromAttFile(att_file_record* file, long row, int* status) {
    if (*status != 0) return 0;
    if (file == nullptr) {
        *status = FILE_NOT_OPENED;
    } else if (file->format != ATT_FILE_TEXT) {
        const auto cell =
            fitscalls::readCells<double>(file->fits, file->time_column, row, 1, NAN, status);
        if (*status == 0) return cell.front();
    } else if (isRow(*file, row)) {
        return file->text_rows[row - 1].time;
    } else {
        *status = BAD_ROW_NUM;
    }
    return 0;
}

int readQuatFromAttFile(att_file_record* file, long row, AtQuat* quaternion, int* status) {
    if (*status != 0) return *status;
    if (file == nullptr) return *status = FILE_NOT_OPENED;
    if (file->format == ATT_FILE_TEXT) {
        if (!isRow(*file, row)) return *status = BAD_ROW_NUM;
        *quaternion = file->text_rows[row - 1].quaternion;
        return 0;
    }
    // Euler angles take three elements and become a quaternion here, so callers see one form for
    // every format. The output is written only on success.
    const bool isEuler = file->format == ATT_FILE_EULER;
    const auto elements = fitscalls::readCell<double>(file->fits, file->attitude_column, row,
                                                      isEuler ? 3 : 4, NAN, status);
    if (*status == 0)
        *quaternion = isEuler ? fromDegrees(elements.data())
                              : AtQuat{elements[0], elements[1], elements[2], elements[3]};
    return *status;
}

int isInAttFile(const att_file_record* file, double time) {
    return file->first_time <= time && time <= file->last_time ? 1 : 0;
}

int isInExtrapolatedAttFile(const att_file_record* file, double time) {
    return file->lower_limit <= time && time <= file->upper_limit ? 1 : 0;
}

// With times from 1000 to 2000 and a margin of 32, the limits are 968 and 2032.
void resetAttFileExtrapolationLimits(att_file_record* file, double margin) {
    file->lower_limit = file->first_time - margin;
    file->upper_limit = file->last_time + margin;
}

long findTimeInAttFile(att_file_record* file, double time) {
    if (file == nullptr) return -1;
    try {
        moveTo(*static_cast<OpenAttitude*>(file), time);
        return file->row;
    } catch (const Failed&) {
        return -1;
    }
}

int findQuatInAttFile(att_file_record* file, double time, AtQuat* quaternion) {
    if (file == nullptr) return -1;
    if (time != file->result_time) {
        // At either end of the current pair, interpolated needs no search.
        if (time != file->time0 && time != file->time1 && findTimeInAttFile(file, time) < 0)
            return -1;
        file->result = interpolated(*file, time);
        file->result_time = time;
    }
    *quaternion = file->result;
    return 0;
}

att_file_record* norv_att_init(const char* filename) {
    att_file_record* file = openAttFile(filename);
    if (file == nullptr) return nullptr;
    // result still belongs to the first row, where readEnds left it, so the angles match
    // first_time.
    atQuatToEuler(&file->result, &file->euler);
    file->euler_time = file->first_time;
    // Reached only on success; a failed opening keeps the former present file.
    return present = file;
}

void norv_att_close(att_file_record* file) { closeAttFile(file); }

att_file_record* norv_att_attfile() { return present; }

int norv_att_ea(att_file_record* file, double time, AtEuler* euler) {
    if (file == nullptr) return -1;
    if (time != file->euler_time) {
        // findQuatInAttFile has no limits of its own, so this is where times too far out are
        // stopped.
        if (isInExtrapolatedAttFile(file, time) == 0) return -1;
        AtQuat quaternion{};
        if (const int status = findQuatInAttFile(file, time, &quaternion); status != 0)
            return status;
        atQuatToEuler(&quaternion, &file->euler);
        // Set only after success, so that euler and euler_time keep matching.
        file->euler_time = time;
    }
    *euler = file->euler;
    return 0;
}

int norv_att_euler(double time, AtEuler* euler) { return norv_att_ea(present, time, euler); }
