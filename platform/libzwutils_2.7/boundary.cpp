#include "boundary.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <stdexcept>

#include "text/text.h"

using std::string_view;
using text::trimmed;

namespace {
using boundary::Boundary, boundary::Condition, boundary::Value;
using Range = std::pair<double, double>;

[[noreturn]] void refuse(string_view text, const char* form) {
    throw std::runtime_error("'" + std::string(text) + "' isn't of the form " + form);
}

/// The index writes a missing expression in three ways.
bool isAbsent(string_view text) { return text.empty() || text == "-" || text::isNone(text); }

std::vector<string_view> split(string_view text, string_view separator) {
    std::vector<string_view> parts;
    for (;;) {
        const std::size_t end = text::findNoCase(text, separator);
        parts.push_back(trimmed(text.substr(0, end)));
        if (end == text.npos) return parts;
        text.remove_prefix(end + separator.size());
    }
}

std::optional<double> toNumber(string_view text) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

/// "low:high" or "low-high". A "-" is a sign in front and behind an exponent's "E".
std::optional<Range> toRange(string_view text) {
    if (const auto number = toNumber(text)) return Range(*number, *number);
    std::size_t separator = text.find(':');
    if (separator == text.npos) separator = text.find('-', 1);
    if (separator != text.npos && string_view("eE").find(text[separator - 1]) != text.npos)
        separator = text.find('-', separator + 1);
    if (separator == text.npos) return {};
    const auto low = toNumber(text.substr(0, separator));
    const auto high = toNumber(text.substr(separator + 1));
    if (!low || !high) return {};
    return Range(*low, *high);
}

Value toValue(string_view text) {
    if (text.size() > 1 && text.front() == '"' && text.back() == '"')
        return std::string(text.substr(1, text.size() - 2));
    if (const auto range = toRange(text)) return *range;
    return std::string(text);
}

Boundary toBoundary(string_view text) {
    const std::size_t open = text.find('('), close = text.find(')', open);
    if (open == text.npos || close == text.npos) refuse(text, "NAME(value,...)unit");
    Boundary result{std::string(trimmed(text.substr(0, open))), {}};
    for (const string_view value : split(text.substr(open + 1, close - open - 1), ","))
        result.values.push_back(toValue(value));
    return result;
}

Condition toCondition(string_view text) {
    const std::size_t at = text::findNoCase(text, ".eq.");
    if (at == text.npos || at == 0) refuse(text, "NAME.eq.value");
    return {std::string(trimmed(text.substr(0, at))), toValue(trimmed(text.substr(at + 4)))};
}

/// With a "*" in front, the first place where the rest occurs decides.
bool fitsPattern(string_view pattern, string_view text) {
    const bool anyStart = pattern.starts_with('*');
    if (anyStart) pattern.remove_prefix(1);
    const bool anyEnd = pattern.ends_with('*') || (anyStart && pattern.empty());
    if (pattern.ends_with('*')) pattern.remove_suffix(1);
    const std::size_t found = text.find(pattern);
    return found != text.npos && (anyStart || found == 0) &&
           (anyEnd || found + pattern.size() == text.size());
}

bool admits(const Value& admitted, const Value& asked) {
    if (admitted.index() != asked.index()) return false;
    if (const std::string* pattern = std::get_if<std::string>(&admitted))
        return fitsPattern(*pattern, std::get<std::string>(asked));
    const auto [low, high] = std::get<Range>(admitted);
    const auto [askedLow, askedHigh] = std::get<Range>(asked);
    return askedHigh >= low && askedLow <= high;
}
}  // namespace

std::vector<Boundary> boundary::parseBoundaries(string_view text) {
    std::vector<Boundary> result;
    for (const string_view part : split(text, ";"))
        if (!isAbsent(part)) result.push_back(toBoundary(part));
    return result;
}

std::vector<Condition> boundary::parseConditions(string_view text) {
    std::vector<Condition> result;
    if (isAbsent(trimmed(text))) return result;
    for (const string_view part : split(text, ".and.")) result.push_back(toCondition(part));
    return result;
}

bool boundary::areMet(const std::vector<Condition>& conditions,
                      const std::vector<Boundary>& boundaries) {
    return std::ranges::all_of(conditions, [&](const Condition& condition) {
        return std::ranges::all_of(boundaries, [&](const Boundary& limit) {
            return !text::isEqualNoCase(limit.name, condition.name) ||
                   std::ranges::any_of(limit.values, [&](const Value& value) {
                       return admits(value, condition.value);
                   });
        });
    });
}
