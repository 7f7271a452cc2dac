#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <type_traits>

#include "details.h"
#include "text/text.h"

namespace fitscalls {
namespace {

/// The value as it stands in the first of several cards. CFITSIO's searches begin where the last
/// one ended, so the next one finds the same card at once.
std::string readWritten(fitsfile* file, const std::string& name, int* status) {
    char written[FLEN_VALUE] = "";
    fits_movabs_key(file, 1, status);
    if (fits_read_keyword(file, name.c_str(), written, nullptr, status) == 0)
        fits_movrel_key(file, -1, status);
    return written;
}

/// A text with all cards that continue it. CFITSIO leaves the mark of a continuation when the last
/// one holds only a piece of the comment.
std::string readLongText(fitsfile* file, const std::string& name, char* comment, int* status) {
    char *text = nullptr, last[FLEN_CARD] = "";
    int next = 0, freeing = 0;
    fits_read_key_longstr(file, name.c_str(), &text, comment, status);
    std::string whole = text && *status == 0 ? text : "";
    if (text) fits_free_memory(text, &freeing);
    if (!whole.ends_with('&')) return whole;
    fits_get_hdrpos(file, nullptr, &next, status);
    fits_read_record(file, next - 1, last, status);
    const std::string_view card = last;
    if (card.starts_with("CONTINUE  ''") && !card.starts_with("CONTINUE  '''")) whole.pop_back();
    return whole;
}

int readText(fitsfile* file, const std::string& name, std::string& value) {
    int status = 0;
    // The next call would take a keyword without a value for an empty text.
    if (readWritten(file, name, &status).empty() && status == 0) return VALUE_UNDEFINED;
    value = readLongText(file, name, nullptr, &status);
    return status;
}

/// What is wrong with a number as it is written, in quotes or not. CFITSIO overruns its memory when
/// it reports a long text that is no whole number.
template <typename T>
int fault(const std::string& written) {
    if (written.empty()) return VALUE_UNDEFINED;
    if (written == "T" || written == "F") return 0;
    std::string number =
        written.starts_with('\'') ? written.substr(1, written.size() - 2) : written;
    number.erase(0, number.find_first_not_of(' '));
    // CFITSIO takes a plus, std::from_chars doesn't.
    if (number.starts_with('+') && !number.starts_with("+-")) number.erase(0, 1);
    std::ranges::replace(number, 'D', 'E');
    double value = HUGE_VAL;  // kept where it is out of range
    // Callers may have a locale with another decimal point.
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    const bool isNumber = error != std::errc::invalid_argument && (*end == '\0' || *end == ' ');
    if (!isNumber) return BAD_DOUBLEKEY;
    constexpr double limit = 0x1p63;
    return std::is_integral_v<T> && !(std::abs(value) < limit) ? NUM_OVERFLOW : 0;
}

template <typename T>
int readNumber(fitsfile* file, const std::string& name, T& value) {
    int status = 0;
    const std::string written = readWritten(file, name, &status);
    if (status == 0) status = fault<T>(written);
    fits_read_key(file, typeCode<T>, name.c_str(), &value, nullptr, &status);
    return status;
}

int readFlag(fitsfile* file, const std::string& name, bool& value) {
    int flag = 0, status = 0;
    fits_movabs_key(file, 1, &status);
    fits_read_key(file, TLOGICAL, name.c_str(), &flag, nullptr, &status);
    value = flag != 0;
    return status;
}

/// The fewest that read back as the same number.
int significantDigits(double value) {
    for (int digits = 15; digits < 17; ++digits) {
        char text[40];
        std::snprintf(text, sizeof text, "%.*g", digits, value);
        if (std::strtod(text, nullptr) == value) return digits;
    }
    return 17;
}

/// How many letters of a text the name's card has room for. Unusual names take more than eight.
long roomBeside(const std::string& name) {
    char card[FLEN_CARD] = "", emptyText[] = "''";
    int status = 0;
    const Quiet quiet;
    fits_make_key(name.c_str(), emptyText, nullptr, card, &status);
    return status ? 0 : FLEN_CARD - 1 - std::ssize(std::string_view(card));
}

/// Whether the text needs no second card, where quotes in it count twice.
bool isInOneCard(const std::string& name, std::string_view text) {
    return std::ssize(text) + std::ranges::count(text, '\'') <= roomBeside(name);
}

/// How much of a text with doubled quotes goes into that room. A quote's halves stay together.
std::size_t pieceWithin(std::string_view text, std::size_t room) {
    const std::string_view piece = text.substr(0, room);
    const std::size_t quotes = piece.size() - (piece.find_last_not_of('\'') + 1);
    return piece.size() - quotes % 2;
}

/// The cards of a text that one can't hold. CFITSIO's own function writes without end where quotes
/// meet a long comment, and beyond its memory where the name leaves little room.
std::vector<std::string> longTextCards(const std::string& name, std::string_view text,
                                       std::string_view comment, int* status) {
    constexpr std::size_t continuedRoom = 68, longestComment = 47, slash = 3;
    // CFITSIO gives a blank before the comment of an old text.
    comment = text::trimmed(comment).substr(0, longestComment);
    const std::size_t lastRoom = continuedRoom - (comment.empty() ? 0 : slash + comment.size());
    std::string quoted;
    for (const char letter : text) quoted.append(letter == '\'' ? 2 : 1, letter);
    std::vector<std::string> cards;
    std::size_t room = roomBeside(name);
    if (room < 1) *status = BAD_KEYCHAR;
    for (std::string_view rest = quoted; *status == 0 && !rest.empty();) {
        const bool isFirst = cards.empty(), isLast = !isFirst && rest.size() <= lastRoom;
        // The mark that the text goes on takes a letter's room, and the last card needs a letter.
        const std::size_t length =
            isLast ? rest.size() : pieceWithin(rest, std::min(room, rest.size()) - 1);
        std::string value = "'" + std::string(rest.substr(0, length)) + (isLast ? "'" : "&'");
        char card[FLEN_CARD] = "";
        fits_make_key(isFirst ? name.c_str() : "CONTINUE", value.data(),
                      isLast ? std::string(comment).c_str() : nullptr, card, status);
        if (!isFirst) card[std::strlen("CONTINUE")] = ' ';  // in place of "="
        cards.emplace_back(card);
        rest.remove_prefix(length);
        room = continuedRoom;
    }
    return cards;
}

}  // namespace

template <typename T>
std::optional<T> readKey(fitsfile* file, const std::string& name, int* reason) {
    const Quiet quiet;
    T value{};
    int failed = 0;
    if constexpr (std::is_same_v<T, std::string>)
        failed = readText(file, name, value);
    else if constexpr (std::is_same_v<T, bool>)
        failed = readFlag(file, name, value);
    else
        failed = readNumber(file, name, value);
    if (reason) *reason = failed;
    return failed ? std::nullopt : std::optional(value);
}

template std::optional<std::string> readKey(fitsfile*, const std::string&, int*);
template std::optional<bool> readKey(fitsfile*, const std::string&, int*);
template std::optional<int> readKey(fitsfile*, const std::string&, int*);
template std::optional<long long> readKey(fitsfile*, const std::string&, int*);
template std::optional<float> readKey(fitsfile*, const std::string&, int*);
template std::optional<double> readKey(fitsfile*, const std::string&, int*);

std::optional<double> readSplitKey(fitsfile* file, const std::string& name, int* reason) {
    int failed = 0;
    const auto whole = readKey<double>(file, name, &failed);
    if (reason) *reason = failed;
    if (failed != KEY_NO_EXIST) return whole;
    // The letter behind a name of eight characters, the longest, takes the place of its last.
    const std::string stem = name.substr(0, 7);
    int noDays = 0, noFraction = 0;
    const auto days = readKey<double>(file, stem + "I", &noDays);
    const auto fraction = readKey<double>(file, stem + "F", &noFraction);
    const bool isThere = days || fraction;
    for (const int part : {noDays, noFraction})
        if (part != 0 && (part != KEY_NO_EXIST || !isThere)) {
            if (reason) *reason = part;
            return std::nullopt;
        }
    if (reason) *reason = 0;
    return days.value_or(0) + fraction.value_or(0);
}

int copyKey(fitsfile* from, const std::string& name, fitsfile* to, const std::string& newName,
            int* status) {
    char card[FLEN_CARD] = "", value[FLEN_VALUE] = "", comment[FLEN_COMMENT] = "";
    if (readWritten(from, name, status).ends_with("&'")) {
        const std::string text = readLongText(from, name, comment, status);
        return updateText(to, newName.c_str(), text.c_str(), comment, status);
    }
    if (text::isEqualNoCase(name, newName)) {
        fits_read_card(from, name.c_str(), card, status);
    } else {
        fits_read_keyword(from, name.c_str(), value, comment, status);
        fits_make_key(newName.c_str(), value, comment, card, status);
    }
    return fits_update_card(to, newName.c_str(), card, status);
}

int updateKey(fitsfile* file, const std::string& name, double value, const char* comment,
              int* status) {
    return fits_update_key_dbl(file, name.c_str(), value, -significantDigits(value), comment,
                               status);
}

int writeText(fitsfile* file, const char* name, const char* text, const char* comment,
              int* status) {
    if (*status) return *status;
    if (isInOneCard(name, text)) return fits_write_key_str(file, name, text, comment, status);
    for (const std::string& card : longTextCards(name, text, comment ? comment : "", status))
        fits_write_record(file, card.c_str(), status);
    return *status;
}

int updateText(fitsfile* file, const char* name, const char* text, const char* comment,
               int* status) {
    if (*status) return *status;
    if (isInOneCard(name, text)) return fits_update_key_str(file, name, text, comment, status);
    int reason = 0, place = 0, count = 0;
    readKey<std::string>(file, name, &reason);
    if (reason == KEY_NO_EXIST) return writeText(file, name, text, comment, status);
    char oldComment[FLEN_COMMENT] = "";
    readLongText(file, name, oldComment, status);
    const auto cards = longTextCards(name, text, comment ? comment : oldComment, status);
    readWritten(file, name, status);
    fits_get_hdrpos(file, nullptr, &place, status);
    fits_delete_key(file, name, status);
    fits_get_hdrspace(file, &count, nullptr, status);
    const bool isLast = place > count;  // nothing can be inserted there in a new header
    for (const std::string& card : cards)
        if (isLast)
            fits_write_record(file, card.c_str(), status);
        else
            fits_insert_record(file, place++, card.c_str(), status);
    return *status;
}

int addEquinox(fitsfile* file, int* status) {
    for (const char* name : {"EQUINOX", "RADESYS", "RADECSYS"})
        if (readKey<std::string>(file, name)) return *status;
    return fits_update_key_fixdbl(file, "EQUINOX", 2000, 1, "Equinox of the sky coordinates",
                                  status);
}

}  // namespace fitscalls
