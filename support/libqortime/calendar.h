/// What the library's own files share.
#pragma once

#include <source_location>
#include <sstream>
#include <string>

namespace qortime {

constexpr long secondsPerDay = 86400;
constexpr long firstYear = 1972;  ///< in which UTC took its present form
constexpr long lastYear = 9999;

struct Date {
    long year, month, day;
};

/// The MJD of a date. A day beyond the month's end counts into the next month.
long dayOfDate(const Date& date);
/// Days beyond the years 1 to 9999 give a date beyond them too.
Date dateOfDay(long mjd);

/// A double as a whole number and the rest, both with its sign.
struct SplitNumber {
    long whole;
    double fraction;
};
SplitNumber split(double value, std::source_location where = std::source_location::current());
/// The same sum with a fraction from 0 up to but not including 1.
SplitNumber carried(long whole, double fraction);

/// The values one after another, numbers with six digits.
template <typename... Values>
std::string joined(const Values&... values) {
    std::ostringstream text;
    (text << ... << values);
    return text.str();
}

}  // namespace qortime
