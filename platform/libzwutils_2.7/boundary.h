/// The conditions under which a calibration set is valid, and those that a query asks for. No FITS.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#pragma GCC visibility push(default)
namespace boundary {

struct Value {
    /// A text, a range from the first number to the second, or a number.
    std::variant<std::string, std::pair<double, double>, double> content;
    /// Where it stands in the text that was read, without its quotes: from begin to before end.
    std::size_t begin, end;
    bool operator==(const Value& other) const { return content == other.content; }
};

/// One parameter's admitted values, as in "ENERGY(0.5:10.0)keV" or "DETNAM(SI*,"A B")".
struct Boundary {
    std::string name;
    std::vector<Value> values;
    std::string units;
    bool operator==(const Boundary&) const = default;
};

/// A parameter's value that a query asks for.
struct Condition {
    std::string name;
    Value value;
};

// Both throw std::runtime_error for what they can't read. An empty text, "-" and "NONE" stand for
// no boundary or condition.

/// Expressions separated by ";".
std::vector<Boundary> parseBoundaries(std::string_view text);
/// "NAME.eq.value", joined by ".and.".
std::vector<Condition> parseConditions(std::string_view text);

/// Texts fit where they are equal; a "*" at either end of the admitted one stands for any
/// characters. Numbers and ranges fit where they overlap.
bool admits(const Value& admitted, const Value& asked);

/// True when each boundary on a parameter that the conditions name admits its value. Names compare
/// without regard to case, or a set could be taken for valid everywhere. Units don't count.
bool areMet(const std::vector<Condition>& conditions, const std::vector<Boundary>& boundaries);

}  // namespace boundary
#pragma GCC visibility pop
