#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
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
    if (std::string_view(last).starts_with("CONTINUE  ''")) whole.pop_back();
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

const std::string longNameMark = "HIERARCH ";

/// With the mark that its card has, too, if it is longer than usual.
std::string markedName(const std::string& name) {
    constexpr std::size_t usualLength = 8;
    return name.size() <= usualLength || name.starts_with(longNameMark) ? name
                                                                        : longNameMark + name;
}

/// How many letters of a text the name's card has room for.
long roomBeside(const std::string& name) {
    constexpr long card = 80, equalsAndQuotes = 4, leastName = 8;
    return card - equalsAndQuotes - std::max(leastName, std::ssize(markedName(name)));
}

long countQuotes(std::string_view text) { return std::ranges::count(text, '\''); }

/// Whether the text needs no second card, where quotes in it count twice.
bool isInOneCard(const std::string& name, std::string_view text) {
    return std::ssize(text) + countQuotes(text) <= roomBeside(name);
}

/// As CFITSIO's functions for long texts must get a name: without the mark they count eight letters
/// for any. With it they overrun their memory where the first card has little room.
std::string nameForLongText(const std::string& name, std::string_view text) {
    constexpr long leastRoom = 9, lettersLookedAt = 68;  // as measured
    const long quotes = countQuotes(text.substr(0, lettersLookedAt));
    return roomBeside(name) - quotes >= leastRoom ? markedName(name) : name;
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
    if (isInOneCard(name, text)) return fits_write_key_str(file, name, text, comment, status);
    return fits_write_key_longstr(file, nameForLongText(name, text).c_str(), text, comment, status);
}
int updateText(fitsfile* file, const char* name, const char* text, const char* comment,
               int* status) {
    if (isInOneCard(name, text)) return fits_update_key_str(file, name, text, comment, status);
    return fits_update_key_longstr(file, nameForLongText(name, text).c_str(), text, comment,
                                   status);
}

int addEquinox(fitsfile* file, int* status) {
    for (const char* name : {"EQUINOX", "RADESYS", "RADECSYS"})
        if (readKey<std::string>(file, name)) return *status;
    return fits_update_key_fixdbl(file, "EQUINOX", 2000, 1, "Equinox of the sky coordinates",
                                  status);
}

}  // namespace fitscalls
