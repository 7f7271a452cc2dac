/*
 * Steps through one camera's table, holding a single row at a time. fetch reads a row and judges
 * it at once by its status, its time and the list of strays; the row then stays held until release
 * or reject lets it go, and further calls of fetch change nothing meanwhile. Without a file, fetch
 * always returns false and the counts stay at zero.
 */
#include "camerastream.h"

#include <cmath>

#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "timedrows/strays.h"

using qorlog::logDebug;
using qorlog::logInfo;

namespace vonk2det {

CameraStream::CameraStream(std::string name, qorfits::FilePtr file)
    : name_(std::move(name)), file_(file), order_(file ? qorfits::fileName(file) : name_) {
    if (!file_) return;
    // Strays are sought in the whole TIME column beforehand, since a row is judged as soon as it
    // is read.
    isStray_ =
        timedrows::findStrays(qorfits::readColumn<double>(file_, "TIME"), qorfits::fileName(file_));
    router_.reset(row_.connectColumns(file_, qorfits::readOnly));
    qorfits::firstRow(file_);
}

bool CameraStream::fetch(long long iteration) {
    if (isHeld_) return true;
    if (!file_) return false;
    // The file already stands on its first row, so only later reads move on.
    if (rowsRead_ > 0) qorfits::nextRow(file_);
    if (!qorfits::readOK(file_)) return false;
    qorfits::readRow(file_);
    isHeld_ = true;
    ++rowsRead_;
    count(iteration);
    return true;
}

void CameraStream::count(long long iteration) {
    const bool isGood = procstatus::processRow(row_.PROC_STATUS);
    const bool hasTime = !std::isnan(row_.TIME);
    // fetch has already counted this row, so row 1 looks up index 0.
    isUsable_ = isGood && hasTime && !isStray_[rowsRead_ - 1];
    // A row with both a bad status and a null time counts in both totals; a stray counts in
    // neither for being one.
    badStatus_ += !isGood;
    nullTime_ += !hasTime;
    if (!qorlog::get_debug()) return;
    const auto logProblem = [&](const char* problem) {
        logDebug() << problem << " in " << name_ << " row " << rowsRead_ << " (iteration "
                   << iteration << ")" << std::endl;
    };
    if (!isGood) logProblem("Bad PROC_STATUS");
    if (!hasTime) logProblem("Null time");
    if (isUsable_ && !hasBegun_) {
        hasBegun_ = true;
        logDebug() << name_ << " data begins at t = " << row_.TIME << " in row " << rowsRead_ << "."
                   << std::endl;
    }
}

bool CameraStream::reject() {
    if (!isHeld_ || isUsable_) return false;
    release();
    return true;
}

void CameraStream::logHeldRow() const {
    if (isHeld_)
        logDebug() << name_ << " t=" << row_.TIME << " row=" << rowsRead_ << " q=" << row_.QUALITY
                   << std::endl;
}

void CameraStream::logCounts() const {
    const auto line = [](const std::string& label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    line("Number of rows read from " + name_ + " data file: ", rowsRead_);
    const std::string rows = "  Number of " + name_ + " rows with ";
    line(rows + "good PROC_STATUS:   ", rowsRead_ - badStatus_);
    line(rows + "bad PROC_STATUS:    ", badStatus_);
    line(rows + "good time:          ", rowsRead_ - nullTime_);
    line(rows + "null time:          ", nullTime_);
}

}  // namespace vonk2det
