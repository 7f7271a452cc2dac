#include "utctime.h"

#include <cstdio>

namespace quarnest {
namespace {

/// A date that isn't one of the calendar comes back from its day number as another one.
bool isInCalendar(const AtTimeD& date) {
    const AtTimeD day{date.year, date.month, date.day, 0, 0, 0, 0};
    AtTimeD back;
    double mjd = 0;
    atMJulianD(&day, &mjd);
    atMJDateD(mjd, &back);
    return back.year == day.year && back.month == day.month && back.day == day.day;
}

}  // namespace

std::optional<AtTimeD> parseUtcTime(const std::string& text) {
    AtTimeD time{};
    const int fields = std::sscanf(text.c_str(), "%4d-%2d-%2d%*1[T ]%2d:%2d:%2d", &time.year,
                                   &time.month, &time.day, &time.hour, &time.minute, &time.second);
    if (fields < 3 || !isInCalendar(time)) return {};
    const auto isWithin = [](int value, int highest) { return value >= 0 && value <= highest; };
    if (!isWithin(time.hour, 23) || !isWithin(time.minute, 59) || !isWithin(time.second, 60))
        return {};
    return time;
}

}  // namespace quarnest
