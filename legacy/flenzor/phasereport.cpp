/*
 * Lays out the results of the chips as five lines of text, a heading and four quantities, and cuts
 * such lines for a FITS header. The formats make cells of 11 characters behind a label of 30, and
 * brokenForHistory relies on these widths to cut between columns, so a change of the formats must
 * also change labelWidth and columnWidth.
 */
#include "phasereport.h"

#include <algorithm>
#include <cstdio>

namespace flenzor {
namespace {

constexpr std::size_t longestLine = 255, labelWidth = 30, columnWidth = 11;

template <typename... Values>
std::string format(const char* form, Values... values) {
    char text[longestLine + 1];
    // snprintf cuts what doesn't fit and still ends the text with a null, so that a long chip name
    // can't overrun the buffer.
    std::snprintf(text, sizeof text, form, values...);
    return text;
}

double detectedPercent(const ChipResult& result) {
    // A chip without events gives 0 instead of a division by zero.
    if (result.counts == 0) return 0;
    return 100. * static_cast<double>(result.detected) / static_cast<double>(result.counts);
}

}  // namespace

std::vector<std::string> describeResults(const std::vector<ChipResult>& chips,
                                         const std::string& chipName, int firstChip) {
    std::vector<ChipResult> columns = chips;
    if (chips.size() > 1) {
        ChipResult total;
        for (const ChipResult& chip : chips) {
            total.pixels += chip.pixels;
            total.counts += chip.counts;
            total.detected += chip.detected;
        }
        columns.push_back(total);
    }
    std::vector<std::string> lines{
        format("%30s", ""), format("%30s", "Number of flickering pixels:"),
        format("%30s", "Number of counts:"), format("%30s", "Number of detected counts:"),
        format("%30s", "Rate of detected counts:")};
    for (std::size_t i = 0; i < columns.size(); ++i) {
        lines[0] += i < chips.size()
                        ? format("%8s%2i ", chipName.c_str(), firstChip + static_cast<int>(i))
                        : format("%10s ", "Total");
        lines[1] += format("%10lli ", columns[i].pixels);
        lines[2] += format("%10lli ", columns[i].counts);
        lines[3] += format("%10lli ", columns[i].detected);
        lines[4] += format("%10.5f ", detectedPercent(columns[i]));
    }
    for (std::string& line : lines) line.resize(std::min(line.size(), longestLine));
    return lines;
}

std::vector<std::string> brokenForHistory(const std::string& line) {
    constexpr std::size_t longestCard = 72;
    // (72 - 30) / 11 gives 3 whole columns, so the first piece has 30 + 3 * 11 = 63 characters.
    // The others have no label and hold 6 columns, 66 characters.
    constexpr std::size_t firstPiece =
        labelWidth + (longestCard - labelWidth) / columnWidth * columnWidth;
    constexpr std::size_t otherPieces = longestCard / columnWidth * columnWidth;
    std::vector<std::string> pieces{line.substr(0, firstPiece)};
    for (std::size_t place = firstPiece; place < line.size(); place += otherPieces)
        pieces.push_back(line.substr(place, otherPieces));
    return pieces;
}

}  // namespace flenzor
