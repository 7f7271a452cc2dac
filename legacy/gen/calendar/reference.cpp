// The common reference of two moments.
#include <fitsio.h>

#include <algorithm>
#include <cstdio>

#include "arithmetic/day.h"
#include "calendar.h"
#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"

namespace {

// A date and time in separate parts, so that referenceOf can compare two of them from the year
// downwards.
struct Moment {
    quvels::Date date;
    int hour, minute;
    double second;
};

// Leaves countDays or countSeconds at once; cfaces::guarded, around both, gets the status and the
// message.
[[noreturn]] void fail(int status) {
    throw cfaces::Failure(status, " Problem parsing date or time keywords");
}

// Takes copies because the library wants writable texts. If the date fails, its status makes
// fits_str2time return at once, so one check after both calls is enough. The year, month and day
// from the time text are dropped.
Moment parseMoment(std::string date, std::string time) {
    Moment moment{};
    int status = 0, year = 0, month = 0, day = 0;
    fits_write_errmark();
    fits_str2date(date.data(), &moment.date.year, &moment.date.month, &moment.date.day, &status);
    fits_str2time(time.data(), &year, &month, &day, &moment.hour, &moment.minute, &moment.second,
                  &status);
    fits_clear_errmark();
    if (status) fail(status);
    return moment;
}

double parseDay(std::string text) {
    // Padding would otherwise reach the number parser.
    std::erase(text, ' ');
    const std::optional<double> day = jyv::toNumber(text);
    if (!day) fail(BAD_DATE);
    return *day;
}

// Negative where the second moment is the earlier one. Subtracting part by part keeps large day
// numbers out of the seconds, so that their fractions stay exact.
double secondsBetween(const Moment& from, const Moment& to) {
    return (quvels::dayNumber(to.date) - quvels::dayNumber(from.date)) * day::seconds +
           3600. * (to.hour - from.hour) + 60. * (to.minute - from.minute) +
           (to.second - from.second);
}

/// The start without the parts from the first different one on.
Moment referenceOf(const Moment& start, const Moment& stop) {
    Moment reference = start;
    reference.second = 0;
    const auto [year, month, day] = start.date;
    // Each flag includes the coarser one before it, so equal hours on different days don't count
    // as the same hour. From 2003-12-30 01:00:00 to 2003-12-31 01:02:03 only year and month agree,
    // which gives 2003-12-01 00:00.
    const bool isSameMonth = year == stop.date.year && month == stop.date.month;
    const bool isSameDay = isSameMonth && day == stop.date.day;
    const bool isSameHour = isSameDay && start.hour == stop.hour;
    if (!isSameHour) reference.hour = 0;
    if (!isSameHour || start.minute != stop.minute) reference.minute = 0;
    if (!isSameDay) reference.date.day = 1;
    if (!isSameMonth) reference.date.month = 1;
    return reference;
}

std::string dateText(const quvels::Date& date) {
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d", date.year, date.month, date.day);
    return text;
}

std::string timeText(const Moment& moment) {
    char text[40];
    // The seconds can be fixed at 00 because referenceOf clears them; for equal moments the
    // caller's own time text is used instead.
    std::snprintf(text, sizeof text, "%02d:%02d:00", moment.hour, moment.minute);
    return text;
}

}  // namespace

void fctofs_(const char* startDate, const char* startTime, const char* stopDate,
             const char* stopTime, char* referenceDate, char* referenceTime, double* startOffset,
             double* stopOffset, const int* isMjd, int* status, int startDateLength,
             int startTimeLength, int stopDateLength, int stopTimeLength, int referenceDateRoom,
             int referenceTimeRoom) {
    const std::string first = cfaces::fromPadded(startDate, startDateLength),
                      last = cfaces::fromPadded(stopDate, stopDateLength),
                      time = cfaces::fromPadded(startTime, startTimeLength);
    // The times play no part here and referenceTime isn't written. For 57001.5 and 57000 the
    // reference is the text 57000, and the offsets are 1.5 * 86400 = 129600 and 0.
    const auto countDays = [&] {
        const double start = parseDay(first), stop = parseDay(last);
        cfaces::toPadded(stop < start ? last : first, referenceDate, referenceDateRoom);
        *startOffset = std::max(0., start - stop) * day::seconds;
        *stopOffset = std::max(0., stop - start) * day::seconds;
    };
    const auto countSeconds = [&] {
        // Both moments are parsed before the first output is written, so a bad text leaves the
        // outputs as they were.
        const Moment start = parseMoment(first, time);
        const Moment stop = parseMoment(last, cfaces::fromPadded(stopTime, stopTimeLength));
        // Equal moments are their own reference, seconds included, and both offsets are 0. The
        // time goes back as it was given, which keeps a fraction that timeText would lose.
        const bool isSame = secondsBetween(start, stop) == 0;
        const Moment reference = isSame ? start : referenceOf(start, stop);
        cfaces::toPadded(dateText(reference.date), referenceDate, referenceDateRoom);
        cfaces::toPadded(isSame ? time : timeText(reference), referenceTime, referenceTimeRoom);
        *startOffset = secondsBetween(reference, start);
        *stopOffset = secondsBetween(reference, stop);
    };
    const auto report = [](const std::exception& error) { jyv::error(error.what()); };
    *status = 0;
    if (*isMjd)
        cfaces::guarded(status, countDays, report);
    else
        cfaces::guarded(status, countSeconds, report);
}
