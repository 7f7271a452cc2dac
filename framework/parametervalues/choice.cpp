/*
 * Matches a parameter's value against a fixed set of words and falls back to a default where none
 * fits. choiceOf builds on findChoice, which returns the entry of the list rather than the given
 * text, so callers get the list's spelling.
 */
#include "choice.h"

#include "libvuq_2.9/parameters.h"
#include "text/text.h"

namespace parametervalues {

std::optional<std::string_view> findChoice(std::string_view value,
                                           std::initializer_list<std::string_view> choices) {
    const std::string_view given = text::trimmed(value);
    // With YES among the choices, " Y " is trimmed to "Y" and found as YES; where the list lacks
    // YES, "y" finds nothing.
    const std::string_view named = text::isEqualNoCase(given, "y")   ? "YES"
                                   : text::isEqualNoCase(given, "n") ? "NO"
                                                                     : given;
    for (const std::string_view choice : choices)
        if (text::isEqualNoCase(choice, named)) return choice;
    return std::nullopt;
}

std::string_view choiceOf(const std::string& parameter, std::string_view value,
                          std::initializer_list<std::string_view> choices,
                          std::string_view otherwise) {
    if (const auto found = findChoice(value, choices)) return *found;
    std::string list;
    for (const std::string_view choice : choices)
        list += (list.empty() ? "" : ", ") + std::string(choice);
    vuq::warnOnce(parameter + ": '" + std::string(value) + "' is none of " + list + "; taken as " +
                  std::string(otherwise));
    return otherwise;
}

}  // namespace parametervalues
