/*
 * Tests parameter values and reads them as bools, whole numbers or doubles. checkedValue takes a
 * new text through the tests for line breaks and type, then through either the allowed list or the
 * range, and returns the form to keep. The minimum field has two uses: with a "|" in it, it is the
 * list of allowed values, and the maximum isn't looked at. Nothing is stored here; a text that
 * fails throws an Error whose status tells the kind of failure.
 */
#include "value.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <optional>
#include <sstream>

#include "error.h"
#include "text/text.h"

namespace vuq {
namespace {

std::string quote(const std::string& name, const std::string& text) {
    return "parameter " + name + ": '" + text + "'";
}

bool isUndefined(const std::string& text) {
    return text.empty() || text::isEqualNoCase(text, "INDEF");
}

void requireDefined(const std::string& name, const std::string& text) {
    if (isUndefined(text)) throw Error(VUQ_UNDEFINED, "parameter " + name + " has no value");
}

// from_chars takes no plus sign, so a leading one is skipped. The whole text must be used up:
// "12abc" gives nothing, and neither does a number too large for the type.
template <typename Number>
std::optional<Number> parse(const std::string& text) {
    const char* begin = text.data() + (text.starts_with("+") ? 1 : 0);
    const char* end = text.data() + text.size();
    Number number{};
    const auto [stop, error] = std::from_chars(begin, end, number);
    if (error != std::errc() || stop != end) return std::nullopt;
    return number;
}

bool isNumber(const Parameter& parameter) { return parameter.type == "i" || parameter.type == "r"; }

// Numbers are compared by value, so "2" equals "2.0"; other texts only by their letters, whatever
// their case.
bool equalValues(const Parameter& parameter, const std::string& a, const std::string& b) {
    if (!isNumber(parameter)) return text::isEqualNoCase(a, b);
    return toDouble(parameter.name, a) == toDouble(parameter.name, b);
}

std::string fromList(const Parameter& parameter, const std::string& text) {
    std::istringstream list(parameter.minimum);
    for (std::string allowed; std::getline(list, allowed, '|');)
        if (equalValues(parameter, allowed, text)) return allowed;
    throw Error(VUQ_NOT_IN_LIST, quote(parameter.name, text) + " is none of " + parameter.minimum);
}

// Both limits belong to the range, and an undefined limit isn't tested: with minimum 0 and an
// empty maximum, 0 and 1e300 pass and -1 throws.
void checkRange(const Parameter& parameter, const std::string& text) {
    const double value = toDouble(parameter.name, text);
    if (!isUndefined(parameter.minimum) && !(value >= toDouble(parameter.name, parameter.minimum)))
        throw Error(VUQ_BELOW_MINIMUM,
                    quote(parameter.name, text) + " is below the minimum of " + parameter.minimum);
    if (!isUndefined(parameter.maximum) && !(value <= toDouble(parameter.name, parameter.maximum)))
        throw Error(VUQ_ABOVE_MAXIMUM,
                    quote(parameter.name, text) + " is above the maximum of " + parameter.maximum);
}

}  // namespace

std::string checkedValue(const Parameter& parameter, const std::string& text) {
    if (text.find('\n') != std::string::npos)
        throw Error(VUQ_WRONG_TYPE, "parameter " + parameter.name + " can't hold a line break");
    // Returns before the list and the range, which therefore don't apply to a bool. An empty text
    // throws here, as a bool can't be undefined.
    if (parameter.type == "b") return toBool(parameter.name, text) ? "yes" : "no";
    if (isNumber(parameter)) {
        if (isUndefined(text)) return text;
        // Called only for its throw. The text is kept as it was written, so "1e4" stays "1e4".
        if (parameter.type == "i") toLong(parameter.name, text);
    }
    if (parameter.minimum.find('|') != std::string::npos) return fromList(parameter, text);
    if (isNumber(parameter)) checkRange(parameter, text);
    return text;
}

bool toBool(const std::string& name, const std::string& text) {
    for (const char* yes : {"yes", "y", "true", "t", "1"})
        if (text::isEqualNoCase(text, yes)) return true;
    for (const char* no : {"no", "n", "false", "f", "0"})
        if (text::isEqualNoCase(text, no)) return false;
    throw Error(VUQ_WRONG_TYPE, quote(name, text) + " is neither yes nor no");
}

long toLong(const std::string& name, const std::string& text) {
    requireDefined(name, text);
    // Tried first because a long is exact where a double has gaps: with 64 bits, 9007199254740993
    // comes back unchanged.
    if (const auto whole = parse<long>(text)) return *whole;
    // 1e4 and 12.0 are whole numbers too, as far as a double counts without gaps.
    const auto real = parse<double>(text);
    // The limit of 2^53 also refuses infinity and keeps the cast below within a 64-bit long.
    // "12.5" fails the last test, as trunc gives 12.
    if (!real || std::abs(*real) > 0x1p53 || std::trunc(*real) != *real)
        throw Error(VUQ_WRONG_TYPE, quote(name, text) + " is no whole number");
    return static_cast<long>(*real);
}

int toInt(const std::string& name, const std::string& text) {
    const long value = toLong(name, text);
    if (value < std::numeric_limits<int>::min() || value > std::numeric_limits<int>::max())
        throw Error(VUQ_WRONG_TYPE, quote(name, text) + " is too large a number");
    return static_cast<int>(value);
}

double toDouble(const std::string& name, const std::string& text) {
    requireDefined(name, text);
    const auto value = parse<double>(text);
    // from_chars reads "nan" as a number, which would compare as false with every limit. "inf"
    // passes and is left to the range.
    if (!value || std::isnan(*value))
        throw Error(VUQ_WRONG_TYPE, quote(name, text) + " is no number");
    return *value;
}

}  // namespace vuq
