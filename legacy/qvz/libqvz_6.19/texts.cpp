/*
 * Looks up, cuts, sorts and converts texts for callers that pass padded texts together with their
 * lengths, in the Fortran manner. Angles go through a Scanner that moves over the text once: sign,
 * whole part, decimals or minutes and seconds, then a power of ten. parsedeg_ turns its padded
 * text into a C string and leaves the parsing to Pars_deg. The error flag isWrong is set to 1 on
 * failure but not cleared on success, so the caller has to clear it before the call.
 */
#include "texts.h"

#include <fitsio.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "inputs.h"
#include "keywords.h"
#include "reports.h"
#include "text/plainlocale.h"

using cfaces::fromPadded, cfaces::toPadded;

void parsemacro_(const int* unit, char* value, int valueLength) {
    constexpr std::size_t longestName = 8;
    const std::string text = fromPadded(value, valueLength);
    const std::size_t start = text.find("\"!"), end = text.rfind('"');
    // Without a second quote rfind gives the opening one again, so end equals start. For "!"
    // between quotes end is start + 2 and the name would be empty. Both leave the value as it is.
    if (start == text.npos || end <= start + 2) return;
    const std::string name = text.substr(start + 2, std::min(end - start - 2, longestName));
    const auto found = qvz::readKey<std::string>(CUnit2FITS(*unit), name);
    if (found) {
        // The whole value is replaced, with anything that stood outside the quotes.
        toPadded(*found, value, valueLength);
        return;
    }
    qvz::echo({"ERROR - could not find KEYWORD for", "MACRO substitution. Original keyword",
               "value is being left unchanged"});
}

void scnstrforint_(const char* text, const char* keyword, const char* opening, const char* closing,
                   char* found, int* count, int* isFound, int textLength, int keywordLength, int,
                   int, int foundLength) {
    const std::string whole = fromPadded(text, textLength),
                      name = fromPadded(keyword, keywordLength);
    toPadded("", found, foundLength);
    *count = 0;
    // An empty keyword counts as not found, since find would report it at place 0.
    const std::size_t place = name.empty() ? whole.npos : whole.find(name);
    *isFound = place != whole.npos;
    if (!*isFound) return;
    const std::size_t open = whole.find(*opening, place);
    // The search starts behind the opening one, so both delimiters may be the same character.
    const std::size_t close = open == whole.npos ? open : whole.find(*closing, open + 1);
    if (close == whole.npos) return;
    // The last opening one counts. A longer keyword moves the start by its other letters.
    const std::size_t start = whole.rfind(*opening, close - 1) + name.size();
    // With T(12), keyword T and round brackets, close is 4 and start is 1 + 1 = 2, which gives 12
    // and a count of 1. With T() start equals close: the text stays empty and count becomes -1.
    // isFound stays 1 even when no delimiters follow.
    if (start > close) return;
    toPadded(whole.substr(start, close - start), found, foundLength);
    *count = static_cast<int>(close - start) - 1;
}

void sortit_(char* entries, int* keys, const int* count, int entryLength) {
    constexpr std::size_t longest = 40;
    struct Entry {
        std::string text;
        int key;
    };
    // All entries are copied before the first is written back, because the result goes into the
    // same arrays.
    std::vector<Entry> sorted;
    for (const std::string& text : qvz::fromPaddedArray(entries, *count, entryLength))
        sorted.push_back({text.substr(0, longest), keys[sorted.size()]});
    // Reversing before a stable sort puts equal keys in the opposite of their former order: A, B,
    // C with keys 2, 1, 2 become B, C, A.
    std::ranges::reverse(sorted);
    std::ranges::stable_sort(sorted, {}, &Entry::key);
    for (const Entry& entry : sorted) {
        toPadded(entry.text, entries, entryLength);
        entries += entryLength;
        *keys++ = entry.key;
    }
}

// --- Angles ---

