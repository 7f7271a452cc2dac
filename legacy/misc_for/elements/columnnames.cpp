/*
 * Works on lists of column names kept as padded texts of equal length, one behind the other.
 * Templates are turned into the columns they fit, a list is checked against a table or replaced by
 * the other columns, and element selections are cut off names. A line can also be split into
 * words. The routines change the caller's arrays in place, so they copy the texts they still need
 * before writing.
 */
#include <fitsio.h>

#include <algorithm>

#include "cfaces/cfaces.h"
#include "elements.h"
#include "libjyv/messages.h"
#include "text/text.h"

using cfaces::fromPadded, cfaces::toPadded;
using std::string;

namespace {

std::vector<string> toNames(const char* texts, int count, int length) {
    std::vector<string> names;
    for (std::ptrdiff_t i = 0; i < count; ++i)
        names.push_back(fromPadded(texts + i * length, length));
    return names;
}

// Compares without regard to case, whatever the search for templates was told.
bool contains(const std::vector<string>& names, const string& name) {
    return std::ranges::any_of(
        names, [&](const string& other) { return text::isEqualNoCase(other, name); });
}

// A number of 0 marks a template that no column fits.
struct FoundColumn {
    string name;
    int number;
};

/// The columns that fit; the template itself when there is none.
std::vector<FoundColumn> matching(fitsfile* table, string pattern, bool heedsCase) {
    std::vector<FoundColumn> found;
    int status = 0;
    // Marks the library's error stack, so that the messages of this search can be dropped
    // afterwards without losing earlier ones.
    fits_write_errmark();
    do {
        char name[FLEN_VALUE] = "";
        int column = 0;
        // Asked again with this status, the library goes on to the next one.
        fits_get_colname(table, heedsCase, pattern.data(), name, &column, &status);
        // A single match ends the search with status 0. Several matches each give COL_NOT_UNIQUE,
        // until another status says that there are no more.
        if (status == 0 || status == COL_NOT_UNIQUE) found.push_back({name, column});
    } while (status == COL_NOT_UNIQUE);
    fits_clear_errmark();
    if (found.empty()) found.push_back({pattern, 0});
    return found;
}

bool isBlank(char letter) { return letter == ' ' || letter == '\t'; }

}  // namespace

void fcecls_(const int* unit, const int* heedsCase, const char* templates, char* names,
             int* columns, int* count, const int* capacity, int templateLength, int nameLength) {
    // count comes in as the number of templates and goes out as that of the columns, so the
    // templates are read before it is reset. A column that fits two templates is listed twice.
    const std::vector<string> patterns = toNames(templates, *count, templateLength);
    *count = 0;
    for (const string& pattern : patterns)
        for (const auto& [name, number] : matching(CUnit2FITS(*unit), pattern, *heedsCase != 0)) {
            if (*count >= *capacity)
                return jyv::error("Of the columns, only the first " + std::to_string(*capacity) +
                                  " are used");
            toPadded(name, names + static_cast<std::ptrdiff_t>(*count) * nameLength, nameLength);
            columns[(*count)++] = number;
        }
}

// With isExcluded, names becomes the table's columns that weren't given: B out of A, B, C leaves
// A, C. It needs room for up to tableCount names. If a given name is missing from the table, names
// and count stay as they are.
void fccmpl_(int* count, const int* tableCount, char* names, const char* tableNames,
             const int* isExcluded, int* areFound, int nameLength, int tableNameLength) {
    const std::vector<string> given = toNames(names, *count, nameLength);
    const std::vector<string> all = toNames(tableNames, *tableCount, tableNameLength);
    *areFound = 1;
    for (const string& name : given) {
        if (contains(all, name)) continue;
        jyv::echo("FCCMPL: not found in table: " + name);
        *areFound = 0;
    }
    if (*isExcluded == 0 || *areFound == 0) return;
    *count = 0;
    for (const string& name : all)
        if (!contains(given, name))
            toPadded(name, names + static_cast<std::ptrdiff_t>((*count)++) * nameLength,
                     nameLength);
}

// "FLUX[1-3]" becomes "FLUX" with the subset "[1-3]"; without a bracket the subset is blank.
void rmsubset_(const int* count, char* names, char* subsets, int*, int nameLength,
               int subsetLength) {
    for (std::ptrdiff_t i = 0; i < *count; ++i) {
        const string name = fromPadded(names + i * nameLength, nameLength);
        // The later one, as "[" may stand inside a name with "(", and the other way round.
        const std::size_t square = name.find('['), round = name.find('(');
        // npos is the largest size, so a plain maximum would choose the bracket that is absent.
        const std::size_t split = square == name.npos  ? round
                                  : round == name.npos ? square
                                                       : std::max(square, round);
        const bool isSplit = split != name.npos;
        toPadded(isSplit ? name.substr(split) : "", subsets + i * subsetLength, subsetLength);
        toPadded(name.substr(0, split), names + i * nameLength, nameLength);
    }
}

// Gives the words as places in line, counted from 1, and may change line itself. Reading stops
// after capacity words.
void gtoken_(const int* capacity, char* line, int* count, int* starts, int* lengths, int length) {
    string text(line, std::max(length, 0));
    std::size_t place = 0;
    const auto isInside = [&] { return place < text.size(); };
    for (*count = 0; *count < *capacity; ++*count) {
        while (isInside() && isBlank(text[place])) ++place;
        if (!isInside()) break;
        const bool isQuoted = text[place] == '\'';
        const std::size_t start = place + isQuoted;
        if (isQuoted) {
            // The first character belongs to the word, even if it is a quote.
            place = std::min(text.find('\'', start + 1), text.size());
            // Two quotes stand for one. The first is taken out and a blank added at the end to
            // keep the length: 'it''s' becomes 'it's', with start 2 and length 4. Without a
            // closing quote, the word reaches to the end.
            while (place + 1 < text.size() && text[place + 1] == '\'') {
                text.erase(place, 1) += ' ';
                place = std::min(text.find('\'', place + 1), text.size());
            }
        } else {
            while (isInside() && !isBlank(text[place])) ++place;
        }
        starts[*count] = static_cast<int>(start) + 1;
        lengths[*count] = static_cast<int>(place > start ? place - start : 0);
        place += isQuoted;
    }
    // The places refer to the text with its doubled quotes reduced, so the caller needs that text
    // back.
    toPadded(text, line, length);
}
