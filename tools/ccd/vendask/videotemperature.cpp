/*
 * Finds the temperature at an event's time by linear interpolation between two housekeeping rows,
 * then compares it with the calibration limits. searchVT calls interpolate, which lets
 * findLaterRow walk to the right rows from where the previous search ended and stores the new
 * place in the HKData. Since each search writes there, the HKData can't be const or shared between
 * threads without a lock. Failures are explained in the log in debug mode only.
 */
#include "videotemperature.h"

#include <algorithm>
#include <cmath>

#include "debugvalues.h"
#include "libqorlog_1.0/report.h"

using qorlog::logDebug;

namespace vendasklib {
namespace {

/// The first row after a time that lies between the first row and the last.
size_t findLaterRow(double time, const std::vector<double>& times, size_t start) {
    // The caller has checked that the time is at or after the first row and before the last. So
    // there are at least two rows, and both loops stop inside the table.
    size_t later = std::clamp<size_t>(start, 1, times.size() - 1);
    while (times[later - 1] > time) --later;
    while (times[later] <= time) ++later;
    // Rows with equal times are passed over together: for times 200, 300, 300, 450 and time 300
    // this is the row at 450. The gap to the row before is therefore never 0.
    return later;
}

VideoTemperature interpolate(double time, int ccdId, double maxGap, HKData& hk) {
    const std::vector<double>& times = hk.m_time;
    if (times.empty() || time < times.front() || time >= times.back()) return {};

    const size_t later = hk.m_searchIndex = findLaterRow(time, times, hk.m_searchIndex);
    const size_t earlier = later - 1;
    const double gap = times[later] - times[earlier];
    if (gap > maxGap) return {};

    // ccdId isn't checked here: it must be 0 to 3, and its column as long as m_time.
    const std::vector<double>& vt = hk.m_vt[ccdId];
    const double value =
        vt[earlier] * (times[later] - time) / gap + vt[later] * (time - times[earlier]) / gap;
    // One NaN row spoils both intervals beside it. Even exactly on the earlier row, where the
    // later one has weight 0, 0 * NaN is still NaN.
    if (std::isnan(value)) return {};
    return {VTStatus::good, value};
}

void logFailure(const VideoTemperature& found, double time, double vtMin, double vtMax,
                const HKData& hk) {
    if (found.status == VTStatus::outOfRange) {
        logDebugValues({{"vt = ", found.vt}, {"vtmin = ", vtMin}, {"vtmax = ", vtMax}});
        logDebug() << "vt < VTMIN or vt > vtmax" << std::endl;
    } else if (!hk.m_time.empty()) {
        logDebugValues({{"Event time = ", time},
                        {"first time in loaded HK data = ", hk.m_time.front()},
                        {"last time in loaded HK data = ", hk.m_time.back()}});
        if (time < hk.m_time.front())
            logDebug() << "event time less than first time loaded from HK file" << std::endl;
        if (time > hk.m_time.back()) {
            logDebugValues({{"numrows hk file = ", hk.m_time.size()},
                            {"last element hk data struct = ", hk.m_time.back()}});
            logDebug() << "evet time greater than last time loaded from HK file" << std::endl;
        }
    }
}

}  // namespace

VideoTemperature searchVT(double time, int ccdId, double maxGap, double vtMin, double vtMax,
                          HKData& hk) {
    VideoTemperature found = interpolate(time, ccdId, maxGap, hk);
    // An out-of-range result keeps its temperature, which logFailure prints; a missing one has 0.
    if (found.status == VTStatus::good && (found.vt < vtMin || found.vt > vtMax))
        found.status = VTStatus::outOfRange;
    if (found.status != VTStatus::good && qorlog::get_debug())
        logFailure(found, time, vtMin, vtMax, hk);
    return found;
}

}  // namespace vendasklib
