/*
 * Turns text into a QorDateTime and a QorDateTime into text, so a change of format is one call of
 * each kind. Formats are compared with the lower-case names that normalizeFormat gives, so other
 * spellings have to pass through it first. Number formats are read by strtod and written by
 * formatDecimal, while calendar formats rely on the date class. A fraction whose wanted digits are
 * all 0 disappears together with its point.
 */
#include "timetexts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "arithmetic/day.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::fail;
using qortime::QorDateTime;

namespace qortimeconv {
namespace {

// The fraction is scaled by 10^digits and held in a long. With 18 digits it stays below 10^18,
// which fits 64 bits; 19 digits could overflow.
constexpr int mostDigits = 18;
/// A day has nearly 10^5 seconds: days with so many digits more are as fine as seconds.
constexpr int moreDigitsOfDays = 6;

// padded(7, 3) gives "007". A value wider than the width stays whole: the max keeps the count of
// zeros from going negative, which would turn into a huge string size.
std::string padded(long value, int width) {
    const std::string digits = std::to_string(value);
    return std::string(std::max<int>(0, width - static_cast<int>(digits.size())), '0') + digits;
}

double readNumber(const std::string& text, const char* unit) {
    char* end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    // strtod leaves end at the start only if it found no number at all, so " 31.5" and "123.5xyz"
    // pass.
    if (end == text.c_str()) fail("invalid input time; cannot convert " + text + " into " + unit);
    return value;
}

int shownDigits(const QorDateTime& time, int digits) {
    return time.getSubsecondAsInt(digits) < 1 ? 0 : digits;
}

/// The fraction of a second as ".xyz", cut; nothing when these digits are 0.
std::string fractionText(double fraction, int digits) {
    // The cast cuts: 0.9996 with 3 digits is 999.6 and becomes 999. The padding restores leading
    // zeros, so 0.0625 gives ".062" and not ".62".
    const long units = static_cast<long>(std::pow(10, digits) * fraction);
    return units > 0 ? "." + padded(units, digits) : "";
}

/// Whole days left when the whole years are over.
long daysBeyondYears(const QorDateTime& start, const QorDateTime& stop, int years) {
    // The start is moved on by the whole years, so leap days within those years don't count as
    // days left over.
    const QorDateTime anniversary(start.year() + years, start.month(), start.day(), start.hour(),
                                  start.minute(), start.second(), start.subsecond());
    // The part of a day is dropped: 364 days and 23 hours give 364, and formatDifference writes
    // the 23 hours itself.
    return qortime::numSecInInterval(anniversary, stop, nullptr) / day::seconds;
}

}  // namespace

std::string normalizeFormat(const std::string& value) {
    const std::string name = qorgen::strtoupper(value), letter = name.substr(0, 1);
    if (letter == "S") return "s";
    if (letter == "D") return "d";
    if (name == "C1") return "c1";
    if (name == "C2") return "c2";
    if (letter == "J") return "j";
    return letter == "M" ? "m" : "";
}

QorDateTime reformatToDateTime(const std::string& text, const std::string& format,
                               const QorDateTime* epoch) {
    // The epoch is dereferenced below for these two formats, so a null one has to be caught here.
    if ((format == "s" || format == "d") && !epoch)
        fail("epoch required if reformatting a time in seconds or days");
    QorDateTime time;
    if (format == "s")
        qortime::reformatSecondsAsDateTime(readNumber(text, "seconds"), *epoch, time);
    else if (format == "d")
        qortime::reformatDaysAsDateTime(readNumber(text, "days"), *epoch, time);
    else if (format == "c1" || format == "c2")
        time.set(text);
    else if (format == "j")
        qortime::reformatJDAsDateTime(readNumber(text, "JD"), time);
    else if (format == "m")
        qortime::reformatMJDAsDateTime(qortime::QorMJDTime(readNumber(text, "MJD")), time);
    else
        fail("invalid format: " + format + "; expecting s, d, c1, c2, j, or m");
    return time;
}

std::string reformatFromDateTime(const QorDateTime& time, const QorDateTime* epoch,
                                 const std::string& format, int digits) {
    if ((format == "s" || format == "d") && !epoch)
        fail<std::logic_error>("epoch required if reformatting a time in seconds or days");
    const int digitsOfDays = digits + moreDigitsOfDays;
    double number = 0;
    if (format == "s")
        return formatDecimal(digits, qortime::reformatDateTimeAsSeconds(time, *epoch, number));
    if (format == "d")
        return formatDecimal(digitsOfDays, qortime::reformatDateTimeAsDays(time, *epoch, number));
    // shownDigits returns 0 if the wanted digits are all 0, so a full second is written without a
    // fraction.
    if (format == "c1") return time.getDateTimeAsStr(shownDigits(time, digits));
    if (format == "c2")
        return std::to_string(time.year()) + ":" + padded(time.daysInYear(), 3) + ":" +
               time.getTimeAsStr(shownDigits(time, digits));
    if (format == "j")
        return formatDecimal(digitsOfDays, qortime::reformatDateTimeAsJD(time, number));
    // What is left after this line can only be m.
    if (format != "m") fail("invalid format; expecting s, d, c1, c2, j, or m");
    qortime::QorMJDTime mjd;
    qortime::reformatDateTimeAsMJD(time, mjd);
    return formatDecimal(digitsOfDays, mjd.mjd());
}

std::string formatDifference(const QorDateTime& start, const QorDateTime& stop,
                             const std::string& format, int digits) {
    int years, months, days, hours, minutes, seconds;
    double fraction;
    // Months and days serve c1 alone. The other form replaces both by the days since the last
    // anniversary, but shares the years and the time of day.
    qortime::getDeltaCalPieces(start, stop, years, months, days, hours, minutes, seconds, fraction);
    const std::string date = format == "c1"
                                 ? "-" + padded(months, 2) + "-" + padded(days, 2) + "T"
                                 : ":" + padded(daysBeyondYears(start, stop, years), 3) + ":";
    return padded(years, 4) + date + padded(hours, 2) + ":" + padded(minutes, 2) + ":" +
           padded(seconds, 2) + fractionText(fraction, digits);
}

std::string formatDecimal(int digits, double value) {
    const long whole = static_cast<long>(value);
    return std::to_string(whole) +
           fractionText(value - static_cast<double>(whole), std::min(digits, mostDigits));
}

}  // namespace qortimeconv
