/*
 * Turns each ephemeris row into one filter row, in the same order. The satellite's place is
 * rotated to the sky first; then the nearest aspect row, if it is close enough, supplies the
 * angles and the magnetic field through Pointings, which otherwise repeats its last pointing.
 * Rates are averaged over a window around the time, and housekeeping rows are found by position.
 * Pointings carries the last place and pointing from row to row, so rows must be handled in the
 * order of their times.
 */
#include "quantities.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "arithmetic/angles.h"
#include "calendar/calendar.h"
#include "skyframes/skyframes.h"
#include "toruvin.h"

namespace dravel {
namespace {

using vector3::Vector;

/// How much times differ that are meant to be equal: MJDs, which some tables have, are rounded.
constexpr double rounding = 1e-3;

/// Takes an Earth-fixed vector to the sky.
Vector toSky(const Vector& v, double rotation) {
    // A turn about the Earth's axis, so z stays. A rotation of 90 takes (1, 0, 0) to (0, 1, 0).
    const double turn = angles::radians(rotation);
    return {v.x * std::cos(turn) - v.y * std::sin(turn),
            v.x * std::sin(turn) + v.y * std::cos(turn), v.z};
}

// The arc tangent of both products works for vectors of any length and stays accurate near 0 and
// 180 degrees, where an arc cosine loses digits.
double angleBetween(const Vector& a, const Vector& b) {
    return angles::degrees(std::atan2(vector3::length(cross(a, b)), dot(a, b)));
}

/// Nothing without a row within a minute. The last one never counts.
const AspectRow* findAspect(const std::vector<AspectRow>& rows, double time) {
    if (rows.size() < 2) return nullptr;
    // This is the last row that counts. The search ends before it, so even a time behind all rows
    // yields a row that can be dereferenced.
    const auto last = std::prev(rows.end(), 2);
    auto nearest = std::ranges::lower_bound(rows.begin(), last, time, {}, &AspectRow::time);
    const auto distance = [&](auto row) { return std::abs(row->time - time); };
    // The earlier row wins a tie: between rows at 0 and 60, the time 30 takes the one at 0, since
    // 30 is less than 30.001.
    if (nearest != rows.begin() && distance(std::prev(nearest)) < distance(nearest) + rounding)
        --nearest;
    // A row a full minute away is too far, even if rounding makes it look slightly nearer.
    return distance(nearest) < 60 - rounding ? &*nearest : nullptr;
}

/// The Earth's magnetic field where the satellite is.
struct Field {
    Vector direction;  ///< on the sky
    double lValue;
};

// feldcof_ prepares the model for the year, so it has to run before feldg_ and shellg_. The model
// takes kilometres, hence the division of the altitude.
Field findField(const EphemRow& row, const Vector& satellite) {
    const float year = static_cast<float>(quvels::dateOfDay(row.day).year);
    const float latitude = static_cast<float>(row.latitude);
    const float longitude = static_cast<float>(row.longitude);
    const float altitude = static_cast<float>(row.altitude / 1000);
    float moment = 0, north = 0, east = 0, down = 0, strength = 0, lValue = 0;
    int code = 0;
    feldcof_(&year, &moment);
    feldg_(&latitude, &longitude, &altitude, &north, &east, &down, &strength);
    shellg_(&latitude, &longitude, &altitude, &lValue, &code, &strength);
    const Vector up = vector3::unit(satellite);
    // The direction 90 degrees further in right ascension, on the equator, is level and points
    // east. Its cross product with up gives north: up along x and east along y make north z. The
    // parts of the field can then be summed on the sky.
    const Vector eastward = skyframes::direction(skyframes::longitude(satellite) + 90, 0);
    return {north * cross(up, eastward) + east * eastward - down * up, lValue};
}

/// The quantities that need a pointing.
class Pointings {
public:
    // Fills everything that depends on the pointing and keeps it for repeat. Calls must follow the
    // order of the times, because findMotion compares with the place of the call before.
    void add(const EphemRow& row, const AspectRow& aspect, FilterRow& result) {
        const Vector pointing = skyframes::direction(aspect.ra, aspect.dec);
        const Vector satellite = toSky(row.position, row.rotation);
        const Vector a = toSky(row.a, row.rotation), b = toSky(row.b, row.rotation);
        const Field field = findField(row, satellite);
        result.ra = ra_ = aspect.ra;
        result.dec = dec_ = aspect.dec;
        result.pointingToField = angleBetween(pointing, field.direction);
        result.lValue = field.lValue;
        result.pointingToZenith = angleBetween(pointing, satellite);
        result.aToZenith = angleBetween(a, satellite);
        result.pointingToA = angleBetween(a, pointing);
        result.pointingToB = angleBetween(b, pointing);
        result.pointingToMotion = findMotion(row.time, vector3::unit(satellite), pointing);
    }
    // Only the pointing is carried over; the other angles and the field keep their 0. The last
    // place isn't updated either, so the next motion spans the gap.
    void repeat(FilterRow& result) const {
        result.ra = ra_;
        result.dec = dec_;
    }

private:
    /// 0 where the satellite's last place is too old to tell.
    double findMotion(double time, const Vector& place, const Vector& pointing) {
        const Vector way = place - lastPlace_;
        // With rows a minute apart, one row without a pointing still leaves 120 s and a motion;
        // two leave 180 s and give 0.
        const bool isRecent = time - lastTime_ < 150 - rounding;
        lastTime_ = time;
        lastPlace_ = place;
        // A satellite that hasn't moved has no direction of motion and gives 0 too.
        return isRecent && (way.x != 0 || way.y != 0) ? angleBetween(way, pointing) : 0;
    }

