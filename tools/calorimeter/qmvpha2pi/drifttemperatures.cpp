/*
 * Reads the temperature history of each pixel from a drift table and interpolates in it at event
 * times. loadTempData sorts the rows into one history per pixel and insists on rising times,
 * because TemperatureSearch walks along them from the entry it used last.
 */
#include "drifttemperatures.h"

#include <algorithm>
#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"
#include "qormath.h"
#include "qormission.h"

using qorlog::fail;

namespace qorqmv {

TempDataAllPixels loadTempData(const std::string& file, const std::string& method) {
    const qorfits::OpenFile table(file, "Drift_energy");
    qormission::checkEmptyTable(table, file);
    TempDataAllPixels drift;
    drift.calibrationType = qorgen::strtoupper(qorfits::getKeyValStr(table, "CALTYPE"));
    drift.temperatureIndex = qorfits::getKeyValLLong(table, "TEMPIDX");

    double time = 0, temperature = 0;
    char timeNull = 0, temperatureNull = 0;
    int pixel = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "TIME", time, &timeNull);
    // A null PIXEL becomes -1, which the range check below refuses.
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, method == "FIT" ? "TEMP_FIT" : "TEMP_AVE", temperature,
                      &temperatureNull);
    qorfits::forEachRow(table, [&] {
        // Rows without a time or temperature are dropped before the checks, so even a bad pixel
        // number in them does no harm.
        if (timeNull || temperatureNull) return;
        const std::string place = file + ", row " + std::to_string(qorfits::currentRow(table));
        if (pixel < 0 || pixel >= pixelCount)
            fail(place + ": invalid pixel number: " + std::to_string(pixel));
        auto& [times, temperatures] = drift.pixels[pixel];
        if (!times.empty() && time < times.back())
            fail(place + ": the rows of pixel " + std::to_string(pixel) +
                 " are not in the order of TIME");
        times.push_back(time);
        temperatures.push_back(temperature);
    });
    return drift;
}

// Needs a history that isn't empty, as last would wrap around otherwise. The loops move entry_
// until the time lies after it and not after the next one. With times 0, 100 and 200, a time of
// 100 uses entry 0 and 150 uses entry 1.
TemperatureSearch::Place TemperatureSearch::locate(double time) {
    const size_t last = times_.size() - 1;
    if (last == 0) return {temperatures_[0], std::abs(times_[0] - time)};
    while (entry_ + 1 < last && time > times_[entry_ + 1]) ++entry_;
    while (entry_ > 0 && time <= times_[entry_]) --entry_;
    const double before = times_[entry_], after = times_[entry_ + 1];
    // Outside the history this is the distance to its end: 250 after a last entry at 200 gives 50.
    const double gap = std::min(std::abs(after - time), std::abs(time - before));
    if (!extrapolate_ && time < before) return {temperatures_[entry_], gap};
    if (!extrapolate_ && time > after) return {temperatures_[entry_ + 1], gap};
    return {qormath::interpolate_point_twopoint(time, before, temperatures_[entry_], after,
                                                temperatures_[entry_ + 1]),
            gap};
}

}  // namespace qorqmv
