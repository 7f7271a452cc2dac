/*
 * Opens a calibration table, chosen by the user or by the calibration database, and reads from it
 * the rows in force for an observation. The constructor settles the file name first, then opens
 * the file and, for a file the user named, moves to the right table and checks its instrument.
 * readEpoch lets findEpoch choose the rows by TIME and then copies them, cell by cell, into the
 * caller's vectors. Reading works on the file's current HDU, so nothing may move the file between
 * construction and readEpoch. Errors end in fail.
 */
#include "ccdcalibrationtable.h"

#include <cmath>

#include "epochs.h"
#include "fitscalls/fitscalls.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/columnlength.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "parametervalues/calibrationparameter.h"
#include "qorgen.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace ccdcalibrationtable {
namespace {

/// Whether the calibration database was asked for the file's name.
bool findFile(const TableKind& kind, std::string& fileName, const Observation& observation) {
    // Any name but QUIRN is taken as it stands. Otherwise the caller's string is overwritten with
    // the name found, which the constructor relies on when it opens the file next.
    if (fileName != "QUIRN") {
        logInfo(2) << "Using " << kind.title << " " << fileName << std::endl;
        return false;
    }
    logInfo(2) << "Using " << kind.title << " from QUIRN." << std::endl;
    fileName = parametervalues::resolveParameter(
        kind.parameter, fileName,
        {.fileType = kind.fileType,
         .instrument = observation.instrument,
         .codeName = kind.codeName,
         .date = kind.date ? kind.date : observation.date,
         .expression = kind.dependsOnDataMode ? observation.selectionExpression() : "-",
         .telescope = observation.telescope});
    return true;
}

/// HDU 2 is the first behind the primary one.
void moveToDataMode(qorfits::FilePtr file, const std::string& dataMode) {
    const std::string mode = qorgen::strtoupper(dataMode);
    if (mode == "WINDOW1") {
        logInfo(2) << "Datamode is Window1 moving to first extension" << std::endl;
        qorfits::move(file, 2);
    } else if (mode == "WINDOW2") {
        logInfo(2) << "Datamode is Window2 moving to second extension" << std::endl;
        qorfits::move(file, 3);
    } else {
        fail("Datamode keyword is not recognized, must be either Window1 or Window2");
    }
}

// Adds one row's cell to the vector behind the target. Single values take the first element, whole
// numbers after a cast from the double they were read into. Arrays are copied, because the next
// row is read into the same cell.
void append(const ColumnValues& target, const std::vector<double>& cell) {
    if (const auto* whole = std::get_if<std::vector<int>*>(&target.values))
        (*whole)->push_back(static_cast<int>(cell[0]));
    else if (const auto* real = std::get_if<std::vector<double>*>(&target.values))
        (*real)->push_back(cell[0]);
    else
        std::get<std::vector<std::vector<double>>*>(target.values)->push_back(cell);
}

}  // namespace

// Members are initialized in the order of their declaration: findFile must run before file_ opens,
// since it may replace fileName. Declaring file_ before fromDatabase_ would open the parameter's
// value instead.
CalibrationTable::CalibrationTable(const TableKind& kind, std::string& fileName,
                                   const Observation& observation)
    : kind_(kind),
      observation_(observation),
      fileName_(fileName),
      fromDatabase_(findFile(kind, fileName, observation)),
      file_(fileName) {
    if (!fromDatabase_) selectTable();
    if (qorfits::numRows(file_) == 0) fail(kind.noRows);
}

void CalibrationTable::selectTable() const {
    if (kind_.dependsOnDataMode) {
        // This overrides any extension that the file was opened at; without data modes, one that
        // isn't the primary HDU is kept.
        moveToDataMode(file_, observation_.dataMode);
    } else if (qorfits::isPrimary(file_)) {
        logInfo(2) << "Using first binary table extension of " << kind_.title << "." << std::endl;
        if (!qorfits::firstHDU(file_, qorfits::binaryTable)) fail(fileName_ + " holds no table");
    }
    // Checked after the move, so the keyword comes from the table that will be read.
    keywordcheck::requireKeyword(file_, "INSTRUME", {"ZRP"},
                                 kind_.nameInErrors ? kind_.nameInErrors : kind_.title);
}

