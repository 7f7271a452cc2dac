#include "sciencearray.h"

#include <cmath>

#include "libqvz_6.19/events.h"
#include "parameters.h"

namespace quenlor {
namespace {

enum Column { time = 1, counts, spillage, modeSpecific };

}  // namespace

void ScienceArray::require(int status, const std::string& what) const {
    if (status) throw Failure("Can't read " + what + " from " + name, status);
}

ScienceArray::ScienceArray(const std::string& file)
    : name(file), input_(std::make_unique<zwutils::InputFile>(file)) {
    constexpr int table = 2;
    if (input_->status)
        throw Failure(
            "Can't open data file, please check file names or blank lines in list files "
            "! It is " +
                name,
            input_->status);
    int type = 0;
    fits_movabs_hdu(input_->handle, table, &type, &input_->status);
    require(input_->status, "the science array");
    if (type != BINARY_TBL) require(NOT_BTABLE, "the science array");
    QVZ_Fcecho("Opened file:");
    QVZ_Fcecho(name.c_str());
    readHeader();
}

void ScienceArray::readHeader() {
    int status = 0, type = 0;
    LONGLONG repeat = 0, width = 0;
    char mode[FLEN_VALUE] = "", *text = nullptr;
    rowCount = countRows(*input_);
    require(input_->status, "all rows");
    fits_get_coltypell(file(), counts, &type, &repeat, &width, &status);
    require(status, "the counts' column");
    elementCount = static_cast<long>(repeat);
    fits_read_key_dbl(file(), "TSTART", &startTime, nullptr, &status);
    require(status, "TSTART");
    fits_read_key_dbl(file(), "TSTOP", &stopTime, nullptr, &status);
    require(status, "TSTOP");
    fits_read_key_flt(file(), "TIMEDEL", &timeStep, nullptr, &status);
    require(status, "TIMEDEL");
    fits_read_key_str(file(), "DATAMODE", mode, nullptr, &status);
    require(status, "DATAMODE");
    dataMode = mode;
    fits_read_key_longstr(file(), "TDDES2", &text, nullptr, &status);
    require(status, "TDDES2");
    descriptor = text;
    fits_free_memory(text, &status);
}

void ScienceArray::findRows(const Window& window) {
    std::vector<double> times(rowCount);
    double undefined = std::nan("");
    int status = 0;
    if (rowCount > 0)
        fits_read_col(file(), TDOUBLE, time, 1, 1, rowCount, &undefined, times.data(), nullptr,
                      &status);
    require(status, "the times");
    try {
        rows_ = rowsInside(times, window);
    } catch (const std::runtime_error& error) {
        throw Failure(name + ": " + error.what());
    }
}

void ScienceArray::read(long row, Row& values) const {
    int status = 0;
    values.counts.resize(elementCount);
    fits_read_col(file(), TINT, counts, row, 1, elementCount, nullptr, values.counts.data(),
                  nullptr, &status);
    fits_read_col(file(), TBYTE, spillage, row, 1, 1, nullptr, &values.spillage, nullptr, &status);
    fits_read_col(file(), TBYTE, modeSpecific, row, 1, 1, nullptr, &values.modeSpecific, nullptr,
                  &status);
    require(status, "row " + std::to_string(row));
}

}  // namespace quenlor
