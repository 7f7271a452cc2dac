/*
 * Reads one number from a text whose format must come down to a single descriptor of a suitable
 * kind. fieldOf cuts the text to the field's width and settles its blanks; the readers then work
 * out sign, exponent and implied decimals. The conversion itself must use up all characters, or
 * there is no result.
 */
#include <algorithm>
#include <charconv>
#include <cmath>

#include "editdescriptors.h"
#include "format.h"

namespace editdescriptors {
namespace {

struct Field {
    std::string text;
    Descriptor format;
};

/// Without blanks, or with zeros for those behind the first character.
std::optional<Field> fieldOf(std::string_view format, std::string_view text,
                             std::string_view kinds) {
    const auto descriptors = parse(format);
    if (!descriptors || descriptors->size() != 1) return {};
    Field field{std::string(text), descriptors->front()};
    if (kinds.find(field.format.kind) == kinds.npos) return {};
    // Cuts a longer text and pads a shorter one, and the padding counts under BZ: " 1" in F4.0
    // ends up as "100".
    if (field.format.width > 0) field.text.resize(field.format.width, ' ');
    // In a blank field nothing is found and everything is erased, so it stays empty under BZ too.
    field.text.erase(0, field.text.find_first_not_of(' '));
    if (field.format.blanksAreZeros)
        for (char& letter : field.text) letter = letter == ' ' ? '0' : letter;
    std::erase(field.text, ' ');
    return field;
}

template <typename Number>
std::optional<Number> toNumber(std::string_view text) {
    // from_chars takes no plus sign. "+-5" keeps its plus so that it fails and isn't read as -5.
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

}  // namespace

std::optional<double> readReal(std::string_view format, std::string_view text) {
    const auto field = fieldOf(format, text, "FENSDG");
    if (!field) return {};
    if (field->text.empty()) return 0;
    // The exponent may begin with a letter, or with its sign alone.
    const std::string& whole = field->text;
    // Starts at the second character, since a sign in front belongs to the mantissa. "1.5-3"
    // splits into "1.5" and "-3".
    const std::size_t mark = std::min(whole.find_first_of("eEdDqQ+-", 1), whole.size());
    std::string mantissa = whole.substr(0, mark);
    // from_chars would accept "nan" and "inf".
    if (mantissa.find_first_not_of("+-.0123456789") != mantissa.npos) return {};
    // The scale holds just for numbers without an exponent: "150" under 2PF9.0 is 150e-2, or 1.5.
    int exponent = -field->format.scale;
    if (mark < whole.size()) {
        const bool isLetter = whole[mark] != '+' && whole[mark] != '-';
        const auto given = toNumber<int>(std::string_view(whole).substr(mark + isLetter));
        constexpr int largest = 9999;
        if (!given || std::abs(*given) > largest) return {};
        exponent = *given;
    }
    if (mantissa.find('.') == mantissa.npos) exponent -= std::max(field->format.digits, 0);
    return toNumber<double>(mantissa + 'e' + std::to_string(exponent));
}

std::optional<int> readInteger(std::string_view format, std::string_view text) {
    const auto field = fieldOf(format, text, "IG");
    if (!field) return {};
    return field->text.empty() ? 0 : toNumber<int>(field->text);
}

}  // namespace editdescriptors
