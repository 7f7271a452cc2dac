#include "norvattitude.h"

#include <cstdio>
#include <fstream>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "failure.h"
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

    explicit OpenAttitude(const char* path) : att_file_record{}, name(path) {
        filename = name.data();
        std::snprintf(telescope_text, sizeof telescope_text, "UNKNOWN");
    }
    OpenAttitude(const OpenAttitude&) = delete;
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

AtQuat fromDegrees(const double angles[3]) {
    constexpr double degree = std::numbers::pi / 180;
    const AtEuler euler{angles[0] * degree, angles[1] * degree, angles[2] * degree};
    AtQuat quaternion{};
    atEulerToQuat(&euler, &quaternion);
    return quaternion;
}

// --- Texts ---

void readText(OpenAttitude& file) {
    std::ifstream text(file.name);
    if (!text) failWith(FILE_NOT_OPENED, "opening attitude file in", file);
    for (std::string line; std::getline(text, line);) {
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
    file.text_rows = file.texts.data();
}

// --- Tables ---

bool moveTo(fitsfile* fits, const char* extension) {
    int status = 0;
    fits_write_errmark();
    fits_movnam_hdu(fits, BINARY_TBL, const_cast<char*>(extension), 0, &status);
    fits_clear_errmark();
    return status == 0;
}

void findColumns(OpenAttitude& file) {
    int status = 0;
    file.time_column = pranzel::findColumn(file.fits, "TIME", 1, &status);
    if (status == 0 && file.format == ATT_FILE_QPARAM) {
        fits_write_errmark();
        file.attitude_column = pranzel::findColumn(file.fits, "QPARAM", 4, &status);
        if (status == COL_NOT_FOUND) {
            fits_clear_errmark();
            status = 0;
            file.format = ATT_FILE_EULER;
        }
    }
    if (file.format == ATT_FILE_EULER)
        file.attitude_column = pranzel::findColumn(file.fits, "EULER", 3, &status);
    check(status, "locating columns in", file);
}

void readTelescope(OpenAttitude& file) {
    char text[FLEN_VALUE];
    int status = 0;
    fits_write_errmark();
    fits_read_key(file.fits, TSTRING, "TELESCOP", text, nullptr, &status);
    fits_clear_errmark();
    if (status != 0) return;
    std::snprintf(file.telescope_text, sizeof file.telescope_text, "%.63s", text);
    file.telescope = file.telescope_text;
}

void readTable(OpenAttitude& file) {
    readTelescope(file);
    if (moveTo(file.fits, "ATTITUDE"))
        file.format = ATT_FILE_QPARAM;
    else if (moveTo(file.fits, "PACKED ATTITUDE"))
        file.format = ATT_FILE_EULER;
    else
        failWith(BAD_HDU_NUM, "finding ATTITUDE extension in", file);
    int status = 0;
    file.rows = pranzel::countRows(file.fits, &status);
    check(status, "reading NAXIS2 from", file);
    findColumns(file);
}

// --- Rows ---

bool isRow(const att_file_record& file, long row) { return row >= 1 && row <= file.rows; }

/// Throws where a row can't be read.
double timeOf(att_file_record& file, long row) {
    int status = 0;
    const double time = readTimeFromAttFile(&file, row, &status);
    if (status != 0) throw Failed{status};
    return time;
}

AtQuat quaternionOf(att_file_record& file, long row) {
    int status = 0;
    AtQuat quaternion{};
    if (readQuatFromAttFile(&file, row, &quaternion, &status) != 0) throw Failed{status};
    return quaternion;
}

/// Makes the row and the next one the current pair.
void usePair(att_file_record& file, long row) {
    const double time0 = timeOf(file, row), time1 = timeOf(file, row + 1);
    const AtQuat quaternion0 = quaternionOf(file, row), quaternion1 = quaternionOf(file, row + 1);
    file.row = row;
    file.time0 = time0;
    file.quaternion0 = quaternion0;
    file.time1 = time1;
    file.quaternion1 = quaternion1;
}

void readEnds(OpenAttitude& file) {
    int status = 0;
    file.last_time = readTimeFromAttFile(&file, file.rows, &status);
    check(status, "reading last row in", file);
    file.first_time = readTimeFromAttFile(&file, 1, &status);
    check(status, "reading first row in", file);
    resetAttFileExtrapolationLimits(&file, defaultMargin);
    try {
        usePair(file, 1);
    } catch (const Failed& failed) {
        failWith(failed.status, file.rows < 2 ? "reading second row in" : "reading first row in",
                 file);
    }
    file.result_time = file.time0;
    file.result = file.quaternion0;
}

/// The row to start the current pair from.
long rowBefore(att_file_record& file, double time) {
    if (!(time >= file.first_time)) return 1;
    if (time >= file.last_time) return file.rows - 1;
    if (time >= file.time0 && time < file.time1) return file.row;
    return timedrows::findRowBefore(time, {1, file.first_time}, {file.rows, file.last_time},
                                    [&](long row) { return timeOf(file, row); });
}

AtQuat interpolated(const att_file_record& file, double time) {
    if (time == file.time0) return file.quaternion0;
    if (time == file.time1) return file.quaternion1;
    AtQuat quaternion{};
    atInterpolateQuat(file.time0, &file.quaternion0, file.time1, &file.quaternion1, time,
                      &quaternion);
    return quaternion;
}

att_file_record* present = nullptr;

}  // namespace

