/// What all calibration tables of the CCD camera have in common.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "libqorfits_1.0/openfile.h"
#include "observation.h"

namespace ccdcalibrationtable {

/// Which epoch of a table is in force.
enum class Epoch {
    beforeStart,  ///< the latest one that began before the observation, or one that begins with
                  ///< it; there must be one
    atMiddle      ///< the latest one that began by the observation's middle, else the earliest
};

/// What sets one calibration table apart from the others.
struct TableKind {
    const char* parameter;   ///< names the file
    const char* title;       ///< of the file in messages
    const char* fileType;    ///< in messages, of the calibration database too
    const char* codeName;    ///< in the calibration database
    const char* date;        ///< that the database is asked for; null for the observation's
    bool dependsOnDataMode;  ///< the file has one table for WINDOW1 and a second for WINDOW2
    const char* noRows;      ///< message for an empty table
    size_t mostRows = 0;     ///< of one epoch
    const char* rowsRead = "";
    const char* nameInErrors = nullptr;  ///< where a wrong INSTRUME calls the file otherwise
    Epoch epoch = Epoch::beforeStart;
};

/// Where the values of one column go.
struct ColumnValues {
    const char* column;
    std::variant<std::vector<int>*, std::vector<double>*, std::vector<std::vector<double>>*> values;
    long long length = 1;  ///< values in a row
};

/// A calibration table, open for reading. What it is made from must outlive it.
class CalibrationTable {
public:
    /// fileName is the parameter's value. "QUIRN" stands for the file that the calibration database
    /// has for the observation; its name then replaces the parameter's value.
    CalibrationTable(const TableKind& kind, std::string& fileName, const Observation& observation);

    operator qorfits::FilePtr() const { return file_; }

    /// Appends the rows of the epoch in force to the columns' values. These are all with its TIME,
    /// which may count from another date than the observation's. A whole number that is null is -1.
    /// The first column tells which part of the detector a row is for; rows without that and
    /// without TIME only fill the table.
    void readEpoch(const std::vector<ColumnValues>& columns) const;

private:
    void selectTable() const;
    std::vector<size_t> findEpoch(const char* place) const;

    const TableKind& kind_;
    const Observation& observation_;
    const std::string& fileName_;
    const bool fromDatabase_;
    const qorfits::OpenFile file_;
};

}  // namespace ccdcalibrationtable
