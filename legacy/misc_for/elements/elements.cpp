/*
 * Turns texts that select elements of table cells into ranges or a single element number, and
 * steps through such ranges. colparse_ stores the ranges in flat arrays of the caller, and
 * doloops_ then visits their elements one call at a time, remembering between calls which range
 * each axis is in. colsubset_ looks up a column by name and finds the ranges of its elements. The
 * parsers throw Failure with a status, which the outer routines pass through guarded along with a
 * function that reports it.
 */
#include "elements.h"

#include <fitsio.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <climits>
#include <optional>

#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "libjyv/messages.h"
#include "ranges/ranges.h"
#include "text/text.h"

using cfaces::Failure, cfaces::fromPadded, cfaces::guarded;
using quvels::ElementRange;
using std::string, std::string_view;

namespace {

// For text that isn't understood, for too many ranges or places, and for a number of axes that
// doesn't match.
enum Status { unreadable = 10, tooMany = 11, otherAxes = 12 };

// Also the layout of the caller's arrays: range r of axis a, both from 0, lies at a * 15 + r.
constexpr int mostRanges = 15;
constexpr std::size_t mostAxes = 10;

// The whole text must be one number. from_chars stops at the first other character, so "5x" is
// caught by comparing the end; "+5" fails as well, since it takes no plus sign.
int toNumber(string_view text) {
    text = text::trimmed(text);
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (text.empty() || error != std::errc() || end != text.data() + text.size())
        throw Failure(unreadable, "not a number");
    return number;
}

// Blank text leaves number at the default that the caller put there.
void readIfGiven(string_view text, int& number) {
    if (!text::trimmed(text).empty()) number = toNumber(text);
}

/// The dash or the colon at mark separates the ends; a colon behind it the step.
ElementRange parseEnds(string_view text, std::size_t mark, ElementRange range) {
    const bool isOpen = text[mark] == '-';  // a dash may lack one of its ends
    // Behind a colon the search starts one character later, as the second end can't be empty
    // there. "2:8:3" gives 2, 8 and step 3, and so does "2-8:3".
    const std::size_t colon = text.find(':', mark + (isOpen ? 1 : 2));
    const string_view first = text.substr(0, mark);
    // Without a further colon the count is huge, and substr stops at the end of the text.
    const string_view last = text.substr(mark + 1, colon - mark - 1);
    if (isOpen) {
        // On an axis of 10, "5-" gives 5 to 10 and "-5" gives 1 to 5.
        readIfGiven(first, range.first);
        readIfGiven(last, range.last);
    } else {
        range.first = toNumber(first);
        range.last = toNumber(last);
    }
    if (colon != text.npos) range.step = toNumber(text.substr(colon + 1));
    return range;
}

// The order of the tests matters: a star wins over everything, and a dash over a colon. "*:2" on
// an axis of 10 is 1 to 10 by 2. As a dash always makes a range, negative places can't be given.
ElementRange parseRange(string_view text, int axis) {
    const ElementRange all{1, axis, 1};
    const std::size_t dash = text.find('-'), colon = text.find(':', 1);
    if (text.find('*') != text.npos)
        return {1, axis, colon == text.npos ? 1 : toNumber(text.substr(colon + 1))};
    if (dash != text.npos) return parseEnds(text, dash, all);
    if (colon != text.npos) return parseEnds(text, colon, all);
    const int place = toNumber(text);
    return {place, place, 1};
}

/// Calls take for each part, also for an empty last one.
template <typename Take>
void forEachPart(string_view text, char separator, Take take) {
    // Start may equal the size: for "a," the second part begins at 2 and is empty. The last part
    // then moves start beyond the size, which ends the loop.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(separator, start), text.size());
        take(text.substr(start, end - start));
        start = end + 1;
    }
}

// Takes off at most one bracket at each end; the two needn't be of the same kind.
string_view withoutBrackets(string_view text) {
    text = text::trimmed(text);
    if (text.starts_with('[') || text.starts_with('(')) text.remove_prefix(1);
    if (text.ends_with(']') || text.ends_with(')')) text.remove_suffix(1);
    return text::trimmed(text);
}

