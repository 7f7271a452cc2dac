/*
 * Turns descriptions of channels into arrays of first and last channels. Both entry points use
 * parseBins, which cuts a text at its commas and passes the tokens to parseToken. gchninfo_ also
 * accepts @ and a file's name, where the file holds either such a text or pairs of numbers, and
 * then fits the bins to its limits. The helpers throw for what they can't read: parsebd_ makes
 * that a status, while readChannels gives up through stop. A parsed text can fill up to 512 places
 * of the caller's arrays.
 */
#include "channels.h"

#include <fitsio.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "inputs.h"
#include "libjyv/messages.h"
#include "reports.h"
#include "text/text.h"

namespace qvz {
namespace {

constexpr std::size_t mostBins = 512;

struct Bin {
    int start, stop;
};

[[noreturn]] void refuse(const std::string& token) {
    throw cfaces::Failure(BAD_C2I, "These channels can't be read: " + token);
}

// The text between blanks has to be one int as a whole. Nothing at all, a plus sign, trailing
// letters and overflow are refused. The token serves the message only.
int toChannel(std::string_view text, const std::string& token) {
    text = text::trimmed(text);
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) refuse(token);
    return value;
}

void add(std::vector<Bin>& bins, const Bin& bin) {
    if (bins.size() == mostBins)
        throw cfaces::Failure(BAD_DIMEN, "There are more than 512 channel bins");
    bins.push_back(bin);
}

/// Bins of a step's width, or single channels in its distance.
void addSteps(std::vector<Bin>& bins, const Bin& range, int step, bool areSingle,
              const std::string& token) {
    // A step of 0 would add the same bin until the limit is reached.
    if (step == 0) refuse(token);
    // The sign of the step decides which end test applies: 5:1;-2 gives the channels 5, 3 and 1,
    // whereas 5:1 alone gives none. The wide type keeps the last addition from overflowing near
    // the limits of int.
    for (long long start = range.start; step > 0 ? start <= range.stop : start >= range.stop;
         start += step) {
        const int first = static_cast<int>(start);
        add(bins, {first, areSingle ? first : first + step - 1});
    }
}

// 7 is one channel, and 1-10 or 1~10 one bin. 1:10 gives ten single channels, 1-10;5 the bins 1 to
// 5 and 6 to 10, and 1:10;5 the channels 1 and 6. A step without a range is refused.
void parseToken(std::vector<Bin>& bins, const std::string& token) {
    const std::string_view text = token;
    const std::size_t semicolon = std::min(text.find(';'), text.size());
    const std::string_view range = text.substr(0, semicolon);
    const std::size_t mark = range.find_first_of("-~:");
    const bool hasStep = semicolon < text.size();
    if (mark == range.npos) {
        const int channel = toChannel(range, token);
        if (hasStep) refuse(token);
        return add(bins, {channel, channel});
    }
    const Bin ends{toChannel(range.substr(0, mark), token),
                   toChannel(range.substr(mark + 1), token)};
    const bool areSingle = range[mark] == ':';
    if (hasStep)
        addSteps(bins, ends, toChannel(text.substr(semicolon + 1), token), areSingle, token);
    else if (areSingle)
        addSteps(bins, ends, 1, true, token);
    else
        add(bins, ends);
}

/// Brackets may enclose a token or a list, of which one is then at either end.
std::string_view withoutBrackets(std::string_view token) {
    token = text::trimmed(token);
    while (token.starts_with('(')) token.remove_prefix(1);
    while (token.ends_with(')')) token.remove_suffix(1);
    return token;
}

std::vector<Bin> parseBins(std::string_view text) {
    std::vector<Bin> bins;
    // The end itself counts as a start, so that an empty text or one with a trailing comma yields
    // an empty token, which toChannel refuses.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(',', start), text.size());
        parseToken(bins, std::string(withoutBrackets(text.substr(start, end - start))));
        start = end + 1;
    }
    return bins;
}

void list(const std::vector<Bin>& bins) {
    echo({" ", "The number of channel bins found were:", integerText(std::ssize(bins)), " ",
          "BIN   CHANNEL START        CHANNEL STOP"});
    for (std::size_t i = 0; i < bins.size(); ++i)
        echo({integerText(static_cast<long long>(i) + 1).substr(15) + integerText(bins[i].start) +
              "  " + integerText(bins[i].stop)});
}

// Writes what parseBins can read again: the bins 1 to 1 and 3 to 5 become (1,3~5). The list
// mustn't be empty, or the opening bracket is missing.
std::string describe(const std::vector<Bin>& bins) {
    std::string text;
    for (const auto& [start, stop] : bins) {
        text += (text.empty() ? "(" : ",") + std::to_string(start);
        if (stop != start) text += "~" + std::to_string(stop);
    }
    return text + ")";
}

std::vector<Bin> readPairs(const std::string& name) {
    NumberFile file(name);
    std::vector<Bin> bins;
    while (const auto pair = file.nextRecord(2)) {
        // Checked before the conversion, which is undefined for a double beyond int's range. The
        // negated form also catches NaN. Fractions are cut off afterwards.
        for (const double channel : *pair)
            if (!(std::abs(channel) < 1e9)) refuse(std::to_string(channel));
        add(bins, {static_cast<int>((*pair)[0]), static_cast<int>((*pair)[1])});
    }
    if (bins.empty()) refuse(name);
    return bins;
}