att_file_record* openAttFile(const char* filename) {
    auto file = std::make_unique<OpenAttitude>(filename);
    int status = 0;
    try {
        fits_write_errmark();
        fits_open_file(&file->fits, filename, READONLY, &status);
        fits_clear_errmark();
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
    delete static_cast<OpenAttitude*>(file);
}

double readTimeFromAttFile(att_file_record* file, long row, int* status) {
    if (*status != 0) return 0;
    double time = 0;
    if (file == nullptr)
        *status = FILE_NOT_OPENED;
    else if (file->format != ATT_FILE_TEXT)
        fits_read_col(file->fits, TDOUBLE, file->time_column, row, 1, 1, nullptr, &time, nullptr,
                      status);
    else if (isRow(*file, row))
        time = file->text_rows[row - 1].time;
    else
        *status = BAD_ROW_NUM;
    return *status == 0 ? time : 0;
}

int readQuatFromAttFile(att_file_record* file, long row, AtQuat* quaternion, int* status) {
    if (*status != 0) return *status;
    if (file == nullptr) return *status = FILE_NOT_OPENED;
    if (file->format == ATT_FILE_TEXT) {
        if (!isRow(*file, row)) return *status = BAD_ROW_NUM;
        *quaternion = file->text_rows[row - 1].quaternion;
        return 0;
    }
    double elements[4] = {};
    const bool isEuler = file->format == ATT_FILE_EULER;
    fits_read_col(file->fits, TDOUBLE, file->attitude_column, row, 1, isEuler ? 3 : 4, nullptr,
                  elements, nullptr, status);
    if (*status == 0)
        *quaternion = isEuler ? fromDegrees(elements)
                              : AtQuat{elements[0], elements[1], elements[2], elements[3]};
    return *status;
}

int isInAttFile(const att_file_record* file, double time) {
    return file->first_time <= time && time <= file->last_time ? 1 : 0;
}

int isInExtrapolatedAttFile(const att_file_record* file, double time) {
    return file->lower_limit <= time && time <= file->upper_limit ? 1 : 0;
}

void resetAttFileExtrapolationLimits(att_file_record* file, double margin) {
    file->lower_limit = file->first_time - margin;
    file->upper_limit = file->last_time + margin;
}

long findTimeInAttFile(att_file_record* file, double time) {
    if (file == nullptr) return -1;
    try {
        const long row = rowBefore(*file, time);
        if (row != file->row) usePair(*file, row);
        return row;
    } catch (const Failed&) {
        return -1;
    }
}

int findQuatInAttFile(att_file_record* file, double time, AtQuat* quaternion) {
    if (file == nullptr) return -1;
    if (time != file->result_time) {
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
    atQuatToEuler(&file->result, &file->euler);
    file->euler_time = file->first_time;
    return present = file;
}

void norv_att_close(att_file_record* file) { closeAttFile(file); }

att_file_record* norv_att_attfile() { return present; }

int norv_att_ea(att_file_record* file, double time, AtEuler* euler) {
    if (file == nullptr) return -1;
    if (time != file->euler_time) {
        if (isInExtrapolatedAttFile(file, time) == 0) return -1;
        AtQuat quaternion{};
        if (const int status = findQuatInAttFile(file, time, &quaternion); status != 0)
            return status;
        atQuatToEuler(&quaternion, &file->euler);
        file->euler_time = time;
    }
    *euler = file->euler;
    return 0;
}

int norv_att_euler(double time, AtEuler* euler) { return norv_att_ea(present, time, euler); }
