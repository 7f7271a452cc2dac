/*
 * Turns textual bit masks into patterns with one run of bits each, which can be compared as plain
 * numbers. rstringfile_ fills an array of padded lines from a file; bitmasksort_ parses such
 * lines, splits the masks and writes the patterns over its input, while bitmaskexpand_ does the
 * splitting alone. Syntax that can't be used is reported and thrown by refuse, which bitmasksort_
 * turns into a status. Masks of different lengths, too many patterns and texts without room go to
 * stop instead.
 */
#include "bitmasks.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "inputs.h"
#include "libjyv/words.h"
#include "reports.h"
#include "text/text.h"

namespace qvz {
namespace {

constexpr std::size_t mostPatterns = 500;
constexpr std::ptrdiff_t mostDigits = 31;

// The order fixes the numbers that callers see. bitmasksort_ turns 2 and 3 into 4 and 5 before it
// hands them out.
enum Comparison { none, equal, below, above, atMost, atLeast };

struct Mask {
    std::string bits;
    // An int rather than a Comparison, since bitmaskexpand_ puts the caller's own numbers here.
    int comparison;
};

struct Operator {
    std::string_view text;
    Comparison comparison;
};
// The signs of two characters must come first: a search for "<" would also succeed in "<=" and
// lose the equality.
constexpr Operator operators[] = {
    {"==", equal}, {"<=", atMost}, {">=", atLeast}, {"<", below}, {">", above}};

bool isBit(char letter) { return letter == '0' || letter == '1'; }

// The message is already out when this throws, hence the exception's empty text.
[[noreturn]] void refuse(Lines lines) {
    echo(lines);
    throw cfaces::Failure(1, "");
}

void requireSimple(const std::string& line) {
    if (line.find('|') != line.npos)
        refuse({" ", "ERROR! ", "Bitmask file contains OR symbol.",
                "SEVOLMUN cannot handle OR comparisons!",
                "Use this bitmask file in QUARLEM to filter", "data first. Aborting..."});
    if (line.find_first_of("()") != line.npos)
        refuse({" ", "ERROR!", "Bitmask file contains heirarchy symbol ( ).",
                "SEVOLMUN cannot handle such comparisons!",
                "Use this bitmask file in QUARLEM to filter", "data first. Aborting..."});
    // Unlike the two cases above, a line without any 0 or 1 is only reported, and parsing goes on.
    if (std::ranges::none_of(line, isBit))
        echo({" ", "This expression contains no useful ",
              "information, it is all Xs so that everything",
              "is passed through. But this will slow the", "code down tremendously.", " ",
              "Continuing..."});
}

// Expects upper case. "EVENT == B1X0" with the column EVENT gives the bits 1X0 and equal. Removing
// the column's name matters where no sign follows: in "BITS B1X0" the search for the B would
// otherwise end at the name.
Mask parseMask(std::string_view text, const std::string& column) {
    if (!column.empty() && text.starts_with(column)) text.remove_prefix(column.size());
    Mask mask{"", none};
    for (const auto& [sign, comparison] : operators) {
        const std::size_t place = text.find(sign);
        if (place == text.npos) continue;
        mask.comparison = comparison;
        text.remove_prefix(place + sign.size());
        break;
    }
    const std::size_t mark = text.find('B');
    if (mark != text.npos) mask.bits = text::trimmed(text.substr(mark + 1));
    if (mask.bits.empty() || mask.bits.find_first_not_of("01X") != mask.bits.npos)
        refuse({" ", "ERROR!", "Bitmask file contains a comparison without",
                "bits such as b01X:", text, "Aborting..."});
    echo({mask.bits});
    return mask;
}

std::vector<Mask> parseMasks(const std::vector<std::string>& lines, const std::string& column) {
    std::vector<Mask> masks;
    for (const std::string& original : lines) {
        const std::string line = jyv::upperCase(original);
        requireSimple(line);
        for (std::size_t start = 0; start < line.size();) {
            const std::size_t end = std::min(line.find('&', start), line.size());
            const std::string_view part =
                text::trimmed(std::string_view(line).substr(start, end - start));
            // Empty parts are skipped, so a doubled or trailing & does no harm.
            if (!part.empty()) masks.push_back(parseMask(part, column));
            start = end + 1;
        }
    }
    return masks;
}

/// A pattern for each run of bits.
std::vector<Mask> split(const std::vector<Mask>& masks) {
    std::vector<Mask> patterns;
    for (const auto& [bits, comparison] : masks) {
        if (bits.size() != masks[0].bits.size())
            stop({" ", "******ERROR******", "You have bitmasks of different lengths!",
                  "Cannot continue!!! Aborting!!!!"});
        // 1X00 becomes 1XXX and XX00, both with the mask's comparison. The patterns keep the full
        // length, because their places are counted from it later. A mask of X alone gives no
        // pattern.
        for (std::size_t start = bits.find_first_not_of('X'); start != bits.npos;) {
            const std::size_t end = std::min(bits.find('X', start), bits.size());
            std::string pattern(bits.size(), 'X');
            pattern.replace(start, end - start, bits, start, end - start);
            patterns.push_back({pattern, comparison});
            start = bits.find_first_not_of('X', end);
        }
    }
    if (patterns.size() > mostPatterns)
        stop({" ", "The bitmasks have more than 500 patterns.", "Aborting..."});
    return patterns;
}

void setLines(const std::vector<Mask>& masks, char* lines, int length) {
    for (const Mask& mask : masks) {
        if (!cfaces::toPadded(mask.bits, lines, length))
            stop({" ", "A bitmask is too long:", mask.bits, "Aborting..."});
        lines += length;
    }
}

struct Number {
    int leading, digits, trailing, value;
};

// Needs a single run of bits, as split makes them; otherwise the count would reach past the run.
// XX010X gives 2 leading, 3 digits, 1 trailing and the value 2.
Number numberIn(const std::string& bits) {
    const auto first = std::ranges::find_if(bits, isBit);
    const std::ptrdiff_t count = std::ranges::count_if(bits, isBit);
    // 31 bits are the most that a positive int of 32 bits can hold.
    if (count > mostDigits)
        refuse({" ", "ERROR!", "Bitmask file contains more than 31 bits in a row:", bits,
                "Aborting..."});
    Number number{static_cast<int>(first - bits.begin()), static_cast<int>(count), 0, 0};
    number.trailing = static_cast<int>(std::ssize(bits)) - number.leading - number.digits;
    for (auto bit = first; bit != first + count; ++bit)
        number.value = 2 * number.value + (*bit == '1');
    return number;
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void rstringfile_(const char* file, int* count, char* lines, int* status, int fileLength,
                  int lineLength) {
    const std::string name = fromPadded(file, fileLength);
    const auto found = qvz::readLines(name);
    *count = 0;
    // The caller has to set status to 0 beforehand. It is never cleared here, and an older error
    // also ends in the message below with a count of 0.
    if (!found || found->empty()) *status = 1;
    if (*status)
        return qvz::echo(
            {"Could not extract bitmask information.", "Check the file that you input:", name});
    for (const std::string& line : *found) {
        if (!cfaces::toPadded(line, lines + std::ptrdiff_t{*count} * lineLength, lineLength))
            qvz::stop({" ", "A line of the bitmask file is too long:", line, "Aborting..."});
        ++*count;
    }
}

void bitmasksort_(int* count, int* comparisons, int* leading, int* digits, int* trailing,
                  int* values, char* lines, const char* column, int* status, int lineLength,
                  int columnLength) {
    *status = 0;
    cfaces::guarded(status, [&] {
        qvz::echo({" ", "Original Bit_Mask is:"});
        // The lines are input and output at once, so all of them are parsed before any is
        // overwritten. A refusal while parsing leaves the lines and the count as they were.
        const std::vector<qvz::Mask> masks =
            qvz::parseMasks(qvz::fromPaddedArray(lines, *count, lineLength),
                            jyv::upperCase(fromPadded(column, columnLength)));
        const std::vector<qvz::Mask> patterns = qvz::split(masks);
        // Masks of X alone have no patterns. Their bare bits then replace the lines, though the
        // count becomes 0.
        qvz::setLines(patterns.empty() ? masks : patterns, lines, lineLength);
        *count = 0;
        qvz::echo({" ", "Separated Bit_Mask is:"});
        for (const auto& [bits, comparison] : patterns) {
            qvz::echo({bits});
            const qvz::Number number = qvz::numberIn(bits);
            const int i = (*count)++;
            leading[i] = number.leading;
            digits[i] = number.digits;
            trailing[i] = number.trailing;
            // Strict comparisons become inclusive ones by moving the number by one: < b010 turns
            // into <= 1, and > b101 into >= 6.
            values[i] = number.value + (comparison == qvz::above) - (comparison == qvz::below);
            comparisons[i] = comparison == qvz::below   ? qvz::atMost
                             : comparison == qvz::above ? qvz::atLeast
                                                        : comparison;
        }
    });
}

void bitmaskexpand_(int* count, char* lines, int* comparisons, int lineLength) {
    std::vector<qvz::Mask> masks;
    for (const std::string& bits : qvz::fromPaddedArray(lines, *count, lineLength))
        masks.push_back({bits, comparisons[masks.size()]});
    const std::vector<qvz::Mask> patterns = qvz::split(masks);
    qvz::setLines(patterns, lines, lineLength);
    *count = static_cast<int>(patterns.size());
    // Written only after the masks have been copied: one mask can give several patterns, whose
    // entries would otherwise replace comparisons that weren't read yet.
    for (const qvz::Mask& pattern : patterns) *comparisons++ = pattern.comparison;
}
