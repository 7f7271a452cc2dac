#include "choice.h"

#include "libvuq_2.9/parameters.h"
#include "text/text.h"

std::string_view parametervalues::choiceOf(const std::string& parameter, std::string_view value,
                                           std::initializer_list<std::string_view> choices,
                                           std::string_view otherwise) {
    const std::string_view given = text::trimmed(value);
    const std::string_view named = text::isEqualNoCase(given, "y")   ? "YES"
                                   : text::isEqualNoCase(given, "n") ? "NO"
                                                                     : given;
    std::string list;
    for (const std::string_view choice : choices) {
        if (text::isEqualNoCase(choice, named)) return choice;
        list += (list.empty() ? "" : ", ") + std::string(choice);
    }
    vuq::warnOnce(parameter + ": '" + std::string(value) + "' is none of " + list + "; taken as " +
                  std::string(otherwise));
    return otherwise;
}
