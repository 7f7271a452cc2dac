#include "lookuptable.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "libqorlog_1.0/report.h"
#include "missiontimes/clocktable.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace qortimelib {
namespace {

const double countsPerTI = convertTIToL32TI(1);

/// Sorts the packets by l32ti and leaves out repeated ones. Returns the place that each of the
/// others had before.
std::vector<size_t> sortByCounter(LookupTable& table) {
    std::vector<size_t> order(table.l32ti.size()), places;
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t place) { return table.l32ti[place]; });
    LookupTable sorted{.localTimeMax = table.localTimeMax};
    for (const size_t place : order) {
        const double counter = table.l32ti[place], local = table.localTime[place];
        if (!sorted.empty() && sorted.repeatsLast(counter, local)) continue;
        sorted.l32ti.push_back(counter);
        sorted.localTime.push_back(local);
        places.push_back(place);
    }
    table = std::move(sorted);
    return places;
}

/// Where the mission clock's counter began anew or was set right, packets don't come in its order.
/// No line leads from one to another that didn't come near it.
std::vector<bool> findJumps(const std::vector<size_t>& places) {
    constexpr std::ptrdiff_t near = 2;  // packets are sometimes swapped
    std::vector<size_t> ascending = places;
    std::ranges::sort(ascending);
    const auto number = [&](size_t place) { return std::ranges::lower_bound(ascending, place); };
    std::vector<bool> jumps;
    for (size_t i = 1; i < places.size(); ++i)
        jumps.push_back(std::abs(number(places[i]) - number(places[i - 1])) > near);
    return jumps;
}

/// How far the board's clock gets in one count of the mission clock: the median of all intervals,
/// as some may be longer than its round.
double medianRate(const LookupTable& table) {
    std::vector<double> rates;
    for (size_t i = 1; i < table.l32ti.size(); ++i) {
        const double advance = table.localTime[i] - table.localTime[i - 1];
        rates.push_back((advance < 0 ? advance + table.localTimeMax : advance) /
                        (table.l32ti[i] - table.l32ti[i - 1]));
    }
    if (rates.empty()) return 0;
    const auto median = rates.begin() + static_cast<std::ptrdiff_t>(rates.size() / 2);
    std::ranges::nth_element(rates, median);
    return *median;
}

/// Takes the rate of all intervals together, without those in which a clock restarted. Returns
/// how many counts they take.
double refineRate(LookupTable& table) {
    double counts = 0, advance = 0;
    for (size_t i = 1; i < table.l32ti.size(); ++i) {
        if (table.restartsBehind[i - 1] ||
            std::abs(table.lateness(i - 1, table.l32ti[i], table.localTime[i])) > 2 * countsPerTI)
            continue;
        counts += table.l32ti[i] - table.l32ti[i - 1];
        advance += table.localTime[i] - table.localTime[i - 1];
    }
    if (counts != 0) table.rate = advance / counts;
    return counts;
}

void countOnAtWraps(LookupTable& table) {
    std::vector<double>&l32ti = table.l32ti, &localTime = table.localTime;
    for (size_t i = 1; i < l32ti.size(); ++i)
        localTime[i] = missiontimes::bringNear(
            localTime[i], localTime[i - 1] + table.rate * (l32ti[i] - l32ti[i - 1]),
            table.localTimeMax);
}

/// How far each packet lies off the line through its neighbours.
std::vector<double> findOffsets(const LookupTable& table) {
    const std::vector<double>&l32ti = table.l32ti, &localTime = table.localTime;
    std::vector<double> offsets(l32ti.size());
    for (size_t i = 1; i + 1 < l32ti.size(); ++i)
        offsets[i] = std::abs(localTime[i] - qormath::interpolate_point_twopoint(
                                                 l32ti[i], l32ti[i - 1], localTime[i - 1],
                                                 l32ti[i + 1], localTime[i + 1]));
    return offsets;
}

/// Leaves out packets whose local time is off by less than a restart shows, but much more than is
/// usual: all events up to their neighbours would move.
void leaveOutStrays(LookupTable& table) {
    constexpr double drift = 1e-5;  // by which the rate may change from packet to packet
    const std::vector<double> offsets = findOffsets(table);
    if (offsets.size() < 5) return;  // too few to tell what is usual
    std::vector<double> sorted = offsets;
    const auto median = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2);
    std::ranges::nth_element(sorted, median);
    const double usual = 10 * std::max(*median, 1.0);
    // The rows beside a wrong one are half as far off, those beside a restart equally.
    const auto isStray = [&](size_t i) {
        return i >= 2 && i + 2 < offsets.size() && !table.restartsBehind[i - 1] &&
               !table.restartsBehind[i] &&
               offsets[i] > 1.5 * std::max(offsets[i - 1], offsets[i + 1]) &&
               offsets[i] > usual + drift * table.rate * (table.l32ti[i + 1] - table.l32ti[i - 1]);
    };
    LookupTable kept{.localTimeMax = table.localTimeMax, .rate = table.rate};
    for (size_t i = 0; i < offsets.size(); ++i) {
        if (isStray(i)) continue;
        kept.l32ti.push_back(table.l32ti[i]);
        kept.localTime.push_back(table.localTime[i]);
        if (i < table.restartsBehind.size()) kept.restartsBehind.push_back(table.restartsBehind[i]);
    }
    table = std::move(kept);
}

