/*
 * Loads the cameras' time offsets into a map keyed by the local clock's count, along with the
 * period from the header, and looks them up by exact count.
 */
#include "vonkstoffset.h"

#include <limits>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"

void qormission::vonkstoffset::load(const std::string& fileName, Offsets& offsets) {
    const qorfits::OpenFile file(fileName);
    qorfits::selectTable(file);
    qorfits::convertColumns(file, {"OFFSET"}, "s");

    int localTime = 0;
    double offset = 0;
    // The router fills the two variables above for each row, so they must outlive it.
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "LOCAL_TIME", localTime);
    row.connectScalar(qorfits::readOnly, "OFFSET", offset);
    offsets = {{}, qorfits::getKeyValDbl(file, "PERIOD")};
    // If a count occurs twice, the later row replaces the earlier.
    qorfits::forEachRow(file, [&] { offsets.offsets[localTime] = offset; });
}

double qormission::vonkstoffset::get_offset(const Offsets& offsets, int localTime) {
    const auto found = offsets.offsets.find(localTime);
    return found == offsets.offsets.end() ? std::numeric_limits<double>::quiet_NaN()
                                          : found->second;
}

double qormission::vonkstoffset::get_period(const Offsets& offsets) { return offsets.period; }
