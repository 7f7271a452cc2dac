/*
 * Reads time parameters that are either numbers or the name of a delta-time file, and gets the
 * intervals from that file. numberIn gathers the name, load looks the file up and reads it, and
 * require checks each value taken from it.
 */
#include "deltatimes.h"

#include <cmath>
#include <cstdlib>

#include "keywordcheck/keywordcheck.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/calibrationsearch.h"
#include "qorgen.h"

using qorlog::fail;

namespace deltatimes {

std::optional<double> DeltaTimeFile::numberIn(const std::string& text) {
    if (qorgen::isNumber(text)) {
        const double number = std::strtod(text.c_str(), nullptr);
        // NaN stands for a missing value in require, so it can't be a number given by the user.
        if (std::isnan(number)) fail("a time interval can't be " + text);
        return number;
    }
    if (!name_.empty() && name_ != text) fail(conflict_);
    name_ = text;
    return {};
}

qorqmv::qmvdt::QMVTimeIntervals DeltaTimeFile::load(qorfits::FilePtr table, const std::string& date,
                                                    double time) {
    // Replaces the name given by the one found, so numberIn should have seen all parameters
    // before.
    name_ = calibration::resolve(
        name_, {.fileType = "delta-t", .instrument = "QMV", .codeName = "DELTIMES", .date = date});
    if (table) time = keywordcheck::convertTime(time, table, name_);
    qorqmv::qmvdt::QMVTimeIntervals intervals{};
    qorqmv::qmvdt::loadQMVTimeIntervals(name_, time, intervals);
    return intervals;
}

double DeltaTimeFile::require(double value, const std::string& parameter) const {
    if (std::isnan(value)) fail(name_ + " has no value for the parameter " + parameter);
    return value;
}

}  // namespace deltatimes
