/*
 * Reads the extensions of one ancillary file into an AncillaryData. Each reader binds local
 * variables to columns through a Router, then goes over the rows and appends a copy of the
 * variables, leaving out rows without a time. All readers share one open file whose current
 * extension is changed by move(), so each must finish before the next begins. The reference day is
 * read first, since the ephemeris times are counted from it.
 */
#include "inputtables.h"

#include <cmath>

#include "arithmetic/day.h"
#include "libqorfits_1.0/readtable.h"
#include "qorfits.h"
#include "taskrun/taskrun.h"

using taskrun::Failure, taskrun::tell;

namespace dravel {
namespace {

/// What the mission's times count from, as its software has it: the fraction in single precision.
constexpr double defaultDay = 48043, defaultFraction = 0.87974537037F;

// Owns the open file and knows the columns of its current extension. It can't be copied, because
// two owners would close the same handle.
class AncillaryFile {
public:
    explicit AncillaryFile(const std::string& name) { qorfits::open(name, "", &file_); }
    ~AncillaryFile() { qorfits::close(file_); }
    AncillaryFile(const AncillaryFile&) = delete;
    AncillaryFile& operator=(const AncillaryFile&) = delete;

    qorfits::FilePtr handle() const { return file_; }

    void move(const std::string& extension) {
        try {
            qorfits::move(file_, extension);
        } catch (const std::exception&) {
            // Any error of the library becomes a Failure that names the extension and the file.
            // The columns known so far are then left as they were.
            throw Failure(" ERROR: DRV_DIMS Ver 1.0.0:      locating " + extension + " ext in " +
                          qorfits::fileName(file_));
        }
        extension_ = extension;
        // Column numbers must refer to the new extension only, so the old names go first.
        columns_.clear();
        qorfits::searchColumn(file_, "*", columns_);
    }

