/*
 * Splits command lines into words and turns words into numbers, values of expressions and integer
 * ranges. The functions in the namespace work on string views, while those with a trailing
 * underscore take Fortran arguments, limit the text to its declared length and pad results with
 * blanks. Numbers go from evaluate through Expression to toNumber, and irange_ cuts the values
 * down to integers. Places in a line count from 0, and the word functions move them past what they
 * have consumed.
 */
#include "words.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <vector>

#include "cfaces/cfaces.h"
#include "jyv.h"
#include "text/plainlocale.h"
#include "text/text.h"

namespace jyv {
namespace {

constexpr std::string_view spaces = " \t";

std::size_t skipSpaces(std::string_view line, std::size_t place) {
    // Without any other character the search gives npos, which becomes the end of the line.
    return std::min(line.find_first_not_of(spaces, place), line.size());
}

// Takes one comma at most, so that two in a row leave an empty word between them. Spaces after the
// comma are left for the next word to skip.
std::size_t skipSeparator(std::string_view line, std::size_t place) {
    place = skipSpaces(line, place);
    return place < line.size() && line[place] == ',' ? place + 1 : place;
}

// Starts on the opening quote and leaves the place behind the closing one, or at the end of the
// line when that is missing. Two quotes inside stand for one.
std::string quotedWord(std::string_view line, std::size_t& place) {
    std::string word;
    for (++place; place < line.size(); ++place) {
        const bool isQuote = line[place] == '"';
        const bool isDoubled = isQuote && line.substr(place + 1, 1) == "\"";
        // There are no empty quoted words: a second quote right away belongs to the word.
        if (isQuote && !isDoubled && !word.empty()) {
            ++place;
            break;
        }
        if (isDoubled) ++place;
        word += line[place];
    }
    return word;
}

bool isOneOf(std::string_view characters, char c) { return characters.find(c) != characters.npos; }
// isdigit is undefined for negative values, which a plain char can have.
bool isDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }
bool isNo(std::string_view word) { return text::isEqualNoCase(word, "NO"); }

/// Works through an expression from left to right. A number waits until it is known that what
/// follows doesn't bind it tighter.
class Expression {
public:
    explicit Expression(std::string_view text) : text_(text) {}

    // Alternates between operands and operators. In 2*3^2+1, the 2 and the 3 wait because ^ binds
    // tighter than *; the + then releases 3^2 and 2*9, and 18+1 remains. Closing a parenthesis can
    // free operands outside it, so they are combined again with the operator that follows.
    std::optional<double> value() {
        for (;;) {
            if (!readOperand()) return std::nullopt;
            char following = readOperator();
            combine(following);
            while (!following && closeParenthesis()) {
                following = readOperator();
                combine(following);
            }
            // Neither an operator nor a parenthesis goes on from here, so the rest is ignored: "5
            // x" is 5.
            if (!following) break;
            waiting_.back().following = following;
        }
        // An open parenthesis that was never closed still holds its operand back.
        if (waiting_.size() > 1 || waiting_.back().parentheses > 0) return std::nullopt;
        return waiting_.back().value;
    }

private:
    struct Operand {
        double value;
        int parentheses;  ///< open ones right before it
        char following = 0;
    };

    // The zero past the end fits none of the characters asked for, so callers need no check of
    // their own.
    char next() const { return place_ < text_.size() ? text_[place_] : '\0'; }

    // A sign belongs to a number and needs digits or a point after it, which is why "-(0-1)" has
    // no value.
    bool readOperand() {
        int parentheses = 0;
        for (; next() == '('; ++place_) ++parentheses;
        const std::size_t start = place_;
        if (next() == '+' || next() == '-') ++place_;
        const std::size_t digits = readDigits();
        const std::size_t decimals = next() == '.' ? (++place_, readDigits()) : 0;
        if (digits + decimals == 0 || !readExponent()) return false;
        // The text has a form that toNumber accepts, so there is a value to take.
        waiting_.push_back({*toNumber(text_.substr(start, place_ - start)), parentheses});
        return waiting_.size() <= mostWaiting;
    }

    std::size_t readDigits() {
        const std::size_t start = place_;
        while (isDigit(next())) ++place_;
        return place_ - start;
    }

    // No exponent is fine, but its letter without digits isn't: "1e" fails. D works like E.
    bool readExponent() {
        if (!isOneOf("DdEe", next())) return true;
        ++place_;
        if (next() == '+' || next() == '-') ++place_;
        return readDigits() > 0;
    }