/// A local time with the interval that holds it.
struct LocalPlace {
    double coarse, local;
    qormath::IndexType interval;
    bool extrapolated;
};

/// Of the rows around a restart, the one whose clock has the local time nearer to the counter. Over
/// a round of the board's clock both may have it there: then the nearer row counts.
size_t rowOfSameClock(const LookupTable& table, size_t before, double counter, double local) {
    const size_t behind = before + 1;
    const double start = table.l32ti[before], end = table.l32ti[behind],
                 lateBefore = std::abs(table.lateness(before, counter, local)),
                 lateBehind = std::abs(table.lateness(behind, counter, local));
    const bool bothFit = table.rate * (end - start) >= table.localTimeMax &&
                         std::max(lateBefore, lateBehind) <= 4 * countsPerTI;
    const bool isBefore = bothFit ? counter - start <= end - counter : lateBefore <= lateBehind;
    return isBefore ? before : behind;
}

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
    const size_t end = coarse < l32ti.front() ? 0 : l32ti.size() - 1;
    const double expected =
        extrapolated ? localTime[end] + table.rate * (coarse - l32ti[end])
                     : qormath::interpolate_point_twopoint(coarse, l32ti[i], localTime[i],
                                                           l32ti[i + 1], localTime[i + 1]);
    const auto roundOf = [&table](double time) { return std::floor(time / table.localTimeMax); };
    if (extrapolated && roundOf(expected) != roundOf(localTime[end]))
        fail("the lookup table doesn't reach the row's round of local time");

    const double local = missiontimes::bringNear(rowLocalTime, expected, table.localTimeMax);
    // The coarse counter is read late, maybe when the clock has already restarted.
    if (i > 0 && table.restartsBehind[i - 1] && rowOfSameClock(table, i - 1, coarse, local) < i)
        --i;
    if (table.restartsBehind[i]) return {coarse, local, i, extrapolated};
    while (i > 0 && local < localTime[i] && !table.restartsBehind[i - 1]) --i;
    while (i < last && local > localTime[i + 1] && !table.restartsBehind[i + 1]) ++i;
    return {coarse, local, i, extrapolated};
}

/// No line leads over a restart: the clock runs on from the row before it, or came to the other.
double besideRestart(const LookupTable& table, const LocalPlace& place, int interp) {
    const size_t row = rowOfSameClock(table, place.interval, place.coarse, place.local);
    return interp == qormath::NEAREST
               ? table.l32ti[row]
               : place.coarse + table.lateness(row, place.coarse, place.local);
}

}  // namespace

void LookupTable::append(double counter, double local) {
    // Not to the last one: if that were damaged, all behind it might come into another round.
    if (!empty()) counter = missiontimes::bringNear(counter, l32ti.front());
    if (!empty() && repeatsLast(counter, local)) return;
    l32ti.push_back(counter);
    localTime.push_back(local);
}

bool LookupTable::repeatsLast(double counter, double local) const {
    return counter == l32ti.back() || local == localTime.back();
}

void LookupTable::continueLocalTimes() {
    restartsBehind = findJumps(sortByCounter(*this));
    rate = medianRate(*this);
    countOnAtWraps(*this);
    // Housekeeping counts whole TIs, so that a single interval tells the rate only roughly.
    const double counts = refineRate(*this);
    countOnAtWraps(*this);
    // Clocks drift by less than a thousandth, but few packets tell the rate less exactly.
    const double uncertainty = 0.001 + 2 * countsPerTI / counts;
    for (size_t i = 1; i < l32ti.size(); ++i) {
        const double tolerance = countsPerTI + (l32ti[i] - l32ti[i - 1]) * uncertainty;
        if (std::abs(lateness(i - 1, l32ti[i], localTime[i])) > tolerance)
            restartsBehind[i - 1] = true;
    }
    leaveOutStrays(*this);
}

double LookupTable::lateness(size_t row, double counter, double local) const {
    const double expected = localTime[row] + rate * (counter - l32ti[row]);
    return std::remainder(local - expected, localTimeMax) / rate;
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
    if (table.restartsBehind[place.interval]) return besideRestart(table, place, interp);
    return qormath::interpolate_sawY2X(place.local, table.l32ti.data(), table.localTime.data(),
                                       table.l32ti.size(), interp, place.interval);
}

unsigned convertTIToL32TI(long long ti) {
    return static_cast<unsigned>(static_cast<unsigned long long>(ti) << 6);
}

}  // namespace qortimelib