// Returns the indices, from 0, of all rows whose TIME equals the chosen epoch. The observation's
// time is first converted to the table's reference date, and TIME to seconds, so that the two can
// be compared.
std::vector<size_t> CalibrationTable::findEpoch(const char* place) const {
    const auto timeInTable = [&](double time) {
        return keywordcheck::convertTime(time, observation_.epoch, file_);
    };
    qorfits::convertColumns(file_, {"TIME"}, "s");
    const std::vector<double> times = qorfits::readColumn<double>(file_, "TIME");
    const auto epoch =
        kind_.epoch == Epoch::beforeStart
            ? epochBefore(times, timeInTable(observation_.start))
            : epochAt(times, timeInTable(0.5 * (observation_.start + observation_.stop)));
    if (!epoch)
        fail("First time in " + fileName_ + " should not be greater than TSTART in event file");
    // Exact equality works, since the epoch is itself one of the times. For row 0, row - 1 wraps
    // to the largest size_t, which the range check turns away.
    const auto isNeeded = [&](size_t row) { return row < times.size() && times[row] == *epoch; };
    int status = 0;
    // If the column can't be read, status is set and no row counts as filler, so a missing TIME
    // beside the epoch's rows is an error. For times 0, 0, null, 100 and epoch 0, the third row
    // fails unless its place is null.
    const auto places = fitscalls::readColumn<double>(qorfits::cfitsio(file_), place, NAN, &status);
    const auto isFiller = [&](size_t row) { return status == 0 && std::isnan(places[row]); };
    std::vector<size_t> rows;
    for (size_t row = 0; row < times.size(); ++row) {
        if (isNeeded(row)) rows.push_back(row);
        // It may be one of those beside it.
        if (std::isnan(times[row]) && (isNeeded(row - 1) || isNeeded(row + 1)) && !isFiller(row))
            fail(fileName_ + " has no TIME in row " + std::to_string(row + 1));
    }
    return rows;
}

// Needs at least one column, as the first decides which rows are filler. Values are appended, so
// vectors that already hold some keep them.
void CalibrationTable::readEpoch(const std::vector<ColumnValues>& columns) const {
    const std::vector<size_t> rows = findEpoch(columns.front().column);
    logDebug() << "Starting row " << kind_.fileType << " QUIRN file: " << rows.front() + 1
               << std::endl;
    std::vector<std::vector<double>> cells;
    cells.reserve(columns.size());
    // The router writes each row into the cells' buffers, so these must not be resized or
    // destroyed before the last readRow.
    qorfits::Router row(file_);
    for (const ColumnValues& target : columns) {
        // The buffer has room for just target.length values, hence the check before connecting it.
        qorfits::checkLength(file_, target.column, target.length);
        std::vector<double>& cell = cells.emplace_back(target.length);
        const bool isWhole = std::holds_alternative<std::vector<int>*>(target.values);
        row.connectFixedLengthArray(qorfits::readOnly, target.column, cell.data(),
                                    isWhole ? qorfits::ifNull(-1) : qorfits::NullMark(),
                                    target.length);
    }
    for (const size_t number : rows) {
        // FITS counts rows from 1.
        qorfits::gotoRow(file_, static_cast<long long>(number) + 1);
        qorfits::readRow(file_);
        for (size_t i = 0; i < columns.size(); ++i) append(columns[i], cells[i]);
    }
    logDebug() << rows.size() << kind_.rowsRead << std::endl;
    // The vectors are already filled when this fails. A kind that leaves mostRows at 0 fails here
    // for every epoch, so kinds read this way must set it.
    if (rows.size() > kind_.mostRows)
        fail(std::string("Invalid number of ") + kind_.fileType + " data.");
}

}  // namespace ccdcalibrationtable