    /// The last character is none, so that a text may end with any of them.
    char readOperator() {
        if (place_ + 1 >= text_.size() || !precedence(text_[place_])) return 0;
        return text_[place_++];
    }

    // 0 means no operator. As what follows an operand it is lower than the real ones, so it
    // releases what waits back to the last open parenthesis.
    static int precedence(char sign) {
        switch (sign) {
            case '^':
                return 3;
            case '*':
            case '/':
                return 2;
            case '+':
            case '-':
                return 1;
            default:
                return 0;
        }
    }

    /// Calculates what no longer has to wait now that this operator follows.
    void combine(char following) {
        while (waiting_.size() > 1 && waiting_.back().parentheses == 0) {
            Operand& left = waiting_[waiting_.size() - 2];
            // Equal precedence doesn't wait, so calculation goes from left to right, for powers
            // too: 2^3^2 is 8^2, or 64.
            if (precedence(following) > precedence(left.following)) return;
            left.value = apply(left.value, left.following, waiting_.back().value);
            waiting_.pop_back();
        }
    }

    static double apply(double left, char sign, double right) {
        switch (sign) {
            case '^':
                return std::pow(left, right);
            case '*':
                return left * right;
            case '/':
                return left / right;
            case '+':
                return left + right;
            default:
                return left - right;
        }
    }

    // Comes after combine, so the operand behind the innermost open parenthesis is the last one
    // waiting. A closing one too many ends the reading without an error.
    bool closeParenthesis() {
        if (next() != ')' || waiting_.back().parentheses == 0) return false;
        ++place_;
        --waiting_.back().parentheses;
        return true;
    }

    // Limits nesting: 1+2*3^(1+1) has five operands waiting at once and works, while a sixth makes
    // the expression fail.
    static constexpr std::size_t mostWaiting = 5;
    // Doesn't own the text, which has to exist as long as the object.
    std::string_view text_;
    std::size_t place_ = 0;
    std::vector<Operand> waiting_;
};

// Fortran passes the used length and the declared one; the smaller counts, and negative ones give
// an empty text.
std::string_view firstCharacters(const char* text, int count, int declaredLength) {
    return {text, static_cast<std::size_t>(std::clamp(count, 0, std::max(declaredLength, 0)))};
}

/// Truncated; 0 and a status where there is no such number.
int integerOf(std::string_view expression, int* status) {
    const std::optional<double> value = evaluate(expression);
    const std::optional<int> whole = value ? toInteger(*value) : std::nullopt;
    // The status is set on failure but not cleared, so that a second call can't hide the failure
    // of a first.
    if (!whole) *status = 1;
    return whole.value_or(0);
}

}  // namespace

std::string_view trimmedEnd(std::string_view text) {
    // For blanks alone npos + 1 wraps to 0, which gives an empty text. Tabs are kept.
    return text.substr(0, text.find_last_not_of(' ') + 1);
}
std::string upperCase(std::string_view text) { return text::upperCase(text); }
std::string lowerCase(std::string_view text) {
    std::string result(text);
    locase_(result.data(), static_cast<int>(result.size()));
    return result;
}

// The place ends up behind the separator, so repeated calls walk through the line. A place at the
// end gives an empty word.
std::string nextWord(std::string_view line, std::size_t& place) {
    place = skipSpaces(line, place);
    std::string word;
    if (place < line.size() && line[place] == '"') {
        word = quotedWord(line, place);
    } else {
        const std::size_t end = std::min(line.find_first_of(" \t,", place), line.size());
        word = line.substr(place, end - place);
        place = end;
    }
    place = skipSeparator(line, place);
    return word;
}

// Looks at the first and last character, not at what is between them. A final point counts when
// something stands before it, so "5." is a number and "." isn't.
bool isNumber(std::string_view word) {
    if (word.empty()) return false;
    if (!isDigit(word[0]) && !isOneOf("+-.", word[0])) return isNo(word);
    return isDigit(word.back()) || (word.size() > 1 && word.back() == '.');
}

std::optional<double> toNumber(std::string_view word) {
    // Keeps out what strtod would also accept, such as leading spaces, hexadecimal numbers and
    // "inf".
    if (word.empty() || word.find_first_not_of("0123456789+-.DdEe") != word.npos)
        return std::nullopt;
    std::string number(word);
    std::ranges::replace_if(number, [](char c) { return isOneOf("Dd", c); }, 'e');
    // strtod follows the locale, which might expect a decimal comma.
    const text::PlainLocale plain;
    char* end = nullptr;
    const double value = std::strtod(number.c_str(), &end);
    // Anything left unread means that the word as a whole isn't a number, as in "1-2".
    return *end ? std::nullopt : std::optional(value);
}

