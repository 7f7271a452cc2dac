/*
 * Turns time texts into hour, minute and second or a fraction of the day, gives the current UTC
 * time and today's date, and writes a stamp into a FITS history. A text is split at its colons by
 * parseTime, and parsePart checks each piece against its limits. Both throw a Failure with a
 * status, which fiptim_ turns into its status argument and a message. tim2df_ builds on fiptim_,
 * or on gttime for "NOW".
 */
#include "times.h"

#include <fitsio.h>

#include <cmath>
#include <cstdio>
#include <ctime>
#include <optional>

#include "arithmetic/day.h"
#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "messages/messages.h"
#include "text/text.h"
#include "writers/writers.h"

namespace {

struct TimeOfDay {
    int hour, minute;
    float second;
};

// One piece of a time and how it is checked and shown. The limit itself is already too large. With
// 0 decimals the value must be whole, and width and decimals also format it in the message.
struct Part {
    const char* name;
    double limit;
    int status;  ///< when it is wrong
    int decimals, width;
};
constexpr Part hourPart{"hour", 24, 13, 0, 6}, minutePart{"minute", 60, 14, 0, 6},
    secondPart{"second", 61, 15, 4, 10};  // the last second of a day may be a leap second

/// Blanks in the text don't count; without digits it is 0.
double parsePart(const Part& part, std::string text) {
    std::erase(text, ' ');
    std::optional<double> value = text.empty() ? 0 : jyv::toNumber(text);
    // An hour of 1.5 is dropped here, so the message shows the text as it was given and not a
    // rounded 2.
    if (value && part.decimals == 0 && *value != std::floor(*value)) value.reset();
    if (value && *value >= 0 && *value < part.limit) return *value;
    // A number out of range is shown in columns. One too long for the buffer, such as an hour of
    // 1e50, keeps its own text.
    char number[40];
    if (value && std::snprintf(number, sizeof number, "%*.*f", part.width, part.decimals, *value) <
                     static_cast<int>(sizeof number))
        text = number;
    throw cfaces::Failure(part.status,
                          std::string(" Value of ") + part.name + " not reasonable - " + text);
}

TimeOfDay parseTime(const std::string& text) {
    // Without a colon first + 1 wraps round to 0, so the second search is harmless and the next
    // line refuses the text.
    const std::size_t first = text.find(':'), second = text.find(':', first + 1);
    if (first == text.npos) throw cfaces::Failure(10, " blank time string");
    if (first == 0) throw cfaces::Failure(11, " no hour in string");
    if (second == text.npos) throw cfaces::Failure(12, " no second :");
    // A date may stand in front of the time.
    const std::size_t start = text.rfind('T', first) + 1;
    // In "2003-02-01T06:00:00" the T is at 10 and the colon at 13, so the hour is "06" from 11.
    // Without a T, npos + 1 gives 0. The braces evaluate from left to right, so "24:60:99" reports
    // the hour.
    return {static_cast<int>(parsePart(hourPart, text.substr(start, first - start))),
            static_cast<int>(parsePart(minutePart, text.substr(first + 1, second - first - 1))),
            static_cast<float>(parsePart(secondPart, text.substr(second + 1)))};
}

}  // namespace

void fiptim_(const char* time, int* hour, int* minute, float* second, int* status, int length) {
    *status = 0;
    cfaces::guarded(
        status,
        [&] {
            // The whole text is read before anything is handed out, so a wrong time leaves hour,
            // minute and second as they were.
            const TimeOfDay found = parseTime(cfaces::fromPadded(time, length));
            *hour = found.hour;
            *minute = found.minute;
            *second = found.second;
        },
        [](const std::exception& error) { jyv::error(std::string("FIPTIM2.8c") + error.what()); });
}

// On failure fraction stays untouched. In a leap second at the end of a day it goes slightly above
// 1: 23:59:60.5 is 86400.5 / 86400.
void tim2df_(const char* time, const int* quiet, double* fraction, int* status, int length) {
    const std::string text = cfaces::fromPadded(time, length);
    TimeOfDay found{};
    *status = 0;
    if (text::isEqualNoCase(text, "NOW")) {
        int second = 0;
        gttime(&found.hour, &found.minute, &second);
        found.second = static_cast<float>(second);
    } else {
        fiptim_(time, &found.hour, &found.minute, &found.second, status, length);
    }
    if (*status) {
        // quiet silences this line alone; fiptim_ has already written its own message.
        if (*quiet != 1) jyv::error("tim2df : Unable to parse time argument " + text);
        *status = 70;
        return;
    }
    *fraction = (3600. * found.hour + 60. * found.minute + found.second) / day::seconds;
}

void gttime(int* hour, int* minute, int* second) {
    const std::time_t now = std::time(nullptr);
    std::tm fields{};
    gmtime_r(&now, &fields);
    *hour = fields.tm_hour;
    *minute = fields.tm_min;
    *second = fields.tm_sec;
}
void gttime_(int* hour, int* minute, int* second) { gttime(hour, minute, second); }

void jnt2str_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, char* date, char* time, int* status, int dateRoom,
              int timeRoom) {
    constexpr int decimals = 8, dateLength = 10;
    char text[70] = "";
    // CFITSIO does nothing when status is already above 0, so the caller has to clear it first.
    // Both texts then come out empty, as after a wrong date.
    fits_time2str(*year, *month, *day, *hour, *minute, *second, decimals, text, status);
    const std::string moment = *status ? "" : text;
    cfaces::toPadded(moment.substr(0, dateLength), date, dateRoom);
    // The date takes characters 0 to 9 and the T is at 10, so the time begins at 11.
    cfaces::toPadded(moment.empty() ? "" : moment.substr(dateLength + 1), time, timeRoom);
}

void timestamp_(const int* unit) {
    fitsfile* file = CUnit2FITS(*unit);
    if (!file) return;
    constexpr std::size_t longest = 80;
    char now[30] = "";
    int isLocal = 0, status = 0;
    fits_get_system_time(now, &isLocal, &status);
    const std::string task = jyv::taskName();
    // Without a task name the line begins with the blank that is put before the time.
    const std::string opening = task.empty() || task.starts_with(' ') ? "" : task + " at";
    // A text too long for one card goes on in another HISTORY card, and 80 characters keep it to
    // two.
    fits_write_history(file, (opening + " " + now).substr(0, longest).c_str(), &status);
}

void gtdats_(char* day, char* month, char* year, char* date, int dayRoom, int monthRoom,
             int yearRoom, int dateRoom) {
    const std::optional<quvels::Date> today = quvels::today();
    if (!today) quvels::writeError("gtdats", "1.1.0", "Failed to obtain current system date");
    // Stays in place when there is no date, so the caller gets "00", "00", "0000" and "00/00/00".
    char text[40] = "00/00/0000";
    if (today)
        std::snprintf(text, sizeof text, "%02d/%02d/%04d", today->day, today->month, today->year);
    const std::string all = text;
    cfaces::toPadded(all.substr(0, 2), day, dayRoom);
    cfaces::toPadded(all.substr(3, 2), month, monthRoom);
    cfaces::toPadded(all.substr(6), year, yearRoom);
    // Leaves out the century: "01/02/2003" gives "01/02/" and "03".
    cfaces::toPadded(all.substr(0, 6) + all.substr(8), date, dateRoom);
}
