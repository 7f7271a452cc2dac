/*
 * Parses lists of number ranges, such as "1-3,7", and lists of names. Ranges go from realRanges or
 * integerRanges through parseRanges, which splits at commas, has parseRange read each item and
 * applies the limits; deliver then copies them into the caller's arrays. Names go through
 * parseNames, which takes them from a file or from the text itself. A number that can't be read
 * throws std::invalid_argument, which parseRanges catches and reports.
 */
#include "ranges.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/textunits.h"
#include "libjyv/words.h"
#include "messages/messages.h"
#include "text/text.h"

namespace quvels {
namespace {

constexpr std::size_t mostNames = 4096;

void read(const std::string& text, double& value) {
    const std::optional<double> number = jyv::toNumber(text);
    // A NaN must be refused here, as std::max and std::min in realRanges would let it through.
    if (!number || std::isnan(*number)) throw std::invalid_argument(text);
    value = *number;
}

void read(const std::string& text, int& value) {
    // std::from_chars takes no plus sign, so it is stepped over.
    const char *start = text.data() + text.starts_with('+'), *end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(start, end, value);
    // Leftover characters, as in "3x", and numbers too large for an int are errors too.
    if (error != std::errc() || stop != end) throw std::invalid_argument(text);
}

/// Blanks in a number don't count, and without digits it is 0.
template <typename Number>
Number toNumber(std::string_view text) {
    std::string digits(text);
    std::erase(digits, ' ');
    Number value = 0;
    if (!digits.empty()) read(digits, value);
    return value;
}

template <typename Number>
Range<Number> parseRange(std::string_view item, const Range<Number>& limits) {
    // The last dash divides, so that "-5-3" is -5 to 3. A dash at either end leaves that side to
    // the limits: "-5" goes from the lower limit to 5, and "7-" from 7 to the upper one.
    const std::size_t dash = item.rfind('-');
    if (dash == item.npos) {
        const Number value = toNumber<Number>(item);
        return {value, value};
    }
    return {dash == 0 ? limits.first : toNumber<Number>(item.substr(0, dash)),
            dash + 1 == item.size() ? limits.last : toNumber<Number>(item.substr(dash + 1))};
}

/// limited puts a range inside the limits.
template <typename Number, typename Limited>
std::vector<Range<Number>> parseRanges(std::string_view list, const Range<Number>& limits,
                                       Limited limited) {
    list = significant(list);
    if (list.empty() || list == "-") return {limits};
    std::vector<Range<Number>> ranges;
    // start may equal the size: after the comma in "3," an empty item follows, which counts as 0.
    // After the last item start is one past the size, which ends the loop.
    for (std::size_t start = 0; start <= list.size();) {
        const std::size_t end = std::min(list.find(',', start), list.size());
        const std::string_view item = text::trimmed(list.substr(start, end - start));
        try {
            ranges.push_back(limited(parseRange(item, limits)));
        } catch (const std::invalid_argument&) {
            jyv::error(" Error in parsing ranges " + std::string(item));
            // The ranges before the bad item stay, this one stands for it, and the rest of the
            // list is dropped: "2-4,x,7" gives 2-4 and 1-1.
            ranges.push_back({1, 1});
            break;
        }
        start = end + 1;
    }
    return ranges;
}

/// Hands ranges to a caller whose arrays have so many places.
template <typename Number, typename Found>
void deliver(const std::vector<Range<Found>>& ranges, std::size_t places, int* count,
             Number* starts, Number* stops) {
    const std::size_t used = std::min(ranges.size(), places);
    for (std::size_t i = 0; i < used; ++i) {
        starts[i] = static_cast<Number>(ranges[i].first);
        stops[i] = static_cast<Number>(ranges[i].last);
    }
    *count = static_cast<int>(used);
    if (used < ranges.size())
        jyv::error("Of the ranges, only the first " + std::to_string(places) + " are used");
}

/// Adds a name, or warns that there is no place for it.
bool add(std::vector<std::string>& names, std::string name) {
    if (names.size() == mostNames) {
        jyv::echo(" WARNING:FCGCLS 3.3: truncating at 4096 items");
        return false;
    }
    names.push_back(std::move(name));
    return true;
}

std::vector<std::string> readNames(const std::string& file) {
    std::vector<std::string> names;
    const int unit = jyv::take();
    if (unit < 0 || jyv::open(unit, file, jyv::Mode::old) != 0)
        jyv::error("FCGCLS 3.3: file containing column list not found");
    while (const auto line = jyv::readLine(unit)) {
        // Blank lines give no name, and only the padding at the end of a line is cut.
        const std::string_view name = significant(*line);
        if (!name.empty() && !add(names, std::string(name))) break;
    }
    jyv::close(unit);
    if (unit >= 0) jyv::giveBack(unit);
    return names;
}

/// Where the name that begins at start ends.
std::size_t endOfName(std::string_view list, std::size_t start) {
    // Blanks and commas within brackets belong to the name: in "a[1, 2],b" the first name ends at
    // the comma after the bracket. A bracket that isn't closed takes the rest of the list.
    bool isInBrackets = false;
    for (std::size_t i = start; i < list.size(); ++i) {
        if (list[i] == '[') isInBrackets = true;
        if (list[i] == ']') isInBrackets = false;
        if (!isInBrackets && (list[i] == ' ' || list[i] == ',')) return i;
    }
    return list.size();
}

std::vector<std::string> splitNames(std::string_view list) {
    std::vector<std::string> names;
    const auto skipBlanks = [&](std::size_t place) {
        return std::min(list.find_first_not_of(' ', place), list.size());
    };
    for (std::size_t place = 0; place < list.size();) {
        // Between quotes, blanks and commas belong to the name; without a closing quote it reaches
        // to the end of the list.
        const bool isQuoted = list[place] == '"';
        const std::size_t start = place + isQuoted;
        const std::size_t end =
            isQuoted ? std::min(list.find('"', start), list.size()) : endOfName(list, start);
        if (!add(names, std::string(list.substr(start, end - start)))) break;
        // A comma with blanks around it is one separator.
        place = skipBlanks(std::min(end + isQuoted, list.size()));
        // "a , b" thus gives two names, while "a,,b" gives three, the middle one empty. A comma at
        // the very end adds none.
        if (place < list.size() && list[place] == ',') place = skipBlanks(place + 1);
    }
    return names;
}

}  // namespace

std::vector<Range<double>> realRanges(std::string_view list, double lower, double upper) {
    return parseRanges<double>(list, {lower, upper}, [&](const Range<double>& range) {
        return Range<double>{std::max(range.first, lower), std::min(range.last, upper)};
    });
}

std::vector<Range<int>> integerRanges(std::string_view list, int upper) {
    // Both ends are held to upper: with 10, "8-20" becomes 8 to 10 and "12" becomes 10 to 10. The
    // 1 serves as the start of ranges like "-5".
    return parseRanges<int>(list, {1, upper}, [&](const Range<int>& range) {
        return Range<int>{std::min(range.first, upper), std::min(range.last, upper)};
    });
}

NameList parseNames(std::string_view list) {
    list = significant(list);
    // Blanks in front would hide an "@" or "-".
    list.remove_prefix(std::min(list.find_first_not_of(' '), list.size()));
    NameList found;
    found.names = list.starts_with('@') ? readNames(std::string(list.substr(1))) : splitNames(list);
    // A dash before the first name marks the whole list as excluded, also one from a file; "-a b"
    // gives a and b.
    found.isExcluded = !found.names.empty() && found.names.front().starts_with('-');
    if (found.isExcluded) found.names.front().erase(0, 1);
    return found;
}

}  // namespace quvels

