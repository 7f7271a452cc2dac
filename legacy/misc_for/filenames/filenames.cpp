/*
 * Splits file names into path, extension and selection, and writes row filters and binning texts
 * in the syntax of the FITS library. A list of rows is cut at its commas, each item is read into a
 * RowRange and then turned into a term, and an empty optional carries a failure back to the
 * caller. The C functions at the end wrap this for zero-terminated texts and rely on the caller
 * for enough room.
 */
#include "filenames.h"

#include <fitsio.h>

#include <algorithm>
#include <charconv>
#include <cstring>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "text/text.h"

namespace quvels {
namespace {

// The number must fill the whole trimmed text: "5x" stops early, and 99999999999 overflows an int.
// 0 passes here; as a single row it is refused later, when its filter turns out as "()".
std::optional<int> toRow(std::string_view text) {
    text = text::trimmed(text);
    int row = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), row);
    const bool isWhole = error == std::errc() && end == text.data() + text.size();
    return isWhole && row >= 0 ? std::optional(row) : std::nullopt;
}

}  // namespace

FileName parseFileName(const std::string& name) {
    constexpr int none = -99;
    int status = 0, number = none;
    try {
        const fitscalls::Name parts = fitscalls::split(name);
        const fitscalls::PlainName file(parts.path);
        std::string url = file.text() + parts.selection;
        // It opens the file to find an extension by its name.
        if (fitscalls::createsFile(url)) status = FILE_NOT_CREATED;
        // With a status already set, the FITS library's function returns at once, so a name that
        // would create a file ends in the failure below without being opened.
        if (!parts.selection.empty()) fits_parse_extnum(url.data(), &number, &status);
        // The primary header may have the extension's name.
        fitscalls::File opened;
        // Number 1 is the primary header. Opening the file by the full name tells where the FITS
        // library really goes. opened has its own status, so when this fails, number stays 1 and
        // the outer status is unchanged.
        if (number == 1 && fitscalls::isFile(parts.path) &&
            fitscalls::openNamed(parts, READONLY, &opened.handle, &opened.status) == 0)
            fits_get_hdu_num(opened.handle, &number);
        // The FITS library counts from 1 and FileName from 0: "[2]" is read as 3 and returned as
        // 2.
        if (status == 0)
            return {parts.path, number == none ? std::nullopt : std::optional(number - 1),
                    parts.selection};
    } catch (const std::runtime_error&) {
        status = URL_PARSE_ERROR;
    }
    throw cfaces::Failure(status, "could not parse the input filename: " + name);
}

// Only the first dash divides the text. In "3-8-9" the second part is "8-9", which isn't a number,
// so nothing is returned.
std::optional<RowRange> parseRowRange(std::string_view text) {
    RowRange range;
    text = text::trimmed(text);
    const std::size_t dash = text.find('-');
    const auto read = [](std::string_view part, int& row) {
        // A blank part keeps the default of its field, so "-8" runs from 1 to 8 and "3-" has no
        // last row.
        if (text::trimmed(part).empty()) return true;
        const std::optional<int> found = toRow(part);
        if (found) row = *found;
        return found.has_value();
    };
    const bool isRead = dash == text.npos ? read(text, range.single)
                                          : read(text.substr(0, dash), range.first) &&
                                                read(text.substr(dash + 1), range.last);
    return isRead ? std::optional(range) : std::nullopt;
}

// A single row goes before first and last. A first row below 2 needs no condition, so 1 to 3 gives
// "( #row <= 3 )". A single row of 0 without a last row meets no condition and gives "()", which
// the overload for lists takes as a refusal.
std::string rowFilter(const RowRange& range) {
    const auto [single, first, last] = range;
    if (last == -1 && single == -1 && first < 2) return "";
    std::string term;
    if (single > 0) {
        term = "#row == " + std::to_string(single) + " ";
    } else {
        if (first > 1) term = "#row >= " + std::to_string(first) + " ";
        if (first > 1 && last > 0) term += "&&";
        if (last > 0) term += " #row <= " + std::to_string(last) + " ";
    }
    return "(" + term + ")";
}

std::optional<std::string> rowFilter(std::string_view list) {
    std::string filter;
    bool isAll = false;
    while (!list.empty()) {
        const std::string_view item = list.substr(0, list.find(','));
        // The last item has no comma behind it, and min keeps the step within the list.
        list.remove_prefix(std::min(item.size() + 1, list.size()));
        if (text::trimmed(item).empty()) continue;
        const std::optional<RowRange> range = parseRowRange(item);
        const std::string term = range ? rowFilter(*range) : "()";
        if (term == "()") return std::nullopt;
        // One range of all rows makes the whole filter empty. The loop still goes on, so that a
        // later item that can't be read is refused.
        if (term.empty()) isAll = true;
        filter += (filter.empty() ? "" : " || ") + term;
    }
    return isAll ? "" : filter;
}

}  // namespace quvels

void parse_range(char* text, int* single, int* first, int* last) {
    // A text that can't be read gives -1, 1 and -1, the same as an empty one.
    const quvels::RowRange range = quvels::parseRowRange(text).value_or(quvels::RowRange());
    *single = range.single;
    *first = range.first;
    *last = range.last;
}

void constr_sub_row_fltr(int single, int first, int last, char* filter) {
    std::strcpy(filter, quvels::rowFilter(quvels::RowRange{single, first, last}).c_str());
}

int rg2rf(const char* list, char* filter) {
    const std::optional<std::string> found = quvels::rowFilter(std::string_view(list));
    std::strcpy(filter, found.value_or("").c_str());
    if (!found) jyv::error("These aren't ranges of rows: " + std::string(list));
    return found ? 0 : 1;
}

int set_binspec(const char* type, int axisCount, char** names, char** minima, char** maxima,
                char** sizes, const char* weight, char* binning, int* status) {
    constexpr std::string_view usualNames = "XYZT";
    std::string text = "bin";
    // A given type wins. Without one, a weight chooses "r", the FITS library's real pixels.
    text += *type ? type : *weight ? "r" : "";
    text += "  ";
    for (int i = 0; i < axisCount; ++i) {
        if (i > 0) text += ", ";
        // From the fifth axis on, the index stays at 4, the length of the usual names, where
        // substr gives an empty text instead of throwing.
        text += *names[i] ? names[i] : std::string(usualNames.substr(std::min(i, 4), 1));
        // The colons stay even where a value is empty, so a size of 2 alone gives "RAWX=::2".
        text += std::string("=") + minima[i] + ":" + maxima[i] + ":" + sizes[i];
    }
    if (*weight) text += std::string("; ") + weight;
    std::strcpy(binning, text.c_str());
    return *status = 0;
}