void reportCut(const string& message, std::size_t longest) {
    jyv::error(message.substr(0, longest));
}

/// A list has one, whose length differs from row to row.
std::vector<long> axesOf(fitsfile* table, int column) {
    std::array<long, mostAxes> axes{};
    int count = 0, type = 0, status = 0;
    fits_get_coltype(table, column, &type, nullptr, nullptr, &status);
    // INT_MAX is the largest axis that elementNumber accepts, so any positive place that fits an
    // int passes.
    if (type < 0) return {INT_MAX};
    fits_read_tdim(table, column, mostAxes, &count, axes.data(), &status);
    // Without axes, elementNumber refuses any place given and accepts just an empty text.
    if (status != 0 || count > static_cast<int>(mostAxes)) return {};
    return {axes.begin(), axes.begin() + count};
}

/// The ranges of colparse_ as its caller keeps them.
struct Loops {
    const int *counts, *firsts, *lasts, *steps;

    /// The first range from start on that has elements.
    std::optional<int> nextRange(int axis, int start) const {
        // Limiting a range to its axis can leave it empty: "12-15" on an axis of 10 becomes 12 to
        // 10. Such ranges are skipped here.
        for (int range = start; range < counts[axis]; ++range)
            if (firsts[axis * mostRanges + range] <= lasts[axis * mostRanges + range]) return range;
        return {};
    }
    int first(int axis, int range) const { return firsts[axis * mostRanges + range]; }
    /// Whether the place could move on within its range.
    bool move(int axis, int range, int& place) const {
        // A step below 1 counts as 1, as the place would otherwise stand still or go back.
        const int step = std::max(steps[axis * mostRanges + range], 1);
        // From 2 to 9 by 3 the places are 2, 5 and 8; there it ends, as 8 > 9 - 3.
        if (place > lasts[axis * mostRanges + range] - step) return false;
        place += step;
        return true;
    }
};

/// The range that each axis is in, between the calls of doloops_.
std::array<int, mostAxes> currentRanges;

// Puts the axis at the beginning of its next range that has elements. If there is none, the place
// and the current range stay unchanged.
bool enter(const Loops& loops, int axis, int start, int& place) {
    const std::optional<int> range = loops.nextRange(axis, start);
    if (!range) return false;
    currentRanges[axis] = *range;
    place = loops.first(axis, *range);
    return true;
}

/// The part between the brackets; nothing without brackets.
std::optional<string> elementList(const string& selection) {
    const std::size_t open = selection.find('[');
    if (open == selection.npos) return {};
    const std::size_t close = selection.find(']', open);
    if (close == selection.npos) throw Failure(1, " Error parsing column subset" + selection);
    return selection.substr(open + 1, close - open - 1);
}

// A name that fits several columns fails too, since the library then gives a status other than 0.
// Its messages are dropped in favour of the one thrown here.
int findColumn(fitsfile* table, string name, bool heedsCase) {
    int column = 0, status = 0;
    fits_write_errmark();
    fits_get_colnum(table, heedsCase, name.data(), &column, &status);
    fits_clear_errmark();
    if (status != 0) throw Failure(status, " Requested column does not exist: " + name);
    return column;
}

int repeatOf(string format) {
    constexpr long mostElements = 1024;
    int type = 0, status = 0;
    long repeat = 0, width = 0;
    fits_binary_tform(format.data(), &type, &repeat, &width, &status);
    if (status != 0) throw Failure(status, " Column format can't be read: " + format);
    // Checked while repeat is still a long, so the cast below can't lose anything.
    if (repeat > mostElements) throw Failure(1, " Requested column has too many elements" + format);
    return static_cast<int>(repeat);
}

}  // namespace

