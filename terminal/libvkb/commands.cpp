#include "commands.h"

#include <stdexcept>

#include "libjyv/words.h"
#include "restyle.h"
#include "text/text.h"

namespace vkb {
namespace {

[[noreturn]] void fail(const std::string& message) { throw std::runtime_error(message); }

bool isOn(const std::string& line, std::size_t place) {
    const std::string word = jyv::upperCase(jyv::nextWord(line, place));
    if (word != "ON" && word != "OFF") fail("\"" + line + "\" needs ON or OFF");
    return word == "ON";
}

}  // namespace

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

void Settings::apply(const std::string& line) {
    std::size_t place = 0;
    const std::string command = jyv::upperCase(jyv::nextWord(line, place));
    if (command == "ERRORS")
        setErrors(line, place);
    else if (command == "PANELS")
        hasOwnPanels_ = isOn(line, place);
    else if (!restyle(look_, line))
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
            panels.push_back({panels.empty() ? look_.title : "", look_.x, look_.y, {}});
        panels.back().curves.push_back(
            {values[0], values[i], errorsOf(0), errorsOf(i), look_.curves[0].style, colour});
        if (!hasOwnPanels_) colour = colour % 15 + 1;
    }
    return panels;
}

}  // namespace vkb
