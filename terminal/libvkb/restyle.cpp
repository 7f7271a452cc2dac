/*
 * Carries out one command line on a panel. restyle takes the first word in capitals, so its case
 * doesn't matter, and the helpers go on from the same running place in the line; words must
 * therefore be read in the order in which they stand. What a command needs is read before anything
 * is set, so a line that throws leaves the panel as it was.
 */
#include "restyle.h"

#include <algorithm>
#include <stdexcept>

#include "libjyv/words.h"
#include "text/text.h"

namespace vkb {
namespace {

// Without std::min, substr would throw for a place behind the line's end; this way the rest is
// just empty.
std::string rest(const std::string& line, std::size_t place) {
    return std::string(text::trimmed(std::string_view(line).substr(std::min(place, line.size()))));
}

float limit(const std::string& line, std::size_t& place) {
    const std::string word = jyv::nextWord(line, place);
    const std::optional<double> value = jyv::toNumber(word);
    if (!value)
        throw std::runtime_error("range needs an axis and two numbers, not \"" + word + "\"");
    return static_cast<float>(*value);
}

Axis& axisOf(Panel& panel, const std::string& name) {
    if (text::isEqualNoCase(name, "X")) return panel.x;
    if (text::isEqualNoCase(name, "Y")) return panel.y;
    throw std::runtime_error("There is no axis \"" + name + "\", only X and Y");
}

void setRange(Panel& panel, const std::string& line, std::size_t place) {
    Axis& changed = axisOf(panel, jyv::nextWord(line, place));
    // An axis alone, as in "range x", drops the set range, so the curves' own applies again.
    if (rest(line, place).empty()) {
        changed.range.reset();
        return;
    }
    // Both limits are read before the range is set: if the second is no number, limit throws and
    // the old range stays.
    const float low = limit(line, place);
    changed.range = Range{low, limit(line, place)};
}

void setStyle(Panel& panel, Style style) {
    for (Curve& curve : panel.curves) curve.style = style;
}

}  // namespace

bool restyle(Panel& panel, const std::string& line) {
    std::size_t place = 0;
    const std::string command = jyv::upperCase(jyv::nextWord(line, place));
    if (command == "TITLE")
        panel.title = rest(line, place);
    else if (command == "XLABEL")
        panel.x.label = rest(line, place);
    else if (command == "YLABEL")
        panel.y.label = rest(line, place);
    else if (command == "LOG")
        axisOf(panel, jyv::nextWord(line, place)).isLog = true;
    else if (command == "LINEAR")
        axisOf(panel, jyv::nextWord(line, place)).isLog = false;
    else if (command == "RANGE")
        setRange(panel, line, place);
    else if (command == "LINE")
        setStyle(panel, Style::line);
    else if (command == "STEPS")
        setStyle(panel, Style::steps);
    else if (command == "POINTS")
        setStyle(panel, Style::points);
    else
        return false;
    return true;
}

}  // namespace vkb
