/*
 * Converts between calendar times, MJD and seconds counted from the start of 1993 with leap
 * seconds included. The calendar and MJD functions share one leap table, filled by a call of
 * readLeapTable or else on first use. Towards seconds, attime2volq walks the entries by MJD and
 * adds those that have passed; backwards, findPlace walks them by their end in mission time. Both
 * walks break at the first later entry, so the table must be in rising order of time. The
 * functions with a trailing underscore do without it.
 */
#include "missiontime.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "arithmetic/day.h"
#include "calendar/calendar.h"
#include "cquvels.h"
#include "unitfile.h"

namespace {

constexpr char usualTable[] = "/opt/local/quvels/quvels.4.1/SunOS_5.4_sparc/refdata/leapsec.fits";

struct LeapSecond {
    double mjd;  ///< when it ends
    double seconds;
    AtTime end;
    double missionEnd = 0;  ///< the same in mission time
};

struct LeapTable {
    bool isRead = false;
    double epoch = 0;  ///< MJD of mission time 0
    std::vector<LeapSecond> entries;
};
LeapTable table;

const LeapTable& leapTable() {
    if (!table.isRead) {
        c_fcerr(("Warning: using " + std::string(usualTable)).c_str());
        readLeapTable(usualTable);
    }
    return table;
}

double toMjd(const AtTime& time) {
    double mjd = 0;
    atMJulian(&time, &mjd);
    return mjd;
}

AtTime toCalendar(double mjd) {
    AtTime time{};
    atMJDate(mjd, &time);
    return time;
}

// The year can be left out, as attime2volq asks this just for times that their MJD already puts
// beside the entry's end.
bool isSameMinute(const AtTime& a, const AtTime& b) {
    return a.month == b.month && a.day == b.day && a.hour == b.hour && a.minute == b.minute;
}

/// A time with the leap seconds that ended before it.
struct Place {
    double ended = 0;                    ///< seconds
    const LeapSecond* within = nullptr;  ///< the one that the time lies in
};

Place findPlace(double seconds) {
    // Half of the 0.1 ms to which volq2attime rounds. Without it, 0.03 ms before a leap second
    // would round up to second 60 of a 60-second minute and carry into the next day, past the leap
    // second.
    constexpr double tolerance = 5e-5;
    Place place;
    for (const LeapSecond& leap : leapTable().entries) {
        if (seconds >= leap.missionEnd) {
            place.ended += leap.seconds;
            continue;
        }
        if (seconds > leap.missionEnd - leap.seconds - tolerance) place.within = &leap;
        break;
    }
    return place;
}

/// Ends the minute, and all that ends with it. Its length is 60 seconds but for a leap second.
void carry(AtTime& time, int minuteLength) {
    if (time.second < minuteLength) return;
    // Minute 60 is left to the way through MJD, which turns it into the next hour, day, month or
    // year.
    const AtTime minute{time.year, time.month, time.day, time.hour, time.minute + 1, 0, 0};
    // Half a second in, rounding can't lead back into the minute before.
    const AtTime next = toCalendar(toMjd(minute) + 0.5 / day::seconds);
    time = {next.year, next.month, next.day, next.hour, next.minute, time.second - minuteLength,
            time.msec};
}

}  // namespace

void readLeapTable(const char* path) {
    table.epoch = toMjd({1993, 1, 1, 0, 0, 0, 0});
    fitsfile* file = nullptr;
    int status = 0;
    if (fitscalls::openNamed(path, READONLY, &file, &status)) {
        c_fcecho(
            ("Error openning leapsec table (" + std::to_string(status) + "): " + path).c_str());
        std::exit(1);
    }
    fits_movabs_hdu(file, 2, nullptr, &status);
    const long long rows = fitscalls::countRows(file, &status);
    const auto days = fitscalls::readCells<double>(file, 3, 1, rows, 0, &status),
               seconds = fitscalls::readCells<double>(file, 5, 1, rows, 0, &status);
    if (status) {
        fits_report_error(stderr, status);
        std::exit(1);
    }
    if (fits_close_file(file, &status))
        c_fcecho(("Warning: error closing file (status=" + std::to_string(status) + "):" + path)
                     .c_str());
    table.entries.clear();
    // Leap seconds from before the epoch are no part of mission time. As everything from the first
    // later row on is kept, the rows must rise by MJD.
    const auto first =
        std::find_if(days.begin(), days.end(), [](double mjd) { return mjd >= table.epoch; });
    for (std::size_t i = first - days.begin(); i < days.size(); ++i)
        table.entries.push_back({days[i], seconds[i], toCalendar(days[i])});
    // Must come before the loop: attime2volq asks for the table and would otherwise start reading
    // the usual one, without end.
    table.isRead = true;
    // The end includes the entry's own second: 1993-07-01 is 181 days after the epoch, so 181 *
    // 86400 + 1 = 15638401.
    for (LeapSecond& leap : table.entries) leap.missionEnd = attime2volq(leap.end);
    c_fcecho("leapsec FITS data was successfully read");
}

