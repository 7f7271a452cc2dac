/*
 * Keeps a Modified Julian Date as a day and a fraction, so that adding seconds carries between the
 * two without going through their less exact sum.
 */
#include <cmath>

#include "calendar.h"
#include "qortime.h"

namespace qortime {

QorMJDTime::QorMJDTime() = default;
QorMJDTime::QorMJDTime(long day, double fraction) { set(day, fraction); }
QorMJDTime::QorMJDTime(double mjd) { set(mjd); }

// Stores both unchanged. compare needs fractions from 0 to below 1: day 1 with 1.5 would sort
// before day 2 with 0.
void QorMJDTime::set(long day, double fraction) {
    day_ = day;
    fraction_ = fraction;
}

void QorMJDTime::set(double mjd) {
    const auto [day, fraction] = split(mjd);
    set(day, fraction);
}

// Near 51544 a double has steps of about 0.6 microseconds, so this sum is coarser than the parts.
double QorMJDTime::mjd() const { return static_cast<double>(day_) + fraction_; }
long QorMJDTime::mjdi() const { return day_; }
double QorMJDTime::mjdf() const { return fraction_; }

int QorMJDTime::compare(const QorMJDTime& other) const {
    if (day_ != other.day_) return day_ < other.day_ ? -1 : 1;
    if (fraction_ != other.fraction_) return fraction_ < other.fraction_ ? -1 : 1;
    return 0;
}

void QorMJDTime::addSeconds(double seconds) {
    // The whole days apart, so that they take no digits from the rest.
    const double rest = std::fmod(seconds, secondsPerDay);
    // Taking 885600 s from 51545.0 gives -10 days and a rest of -21600 s, so 51535 and -0.25,
    // carried to 51534 and 0.75.
    const auto [day, fraction] = carried(day_ + split((seconds - rest) / secondsPerDay).whole,
                                         fraction_ + rest / secondsPerDay);
    set(day, fraction);
}

void QorMJDTime::subtractSeconds(double seconds) { addSeconds(-seconds); }

}  // namespace qortime