    // The infinite age makes the first place count as too old, so the first motion is 0.
    double ra_ = 0, dec_ = 0, lastTime_ = -HUGE_VAL;
    Vector lastPlace_;
};

/// The rows of the minute around a time, and the one before, which still holds when it begins.
std::span<const EvrateRow> findWindow(const std::vector<EvrateRow>& rows, double time) {
    // The window takes in a row 30 s before the time and leaves out one 30 s after it; the shift
    // by the rounding keeps both true for rounded times.
    const double start = time - 30 - rounding;
    auto first = std::ranges::lower_bound(rows, start, {}, &EvrateRow::time);
    const auto end = std::ranges::lower_bound(rows, start + 60, {}, &EvrateRow::time);
    // The row before is used only if it is at most a minute older than the start. For the time 60
    // and rows at 0, 60 and 120, this adds the one at 0 to the one at 60.
    if (first != rows.begin() && std::prev(first)->time >= start - 60) --first;
    return {first, end};
}

/// The value's average over the rows that have it; 0 without any.
double average(std::span<const EvrateRow> rows, double EvrateRow::* value) {
    double sum = 0;
    int count = 0;
    for (const EvrateRow& row : rows) {
        // Undefined values are skipped column by column, so two averages over the same rows can
        // rest on different counts.
        if (std::isnan(row.*value)) continue;
        sum += row.*value;
        ++count;
    }
    return count > 0 ? sum / count : 0;
}

/// The share of the time in which the detector isn't busy with a count.
std::optional<double> findLiveShare(double rate) {
    constexpr double deadTime = 234e-6;
    const double share = 1 - deadTime * rate;
    // No counts give 0, not 1. A rate of 100 gives 0.9766, while 5000 would give -0.17 and so
    // gives nothing.
    return rate <= 0 ? 0 : share > 0 ? std::optional(share) : std::nullopt;
}

void addRates(std::span<const EvrateRow> window, FilterRow& result) {
    std::vector<EvrateRow> valid;
    // A row whose first rate is below 1 or NaN is dropped for every average but that of sa, which
    // uses the whole window.
    std::ranges::copy_if(window, std::back_inserter(valid),
                         [](const EvrateRow& row) { return row.first >= 1; });
    result.sa = average(window, &EvrateRow::sa);
    result.first = average(valid, &EvrateRow::first);
    result.third = average(valid, &EvrateRow::third);
    result.fourth = average(valid, &EvrateRow::fourth);
    result.a1al = average(valid, &EvrateRow::a1al);
    result.a1ah = average(valid, &EvrateRow::a1ah);
    // The ratio stays 0 without a third rate, which avoids a division by zero. Averages of 30 and
    // 100 give -0.3.
    if (result.third > 0) result.ratio = -average(valid, &EvrateRow::second) / result.third;
    result.liveShare = findLiveShare(result.third);
}

/// The first row at or after the time, or else the last one.
long long findRow(const std::vector<double>& times, double time) {
    // Rows count from 1. With times 0, 30, 60 and 4000, the time 16 gives 2, 30.00001 still gives
    // 2, and 9000 is held at 4. An empty table gives 0.
    const auto place = std::ranges::lower_bound(times, time - rounding) - times.begin();
    return std::min<long long>(place + 1, std::ssize(times));
}

}  // namespace

std::vector<FilterRow> computeRows(const Tables& tables) {
    // The field model is set up once, before the first findField needs it.
    initmagmod_();
    Pointings pointings;
    std::vector<FilterRow> results;
    for (const EphemRow& row : tables.ephem) {
        FilterRow& result = results.emplace_back();
        const Vector satellite = toSky(row.position, row.rotation);
        result.time = row.time;
        result.longitude = row.longitude;
        result.latitude = row.latitude;
        result.satelliteRa = skyframes::longitude(satellite);
        result.satelliteDec = skyframes::latitude(satellite);
        if (const AspectRow* const aspect = findAspect(tables.aspect, row.time))
            pointings.add(row, *aspect, result);
        else
            pointings.repeat(result);
        addRates(findWindow(tables.evrate, row.time), result);
        result.hkpRow = findRow(tables.hkpTimes, row.time);
        result.hkstaRow = findRow(tables.hkstaTimes, row.time);
    }
    return results;
}

}  // namespace dravel
