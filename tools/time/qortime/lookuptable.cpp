#include "lookuptable.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "missiontimes/clocktable.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace qortimelib {
namespace {

/// How far the board's clock gets in one count of the mission clock: the median of all intervals,
/// as some may be longer than its round.
double localRate(const LookupTable& table) {
    std::vector<double> rates;
    for (size_t i = 1; i < table.l32ti.size(); ++i) {
        const double counts = table.l32ti[i] - table.l32ti[i - 1];
        const double advance = table.localTime[i] - table.localTime[i - 1];
        if (counts > 0)
            rates.push_back((advance < 0 ? advance + table.localTimeMax : advance) / counts);
    }
    if (rates.empty()) return 0;
    const auto median = rates.begin() + static_cast<std::ptrdiff_t>(rates.size() / 2);
    std::ranges::nth_element(rates, median);
    return *median;
}

/// A local time with the interval that holds it.
struct LocalPlace {
    double local;
    qormath::IndexType interval;
    bool extrapolated;
};

/// The local time is counted on or back by whole rounds, to where it lies nearest to the row's
/// coarse counter.
LocalPlace findLocalTime(double coarseTI, double rowLocalTime, LookupTable& table) {
    std::vector<double>&l32ti = table.l32ti, &localTime = table.localTime;
    if (l32ti.size() < 2) fail("the lookup table has fewer than two rows");
    if (!(rowLocalTime >= 0)) fail("the local time is " + std::to_string(rowLocalTime));
    const double coarse = missiontimes::bringNear(coarseTI, (l32ti.front() + l32ti.back()) / 2);
    const qormath::IndexType last = l32ti.size() - 2;
    bool extrapolated = false;
    qormath::IndexType i = std::min(
        qormath::search(coarse, l32ti.data(), l32ti.size(), extrapolated, table.lastIndex), last);
    const double expected = qormath::interpolate_point_twopoint(coarse, l32ti[i], localTime[i],
                                                                l32ti[i + 1], localTime[i + 1]);
    const double end = coarse < l32ti.front() ? localTime.front() : localTime.back();
    const auto roundOf = [&table](double time) { return std::floor(time / table.localTimeMax); };
    if (extrapolated && roundOf(expected) != roundOf(end))
        fail("the lookup table doesn't reach the row's round of local time");

    const double local = missiontimes::bringNear(rowLocalTime, expected, table.localTimeMax);
    while (i > 0 && local < localTime[i]) --i;
    while (i < last && local > localTime[i + 1]) ++i;
    return {local, i, extrapolated};
}

}  // namespace

void LookupTable::append(double counter, double local) {
    if (!empty()) counter = missiontimes::bringNear(counter, l32ti.back());
    if (!empty() && counter == l32ti.back() && local == localTime.back()) return;
    l32ti.push_back(counter);
    localTime.push_back(local);
}

void LookupTable::continueLocalTimes() {
    const double rate = localRate(*this);
    for (size_t i = 1; i < l32ti.size(); ++i)
        localTime[i] = missiontimes::bringNear(
            localTime[i], localTime[i - 1] + rate * (l32ti[i] - l32ti[i - 1]), localTimeMax);
}

std::optional<double> calcFineTI_Lookup(long long irow, double coarseTI, double rowLocalTime,
                                        LookupTable& table, int interp) {
    LocalPlace place{};
    try {
        place = findLocalTime(coarseTI, rowLocalTime, table);
    } catch (const std::exception& error) {
        logInfo(2) << "FineTI search failed for row " << irow
                   << " (setting TIME=NULL): " << error.what() << '\n';
        return std::nullopt;
    }
    table.lastIndex = place.interval;
    if (qorlog::get_debug())
        logDebug() << "  Lookup table: search position: " << place.interval << std::endl;
    if (place.extrapolated)
        logInfo(2) << " *** Extrapolating to get Fine TI from lookup table for row " << irow
                   << '\n';
    return qormath::interpolate_sawY2X(place.local, table.l32ti.data(), table.localTime.data(),
                                       table.l32ti.size(), interp, place.interval);
}

unsigned convertTIToL32TI(long long ti) {
    return static_cast<unsigned>(static_cast<unsigned long long>(ti) << 6);
}

}  // namespace qortimelib