double attime2volq(AtTime time) {
    const LeapTable& leaps = leapTable();
    const double mjd = toMjd(time);
    double seconds = (mjd - leaps.epoch) * day::seconds;
    for (const LeapSecond& leap : leaps.entries) {
        if (mjd < leap.mjd) break;
        // Second 60 has the MJD of the next day's first one.
        const bool isWithin =
            mjd < leap.mjd + leap.seconds / day::seconds && !isSameMinute(time, leap.end);
        // 1993-06-30 23:59:60 and 1993-07-01 00:00:00 share an MJD. The minute tells them apart:
        // the first stays at 15638400, the second gets the added second, 15638401.
        if (!isWithin) seconds += leap.seconds;
    }
    return seconds;
}

void volq2attime(double seconds, AtTime* time) {
    const Place place = findPlace(seconds);
    // The calendar knows no second 60, so a time in a leap second is converted as one earlier and
    // moved on afterwards: 15638400.5 becomes 23:59:59.5, then 23:59:60.5, which a minute of 61
    // seconds lets stand.
    const double inserted = place.within ? place.within->seconds : 0;
    AtTime found =
        toCalendar((seconds - place.ended - inserted) / day::seconds + leapTable().epoch);
    // Counts tenths of a millisecond; 999.97 ms gives 10000 of them, which is a whole second more.
    double tenths = round(found.msec * 10.);
    if (tenths >= 10000) {
        tenths -= 10000;
        ++found.second;
    }
    found.msec = static_cast<float>(tenths / 10);
    const int extra = morquet::truncated(inserted);
    found.second += extra;
    carry(found, 60 + extra);
    *time = found;
}

double mjd2volq(double mjd) { return attime2volq(toCalendar(mjd)); }

double volq2mjd(double seconds) {
    const Place place = findPlace(seconds);
    if (place.within) return place.within->mjd;
    return (seconds - place.ended) / day::seconds + leapTable().epoch;
}

#pragma GCC visibility push(default)
extern "C" double round(double x) noexcept {
    // Halves go away from zero, 2.5 to 3 and -2.5 to -3. Adding 0.5 before cutting would turn the
    // largest double below 0.5 into 1.
    const double whole = std::trunc(x);
    return std::abs(x - whole) >= 0.5 ? whole + std::copysign(1., x) : whole;
}
#pragma GCC visibility pop

int daysyr_(const int* year) { return quvels::isLeapYear(*year) ? 366 : 365; }

void day2month_(const int* year, int* day, int* month) {
    // Day 60 of 1993 loses 31 and then 28, which leaves March 1. December isn't checked, so day
    // 366 of that year comes out as December 32.
    for (*month = 1; *month < 12; ++*month) {
        const int length = quvels::daysInMonth(*year, *month);
        if (*day <= length) return;
        *day -= length;
    }
}

void volq2ut_(const double* seconds, int* day, int* month, int* year, int* hour, int* minute,
              float* second) {
    constexpr double leapSecondEnds[] = {15638401, 47174402, 94608003, 141868804, 189302405};
    // Nothing is taken off until a leap second has ended, so 15638400.5 and 15638401.5 both give
    // 1993-07-01 00:00:00.5.
    const double even = *seconds - static_cast<double>(std::count_if(
                                       std::begin(leapSecondEnds), std::end(leapSecondEnds),
                                       [&](double end) { return *seconds >= end; }));
    int days = morquet::truncated(even / day::seconds, 0);
    const double rest = even - days * day::seconds;
    *hour = morquet::truncated(rest / 3600);
    *minute = morquet::truncated((rest - *hour * 3600.) / 60);
    *second = static_cast<float>(rest - *hour * 3600. - *minute * 60.);
    // Here days count from 0, so day 365 of 1993 is already the first of 1994; day2month_ counts
    // from 1 and needs the final year.
    for (*year = 1993; days >= daysyr_(year); ++*year) days -= daysyr_(year);
    *day = days + 1;
    day2month_(year, day, month);
}
