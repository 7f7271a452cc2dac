/// Values written to and read from texts by edit descriptors, such as "(1PE15.7)" and "(BN,I9)".
///
/// Known are I, B, O, Z, F, E, EN, ES, D, G, A, L, X, P, texts in quotes, BN and BZ, with repeat
/// counts and groups. Formats may come from files: one that can't be used gives nothing.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace editdescriptors {

using Value = std::variant<long long, double, bool, std::string_view>;

/// Ends at the first descriptor without a value. A number that its field can't hold is a row of
/// stars. Nothing when a descriptor doesn't fit its value, or when values are left over.
std::optional<std::string> write(std::string_view format, std::initializer_list<Value> values);

// These read one field, from the text's beginning on. Blanks in it don't count, unless the format
// holds BZ; then they are zeros. A blank field is 0. Nothing when the text is no such number.

/// Without a decimal point, the last digits are as many decimals as the format tells.
std::optional<double> readReal(std::string_view format, std::string_view text);
std::optional<int> readInteger(std::string_view format, std::string_view text);

}  // namespace editdescriptors
