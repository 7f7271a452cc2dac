/// The conditions under which a calibration set is valid, and those that a query asks for. No FITS.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#pragma GCC visibility push(default)
namespace boundary {

/// A text, or numbers from the first to the second; a single number is both.
using Value = std::variant<std::string, std::pair<double, double>>;

/// One parameter's admitted values, as in "ENERGY(0.5:10.0)keV" or "DETNAM(SI*,"A B")".
struct Boundary {
    std::string name;
    std::vector<Value> values;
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

/// True when each boundary on a parameter that the conditions name admits its value. Names compare
/// without regard to case, or a set could be taken for valid everywhere. A "*" at either end of an
/// admitted text stands for any characters.
bool areMet(const std::vector<Condition>& conditions, const std::vector<Boundary>& boundaries);

}  // namespace boundary
#pragma GCC visibility pop
