#include "pulsetable.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

void qmvseccor::loadPulseFile(const std::string& name, AllPulseInfo& pulses) {
    const qorfits::OpenFile table(name);
    qorfits::selectTable(table, "SECPULSE");
    if (const long long length = qorfits::columnLength(table, "PULSE"); length != timeBins)
        fail(name + ": column PULSE has " + std::to_string(length) + " time bins, not " +
             std::to_string(timeBins));
    int pixel = 0;
    PulseInfo info;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel);
    row.connectScalar(qorfits::readOnly, "PHAMIN", info.lowestPha);
    row.connectScalar(qorfits::readOnly, "PHAMAX", info.highestPha);
    row.connectScalar(qorfits::readOnly, "OFFSET", info.offset);
    row.connectFixedLengthArray(qorfits::readOnly, "PULSE", info.pulse.data(), nullptr, timeBins);
    qorfits::forEachRow(table, [&] {
        if (pixel < 0 || pixel >= qorqmv::pixelCount)
            fail(name + ", row " + std::to_string(qorfits::currentRow(table)) +
                 ": invalid pixel number: " + std::to_string(pixel));
        pulses[pixel].push_back(info);
    });
}
