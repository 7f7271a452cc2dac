/*
 * Turns a subset text such as "[1:3,8;*]" into ranges of elements, one list for each dimension of
 * a column. The text is cut at semicolons into dimensions, these at commas into ranges, and each
 * range is read in one of three notations. The results go into the caller's column-major arrays as
 * soon as a dimension has been read completely. Text that can't be read throws a cfaces::Failure
 * with a status of 10, 11 or 12, which passes through cfaces::guarded at the entry point.
 */
#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "text/text.h"
#include "texts.h"

namespace {

// Also the leading extent of the caller's firsts, lasts and steps, so changing it changes the
// layout that callers must provide.
constexpr int mostRanges = 15;

struct Range {
    int first, last, step;
};

/// What the messages say of the whole text.
class Subset {
public:
    explicit Subset(const std::string& text) : text_(text) {}

    [[noreturn]] void refuse(int status, const std::string& reason) const {
        throw cfaces::Failure(status, "QVZCOLPARSE1.2: " + reason);
    }

    // Reads up to the first space, so "12 abc" gives 12, but "12abc", an empty text and a number
    // too large for int are refused with status 10.
    int number(std::string_view text) const {
        text = text::trimmed(text);
        text = text.substr(0, text.find(' '));
        int value = 0;
        // std::from_chars takes no plus sign, so one is skipped by adding the bool to the pointer.
        const char* start = text.data() + text.starts_with('+');
        const auto [end, error] = std::from_chars(start, text.data() + text.size(), value);
        if (error != std::errc() || end != text.data() + text.size())
            refuse(10, "Error parsing requested subset " + text_);
        return value;
    }

    // A star wins over a dash, and a dash over colons. What the text leaves out stays at 0, size
    // and a step of 1.
    Range range(std::string_view text, int size) const {
        Range found{0, size, 1};
        const std::size_t colon = findBehindFirst(text, ':'), dash = text.find('-');
        const auto behind = [&](std::size_t place) { return text.substr(place + 1); };
        if (text.find('*') != text.npos) {
            if (colon < text.size()) found.step = number(behind(colon));
        } else if (dash != text.npos) {
            // "3-7:2" has its dash at 1 and its colon at 3, which gives 3, 7 and 2. "-5" keeps the
            // first at 0, and "3-" keeps the last at size.
            if (dash > 0) found.first = number(text.substr(0, dash));
            const std::size_t end = std::max(colon, dash + 1);
            if (end > dash + 1) found.last = number(text.substr(dash + 1, end - dash - 1));
            if (colon < text.size()) found.step = number(behind(colon));
        } else {
            // "2:10:3" gives 2, 10 and 3, with the second colon at 4. A lone "5" has no colon and
            // becomes 5 to 5.
            const std::size_t second = std::min(text.find(':', colon + 1), text.size());
            found.first = number(text.substr(0, colon));
            found.last = colon == text.size() ? found.first
                                              : number(text.substr(colon + 1, second - colon - 1));
            if (second < text.size()) found.step = number(behind(second));
        }
        // With a size of 10, "5-20" becomes 5 to 10.
        return {std::max(found.first, 0), std::min(found.last, size), found.step};
    }

    std::vector<Range> dimension(std::string_view text, int size) const {
        std::vector<Range> ranges;
        // The <= lets an empty piece through, as after a trailing comma, so that number refuses it
        // instead of the loop passing over it.
        for (std::size_t start = 0; start <= text.size();) {
            const std::size_t end = start + findBehindFirst(text.substr(start), ',');
            if (ranges.size() == mostRanges) refuse(11, "Too many ranges requested" + text_);
            ranges.push_back(range(text.substr(start, end - start), size));
            start = end + 1;
        }
        return ranges;
    }

private:
    /// The text's end where the letter doesn't occur. Ranges begin with something else.
    static std::size_t findBehindFirst(std::string_view text, char letter) {
        // The search starts at the second letter, and min turns npos into the size, which substr
        // and the comparisons above rely on.
        return std::min(text.find(letter, 1), text.size());
    }
    // A reference, so the text must outlive the Subset; qvzcolparse_ keeps it in whole.
    const std::string& text_;
};

std::string_view withoutBrackets(std::string_view text) {
    // The ends are handled independently, so "[1:3)" and "1:3]" are accepted as well.
    if (text.starts_with('[') || text.starts_with('(')) text.remove_prefix(1);
    if (text.ends_with(']') || text.ends_with(')')) text.remove_suffix(1);
    return text;
}

}  // namespace

void qvzcolparse_(const char* text, const int* dimensionCount, const int* sizes, int* counts,
                  int* firsts, int* lasts, int* steps, int* status, int textLength) {
    const std::string whole = cfaces::fromPadded(text, textLength);
    const cfaces::ColumnMajor first(firsts, mostRanges), last(lasts, mostRanges),
        step(steps, mostRanges);
    const auto deliver = [&](int dimension, const std::vector<Range>& ranges) {
        counts[dimension] = 0;
        for (const Range& range : ranges) {
            // ColumnMajor is indexed from 1 here: the raised count is the place, and the dimension
            // gets 1 added.
            const int place = ++counts[dimension];
            first(place, dimension + 1) = range.first;
            last(place, dimension + 1) = range.last;
            step(place, dimension + 1) = range.step;
        }
    };
    const auto parse = [&] {
        // No text or empty brackets select everything, as a star in each dimension would.
        if (whole.empty() || whole == "[]" || whole == "()") {
            for (int i = 0; i < *dimensionCount; ++i) deliver(i, {{0, sizes[i], 1}});
            return;
        }
        const Subset subset(whole);
        const std::string_view inner = withoutBrackets(whole);
        // After a failure, the dimensions not yet delivered thus have a count of 0, while earlier
        // ones keep their ranges.
        std::fill_n(counts, *dimensionCount, 0);
        int dimension = 0;
        for (std::size_t start = 0; start <= inner.size(); ++dimension) {
            // Checked before sizes and counts are indexed, since both have dimensionCount entries.
            if (dimension == *dimensionCount) subset.refuse(12, "Too many dimensions requested");
            const std::size_t end = std::min(inner.find(';', start), inner.size());
            deliver(dimension,
                    subset.dimension(inner.substr(start, end - start), sizes[dimension]));
            start = end + 1;
        }
        if (dimension != *dimensionCount)
            subset.refuse(12, "Incorrect number of dimensions specified" + whole);
    };
    // The message is cut to 160 characters, because it contains the user's text, which may be
    // long.
    cfaces::guarded(status, parse, [](const std::exception& error) {
        constexpr std::size_t longest = 160;
        jyv::error(std::string(error.what()).substr(0, longest));
    });
}
