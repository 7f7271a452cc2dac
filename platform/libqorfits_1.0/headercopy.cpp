/*
 * Reads single cards from a header, and carries a table's header over to a new table without rows.
 * headerWithoutRows() gives the cards as one string, 80 characters each with nothing between them,
 * and addEmptyTable() writes them out in the same steps of 80. Repeated keywords are dropped
 * either from such a string or from the file itself; both ways rest on repeatedCards(), which only
 * gives numbers and changes nothing.
 */
#include "headercopy.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <ranges>
#include <set>
#include <vector>

#include "errors.h"
#include "fitscalls/fitscalls.h"
#include "text/text.h"

namespace qorfits {
namespace {

/// False where the text isn't a number from its first to its last letter.
template <typename Number>
bool parse(std::string_view text, Number& number) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

constexpr size_t cardSize = 80;

/// An image's distortion has a card for each of its fields, as in "DP1 = 'NAXES: 2'".
bool isOfDistortion(std::string_view name) {
    // The first digit must be the third letter: "DP1" counts, "DPHI" doesn't.
    return (name.starts_with("DP") || name.starts_with("DQ")) &&
           name.find_first_of("123456789") == 2;
}

/// Of the others CFITSIO reads the last card, or they are no keywords.
bool mayStandTwice(std::string_view key) {
    static constexpr std::array structure = {"TTYPE", "TFORM", "TBCOL", "TSCAL",
                                             "TZERO", "TNULL", "TDIM",  "THEAP"};
    const std::string_view name = text::trimmed(key);
    return name.empty() || name == "COMMENT" || name == "HISTORY" || isOfDistortion(name) ||
           std::ranges::any_of(structure, [&](const char* root) { return name.starts_with(root); });
}

/// The numbers, from 0, of all cards but the first of each keyword, with those that continue them.
std::vector<size_t> repeatedCards(std::string_view header) {
    std::vector<size_t> cards;
    std::set<std::string_view> known;
    bool isRepeated = false;
    for (size_t card = 0; cardSize * card < header.size(); ++card) {
        const std::string_view key = header.substr(cardSize * card, 8),
                               sign = header.substr(cardSize * card + 8, 2);
        // A CONTINUE card shares the fate of the card before it. With EXPOSURE in cards 0 and 1
        // and CONTINUE in card 2, the result is 1 and 2.
        if (key != "CONTINUE")
            isRepeated = sign == "= " && !mayStandTwice(key) && !known.insert(key).second;
        if (isRepeated) cards.push_back(card);
    }
    return cards;
}

}  // namespace

fitsfile* fromStart(fitsfile* fits) {
    int ignored = 0;
    fits_movabs_key(fits, 1, &ignored);
    return fits;
}

std::string findCard(fitsfile* fits, const std::string& key) {
    const fitscalls::Quiet quiet;
    int status = 0;
    char card[FLEN_CARD] = "";
    if (fits_read_card(fromStart(fits), key.c_str(), card, &status)) return "";
    std::string text = card;
    // Blanks fill up a shorter card, so even a blank one differs from the empty text for a missing
    // one.
    text.resize(80, ' ');
    return text;
}

long long readWhole(fitsfile* fits, const std::string& key, int* status) {
    char value[FLEN_VALUE] = "";
    if (fits_read_key_str(fromStart(fits), key.c_str(), value, nullptr, status)) return 0;
    std::string text(text::trimmed(value));
    if (text == "T" || text == "F") return text == "T";
    // std::from_chars takes a minus sign but no plus.
    if (text.starts_with('+')) text.erase(0, 1);
    long long whole = 0;
    if (parse(text, whole)) return whole;
    // A text such as "1.5D3" gets here because the whole number stopped at the point; it becomes
    // "1.5E3" and gives 1500.
    std::ranges::replace(text, 'D', 'E');  // as Fortran writes exponents
    double real = 0;
    // The range is tested in negated form so that a NaN, which fails every comparison, counts as
    // an overflow too. The cast would be undefined for either.
    if (!parse(text, real)) {
        *status = BAD_C2I;
    } else if (!(std::abs(real) < 0x1p63)) {
        *status = NUM_OVERFLOW;
    } else {
        whole = static_cast<long long>(real);
    }
    return whole;
}

std::string withoutRepeatedCards(std::string header) {
    // From the back, as each erased card moves up those behind it: with 3 and 5 to go, erasing 3
    // first would bring the other to 4.
    for (const size_t card : repeatedCards(header) | std::views::reverse)
        header.erase(cardSize * card, cardSize);
    return header;
}

void leaveOutRepeatedCards(fitsfile* file, int* status) {
    char* cards = nullptr;
    int count = 0;
    if (fits_hdr2str(file, 0, nullptr, 0, &cards, &count, status)) return;
    const std::string header = cards;
    fits_free_memory(cards, status);
    // CFITSIO counts cards from 1. No card was excluded from the text above, so the numbers fit
    // the file, as long as the last ones go first.
    for (const size_t card : repeatedCards(header) | std::views::reverse)
        fits_delete_record(file, static_cast<int>(card) + 1, status);
}

std::string headerWithoutRows(fitsfile* table, const std::string& where) {
    const char* left[] = {"CHECKSUM", "DATASUM", "THEAP"};
    int status = 0, count = 0;
    char* cards = nullptr;
    fits_hdr2str(table, 0, const_cast<char**>(left), 3, &cards, &count, &status);
    check(status, "reading the header of " + where);
    std::string header(cards, 80 * static_cast<size_t>(count - 1));  // END counts too
    fits_free_memory(cards, &status);
    return withoutRepeatedCards(std::move(header));
}

void addEmptyTable(fitsfile* file, const std::string& header, const std::string& task) {
    int status = 0;
    fits_create_hdu(file, &status);
    for (size_t begin = 0; begin < header.size(); begin += 80)
        fits_write_record(file, header.substr(begin, 80).c_str(), &status);
    // The copied counts belong to the source's rows and heap. "&" keeps the keyword's comment.
    // Both keywords must be in the header, since CFITSIO reports an error when it is to modify a
    // missing one.
    fits_modify_key_lng(file, "NAXIS2", 0, "&", &status);
    fits_modify_key_lng(file, "PCOUNT", 0, "&", &status);
    fits_set_hdrsize(file, spareCards, &status);
    // Makes CFITSIO take the table's structure from the cards, so it has to follow the changes to
    // them.
    fits_set_hdustruc(file, &status);
    check(status, task);
}

}  // namespace qorfits
