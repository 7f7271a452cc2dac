#include "numberlist.h"

#include <algorithm>
#include <limits>
#include <locale>
#include <optional>
#include <sstream>

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "text/text.h"

using qorlog::fail;

namespace {

std::optional<double> numberIn(const std::string& token) {
    std::istringstream stream(token);
    stream.imbue(std::locale::classic());
    double value = 0;
    // The whole token must be used up: "1x" yields 1 but leaves the x, so it counts as no number.
    if (!(stream >> value) || !(stream >> std::ws).eof()) return std::nullopt;
    return value;
}

}  // namespace

void parametervalues::listStringsToDoubles(const std::string& text, std::vector<double>& values) {
    const char* const separators = " ,\t\n";
    values.clear();
    // Nothing may stand in front of the first number but blanks: a comma there means a lost value.
    for (size_t start = text.find_first_not_of(" \t\n"); start != text.npos;) {
        // For a number that ends the text, end is npos: substr then takes the rest, and the search
        // below gives npos too, which ends the loop.
        const size_t end = text.find_first_of(separators, start);
        const std::optional<double> value = numberIn(text.substr(start, end - start));
        if (!value)
            fail("There was an error converting input parameter '" + text +
                 "' to a list of real numbers. If this is supposed to be a filename, verify that "
                 "the file exists.");
        values.push_back(*value);
        start = text.find_first_not_of(separators, end);
    }
}

double parametervalues::numberOf(const std::string& parameter, const std::string& text) {
    return vuq::toDouble(parameter, std::string(text::trimmed(text)));
}

int parametervalues::wholeNumberOf(const std::string& parameter, const std::string& text) {
    using Limits = std::numeric_limits<int>;
    // Clamped before the cast, because converting a double beyond int's range is undefined: 1e12
    // gives the largest int, 2.9 gives 2.
    return static_cast<int>(
        std::clamp<double>(numberOf(parameter, text), Limits::min(), Limits::max()));
}

double parametervalues::entryOf(const std::string& parameter, const std::string& text) {
    return text::trimmed(text).empty() ? 0 : numberOf(parameter, text);
}
