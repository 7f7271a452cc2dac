/*
 * Reads validity expressions such as "ENERGY(0.5:10.0)keV" and answers questions about their
 * values. Apart from cbdmp_, which only looks for the marks between values, the functions here
 * parse the text anew through parseValidity and keep nothing between calls. A caller walks along
 * the values by position: cbdmp_ moves it on, and valueAt finds the value that belongs to it.
 * Helpers throw a Failure with a status, and guarded hands that to the caller. Numbers are
 * compared in single precision.
 */
#include <algorithm>

#include "cfaces/cfaces.h"
#include "validity.h"

using boundary::Value, cfaces::Failure, cfaces::fromPadded, cfaces::guarded;
using std::string_view;
using Range = std::pair<double, double>;

namespace {

// What stands behind the 80th character is ignored. If the closing parenthesis is there, the
// expression counts as wrong.
constexpr int longest = 80;
constexpr int badNumber = 408;  // the FITS library's status for a text that is no number

std::string read(const char* expression, int length) {
    return fromPadded(expression, std::min(length, longest));
}

/// A text whose quote is never closed keeps it.
bool isUnclosed(const Value& value) {
    const std::string* text = std::get_if<std::string>(&value.content);
    // Closed quotes are not part of the content, so a quote at the start is enough to tell.
    return text && text->starts_with('"');
}

/// The value that begins at the position, counted from 1.
Value valueAt(const std::string& expression, int position) {
    const auto values = quvels::parseValidity(expression).values;
    const int open = static_cast<int>(expression.find('(')), start = position - 1;
    // Refuses a position in the name, on the parenthesis or behind the text.
    if (start <= open || start >= static_cast<int>(expression.size()))
        throw Failure(1, "no value there");
    const auto place = std::count(expression.begin() + open, expression.begin() + start, ',');
    if (place >= std::ssize(values) || isUnclosed(values[place]))
        throw Failure(1, "no value there");
    return values[place];
}

// The order of the variant sets the numbers: 1 is a text, 2 a range and 3 a number. The list of
// statuses in compareValidity rests on the same order.
int typeOf(const Value& value) { return static_cast<int>(value.content.index()) + 1; }

float numberOf(const Value& value) {
    const double* number = std::get_if<double>(&value.content);
    if (!number) throw Failure(badNumber, "not a number");
    return static_cast<float>(*number);
}

// A single number is not taken for a range of no width, so "P(1)" is refused.
Range rangeOf(const Value& value) {
    if (const Range* range = std::get_if<Range>(&value.content)) return *range;
    throw Failure(2, "not a range");
}

/// In single precision, so that 0.1 read from a file's keyword is the 0.1 of an index.
Value rounded(Value value) {
    // volatile, as GCC 12 leaves out the rounding where both ends of a range go through it at once.
    const auto single = [](double number) -> double {
        const volatile float rounded = static_cast<float>(number);
        return rounded;
    };
    if (double* number = std::get_if<double>(&value.content)) *number = single(*number);
    if (Range* range = std::get_if<Range>(&value.content))
        *range = {single(range->first), single(range->second)};
    return value;
}

/// Whether one of the values is admitted; an unclosed text before it throws the status.
bool anyFits(const std::vector<Value>& values, const Value& admitted, int status) {
    // The search ends at the first value that fits, so an open quote behind it goes unnoticed.
    return std::ranges::any_of(values, [&](const Value& value) {
        if (isUnclosed(value)) throw Failure(status, "a quote stays open");
        // The order matters, as a "*" works in the admitted value: SI* admits SI_0, but SI_0
        // doesn't admit SI*.
        return boundary::admits(rounded(admitted), rounded(value));
    });
}

// The range stands left of the relation, and one point of it is enough: 1:5 is "gt" 4 because of
// its upper end. "ne" alone needs the value to be outside the range. An unknown relation, or one
// in upper case, never fits.
bool fits(string_view relation, const Range& range, double value) {
    const auto [low, high] = range;
    if (relation == "eq") return low <= value && value <= high;
    if (relation == "ne") return value < low || value > high;
    if (relation == "gt") return high > value;
    if (relation == "ge") return high >= value;
    if (relation == "lt") return low < value;
    if (relation == "le") return low <= value;
    return false;
}

/// A text fits no number.
bool fits(string_view relation, const Value& limit, double value) {
    // The value comes from a float, so the limit has to lose the same digits, or 0.1 would not be
    // "eq" 0.1.
    const Value single = rounded(limit);
    if (const double* number = std::get_if<double>(&single.content))
        return fits(relation, Range(*number, *number), value);
    const Range* range = std::get_if<Range>(&single.content);
    return range && fits(relation, *range, value);
}

/// For the faces that tell whether an expression fits; 2 is their status for an open quote.
void match(const char* expression, int length, const Value& admitted, int* matches, int* status) {
    *matches = *status = 0;
    // matches is already 0, and stays so when the expression is refused.
    guarded(status, [&] {
        *matches = anyFits(quvels::parseValidity(read(expression, length)).values, admitted, 2);
    });
}

}  // namespace

// Throws a Failure of status 1 for whatever is not exactly one expression, so callers needn't tell
// a parser's error from an empty or a double text.
boundary::Boundary quvels::parseValidity(string_view expression) {
    std::vector<boundary::Boundary> parsed;
    try {
        parsed = boundary::parseBoundaries(expression.substr(0, longest));
    } catch (const std::runtime_error& error) {
        throw Failure(1, error.what());
    }
    if (parsed.size() != 1) throw Failure(1, "not one expression");
    return parsed.front();
}