// Semicolons separate axes and commas separate ranges: "[1-3,5;*]" with axes 10 and 4 gives 1 to 3
// and 5 to 5, then 1 to 4. Ranges keep their order and may overlap. After a failure, ranges holds
// what was read until then.
void quvels::parseElements(string_view subset, const std::vector<int>& axes,
                           std::vector<std::vector<ElementRange>>& ranges) {
    const string_view text = withoutBrackets(subset);
    ranges.clear();
    if (text.empty()) {
        for (const int axis : axes) ranges.push_back({{1, axis, 1}});
        return;
    }
    forEachPart(text, ';', [&](string_view dimension) {
        // Must come before the line below, which would read behind the last axis.
        if (ranges.size() == axes.size()) throw Failure(otherAxes, "Too many dimensions requested");
        const int axis = axes[ranges.size()];
        // The reference stays valid while the parts are read, because ranges grows again with the
        // next dimension at the earliest.
        std::vector<ElementRange>& found = ranges.emplace_back();
        forEachPart(dimension, ',', [&](string_view part) {
            if (found.size() == mostRanges)
                throw Failure(tooMany, "Too many ranges requested" + string(subset));
            try {
                const ElementRange range = parseRange(part, axis);
                found.push_back({std::max(range.first, 1), std::min(range.last, axis), range.step});
            } catch (const Failure& failure) {
                // Names the whole subset instead of the part that failed. tooMany is thrown
                // outside the try block and so keeps its own status.
                throw Failure(unreadable, "Error parsing requested subset " + string(subset));
            }
        });
    });
    if (ranges.size() != axes.size())
        throw Failure(otherAxes, "Incorrect number of dimensions specified" + string(subset));
}

// Places count from 1 and the first axis runs fastest: "[2,3]" with axes 10 and 5 gives 2 + 2 * 10
// = 22. Empty text means the first element.
int quvels::elementNumber(string_view places, const std::vector<long>& axes) {
    string text(withoutBrackets(places));
    if (text.empty()) return 1;
    std::ranges::replace(text, ';', ',');
    std::vector<int> found;
    const auto refuse = [&] { throw Failure(unreadable, " Error parsing " + string(places)); };
    forEachPart(text, ',', [&](string_view part) {
        const auto place = editdescriptors::readInteger("(BN,I20)", part);
        if (!place || *place < 1) refuse();
        if (found.size() == mostAxes) throw Failure(tooMany, " Maximum dimensions exceeded");
        found.push_back(*place);
    });
    if (found.size() != axes.size())
        throw Failure(otherAxes, " number of dimensions do not match" + string(places));
    long long number = 1, size = 1;
    for (std::size_t i = 0; i < axes.size(); ++i) {
        if (found[i] > axes[i]) refuse();
        number += (found[i] - 1) * size;
        size *= axes[i];
        // number never exceeds size, so this check also makes the final cast fit. It refuses cells
        // with more than INT_MAX elements even when the place asked for is near the start.
        if (size > INT_MAX) refuse();
    }
    return static_cast<int>(number);
}

// Accepts digits, commas and dashes, and also an empty list. No number may begin with 0, so "10"
// passes but "0" and "01" don't.
bool quvels::isElementList(string_view list) {
    // An empty part would be read as 0.
    if (!list.empty() && ("," + string(list) + ",").find(",,") != string::npos) return false;
    bool beginsNumber = true;
    for (const char letter : list) {
        const bool isSeparator = letter == ',' || letter == '-';
        if (!isSeparator && (letter < '0' || letter > '9')) return false;
        if (beginsNumber && letter == '0') return false;
        beginsNumber = isSeparator;
    }
    return true;
}