namespace {

/// Reads a text from its beginning to its end.
class Scanner {
public:
    // Blanks at the end go first, so that next() gives a null character exactly when nothing of
    // interest is left. The text itself isn't copied and must outlive the scanner.
    explicit Scanner(std::string_view text) : rest_(text) {
        while (!rest_.empty() && isBlank(rest_.back())) rest_.remove_suffix(1);
    }
    void skipBlanks() {
        while (!rest_.empty() && isBlank(rest_.front())) rest_.remove_prefix(1);
    }
    bool take(char letter) {
        const bool isThere = rest_.starts_with(letter);
        rest_.remove_prefix(isThere);
        return isThere;
    }
    char next() const { return rest_.empty() ? '\0' : rest_.front(); }
    bool hasDigit() const { return std::isdigit(static_cast<unsigned char>(next())) != 0; }
    /// 0 without digits.
    double integer() {
        // Summed as a double, so a long row of digits loses precision instead of overflowing.
        double value = 0;
        for (; hasDigit(); rest_.remove_prefix(1)) value = 10 * value + (next() - '0');
        return value;
    }
    double fraction() {
        const std::size_t before = rest_.size();
        const double digits = integer();
        // The number of digits read sets the divisor, so leading zeros count: 05 gives 5 / 100.
        // Without digits it is 0 / 1.
        return digits / std::pow(10.0, static_cast<double>(before - rest_.size()));
    }

private:
    static bool isBlank(char letter) {
        return std::isspace(static_cast<unsigned char>(letter)) != 0;
    }
    std::string_view rest_;
};

/// Minutes or seconds, in their own unit.
double readPart(Scanner& text) {
    text.skipBlanks();
    const double whole = text.integer();
    return text.take('.') ? whole + text.fraction() : whole;
}

double readAngle(Scanner& text, bool isHours) {
    const double whole = text.integer();
    if (text.take('.')) return whole + text.fraction();
    const double minutes = readPart(text), seconds = readPart(text);
    // 12 30 36 gives 12 + 0.5 + 0.01 = 12.51, and 187.65 when these are hours. A decimal number
    // has already returned above without the factor 15. Missing minutes or seconds count as 0.
    return (whole + minutes / 60 + seconds / 3600) * (isHours ? 15 : 1);
}

double readPower(Scanner& text) {
    const bool isSmall = text.take('-');
    text.take('+');
    // Without digits the power is 1.
    return std::pow(10.0, isSmall ? -text.integer() : text.integer());
}

}  // namespace

void Pars_deg(const char* text, double* degrees, int mode, int* isWrong) {
    if (!text) {
        *isWrong = 1;
        return;
    }
    Scanner scanner(text);
    scanner.skipBlanks();
    // The sign is kept apart and applied to the finished angle, so -0 30 becomes -0.5 although its
    // whole part is 0.
    const double sign = scanner.take('-') ? -1 : 1;
    scanner.skipBlanks();
    if (scanner.take('+')) scanner.skipBlanks();
    *degrees = sign * readAngle(scanner, mode == 1);
    // This must come before strchr, which would also find the null character that ends its list.
    if (!scanner.next()) return;
    if (std::strchr("DdEe", scanner.next())) {
        scanner.take(scanner.next());
        *degrees *= readPower(scanner);
    } else {
        *isWrong = 1;
    }
}

void parsedeg_(const char* text, double* degrees, const int* mode, int* isWrong, int textLength) {
    // Four zero bytes stand for no text.
    const bool isMissing =
        textLength >= 4 && std::all_of(text, text + 4, [](char c) { return !c; });
    const std::string copy = fromPadded(text, textLength);
    Pars_deg(isMissing ? nullptr : copy.c_str(), degrees, *mode, isWrong);
}

// --- Numbers ---

void comnum_(char* result, int resultLength, const char* label, const double* value,
             int labelLength) {
    const text::PlainLocale plain;
    // The longest results, such as -1.23457E-308, have 13 characters.
    char number[40];
    std::snprintf(number, sizeof number, "%.5E", *value);
    toPadded(std::string(label, std::max(labelLength, 0)) + number, result, resultLength);
}

void cint2char_(const int* value, char* text, int* length, int* isWrong, int textLength) {
    const std::string digits = std::to_string(*value);
    // A minus sign needs room too: -12 takes three characters. When there is too little, text and
    // length stay as they were.
    if (std::ssize(digits) > textLength) {
        qvz::echo({" ", "Error converting integer to string.", "Error in CINT2CHAR subroutine."});
        *isWrong = 1;
        return;
    }
    std::ranges::copy(digits, text);
    *length = static_cast<int>(digits.size());
}
