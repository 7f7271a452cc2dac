/*
 * Reads lists of ranges, names of time units and the time span in a FITS header, and does small
 * sums, for callers that pass pointers and text with its length. The C functions at the end unpack
 * such arguments; some do their work on the spot, the others call the functions of the namespace.
 * A list is cut at its commas, each piece at its dash, and deliver puts the result into the
 * caller's arrays. What can't be read is reported and a default stands for it, but a bad list ends
 * the program if bail_ is set.
 */
#include "ranges.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <string>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "reports.h"

namespace qvz {
namespace {

constexpr std::size_t mostRanges = 15, longestRange = 80;

/// Blanks don't count, and an empty text is 0.
std::optional<double> toNumber(std::string_view text) {
    return editdescriptors::readReal("(BN,F80.0)", text);
}

/// The last dash that isn't an exponent's sign.
std::size_t findSeparator(std::string_view range) {
    std::size_t dash = range.rfind('-');
    // In "1E-5-3E-2" the last dash follows an E, so the search goes on to the left and stops at
    // the one behind the 5: the range is 1E-5 to 3E-2. "1E-5" alone has no separator. A dash in
    // the first two places is taken as it is, since no exponent fits before it.
    while (dash != range.npos && dash > 1 && std::strchr("DdEe", range[dash - 1]))
        dash = range.rfind('-', dash - 1);
    return dash;
}

std::optional<Interval> parseRange(std::string_view range, double upper) {
    const std::size_t dash = findSeparator(range);
    // A dash in front means an open start, not a minus sign: "-8" is 0 to 8. In "-5-8" the last
    // dash separates, so the start is -5.
    const auto start = dash == 0 ? 0.0 : toNumber(range.substr(0, dash));
    const auto stop = dash == range.npos         ? start
                      : dash + 1 == range.size() ? upper
                                                 : toNumber(range.substr(dash + 1));
    if (range.size() > longestRange || !start || !stop) return std::nullopt;
    return Interval{*start, *stop};
}

Intervals refuseRanges(const std::string& reason) {
    jyv::error(reason);
    // stop doesn't return, so the empty range below is reached only without bailout. Ranges read
    // before the bad one are dropped.
    if (bail_ != 0)
        stop({" ", "You set bailout=TRUE", "Bailing out. Fix the problem in your input!",
              "Or turn off bailout."});
    return {{0, 0}};
}

}  // namespace

void deliver(const Intervals& list, double* starts, double* stops, int* count) {
    *count = static_cast<int>(list.size());
    for (const auto& [start, stop] : list) {
        *starts++ = start;
        *stops++ = stop;
    }
}

Intervals parseRanges(std::string_view list, double upper) {
    list = jyv::trimmedEnd(list);
    Intervals ranges;
    // The comparison lets an empty list through once, which gives the range 0 to 0. For the same
    // reason a comma at the end adds such a range.
    for (std::size_t start = 0; start <= list.size();) {
        const std::size_t end = std::min(list.find(',', start), list.size());
        const std::string_view piece = jyv::trimmedEnd(list.substr(start, end - start));
        const auto range = parseRange(piece, upper);
        if (!range)
            return refuseRanges("Error in parsing ranges " +
                                std::string(piece.substr(0, longestRange)));
        if (ranges.size() == mostRanges)
            return refuseRanges("More than 15 ranges: " + std::string(list));
        ranges.push_back(*range);
        start = end + 1;
    }
    return ranges;
}

namespace {

struct Unit {
    std::string_view word;
    double seconds;
};

constexpr double day = 86400, hour = 3600, year = 365.25 * day;
/// Wherever they begin a word.
constexpr Unit parts[] = {{"MILLI", 1e-3}, {"MSEC", 1e-3}, {"MICRO", 1e-6}, {"USEC", 1e-6}};
constexpr Unit words[] = {{"SEC", 1}, {"DAY", day}, {"MS", 1e-3}, {"MMS", 1e-6}, {"US", 1e-6}};
constexpr Unit initials[] = {{"S", 1}, {"D", day}, {"H", hour}, {"Y", year}};

std::optional<double> findUnit(const std::string& text) {
    // These come first because "MSEC" also ends in "SEC", which would make it a whole second.
    for (const Unit& part : parts)
        if (text.find(part.word) != text.npos) return part.seconds;
    for (std::size_t place = 0; place < text.size(); ++place) {
        // The blank added to both sides makes the unit end where a word ends. "MMS" is found at
        // its first place, before "MS" could match at the second.
        for (const Unit& unit : words)
            if ((text.substr(place) + " ").starts_with(std::string(unit.word) + " "))
                return unit.seconds;
        // This looks at the start of the text whatever the place, so "DAYS", which isn't among the
        // words, still counts as days by its D.
        for (const Unit& unit : initials)
            if (text.starts_with(unit.word)) return unit.seconds;
    }
    return std::nullopt;
}

}  // namespace

double secondsIn(std::string_view unit) {
    constexpr std::size_t longest = 32;
    const std::string text =
        jyv::upperCase(jyv::trimmedEnd(jyv::trimmedEnd(unit).substr(0, longest)));
    if (text.empty()) return 1;
    if (const auto seconds = findUnit(text)) return *seconds;
    echo({"Failed to interpret timeunit value:", text, "Assuming values are in seconds."});
    return 1;
}

double wholePart(double value) {
    constexpr double tolerance = 1e-10;
    // 2.99999999999 becomes 3. A negative number would suffer from the same shift: -3 would become
    // -2.
    return std::trunc(value + tolerance);
}

double roundedTo(int decimals, double value) {
    constexpr double units[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};
    return std::round(value * units[decimals]) / units[decimals];
}

TimeSpan readTimeSpan(fitsfile* file) {
    TimeSpan span;
    try {
        span.mjdRef = readTimeKey(file, "MJDREF").value_or(0);
        span.start = requireTime(file, "TSTART");
        // The value isn't used, but without the keyword the reading ends here, with start set and
        // stop still 0.
        requireKey<std::string>(file, "TIMEUNIT");
        span.stop = requireTime(file, "TSTOP");
    } catch (const cfaces::Failure& failure) {
        reportError(failure.what(), failure.status);
    }
    return span;
}

}  // namespace qvz