quvels::Comparison quvels::compareValidity(string_view first, string_view second) {
    const boundary::Boundary one = parseValidity(first), other = parseValidity(second);
    Comparison result;
    // Names are compared as they stand, so TEMP and temp differ.
    result.isSameParameter = one.name == other.name;
    result.isSameUnit = result.isSameParameter && one.units == other.units;
    constexpr int statuses[] = {4, 6, 8};  // by the type of the value
    // Runs even when the names differ, so callers must look at isSameParameter as well. An open
    // quote gives 2 in the first expression. In the second it gives 4, 6 or 8, as the first's
    // value is a text, a range or a number.
    result.doesOverlap = std::ranges::any_of(one.values, [&](const Value& value) {
        if (isUnclosed(value)) throw Failure(2, "a quote stays open");
        return anyFits(other.values, value, statuses[value.content.index()]);
    });
    return result;
}

// Moves to the first value from a position of 0 or less, otherwise to the one behind the next
// comma. Status 1 means no parenthesis, and 2 is the usual end of a walk. The position then stays
// where it was.
void cbdmp_(const char* expression, int* position, int* status, int length) {
    const std::string text = read(expression, length);
    const bool isFirst = *position <= 0;
    const std::size_t mark = isFirst ? text.find('(') : text.find(',', *position - 1);
    *status = mark != text.npos ? 0 : isFirst ? 1 : 2;
    // One step leads past the mark and one more to counting from 1: in "ENERGY(0.5:10.0)" the mark
    // is at 6 and the value at position 8.
    if (*status == 0) *position = static_cast<int>(mark) + 2;
}

void cbdtyp_(const char* expression, const int* position, int* type, int* status, int length) {
    *status = 0;
    guarded(status, [&] { *type = typeOf(valueAt(read(expression, length), *position)); });
}

void cbdgs_(const char* expression, const int* position, int* first, int* last, int* status,
            int length) {
    *status = 0;
    guarded(status, [&] {
        // begin counts from 0 and end is one past the value. Counted from 1 with the last
        // character included, only the first needs the 1 added.
        const Value value = valueAt(read(expression, length), *position);
        *first = static_cast<int>(value.begin) + 1;
        *last = static_cast<int>(value.end);
    });
}

void cbdgr_(const char* expression, const int* position, float* value, int* status, int length) {
    *status = 0;
    guarded(status, [&] { *value = numberOf(valueAt(read(expression, length), *position)); });
}

void cbdgrg_(const char* expression, const int* position, float* low, float* high, int* status,
             int length) {
    *status = 0;
    guarded(status, [&] {
        const Range range = rangeOf(valueAt(read(expression, length), *position));
        *low = static_cast<float>(range.first);
        *high = static_cast<float>(range.second);
    });
}

void cbdgv_(const char* expression, const int* position, int* type, float* low, float* high,
            int* first, int* last, int* status, int length) {
    // The type comes first, as it decides which of low and high can be read. A text leaves both as
    // they were, and a number sets both to itself.
    cbdtyp_(expression, position, type, status, length);
    if (*status != 0) return;
    cbdgs_(expression, position, first, last, status, length);
    if (*type == 2) cbdgrg_(expression, position, low, high, status, length);
    if (*type != 3) return;
    cbdgr_(expression, position, low, status, length);
    *high = *low;
}

// When the expression is refused, count keeps what it held.
void cbdnv_(const char* expression, int* count, int* status, int length) {
    guarded(status, [&] {
        *count = static_cast<int>(quvels::parseValidity(read(expression, length)).values.size());
    });
}

void cbdcs_(const char* expression, const char* pattern, int* matches, int* status, int length,
            int patternLength) {
    // The pattern is the admitted side, so a "*" in it works. Its place in a text plays no part,
    // hence the zeros.
    match(expression, length, {fromPadded(pattern, patternLength), 0, 0}, matches, status);
}

void cbdcr_(const char* expression, const char* relation, const float* value, int* matches,
            int* status, int length, int relationLength) {
    *matches = *status = 0;
    guarded(status, [&] {
        const auto values = quvels::parseValidity(read(expression, length)).values;
        *matches = std::ranges::any_of(values, [&](const Value& limit) {
            // As in anyFits, this is reached only while no earlier value has fitted. A closed text
            // is passed over, so P(A,5) is judged by its 5.
            if (isUnclosed(limit)) throw Failure(2, "a quote stays open");
            return fits(fromPadded(relation, relationLength), limit, *value);
        });
    });
}

void cbdcrg_(const char* expression, const float* low, const float* high, int* matches, int* status,
             int length) {
    match(expression, length, {Range(*low, *high), 0, 0}, matches, status);
}

void cbdcom_(const char* first, const char* second, int* isSameParameter, int* doesOverlap,
             int* isSameUnit, int* status, int firstLength, int secondLength) {
    *isSameParameter = *doesOverlap = *isSameUnit = *status = 0;
    // The three answers are written only after the comparison succeeds, so an error leaves them
    // all at 0.
    guarded(status, [&] {
        const quvels::Comparison result =
            quvels::compareValidity(read(first, firstLength), read(second, secondLength));
        *isSameParameter = result.isSameParameter;
        *doesOverlap = result.doesOverlap;
        *isSameUnit = result.isSameUnit;
    });
}