using cfaces::fromPadded;

// At most so many ranges are written to a caller's arrays.
constexpr std::size_t realPlaces = 15, integerPlaces = 100;

void fcgrgd_(const char* list, const double* lower, const double* upper, int* count, double* starts,
             double* stops, int length) {
    quvels::deliver(quvels::realRanges(fromPadded(list, length), *lower, *upper), realPlaces, count,
                    starts, stops);
}
void fcgrgf_(const char* list, const float* lower, const float* upper, int* count, float* starts,
             float* stops, int length) {
    quvels::deliver(quvels::realRanges(fromPadded(list, length), *lower, *upper), realPlaces, count,
                    starts, stops);
}
void fcgrgs_(const char* list, const int* upper, int* count, int* starts, int* stops, int length) {
    quvels::deliver(quvels::integerRanges(fromPadded(list, length), *upper), integerPlaces, count,
                    starts, stops);
}

void fcgcls_(const char* list, char* items, int* count, int* isExcluded, int length,
             int itemLength) {
    const quvels::NameList found = quvels::parseNames(fromPadded(list, length));
    *count = 0;
    // All names are checked before the first is written, so one that is too long leaves items as
    // they were and count at 0.
    for (const std::string& name : found.names)
        if (name.size() > static_cast<std::size_t>(itemLength)) {
            jyv::error("FCGCLS 3.3: too long for an item: " + name);
            return;
        }
    for (const std::string& name : found.names)
        cfaces::toPadded(name, items + static_cast<std::ptrdiff_t>(itemLength) * (*count)++,
                         itemLength);
    // Without names the caller's value stays.
    if (!found.names.empty()) *isExcluded = found.isExcluded;
}
