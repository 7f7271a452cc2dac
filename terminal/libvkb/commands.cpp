#include "commands.h"

#include <stdexcept>

#include "libjyv/words.h"
#include "text/text.h"

namespace vkb {
namespace {

[[noreturn]] void fail(const std::string& message) { throw std::runtime_error(message); }

std::string rest(const std::string& line, std::size_t place) {
    return std::string(text::trimmed(std::string_view(line).substr(std::min(place, line.size()))));
}

float limit(const std::string& line, std::size_t& place) {
    const std::string word = jyv::nextWord(line, place);
    const std::optional<double> value = jyv::toNumber(word);
    if (!value) fail("range needs an axis and two numbers, not \"" + word + "\"");
    return static_cast<float>(*value);
}

bool isOn(const std::string& line, std::size_t place) {
    const std::string word = jyv::upperCase(jyv::nextWord(line, place));
    if (word != "ON" && word != "OFF") fail("\"" + line + "\" needs ON or OFF");
    return word == "ON";
}

}  // namespace

Axis& Settings::axis(const std::string& name) {
    if (text::isEqualNoCase(name, "X")) return x_;
    if (text::isEqualNoCase(name, "Y")) return y_;
    fail("There is no axis \"" + name + "\", only X and Y");
}

void Settings::setErrors(const std::string& line, std::size_t place) {
    std::vector<bool> flags(columns_.values.size());
    for (std::string word; !(word = jyv::nextWord(line, place)).empty();) {
        const int column = jyv::toInteger(jyv::toNumber(word).value_or(0)).value_or(0);
        if (column < 1 || column >= static_cast<int>(flags.size()))
            fail("No column follows \"" + word + "\" with its errors");
        flags[column - 1] = true;
    }
    columns_.hasErrors = flags;
}

void Settings::setRange(const std::string& line, std::size_t place) {
    Axis& changed = axis(jyv::nextWord(line, place));
    if (rest(line, place).empty()) {
        changed.range.reset();
        return;
    }
    const float low = limit(line, place);
    changed.range = Range{low, limit(line, place)};
}

void Settings::apply(const std::string& line) {
    std::size_t place = 0;
    const std::string command = jyv::upperCase(jyv::nextWord(line, place));
    if (command == "TITLE")
        title_ = rest(line, place);
    else if (command == "XLABEL")
        x_.label = rest(line, place);
    else if (command == "YLABEL")
        y_.label = rest(line, place);
    else if (command == "LOG")
        axis(jyv::nextWord(line, place)).isLog = true;
    else if (command == "LINEAR")
        axis(jyv::nextWord(line, place)).isLog = false;
    else if (command == "RANGE")
        setRange(line, place);
    else if (command == "ERRORS")
        setErrors(line, place);
    else if (command == "LINE")
        style_ = Style::line;
    else if (command == "STEPS")
        style_ = Style::steps;
    else if (command == "POINTS")
        style_ = Style::points;
    else if (command == "PANELS")
        hasOwnPanels_ = isOn(line, place);
    else
        fail("\"" + line +
             "\" is no command here. There are DEVICE, PLOT, NEW, EXIT for users, and LINE, STEPS, "
             "POINTS, ERRORS, "
             "PANELS, LOG, LINEAR, RANGE, TITLE, XLABEL, YLABEL");
}

std::vector<Panel> Settings::panels() const {
    const auto& values = columns_.values;
    const auto errorsOf = [&](std::size_t i) {
        return columns_.hasErrors[i] ? values.at(i + 1) : std::vector<float>();
    };
    std::vector<Panel> panels;
    int colour = 1;
    for (std::size_t i = columns_.hasErrors[0] ? 2 : 1; i < values.size();
         i += columns_.hasErrors[i] ? 2 : 1) {
        if (panels.empty() || hasOwnPanels_)
            panels.push_back({panels.empty() ? title_ : "", x_, y_, {}});
        panels.back().curves.push_back(
            {values[0], values[i], errorsOf(0), errorsOf(i), style_, colour});
        if (!hasOwnPanels_) colour = colour % 15 + 1;
    }
    return panels;
}

}  // namespace vkb
