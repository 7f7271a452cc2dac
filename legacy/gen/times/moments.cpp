// Moments and their seconds from the start of a year.
#include <algorithm>
#include <cmath>
#include <limits>

#include "arithmetic/day.h"
#include "cfaces/cfaces.h"
#include "leapseconds/leapseconds.h"
#include "libjyv/messages.h"
#include "times.h"

namespace quvels {
namespace {

// Only warns; the calculation goes on with whatever the table gives. 1968 itself still gets the
// warning.
void requireLeapSeconds(int year) {
    constexpr int lastWithout = 1968;
    if (year <= lastWithout) jyv::echo("WARNING: cannot determine leapseconds correctly");
}

}  // namespace

// If the table can't be read, leapSeconds gives 0 both times, so the result is the plain count of
// seconds and status tells of the failure.
double secondsFromYear(const Moment& moment, int referenceYear, const std::string& file,
                       int* status) {
    const int reference = fullYear(referenceYear);
    Date date = moment.date;
    date.year = fullYear(date.year);
    requireLeapSeconds(reference);
    const double days = dayNumber(date) - dayNumber({reference, 1, 1});
    // Takes 86400 seconds for each day. One day and 02:03:04 give ((24 + 2) * 60 + 3) * 60 + 4 =
    // 93784.
    const double seconds = ((days * 24 + moment.hour) * 60 + moment.minute) * 60 + moment.second;
    // The table counts on a line with leap seconds, where the moment lies later. One more reaches
    // the leap second just before it.
    int count = leapSeconds(seconds, reference, file, status);
    // Say a leap second lasts from 1000 to 1001. A plain 1000 finds 0 at first; looking at 1001
    // finds 1, and the result is 1001. A plain 999 looks at 1000, finds none and stays 999.
    if (count >= 0) ++count;
    return seconds + leapSeconds(seconds + count, reference, file, status);
}

Moment momentAfterYear(double seconds, int referenceYear, const std::string& file, int* status) {
    const int reference = fullYear(referenceYear);
    const double rest = seconds - leapSeconds(seconds, reference, file, status);
    // Rounds down, so that a time before the year gets an earlier day and a time of day that isn't
    // negative: -1 is the last second of day -1.
    double days = std::floor(rest / day::seconds);
    constexpr double mostDays = std::numeric_limits<int>::max() / 2;
    // Written as a negation so that NaN fails, too. The limit keeps the conversion to int below
    // valid and leaves room to add the day number of the year.
    if (!(std::abs(days) < mostDays)) {
        jyv::error("No date is " + std::to_string(seconds) + " seconds from a year");
        // An earlier status, such as one from reading the table, is kept.
        if (*status == 0) *status = 1;
        return {};
    }
    double ofDay = std::max(0., rest - days * day::seconds);
    // Barely before midnight, this is rounded to it.
    if (ofDay >= day::seconds) ++days, ofDay = 0;
    // The casts round down, as ofDay isn't negative. 7384 seconds give hour 2, then 184 seconds
    // are left for minute 3 and second 4.
    const int hour = static_cast<int>(ofDay / 3600);
    const int minute = static_cast<int>((ofDay - 3600. * hour) / 60);
    return {dateOfDay(dayNumber({reference, 1, 1}) + static_cast<int>(days)), hour, minute,
            ofDay - 3600. * hour - 60. * minute};
}

}  // namespace quvels

void int2sec_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, const int* referenceYear, const char* leapFile, double* seconds,
              int* status, int length) {
    *seconds =
        quvels::secondsFromYear({{*year, *month, *day}, *hour, *minute, *second}, *referenceYear,
                                cfaces::fromPadded(leapFile, length), status);
}

// Writes all the parts of the date and time even after a failure, then from an empty Moment, so
// callers have to look at status.
void sec2int_(const double* seconds, const int* referenceYear, const char* leapFile, int* year,
              int* month, int* day, int* hour, int* minute, double* second, int* status,
              int length) {
    const quvels::Moment moment = quvels::momentAfterYear(
        *seconds, *referenceYear, cfaces::fromPadded(leapFile, length), status);
    *year = moment.date.year;
    *month = moment.date.month;
    *day = moment.date.day;
    *hour = moment.hour;
    *minute = moment.minute;
    *second = moment.second;
}
