/*
 * Reads the texts that describe parameters. parseDescription splits off the name and an optional
 * unit and leaves the numbers to changedSetting, which fills a copy of a setting in the order
 * value, step, four limits. The result is checked as a whole at the end, so a caller gets either a
 * sound setting or nothing.
 */
#include "parameterdescription.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <sstream>

#include "numbers.h"
#include "text/text.h"

namespace zirvo {
namespace {

/// The place of the next item's end: items are separated by a comma, by blanks, or by both.
std::size_t endOfItem(std::string_view text) {
    return std::min(text.find_first_of(", \t"), text.size());
}

bool isSound(const ParameterSetting& setting) {
    return std::isfinite(setting.value) && std::ranges::is_sorted(setting.limits) &&
           setting.value >= setting.limits.front() && setting.value <= setting.limits.back();
}

}  // namespace

std::optional<ParameterSetting> changedSetting(ParameterSetting setting, std::string_view text) {
    double* const places[] = {&setting.value,     &setting.step,      &setting.limits[0],
                              &setting.limits[1], &setting.limits[2], &setting.limits[3]};
    text = text::trimmed(text);
    // An empty item skips its place: "2,,0,0" sets the value to 2, keeps the step and sets both
    // lowest limits to 0.
    for (double* place : places) {
        const std::size_t end = endOfItem(text);
        if (end > 0) {
            const std::optional<double> number = toNumber(text.substr(0, end));
            if (!number) return {};
            *place = *number;
        }
        text = text::trimmed(text.substr(end));
        if (text.starts_with(',')) text = text::trimmed(text.substr(1));
        if (text.empty()) break;
    }
    // Text left after six items makes it fail, too.
    if (!text.empty() || !isSound(setting)) return {};
    return setting;
}

std::optional<ParameterDescription> parseDescription(const std::string& text) {
    std::istringstream words(text);
    ParameterDescription description;
    std::string rest;
    if (!(words >> description.name)) return {};
    std::getline(words >> std::ws, rest);
    // If the first item behind the name isn't a number, it is the unit.
    if (!toNumber(rest.substr(0, endOfItem(rest)))) {
        std::istringstream behind(rest);
        behind >> std::quoted(description.unit);
        std::getline(behind, rest);
    }
    description.unit = text::trimmed(description.unit);
    const auto setting = changedSetting({}, rest);
    // changedSetting accepts an empty text as no change, so missing numbers must be refused here.
    if (text::trimmed(rest).empty() || !setting) return {};
    description.setting = *setting;
    return description;
}

}  // namespace zirvo
