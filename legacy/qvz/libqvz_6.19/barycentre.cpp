/*
 * Turns the time at which light reaches a spacecraft into the time at the solar system's
 * barycentre. qvzbarycen_ gets the day's positions, velocity and time difference through
 * qvzreadeph_, adds up the delays and carries a full day over. Both rely on one shared Ephemeris,
 * which keeps a window of 16 days between calls; load must have succeeded for a day before the
 * values of that day are asked for. A read that fails leaves the window empty, so that the next
 * call reads again.
 */
#include <fitsio.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "arithmetic/day.h"
#include "arithmetic/vector3.h"
#include "attitudes.h"
#include "keywords.h"

namespace {

using vector3::Vector;

constexpr double undefined = -1.2e34;

template <std::size_t count>
void readDay(fitsfile* table, int column, long long row, std::array<double, count>& values,
             int* status) {
    const auto cell = fitscalls::readCell<double>(table, column, row, count, undefined, status);
    std::ranges::copy(cell, values.begin());
}

/// Some successive days of the table, which serve until another day is asked for.
class Ephemeris {
public:
    static constexpr int days = 16, notCovered = 2;

    /// Returns the status.
    int load(fitsfile* table, int day) {
        if (covers(day)) return 0;
        // Both ends stay 0 while no header gave them. The next check refuses such a table, because
        // its span is shorter than a window.
        if (last_ == 0) readSpan(table);
        if (last_ - first_ < days - 1 || day < first_ || day > last_) return notCovered;
        // The window starts at the wanted day but moves back where it would pass the table's end.
        // For a table of days 1000 to 1100, day 1090 gives min(1105, 1100) - 15 = 1085, thus rows
        // 86 to 101.
        const int base = std::min(day + days - 1, last_) - days + 1;
        // A window that wasn't read to its end must serve nobody.
        base_ = 0;
        int status = 0;
        const long long row = base - first_ + 1;
        for (int i = 0; i < days; ++i) {
            readDay(table, 1, row + i, earth_[i], &status);
            readDay(table, 2, row + i, sun_[i], &status);
        }
        timeDifference_ = fitscalls::readCells<double>(table, 3, row, days, undefined, &status);
        if (status == 0) base_ = base;
        return status;
    }

    Vector sun(int day) const { return vector3::fromArray(sun_[day - base_].data()); }

    double timeDifference(int day, double fraction) const {
        // Interpolates towards the next day. The window's last day has no successor, so it
        // continues the slope of the pair before: from 15 uses entries 14 and 15.
        const int from = day - base_, pair = std::min(from, days - 2);
        return timeDifference_[from] +
               (timeDifference_[pair + 1] - timeDifference_[pair]) * fraction;
    }
    // A Taylor series around the table's value for the day, with t as a fraction of a day. The
    // twelve values are the position and its first three derivatives.
    Vector earth(int day, double t) const {
        const auto [p, v, a, j] = derivatives(day);
        return p + t * v + t * t / 2 * a + t * t * t / 6 * j;
    }
    Vector velocity(int day, double t) const {
        const auto [p, v, a, j] = derivatives(day);
        // The derivatives are per day. Light seconds per second, a fraction of the speed of light,
        // are what the product with an offset in light seconds needs.
        return (v + t * a + t * t / 2 * j) / day::seconds;
    }

private:
    bool covers(int day) const { return base_ != 0 && day >= base_ && day < base_ + days; }

    void readSpan(fitsfile* table) {
        first_ = static_cast<int>(qvz::readKey<double>(table, "TSTART").value_or(0));
        last_ = static_cast<int>(qvz::readKey<double>(table, "TSTOP").value_or(0));
    }

    std::array<Vector, 4> derivatives(int day) const {
        const double* values = earth_[day - base_].data();
        return {vector3::fromArray(values), vector3::fromArray(values + 3),
                vector3::fromArray(values + 6), vector3::fromArray(values + 9)};
    }

    int base_ = 0, first_ = 0, last_ = 0;
    std::array<std::array<double, 12>, days> earth_{};
    std::array<std::array<double, 3>, days> sun_{};
    std::vector<double> timeDifference_;
};

Ephemeris ephemeris;

}  // namespace

void qvzreadeph_(const int* unit, const int* day, const double* fraction, double* earth,
                 double* sun, double* timeDifference, double* velocity, int* status) {
    *status = ephemeris.load(CUnit2FITS(*unit), *day);
    if (*status) return;
    vector3::toArray(ephemeris.earth(*day, *fraction), earth);
    vector3::toArray(ephemeris.sun(*day), sun);
    vector3::toArray(ephemeris.velocity(*day, *fraction), velocity);
    *timeDifference = ephemeris.timeDifference(*day, *fraction);
}

void qvzbarycen_(const int* unit, const void*, const double* ra, const double* dec, const int* day,
                 const double* fraction, const double* spacecraft, int* newDay, double* newFraction,
                 int* status) {
    constexpr double lightSpeed = 299792458;             // m/s
    constexpr double solarRadius = 2.315;                // light seconds
    constexpr double solarDelay = 9.850981789651506e-6;  // 2 G M / c³, in seconds
    // An earlier error is kept and the results stay untouched.
    if (*status) return;
    double earth[3], sun[3], speed[3], timeDifference = 0;
    qvzreadeph_(unit, day, fraction, earth, sun, &timeDifference, speed, status);
    if (*status) return;
    const Vector offset = vector3::fromArray(spacecraft) / lightSpeed;
    const Vector observer = vector3::fromArray(earth) + offset;
    const Vector source{std::cos(*dec) * std::cos(*ra), std::cos(*dec) * std::sin(*ra),
                        std::sin(*dec)};
    const Vector fromSun = observer - vector3::fromArray(sun);
    const double distance = vector3::length(fromSun);
    // One plus the cosine of the angle between the source and the line from the Sun to the
    // observer: 2 with the Sun opposite the source, near 0 with the source behind the Sun.
    const double beyondSun = 1 + vector3::dot(source, fromSun) / distance;
    double delay = vector3::dot(observer, source);
    // A source behind the Sun's disk has no path to correct.
    const double disk = solarRadius / distance;
    // Near the Sun, one plus that cosine is about half the square of the angular distance, so this
    // compares angles. At 499 light seconds the limit is 0.00464² / 2 = 1.08e-5, where the
    // logarithmic term is about -0.11 ms. The test also keeps 0 out of the logarithm.
    if (disk * disk / 2 <= beyondSun)
        delay += solarDelay * std::log(beyondSun) + timeDifference +
                 vector3::dot(offset, vector3::fromArray(speed));
    *newDay = *day;
    *newFraction = *fraction + delay / day::seconds;
    // A fraction of 0.998 and a delay of 432 s give 1.003, which becomes 0.003 of the next day.
    if (*newFraction >= 1) {
        ++*newDay;
        *newFraction -= 1;
    }
}
