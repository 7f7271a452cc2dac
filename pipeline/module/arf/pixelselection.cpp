/*
 * Converts a selection of calorimeter pixels between the text users write, an array of flags and a
 * picture. parsePixels is lenient and takes whatever isn't a digit as a separator; pixelText
 * writes the flags back in a normal form, with neighbours joined to ranges.
 */
#include "pixelselection.h"

#include <algorithm>
#include <cctype>

using arf::PixelFlags;

namespace {

constexpr int pixels = 32, none = -1, outside = 2;

constexpr int layout[6][6] = {{none, 13, 15, 6, 4, none}, {11, 12, 14, 5, 3, none},
                              {9, 10, 8, 7, 1, 0},        {16, 17, 23, 24, 26, 25},
                              {18, 19, 21, 30, 28, 27},   {none, 20, 22, 31, 29, none}};

/// Reads on behind the digits. All numbers beyond the pixels are the same.
int readNumber(const std::string& text, std::size_t& place) {
    int number = 0;
    // The cap keeps long digit strings from overflowing. Once at 999 the number stays there, far
    // above the last pixel.
    for (; place < text.size() && std::isdigit(static_cast<unsigned char>(text[place])); ++place)
        number = std::min(number * 10 + (text[place] - '0'), 999);
    return number;
}

void select(PixelFlags& selected, int from, int to) {
    // Only the upper end is cut to the array: 30-999 selects 30 and 31, while 40-50 selects
    // nothing.
    for (int pixel = from; pixel <= std::min(to, pixels - 1); ++pixel) selected[pixel] = 1;
}

}  // namespace

PixelFlags arf::parsePixels(const std::string& text) {
    PixelFlags selected{};
    // No number read exceeds 999, so a hyphen before the first number can't open a range, and "-4"
    // selects just 4.
    int previous = 999;
    bool isRange = false;
    for (std::size_t place = 0; place < text.size();) {
        if (!std::isdigit(static_cast<unsigned char>(text[place]))) {
            // The hyphen is remembered across other separators until the next number, so "3 - 5"
            // is a range too.
            isRange = isRange || text[place] == '-';
            ++place;
            continue;
        }
        const int number = readNumber(text, place);
        // In "5-3", 5 was selected when it was read, and 3 is now added alone. In "1-3-5" each
        // number continues from the one before, which selects 1 to 5.
        select(selected, isRange && number > previous ? previous : number, number);
        previous = number;
        isRange = false;
    }
    return selected;
}

std::string arf::pixelText(const PixelFlags& selected) {
    std::string text;
    for (int first = 0; first < pixels; ++first) {
        if (selected[first] == 0) continue;
        int last = first;
        while (last + 1 < pixels && selected[last + 1] != 0) ++last;
        if (!text.empty()) text += ",";
        text += std::to_string(first);
        if (last > first) text += "-" + std::to_string(last);
        // The pixel after last is known to be unselected or beyond the array, so the loop's own
        // step may skip it.
        first = last;
    }
    return text;
}

std::vector<std::string> arf::pixelPicture(const PixelFlags& selected) {
    std::vector<std::string> rows;
    for (const auto& cells : layout) {
        std::string& row = rows.emplace_back();
        for (const int pixel : cells)
            row += pixel == none ? "  " : selected[pixel] != 0 ? " o" : " x";
    }
    rows[0] += selected[outside] != 0 ? "    (o)" : "    (x)";
    return rows;
}