using cfaces::fromPadded;

void str2real_(const char* list, const int* upper, int* count, double* starts, double* stops,
               int listLength) {
    qvz::deliver(qvz::parseRanges(fromPadded(list, listLength), *upper), starts, stops, count);
}

void timeconvert_(const char* unit, double* factor, const int* status, int unitLength) {
    *factor = *status == 0 ? qvz::secondsIn(fromPadded(unit, unitLength)) : 1;
}

void startnstop_(const int* unit, const char*, double* start, double* stop, double* mjdRef,
                 const int*, int) {
    const qvz::TimeSpan span = qvz::readTimeSpan(CUnit2FITS(*unit));
    *start = span.start;
    *stop = span.stop;
    *mjdRef = span.mjdRef;
}

double dtruc_(const double* value) { return qvz::wholePart(*value); }

double dremain_(const double* a, const double* b) {
    const double quotient = *a / *b;
    // Passing through float makes a quotient of 2.99999999 count as 3, so the remainder is a tiny
    // negative number instead of almost b.
    return *b * (quotient - std::trunc(static_cast<float>(quotient)));
}

void dinitial_(const int* count, double* values) { std::fill_n(values, std::max(*count, 0), 0.0); }

void scnstrforchar_(const char* text, const int* count, const char* character, int* isFound,
                    int* position, int, int) {
    const std::string_view searched(text, std::max(*count, 0));
    const std::size_t place = searched.find(*character);
    *isFound = place != searched.npos;
    if (*isFound) *position = static_cast<int>(place) + 1;
}
