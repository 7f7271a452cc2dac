/*
 * Builds a line from a parsed format, taking the next value for each descriptor that needs one.
 * The overload of text for the value's type checks the descriptor's kind and chooses the layout.
 * Reals are first rounded to decimal digits by printf, so that the exponent is that of the rounded
 * number, and then arranged around the point. Fields that are too long become stars, while a kind
 * that doesn't suit its value makes the whole call give nothing.
 */
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "editdescriptors.h"
#include "format.h"

namespace editdescriptors {
namespace {

using Text = std::optional<std::string>;

/// Width 0 asks for the shortest field.
std::string padded(const std::string& text, int width) {
    if (width == 0) return text;
    // A negative width would turn into a huge size, so callers replace a missing one first.
    const std::size_t room = width;
    if (text.size() > room) return std::string(room, '*');
    return std::string(room - text.size(), ' ') + text;
}

/// The same for a text whose zero in front of a decimal point may go.
std::string fitted(std::string text, int width) {
    // "0.25" becomes ".25" in three columns, and "-0.5" becomes "-.5". A bare "0." keeps its zero,
    // as a point alone would be no number.
    const std::size_t zero = text.starts_with('-') ? 1 : 0;
    if (width > 0 && text.size() > static_cast<std::size_t>(width) && text.size() > zero + 2 &&
        text.compare(zero, 2, "0.") == 0)
        text.erase(zero, 1);
    return padded(text, width);
}

template <typename Real>
std::string print(const char* format, int precision, Real value) {
    // The first call only measures. The second also writes a zero byte, which falls on the
    // string's own end.
    std::string text(std::snprintf(nullptr, 0, format, precision, value), ' ');
    std::snprintf(text.data(), text.size() + 1, format, precision, value);
    return text;
}

/// Takes a number with more digits than a double, so that a power of ten in it can't tip a half.
std::string fixed(long double value, int decimals, int width) {
    // The # keeps the point where there are no decimals, as in "3000000000." for F11.0.
    return fitted(print("%#.*Lf", decimals, value), width);
}

struct Digits {
    std::string digits;
    int exponent;  ///< of the first digit
};

/// The magnitude's first digits, rounded.
Digits digitsOf(double value, int count) {
    // count must be at least 1. For 9.9996 and three digits printf gives "1.00e+01", hence digits
    // 100 and exponent 1, which the value before rounding wouldn't have.
    std::string text = print("%.*e", count - 1, std::abs(value));
    const std::size_t mark = text.find('e');
    Digits result{text.substr(0, mark), std::atoi(text.c_str() + mark + 1)};
    std::erase(result.digits, '.');
    return result;
}

Text exponentText(char letter, int exponent, int digits) {
    const std::string number = std::to_string(std::abs(exponent));
    const char sign = exponent < 0 ? '-' : '+';
    // -300 becomes "-300" in the four places of "E-30".
    if (digits < 0 && number.size() > 2) return sign + number;  // the letter makes room
    const std::size_t room = digits < 0 ? 2 : digits;
    // Here the format fixed the number of digits and the exponent needs more; scientific answers
    // with stars.
    if (number.size() > room) return {};
    return letter + (sign + std::string(room - number.size(), '0')) + number;
}

/// leading digits stand before the point; a negative count puts zeros behind it.
std::string scientific(double value, const Descriptor& format, const Digits& number, int leading) {
    const char letter = format.kind == 'D' ? 'D' : 'E';
    // The digits are read as standing behind leading places. 9.9996 has exponent 1 after rounding,
    // and with no digit before the point it becomes 0.100E+02.
    const int exponent = value == 0 ? 0 : number.exponent + 1 - leading;
    const Text end = exponentText(letter, exponent, format.exponentDigits);
    if (!end) return std::string(std::max(format.width, 1), '*');
    const std::string sign = std::signbit(value) ? "-" : "";
    // For 5 under -1PE10.3 leading is -1 and the digits are 50, which gives 0.050E+02.
    if (leading <= 0)
        return fitted(sign + "0." + std::string(-leading, '0') + number.digits + *end,
                      format.width);
    return padded(
        sign + number.digits.substr(0, leading) + '.' + number.digits.substr(leading) + *end,
        format.width);
}

Text exponential(double value, const Descriptor& format) {
    const int scale = format.kind == 'S' ? 1 : format.scale, decimals = format.digits;
    // A positive scale adds a digit: 1PE15.7 shows one before the point and seven behind it. A
    // negative one uses up decimals for zeros.
    const int count = scale > 0 ? decimals + 1 : decimals + scale;
    // scientific splits the digits at scale, which must not lie beyond their end.
    if (count < 1 || scale > count) return {};
    return scientific(value, format, digitsOf(value, count), scale);
}

/// The exponent is a multiple of three.
std::string engineering(double value, const Descriptor& format) {
    // The remainder of a negative exponent is negative, so 3 is added. For 0.012 with exponent -2
    // this gives 2 leading digits and 12.0E-03.
    const auto leadingOf = [](int exponent) { return (exponent % 3 + 3) % 3 + 1; };
    int leading = leadingOf(digitsOf(value, 17).exponent);
    Digits number = digitsOf(value, leading + format.digits);
    // Rounding can bring a further digit; zeros follow the first one then.
    leading = leadingOf(number.exponent);
    // 999999.9 under EN12.3 starts with 3 leading digits and rounds to 1000000, which needs 1, so
    // two digits go. 9.96 under EN12.1 rounds to 10, needs 2 and gets one more zero.
    number.digits.resize(leading + format.digits, '0');
    return scientific(value, format, number, leading);
}

/// Fixed where all digits have a place, and otherwise with an exponent.
Text general(double value, const Descriptor& format) {
    if (format.digits < 1) return exponential(value, format);
    // Counts the digits before the point after rounding: 0.09999999 under G12.4 rounds to 0.1000,
    // so it has 0 and still is written without an exponent.
    const int before = value == 0 ? 1 : digitsOf(value, format.digits).exponent + 1;
    if (before < 0 || before > format.digits) return exponential(value, format);
    // These blanks stand where an exponent would, so that both forms line up.
    const int blanks = format.exponentDigits < 0 ? 4 : format.exponentDigits + 2;
    // Without this, the remaining width could be 0, which padded takes as a wish for the shortest
    // field.
    if (format.width > 0 && format.width <= blanks) return std::string(format.width, '*');
    const int width = std::max(format.width - blanks, 0);
    const std::string number = fixed(value, format.digits - before, width);
    return number + std::string(blanks, number.starts_with('*') ? '*' : ' ');
}

std::string notFinite(double value, int width) {
    if (std::isnan(value)) return fitted("NaN", width);
    const std::string sign = value < 0 ? "-" : "";
    const bool isLong = width >= static_cast<int>(sign.size()) + 8;
    return fitted(sign + (isLong ? "Infinity" : "Inf"), width);
}

std::string withLeastDigits(std::string digits, int least) {
    // Compared as int, because least is -1 where the format tells none.
    if (static_cast<int>(digits.size()) < least) digits.insert(0, least - digits.size(), '0');
    return digits;
}

/// A negative number is shown as the machine stores it.
std::string inBase(long long value, int bitsPerDigit) {
    // Numbers below the 32-bit range keep all 64 bits.
    const bool isShort = value >= INT32_MIN && value < 0;
    auto bits = isShort ? static_cast<std::uint32_t>(value) : static_cast<std::uint64_t>(value);
    std::string digits;
    // Runs at least once, so that 0 has a digit. The lowest digit comes first, hence the reversal.
    do {
        digits += "0123456789ABCDEF"[bits & ((1U << bitsPerDigit) - 1)];
        bits >>= bitsPerDigit;
    } while (bits != 0);
    std::ranges::reverse(digits);
    return digits;
}

Text text(long long value, const Descriptor& format) {
    std::string digits, sign;
    switch (format.kind) {
        case 'G':
        case 'I':
            digits = std::to_string(value);
            // The sign is taken from the text, since the lowest long long has no positive
            // counterpart.
            if (value < 0) sign = "-", digits.erase(0, 1);
            break;
        case 'B':
            digits = inBase(value, 1);
            break;
        case 'O':
            digits = inBase(value, 3);
            break;
        case 'Z':
            digits = inBase(value, 4);
            break;
        default:
            return {};
    }
    // The decimals of G are meant for reals and must not fill an integer with zeros.
    const int least = format.kind == 'G' ? 1 : format.digits;
    // I5.0 shows a zero as five blanks.
    if (least == 0 && value == 0) digits.clear();
    return fitted(sign + withLeastDigits(digits, least), format.width);
}

Text text(double value, const Descriptor& format) {
    constexpr std::string_view kinds = "FENSDG";
    if (kinds.find(format.kind) == kinds.npos) return {};
    if (!std::isfinite(value)) return notFinite(value, format.width);
    switch (format.kind) {
        case 'F':
            // Under F the scale changes the number shown, whereas with an exponent it just moves
            // the point: 0.95 under -1PF10.2 is written as 0.09.
            return fixed(value * std::pow(10.0L, format.scale), format.digits, format.width);
        case 'N':
            return engineering(value, format);
        case 'G':
            return general(value, format);
        default:
            return exponential(value, format);
    }
}

Text text(bool value, const Descriptor& format) {
    if (format.kind != 'L' && format.kind != 'G') return {};
    return fitted(value ? "T" : "F", std::max(format.width, 1));
}

Text text(std::string_view value, const Descriptor& format) {
    if (format.kind != 'A' && format.kind != 'G') return {};
    if (format.width <= 0) return std::string(value);
    return fitted(std::string(value.substr(0, format.width)), format.width);
}

}  // namespace

Text write(std::string_view format, std::initializer_list<Value> values) {
    const auto descriptors = parse(format);
    if (!descriptors) return {};
    std::string line;
    const Value* next = values.begin();
    for (const Descriptor& descriptor : *descriptors) {
        if (descriptor.kind == '\'') {
            line += descriptor.text;
        } else if (descriptor.kind == 'X') {
            line += ' ';
        } else {
            // Texts and blanks ahead of this descriptor are already in the line and stay there.
            if (next == values.end()) break;
            const Text field =
                std::visit([&](const auto& value) { return text(value, descriptor); }, *next++);
            if (!field) return {};
            line += *field;
        }
    }
    // The format isn't run through again for further values.
    if (next != values.end()) return {};
    return line;
}

}  // namespace editdescriptors
