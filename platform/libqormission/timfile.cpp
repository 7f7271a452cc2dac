#include "timfile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"

namespace {
bool isClockTable(qorfits::FilePtr file) {
    return qorfits::haveColumn(file, "TIME") && qorfits::haveColumn(file, "L32TI") &&
           qorfits::haveColumn(file, "STATUS");
}

void moveToLastClockTable(qorfits::FilePtr file) {
    int last = 0;
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable))
        if (isClockTable(file)) fits_get_hdu_num(qorfits::cfitsio(file), &last);
    if (last == 0) throw std::runtime_error(qorfits::fileName(file) + " has no clock table");
    qorfits::move(file, last);
}

/// A reading that the table holds already. Of several, the first may be used: it lacks flag 0.
bool isRepetition(const char* status) { return status[0] && status[3] && status[4]; }
}  // namespace

void qormission::timfile::loadTimFile(const std::string& fileName, TimFileData& data) {
    loadTimFile(qorfits::OpenFile(fileName), data);
}

void qormission::timfile::loadTimFile(qorfits::FilePtr file, TimFileData& data) {
    if (qorfits::isPrimary(file)) moveToLastClockTable(file);
    qorfits::convertColumns(file, {"TIME"}, "s");

    double time = 0, l32ti = 0;
    char status[32] = {};
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "TIME", time);
    row.connectScalar(qorfits::readOnly, "L32TI", l32ti);
    row.connectBits(qorfits::readOnly, "STATUS", status);
    data = {};
    double previousTime = -std::numeric_limits<double>::infinity();
    data.rowCount = qorfits::numRows(file);
    qorfits::forEachRow(file, [&] {
        if (std::isnan(time) || std::isnan(l32ti) || isRepetition(status)) return;
        if (!isTimStatusIllegal(status)) {
            // One wrong time would lead the search astray for many others.
            if (time < previousTime)
                throw std::runtime_error(qorfits::fileName(file) + ": TIME runs backwards in row " +
                                         std::to_string(qorfits::currentRow(file)) +
                                         " of the clock table");
            previousTime = time;
        }
        data.time.push_back(time);
        data.l32ti.push_back(l32ti);
        TimStatus& kept = data.status.emplace_back();
        std::copy_n(status, kept.size(), kept.begin());
    });
}

bool qormission::timfile::isTimStatusIllegal(const char* status) { return status[0] != 0; }