    /// The name of the column with this number, from 1 on.
    const std::string& column(std::size_t number) const {
        // The number must be at least 1. The reference holds until the next move(), which refills
        // the list.
        if (number <= columns_.size()) return columns_[number - 1];
        throw Failure(" ERROR: DRV_RDAT Ver 1.0.1:    reading " + extension_ +
                      " data: it has no column " + std::to_string(number));
    }
    const std::string& column(const std::string& name) const {
        // Hands back the caller's own string, so the result lives no longer than the argument.
        // Called without using the result, it just checks that the column is there.
        if (qorfits::haveColumn(file_, name)) return name;
        throw Failure(" ERROR: DRV_RDAT Ver 1.0.1:    " + name + " column not present in " +
                      extension_ + "!");
    }

private:
    qorfits::FilePtr file_ = nullptr;
    std::string extension_;
    qorfits::ListStringType columns_;
};

/// Binds columns by number or name.
template <typename... Columns>
void connect(AncillaryFile& file, qorfits::Router& row, Columns... columns) {
    (row.connectScalar(qorfits::readOnly, file.column(columns.first), *columns.second), ...);
}

// The type of the fallback decides how the keyword is read: double as a number, anything else as
// text. Text has to be passed as std::string, not as a literal. A missing keyword is no error,
// only a warning.
template <typename Value>
Value keyword(qorfits::FilePtr file, const std::string& key, const Value& fallback) {
    if (qorfits::keywordExists(file, key)) {
        if constexpr (std::is_same_v<Value, double>)
            return qorfits::getKeyValDbl(file, key);
        else
            return qorfits::getKeyValStr(file, key);
    }
    tell(20, " WARNING: DRV_RDAT Ver 1.0.1:  reading ", key, " keyword: default value ", fallback,
         " is used");
    return fallback;
}

std::vector<EphemRow> readEphem(AncillaryFile& file, double mjdRef) {
    qorfits::Router row(file.handle());
    double day = 0, fraction = 0;
    EphemRow found{};
    // The order is that of the columns in the file, bound by position from 1 to 15. Moving an
    // entry would put values into the wrong fields without any error.
    double* const values[] = {&day,
                              &fraction,
                              &found.a.x,
                              &found.a.y,
                              &found.a.z,
                              &found.b.x,
                              &found.b.y,
                              &found.b.z,
                              &found.longitude,
                              &found.latitude,
                              &found.position.x,
                              &found.position.y,
                              &found.position.z,
                              &found.rotation,
                              &found.altitude};
    for (std::size_t i = 0; i < std::size(values); ++i)
        row.connectScalar(qorfits::readOnly, file.column(i + 1), *values[i]);
    std::vector<EphemRow> rows;
    qorfits::forEachRow(file.handle(), [&] {
        // A sum is NaN as soon as one of its parts is, so this drops a row that lacks either.
        if (std::isnan(day + fraction)) return;
        // The large day numbers are subtracted before the small fraction is added, which loses
        // less precision. Day 48044 and fraction 0.5 with a reference of 48043.75 give 0.75 days,
        // then turned into seconds.
        found.time = (day - mjdRef + fraction) * day::seconds;
        found.day = static_cast<int>(std::floor(day + fraction));
        rows.push_back(found);
    });
    return rows;
}

/// All of the columns must be there, though not all are used.
std::vector<AspectRow> readAspect(AncillaryFile& file) {
    file.move("ASPECT");
    for (const std::string name : {"RA_SC", "DEC_SC", "ASP_QUAL", "STT_QUAL", "STATUS"})
        file.column(name);
    qorfits::Router row(file.handle());
    AspectRow found{};
    // The time is found by position, whatever its name, and the coordinates by name.
    connect(file, row, std::pair(std::size_t{1}, &found.time),
            std::pair(std::string("RA_SC"), &found.ra),
            std::pair(std::string("DEC_SC"), &found.dec));
    std::vector<AspectRow> rows;
    qorfits::forEachRow(file.handle(), [&] {
        // Unlike the rates, a row needs its coordinates as well as its time.
        if (!std::isnan(found.time + found.ra + found.dec)) rows.push_back(found);
    });
    return rows;
}

std::vector<EvrateRow> readRates(AncillaryFile& file) {
    file.move("EVRATE");
    qorfits::Router row(file.handle());
    EvrateRow found{};
    // Column 5 is passed over; the fourth rate is in column 6.
    const std::pair<std::size_t, double*> numbered[] = {{1, &found.time},
                                                        {2, &found.first},
                                                        {3, &found.second},
                                                        {4, &found.third},
                                                        {6, &found.fourth}};
    const std::pair<std::string, double*> named[] = {
        {"SA_RATE", &found.sa}, {"A1AL_MV", &found.a1al}, {"A1_AH", &found.a1ah}};
    for (const auto& column : numbered) connect(file, row, column);
    for (const auto& column : named) connect(file, row, column);
    std::vector<EvrateRow> rows;
    qorfits::forEachRow(file.handle(), [&] {
        // Only the time is required. Rates that are NaN stay in the row for later code to deal
        // with.
        if (!std::isnan(found.time)) rows.push_back(found);
    });
    return rows;
}

Housekeeping readHousekeeping(AncillaryFile& file, const std::string& extension,
                              std::size_t columnCount, std::vector<double>& times) {
    file.move(extension);
    Housekeeping found;
    qorfits::Router row(file.handle());
    double time = 0;
    // columnCount includes the time in column 1, so the 6 of HKP leave 5 values. The elements are
    // bound below, so the vector must not be resized afterwards.
    std::vector<int> values(columnCount - 1);
    row.connectScalar(qorfits::readOnly, file.column(1), time);
    for (std::size_t i = 0; i < values.size(); ++i) {
        found.names.push_back(file.column(i + 2));
        // An int has no NaN, so a null is marked by a number of its own.
        row.connectScalar(qorfits::readOnly, found.names.back(), values[i],
                          qorfits::ifNull(Housekeeping::undefined));
    }
    qorfits::forEachRow(file.handle(), [&] {
        if (std::isnan(time)) return;
        // Times and values are appended together, so that an index into one fits the other, even
        // where rows were left out.
        times.push_back(time);
        found.rows.push_back(values);
    });
    return found;
}

}  // namespace

AncillaryData readTables(const std::string& infile) {
    tell(10, " using DRV_RDAT Ver 1.0.1");
    AncillaryFile file(infile);
    AncillaryData data;
    Tables& tables = data.tables;
    file.move("EPHEM");
    // The two parts fall back separately: a file with only MJDREFI gets the default fraction added
    // to its own day.
    data.mjdRef = keyword(file.handle(), "MJDREFI", defaultDay) +
                  keyword(file.handle(), "MJDREFF", defaultFraction);
    data.telescop = keyword(file.handle(), "TELESCOP", std::string("UNKNOWN"));
    data.instrume = keyword(file.handle(), "INSTRUME", std::string("UNKNOWN"));
    data.detnam = keyword(file.handle(), "DETNAM", std::string("NONE"));
    // readEphem doesn't move by itself but reads the current extension, so it must come before the
    // other readers, which do.
    tables.ephem = readEphem(file, data.mjdRef);
    tables.aspect = readAspect(file);
    data.hkp = readHousekeeping(file, "HKP", 6, tables.hkpTimes);
    tables.evrate = readRates(file);
    data.hksta = readHousekeeping(file, "HKSTA", 12, tables.hkstaTimes);
    tell(20, " all data has been succesfully read");
    return data;
}

}  // namespace dravel
