/*
 * Parses boundaries and conditions from text and tests whether the one admits the other.
 * parseBoundaries splits at ";" and parseConditions at ".and."; both hand their values to toValue,
 * which makes each a number, a range or a text and notes where it stood. areMet then compares
 * conditions with boundaries through admits. The parts are views into the caller's text and
 * positions are differences of pointers, so no part may be copied before toValue has seen it. A
 * part of the wrong form throws a runtime_error.
 */
#include "boundary.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <stdexcept>

#include "text/text.h"

using std::string_view;

namespace {
using boundary::Boundary, boundary::Condition, boundary::Value;
using Range = std::pair<double, double>;

[[noreturn]] void refuse(string_view text, const char* form) {
    throw std::runtime_error("'" + std::string(text) + "' isn't of the form " + form);
}

/// The index writes a missing expression in three ways.
bool isAbsent(string_view text) { return text.empty() || text == "-" || text::isNone(text); }

/// Without the blanks at both ends; an empty text keeps its place.
string_view trimmed(string_view text) {
    const string_view rest = text::trimmed(text);
    // toValue subtracts pointers, so even an empty result has to point into the source text.
    return rest.empty() ? text.substr(0, 0) : rest;
}

// Keeps empty parts: "a;;b" gives "a", "" and "b", and an empty text gives one empty part. The
// separator is found in either case, so ".AND." works like ".and.".
std::vector<string_view> split(string_view text, string_view separator) {
    std::vector<string_view> parts;
    for (;;) {
        const std::size_t end = text::findNoCase(text, separator);
        parts.push_back(trimmed(text.substr(0, end)));
        if (end == text.npos) return parts;
        text.remove_prefix(end + separator.size());
    }
}

/// Also as Fortran writes it, with a "D" before the exponent.
std::optional<double> toNumber(string_view text) {
    std::string digits(text::trimmed(text));
    std::ranges::replace(digits, 'D', 'E');
    // from_chars takes no plus sign, so it is dropped. "+-5" keeps its plus and is thereby
    // refused.
    if (digits.starts_with('+') && !digits.starts_with("+-")) digits.erase(0, 1);
    const char* const stop = digits.data() + digits.size();
    double number = 0;
    const auto [end, error] = std::from_chars(digits.data(), stop, number);
    if (error != std::errc() || end != stop) return {};
    if (!std::isfinite(number)) return {};  // a name, such as INF
    return number;
}

/// A "-" is a sign in front and behind an exponent's letter.
std::size_t findDash(string_view text) {
    // Starting at 1 passes over a sign in front and makes text[dash - 1] valid. "-5--2" is split
    // at index 2 into -5 and -2; in "1E-3-5" the dash behind the E is skipped, which leaves 1E-3
    // and 5.
    std::size_t dash = text.find('-', 1);
    if (dash != text.npos && string_view("eED").find(text[dash - 1]) != text.npos)
        dash = text.find('-', dash + 1);
    return dash;
}

/// "low:high" or "low-high".
std::optional<Range> toRange(string_view text) {
    // A colon goes first, as it can't be mistaken for a sign.
    std::size_t separator = text.find(':');
    if (separator == text.npos) separator = findDash(text);
    if (separator == text.npos) return {};
    const auto low = toNumber(text.substr(0, separator));
    const auto high = toNumber(text.substr(separator + 1));
    // A name with a dash in it, such as "CAL-A", ends here and stays a text.
    if (!low || !high) return {};
    return Range(*low, *high);
}

// These take a part of the text that begins at start.

Value toValue(string_view part, const char* start) {
    // Quotes keep a value a text even if it looks like a number. The size test stops a single
    // quote mark from serving as both ends.
    const bool isQuoted = part.size() > 1 && part.front() == '"' && part.back() == '"';
    if (isQuoted) part = part.substr(1, part.size() - 2);
    // Taken after the quotes are gone, so the positions enclose the bare value, with the end
    // exclusive: in A("12") the value 12 has begin 3 and end 5.
    const std::size_t begin = part.data() - start;
    Value value{std::string(part), begin, begin + part.size()};
    if (isQuoted) return value;
    if (const auto number = toNumber(part))
        value.content = *number;
    else if (const auto range = toRange(part))
        value.content = *range;
    return value;
}

Boundary toBoundary(string_view part, const char* start) {
    // "E(1:10)keV" gives the name E, the range from 1 to 10 and the unit keV. Without a "(" the
    // second search starts at npos and finds nothing either.
    const std::size_t open = part.find('('), close = part.find(')', open);
    if (open == part.npos || close == part.npos) refuse(part, "NAME(value,...)unit");
    Boundary result{std::string(trimmed(part.substr(0, open))),
                    {},
                    std::string(trimmed(part.substr(close + 1)))};
    for (const string_view value : split(part.substr(open + 1, close - open - 1), ","))
        result.values.push_back(toValue(value, start));
    return result;
}

Condition toCondition(string_view part, const char* start) {
    const std::size_t at = text::findNoCase(part, ".eq.");
    // Position 0 would mean an empty name. The 4 below is the length of ".eq.".
    if (at == part.npos || at == 0) refuse(part, "NAME.eq.value");
    return {std::string(trimmed(part.substr(0, at))), toValue(trimmed(part.substr(at + 4)), start)};
}

/// With a "*" in front, the first place where the rest occurs decides.
bool fitsPattern(string_view pattern, string_view text) {
    const bool anyStart = pattern.starts_with('*');
    if (anyStart) pattern.remove_prefix(1);
    // Worked out before the star at the end is removed. A lone "*" has already lost its star as
    // the one in front, so the empty pattern left over must count as open at the end too.
    const bool anyEnd = pattern.ends_with('*') || (anyStart && pattern.empty());
    if (pattern.ends_with('*')) pattern.remove_suffix(1);
    const std::size_t found = text.find(pattern);
    return found != text.npos && (anyStart || found == 0) &&
           (anyEnd || found + pattern.size() == text.size());
}

/// A number is a range that begins and ends with it.
Range toRange(const Value& value) {
    if (const double* number = std::get_if<double>(&value.content)) return {*number, *number};
    // Throws when the value is a text; admits deals with texts before it calls this.
    return std::get<Range>(value.content);
}
}  // namespace

