/*
 * Reads the table of pulse tails into one list per pixel and gives up at the first row that
 * doesn't fit. The columns are tied to a single set of variables that each row refills, and a copy
 * of them goes to the list of the row's pixel. Rows are appended, so entries already in the lists
 * stay in front, and findTail() takes the first range that matches.
 */
#include "pulsetable.h"

#include <algorithm>
#include <limits>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

void qmvseccor::loadPulseFile(const std::string& name, AllPulseInfo& pulses) {
    const qorfits::OpenFile table(name);
    qorfits::selectTable(table, "SECPULSE");
    // Checked before PULSE is tied to an array of exactly timeBins numbers.
    if (const long long length = qorfits::columnLength(table, "PULSE"); length != timeBins)
        fail(name + ": column PULSE has " + std::to_string(length) + " time bins, not " +
             std::to_string(timeBins));
    // Stands for null in the integer columns other than PIXEL, so a single minimum over them finds
    // a null in any.
    constexpr int undefined = std::numeric_limits<int>::min();
    int pixel = 0;
    PulseInfo info;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "PHAMIN", info.lowestPha, qorfits::ifNull(undefined));
    row.connectScalar(qorfits::readOnly, "PHAMAX", info.highestPha, qorfits::ifNull(undefined));
    row.connectScalar(qorfits::readOnly, "OFFSET", info.offset, qorfits::ifNull(undefined));
    row.connectFixedLengthArray(qorfits::readOnly, "PULSE", info.pulse.data(),
                                qorfits::ifNull(undefined), timeBins);
    qorfits::forEachRow(table, [&] {
        const std::string place = name + ", row " + std::to_string(qorfits::currentRow(table));
        if (pixel < 0 || pixel >= qorqmv::pixelCount)
            fail(place + ": invalid pixel number: " + std::to_string(pixel));
        if (std::min({info.lowestPha, info.highestPha, info.offset,
                      std::ranges::min(info.pulse)}) == undefined)
            fail(place + ": PHAMIN, PHAMAX, OFFSET or PULSE is null");
        pulses[pixel].push_back(info);
    });
}
