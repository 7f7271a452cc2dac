#include "clocktemperature.h"

namespace clockfiles {

ClockTemperature::ClockTemperature(qorfits::FilePtr table, const std::string& timeColumn,
                                   const std::string& temperatureColumn)
    : table_(table), row_(table) {
    row_.connectScalar(qorfits::readOnly, timeColumn, read_.time, &timeNull_);
    row_.connectScalar(qorfits::readOnly, temperatureColumn, read_.temperature, &temperatureNull_);
    qorfits::firstRow(table_);
    if (next()) ++samplesAtStart_;
    previous_ = current_;
    if (next()) ++samplesAtStart_;
}

bool ClockTemperature::next() {
    for (; qorfits::readOK(table_); qorfits::nextRow(table_)) {
        qorfits::readRow(table_);
        if (timeNull_ || temperatureNull_) continue;
        previous_ = current_;
        current_ = read_;
        qorfits::nextRow(table_);
        return true;
    }
    return false;
}

void ClockTemperature::advanceTo(double time) {
    while (time > current_.time && next()) continue;
}

}  // namespace clockfiles
