/// Words, numbers and expressions of command lines.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)
namespace jyv {

/// What the word "NO" stands for among numbers.
inline constexpr float noValue = -1.2e-34F;

/// Without the blanks at its end.
std::string_view trimmedEnd(std::string_view text);
std::string upperCase(std::string_view text);
std::string lowerCase(std::string_view text);

/// The next word behind the first place characters; place moves behind it. Words are separated by
/// blanks, tabs or one comma; two commas hold an empty word. Inside double quotes, blanks and
/// commas belong to the word, and two quotes are one.
std::string nextWord(std::string_view line, std::size_t& place);

/// Whether the word looks like a number, or is "NO".
bool isNumber(std::string_view word);

/// A plain number, whose exponent may also begin with "D"; no expression.
std::optional<double> toNumber(std::string_view word);

/// The value of an expression of numbers, + - * / ^ and parentheses. ^ binds tightest, and equal
/// ones apply from left to right. What follows a whole expression is ignored. Nothing when it isn't
/// one, or when more than 5 numbers must wait for others.
std::optional<double> evaluate(std::string_view expression);

/// Nothing where the number, without its decimals, has no place in an int.
std::optional<int> toInteger(double value);

}  // namespace jyv
#pragma GCC visibility pop