std::vector<Boundary> boundary::parseBoundaries(string_view text) {
    std::vector<Boundary> result;
    for (const string_view part : split(text, ";"))
        if (!isAbsent(part)) result.push_back(toBoundary(part, text.data()));
    return result;
}

std::vector<Condition> boundary::parseConditions(string_view text) {
    std::vector<Condition> result;
    // An absent expression gives no conditions, and areMet holds for an empty list.
    if (isAbsent(trimmed(text))) return result;
    for (const string_view part : split(text, ".and."))
        result.push_back(toCondition(part, text.data()));
    return result;
}

bool boundary::admits(const Value& admitted, const Value& asked) {
    const std::string* pattern = std::get_if<std::string>(&admitted.content);
    const std::string* text = std::get_if<std::string>(&asked.content);
    if (pattern && text) return fitsPattern(*pattern, *text);
    // A text never admits a number or a range, nor the other way round.
    if (pattern || text) return false;
    const auto [low, high] = toRange(admitted);
    const auto [first, last] = toRange(asked);
    // The ranges need only touch: 1 to 10 admits 10:20, as both contain 10, but not 11. The asked
    // range may be given in either order, hence max and min.
    return std::max(first, last) >= low && std::min(first, last) <= high;
}

bool boundary::areMet(const std::vector<Condition>& conditions,
                      const std::vector<Boundary>& boundaries) {
    // A condition whose name no boundary bears is met. One fitting value is enough within a
    // boundary, but every boundary of that name must have one: A.eq.2 is met by A(1,2), yet not by
    // A(1,2);A(3).
    return std::ranges::all_of(conditions, [&](const Condition& condition) {
        return std::ranges::all_of(boundaries, [&](const Boundary& limit) {
            return !text::isEqualNoCase(limit.name, condition.name) ||
                   std::ranges::any_of(limit.values, [&](const Value& value) {
                       return admits(value, condition.value);
                   });
        });
    });
}
