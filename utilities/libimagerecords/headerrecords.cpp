/*
 * Holds records of a FITS header in memory, from where they can be written to another HDU or
 * looked up by name. The classes given at creation decide which records a fetch keeps; update and
 * the lookups then work on those alone. Callers own the object through a pointer and must give it
 * to release_header. Results are status codes of CFITSIO, with 0 for success.
 */
#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "imagerecords.h"
#include "text/plainlocale.h"

using Card = std::array<char, FLEN_CARD>;

struct HeaderRecords {
    std::vector<int> classes;  // all where there are none
    std::vector<Card> cards;

    bool accepts(Card& card) const {
        return classes.empty() ||
               std::ranges::find(classes, fits_get_keyclass(card.data())) != classes.end();
    }
};

namespace {

/// The text of a keyword's value, as it stands in its record.
int findValue(const HeaderRecords& header, const char* name, char* value) {
    // Copied because the header is const and the CFITSIO calls take text that they could change.
    // The first record of the name wins, in upper or lower case.
    for (Card card : header.cards) {
        char found[FLEN_KEYWORD], comment[FLEN_COMMENT];
        int length = 0, status = 0;
        fits_get_keyname(card.data(), found, &length, &status);
        if (strcasecmp(found, name) != 0) continue;
        return fits_parse_value(card.data(), value, comment, &status);
    }
    return KEY_NO_EXIST;
}

}  // namespace

// The list must end with a 0; a null pointer or an empty list keeps records of every class.
HeaderRecords* create_header(const int* classes) {
    auto* const header = new HeaderRecords;
    for (; classes && *classes; ++classes) header->classes.push_back(*classes);
    return header;
}

void release_header(HeaderRecords* header) { delete header; }

int fetch_header_records_fits(HeaderRecords* header, fitsfile* file) {
    // What was fetched before goes first, so after a failure only the records read up to then are
    // there.
    header->cards.clear();
    int count = 0, status = 0;
    fits_get_hdrspace(file, &count, nullptr, &status);
    for (int i = 1; i <= count && status == 0; ++i) {
        Card card;
        fits_read_record(file, i, card.data(), &status);
        if (status == 0 && header->accepts(card)) header->cards.push_back(card);
    }
    return status;
}

int update_header_records_fits(const HeaderRecords* header, fitsfile* file) {
    int status = 0;
    for (Card card : header->cards) {
        const int kind = fits_get_keyclass(card.data());
        char name[FLEN_KEYWORD];
        int length = 0;
        fits_get_keyname(card.data(), name, &length, &status);
        // COMMENT and HISTORY records share one name, so an update by name would overwrite one
        // with the next. They are appended instead, and a second call appends them again. Other
        // records replace the one of their name or are added.
        if (kind == TYP_COMM_KEY || kind == TYP_CONT_KEY)
            fits_write_record(file, card.data(), &status);
        else
            fits_update_card(file, name, card.data(), &status);
    }
    return status;
}

int get_header_key_long(const HeaderRecords* header, const char* name, long* value, int) {
    double number = 0;
    const int status = get_header_key_double(header, name, &number, 0);
    if (status) return status;
    // The range is tested before the casts, as casting a double that long can't hold is undefined;
    // the negated form also catches NaN. Up to 9e15, just below 2 to the 53rd, doubles hold whole
    // numbers exactly. So 1E3 gives 1000, but 2.5 gives BAD_INTKEY.
    if (!(std::abs(number) < 9e15) || number != static_cast<double>(static_cast<long>(number)))
        return BAD_INTKEY;
    *value = static_cast<long>(number);
    return 0;
}

int get_header_key_double(const HeaderRecords* header, const char* name, double* value, int) {
    char text[FLEN_VALUE];
    if (const int status = findValue(*header, name, text)) return status;
    // strtod doesn't know D and would stop at it: 1.5D3 is read as 1.5E3, which is 1500.
    std::ranges::replace(text, 'D', 'E');  // the exponents of older programs
    // strtod follows the locale, and one with a decimal comma would stop at the point.
    const text::PlainLocale plain;
    char* end = nullptr;
    const double number = std::strtod(text, &end);
    // The text has to be a number to its end, so an empty value, a T or a quoted text is refused
    // and value stays as it was.
    if (end == text || *end) return BAD_DOUBLEKEY;
    *value = number;
    return 0;
}

// The buffer behind value must have room for FLEN_VALUE characters.
int get_header_key_string(const HeaderRecords* header, const char* name, char* value, int) {
    char text[FLEN_VALUE];
    if (const int status = findValue(*header, name, text)) return status;
    std::string inner = text;
    // Numbers and logical values have no quotes and end here.
    if (inner.size() < 2 || inner.front() != '\'') return NO_QUOTE;
    inner = inner.substr(1, inner.size() - 2);
    // A quote inside a text is written twice. One of the two goes and the search resumes behind
    // the other, so 'it''s' gives it's, and four in a row become two.
    for (std::size_t quote = 0; (quote = inner.find("''", quote)) != inner.npos; ++quote)
        inner.erase(quote, 1);
    // Spaces at the end don't count in FITS, those at the start do. For a text of spaces alone,
    // npos + 1 is 0 and all of it goes.
    inner.erase(inner.find_last_not_of(' ') + 1);
    cfaces::toTerminated(inner, value, FLEN_VALUE);
    return 0;
}