std::optional<double> evaluate(std::string_view expression) {
    // The word itself is a value, so callers have to tell noValue from the case without a result.
    if (isNo(expression)) return noValue;
    return Expression(expression).value();
}

std::optional<int> toInteger(double value) {
    const double whole = std::trunc(value);
    using Limits = std::numeric_limits<int>;
    // Written as a negation so that NaN, for which both comparisons are false, is refused too. The
    // cast below is undefined outside this range.
    if (!(whole >= Limits::min() && whole <= Limits::max())) return std::nullopt;
    return static_cast<int>(whole);
}

}  // namespace jyv

int lenact_(const char* text, int length) {
    while (length > 0 && text[length - 1] == ' ') --length;
    return std::max(length, 0);
}
void upc_(char* text, int length) {
    const std::string_view given(text, std::max(length, 0));
    text::upperCase(given).copy(text, given.size());
}
void locase_(char* text, int length) {
    // Changes the letters A to Z alone, whatever the locale.
    for (int i = 0; i < length; ++i)
        if (text[i] >= 'A' && text[i] <= 'Z') text[i] += 'a' - 'A';
}
void conc_(char* text, int length) { locase_(text, length); }

void alfsks_(const char* line, const int* length, int* place, int declaredLength) {
    const std::string_view used = jyv::firstCharacters(line, *length, declaredLength);
    // A place at or behind the used length stays as it is; a negative one counts as 0.
    if (*place < *length) *place = static_cast<int>(jyv::skipSpaces(used, std::max(*place, 0)));
}
void alf_(const char* line, const int* length, int* place, char* word, int* wordLength,
          int declaredLength, int wordRoom) {
    const std::string_view used = jyv::firstCharacters(line, *length, declaredLength);
    // Keeps the place inside the text, as a search may start at its end but a word can't be cut
    // out behind it.
    std::size_t position = std::clamp<std::size_t>(std::max(*place, 0), 0, used.size());
    const std::string found = jyv::nextWord(used, position);
    *place = static_cast<int>(position);
    *wordLength = std::min(static_cast<int>(found.size()), wordRoom);
    // A word longer than the room has been consumed as a whole, and the length given back is that
    // of the part that fits.
    cfaces::toPadded(found, word, wordRoom);
}

int isnum_(const char* text, const int* length, int declaredLength) {
    // -1 is the caller's true.
    return jyv::isNumber(jyv::firstCharacters(text, *length, declaredLength)) ? -1 : 0;
}
float fpnum_(const char* text, const int* length, int* status, int declaredLength) {
    const std::optional<double> value =
        jyv::evaluate(jyv::firstCharacters(text, *length, declaredLength));
    *status = value ? 0 : 1;
    // "no" gives noValue with status 0, while a text without a value gives 0 with status 1.
    return static_cast<float>(value.value_or(0));
}
void xistr_(const int* number, char* text, int* textLength, int room) {
    cfaces::toPadded(std::to_string(*number), text, room);
    *textLength = lenact_(text, room);
}
// NaN and the value of "no" both count as missing.
int isrnull_(const float* value) { return std::isnan(*value) || *value == jyv::noValue; }

void irange_(const char* text, const int* length, const int* defaultFirst, const int* defaultLast,
             int* first, int* last, int* status, int declaredLength) {
    *first = *defaultFirst;
    *last = *defaultLast;
    const std::string_view used = jyv::firstCharacters(text, *length, declaredLength);
    // Both defaults stay, and the status isn't touched.
    if (used.empty() || used == "..") return;
    *status = 0;
    const std::size_t dots = used.find("..");
    // A single number is both ends of the range; "2.9" has no two points in a row and gives 2 to
    // 2.
    if (dots == used.npos) {
        *first = *last = jyv::integerOf(used, status);
        return;
    }
    // A side without text keeps its default: "..7" with defaults 10 and 20 gives 10 to 7, and the
    // order isn't changed.
    if (dots > 0) *first = jyv::integerOf(used.substr(0, dots), status);
    if (dots + 2 < used.size()) *last = jyv::integerOf(used.substr(dots + 2), status);
}
