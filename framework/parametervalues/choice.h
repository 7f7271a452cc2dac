#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace parametervalues {

/// Which of the choices a parameter's value names, in any case of letters; "y" and "n" stand for
/// YES and NO.
std::optional<std::string_view> findChoice(std::string_view value,
                                           std::initializer_list<std::string_view> choices);
/// The same, but what names none counts as `otherwise`, and a warning says so.
std::string_view choiceOf(const std::string& parameter, std::string_view value,
                          std::initializer_list<std::string_view> choices,
                          std::string_view otherwise);

}  // namespace parametervalues