/// Without blanks. A number ends with its line, unless that breaks a list in brackets.
std::string joined(const std::vector<std::string>& lines) {
    const auto isDigit = [](char letter) { return letter >= '0' && letter <= '9'; };
    const auto isClosed = [](const std::string& list) {
        return std::ranges::count(list, '(') <= std::ranges::count(list, ')');
    };
    std::string text;
    for (std::string line : lines) {
        std::erase_if(line,
                      [](char letter) { return text::blanks.find(letter) != std::string::npos; });
        if (line.empty()) continue;
        if (!text.empty() && isDigit(text.back()) && isDigit(line.front()) && isClosed(text))
            text += ',';
        text += line;
    }
    return text;
}

struct Channels {
    std::vector<Bin> bins;
    std::string text;
};

Channels readFile(const std::string& name) {
    const auto lines = readLines(name);
    if (!lines) {
        echo({" ", "Could not open CHINT input channel file."});
        jyv::error("Cannot continue....");
        stop({"Aborting..."});
    }
    const auto holdsBins = [](const std::string& line) {
        return line.find_first_of("-~;:(),") != line.npos;
    };
    // A single sign of the bin syntax, even a minus, makes the whole file a text. Without one it
    // is read again as pairs.
    if (std::ranges::any_of(*lines, holdsBins)) {
        const std::string text = joined(*lines);
        echo({" ", "Input file contained a channel string",
              "specified using the same type of syntax",
              "as CPIX. The constructud CPIX string is:", " ", text});
        return {parseBins(text), text};
    }
    const std::vector<Bin> bins = readPairs(name);
    const std::string text = describe(bins);
    echo({" ", "Input file contained raw channels", "specified using standard:",
          "CH_START    CH_STOP ", " ", "The constructed CPIX string is:", text});
    return {bins, text};
}

Channels readChannels(const std::string& text) {
    const std::size_t mark = text.find('@');
    try {
        // What stands before the @ is ignored. The second member is the text in bin syntax, which
        // gchninfo_ returns to its caller in place of the file's name.
        return mark == text.npos ? Channels{parseBins(text), text}
                                 : readFile(text.substr(mark + 1));
    } catch (const cfaces::Failure& failure) {
        jyv::error(failure.what());
        stop({" ", "Could not parse columns for channel info.",
              "Error in parsing channel information in", "chint parameter. Aborting..."});
    }
}

void deliver(const std::vector<Bin>& bins, int* starts, int* stops, int* count) {
    *count = static_cast<int>(bins.size());
    for (const Bin& bin : bins) {
        *starts++ = bin.start;
        *stops++ = bin.stop;
    }
}

}  // namespace
}  // namespace qvz

void parsebd_(const char* text, int* count, const int* capacity, int* starts, int* stops,
              const int* isListed, int* status, int textLength) {
    const std::string bins = cfaces::fromPadded(text, textLength);
    *count = 0;
    if (bins.empty()) {
        // Without a text each channel up to the capacity is its own bin, numbered from 1. The
        // count stays 0 although the arrays are filled.
        for (int i = 0; i < *capacity; ++i) starts[i] = stops[i] = i + 1;
        return;
    }
    const auto parse = [&] {
        const std::vector<qvz::Bin> found = qvz::parseBins(bins);
        qvz::deliver(found, starts, stops, count);
        if (*isListed) qvz::list(found);
    };
    cfaces::guarded(status, parse, [](const std::exception& error) { jyv::error(error.what()); });
}

void gchninfo_(int* minimum, int* maximum, char* text, int* starts, int* stops, int* count,
               const int* isMinimumUnset, const int* isMaximumUnset, int* status, int textLength) {
    constexpr int highest = 2047;
    *status = 0;
    // These defaults also serve the filter below: even with no maximum set, a bin that starts
    // above 2047 is dropped.
    if (*isMinimumUnset) *minimum = 0;
    if (*isMaximumUnset) *maximum = highest;
    const std::string wanted = cfaces::fromPadded(text, textLength);
    if (wanted.empty()) return qvz::deliver({{*minimum, *maximum}}, starts, stops, count);

    auto [bins, used] = qvz::readChannels(wanted);
    if (!cfaces::toPadded(used, text, textLength))
        qvz::stop({" ", "The chint parameter has no room for the channels:", used, "Aborting..."});
    // Drops bins that lie wholly outside. Those that overlap a limit stay and are cut below.
    std::erase_if(bins,
                  [&](const qvz::Bin& bin) { return bin.stop < *minimum || bin.start > *maximum; });
    if (bins.empty()) {
        jyv::error("No channel bin lies within the limits: " + used);
        qvz::stopIfWanted();
        *status = 1;
        *count = 0;
        return;
    }
    // Takes the bins to be in ascending order, since only the outer two are cut. With limits of 5
    // and 15, the bins 0-9, 10-19 and 20-29 become 5-9 and 10-15. A limit that wasn't set takes
    // the outer bin's own end instead, so the caller learns the range in use.
    qvz::Bin &first = bins.front(), &last = bins.back();
    *minimum = first.start = *isMinimumUnset ? first.start : std::max(*minimum, first.start);
    *maximum = last.stop = *isMaximumUnset ? last.stop : std::min(*maximum, last.stop);
    qvz::deliver(bins, starts, stops, count);
}