void colparse_(const char* subset, const int* axisCount, const int* axes, int* counts, int* firsts,
               int* lasts, int* steps, int* status, int length) {
    constexpr std::size_t longest = 160;
    std::vector<std::vector<ElementRange>> ranges;
    guarded(
        status,
        [&] {
            quvels::parseElements(fromPadded(subset, length), {axes, axes + *axisCount}, ranges);
        },
        [&](const std::exception& error) {
            reportCut(string("COLPARSE1.2: ") + error.what(), longest);
        });
    // Ranges read before an error are stored too. parseElements allows at most 15 per axis, so
    // those of one axis can't run into the next.
    std::fill_n(counts, *axisCount, 0);
    for (std::size_t axis = 0; axis < ranges.size(); ++axis)
        for (const auto& [first, last, step] : ranges[axis]) {
            const std::size_t place = axis * mostRanges + counts[axis]++;
            firsts[place] = first;
            lasts[place] = last;
            steps[place] = step;
        }
}

// Failures leave element at 0, which no valid place gives.
void elemparse_(const char* places, const int* unit, const int* column, int* element, int* status,
                int length) {
    constexpr std::size_t longest = 80;
    *element = *status = 0;
    guarded(
        status,
        [&] {
            *element = quvels::elementNumber(fromPadded(places, length),
                                             axesOf(CUnit2FITS(*unit), *column));
        },
        [&](const std::exception& error) {
            reportCut(string("ELEMPARS1.3") + error.what(), longest);
        });
}

// To begin, the caller sets places to 0; each call then gives the next combination, the first axis
// running fastest. Ranges 1-2 and 3-4 give (1,3), (2,3), (1,4), (2,4), and the call after that
// sets isFinished. The current ranges are kept here and not by the caller, so two such loops can't
// be run in turns.
void doloops_(const int* axisCount, const int* counts, const int* firsts, const int* lasts,
              const int* steps, int* places, int* isFinished) {
    const Loops loops{counts, firsts, lasts, steps};
    const int axes = std::min(*axisCount, static_cast<int>(mostAxes));
    *isFinished = 0;
    if (axes > 0 && places[axes - 1] == 0) {
        // One axis without elements is enough to finish at once, as there is no combination then.
        for (int axis = 0; axis < axes; ++axis)
            if (!enter(loops, axis, 0, places[axis])) *isFinished = 1;
        return;
    }
    for (int axis = 0; axis < axes; ++axis) {
        if (loops.move(axis, currentRanges[axis], places[axis])) return;
        if (enter(loops, axis, currentRanges[axis] + 1, places[axis])) return;
        // This axis is used up: it goes back to its beginning, and the next axis moves on instead.
        enter(loops, axis, 0, places[axis]);
    }
    *isFinished = 1;
}

void fccmpr_(const char* list, int* isLegal, int length) {
    *isLegal = quvels::isElementList(fromPadded(list, length));
    if (!*isLegal) jyv::error("row specifier is not allowed");
}

void colsubset_(const int* unit, const char* selection, const int* heedsCase, const char* formats,
                int* column, int* repeat, int* count, int* firsts, int* lasts, int* status,
                int length, int formatLength) {
    constexpr std::size_t longest = 80;
    const auto find = [&] {
        const string whole = fromPadded(selection, length);
        // Comes before the column is looked up, so a bracket that isn't closed fails first.
        const std::optional<string> elements = elementList(whole);
        const string name(text::trimmed(whole.substr(0, whole.find('['))));
        *column = findColumn(CUnit2FITS(*unit), name, *heedsCase != 0);
        // formats is indexed by column number, so it must list the table's columns in their order.
        const std::ptrdiff_t place = *column - 1;
        *repeat = repeatOf(fromPadded(formats + place * formatLength, formatLength));
        *count = firsts[0] = 1;
        // The whole cell is set as the one range first; without elements, or with "[]" or "[-]",
        // it stays.
        lasts[0] = *repeat;
        if (!elements || elements->empty() || *elements == "-") return;
        int isLegal = 0;
        fccmpr_(elements->data(), &isLegal, static_cast<int>(elements->size()));
        if (!isLegal) throw Failure(1, " Illegal value in subset" + whole);
        fcgrgs_(elements->data(), repeat, count, firsts, lasts, static_cast<int>(elements->size()));
    };
    *status = 0;
    guarded(status, find, [&](const std::exception& error) { reportCut(error.what(), longest); });
}
