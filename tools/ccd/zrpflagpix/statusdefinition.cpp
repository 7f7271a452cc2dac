/*
 * Builds a plain text table of the STATUS flags from a constant list of entries. The list mixes
 * rows for flags with titles of groups, and statusDefinition() walks it once from top to bottom,
 * so the order of the entries is the order of the text. The helpers pad the rows and draw rulers
 * of the same width.
 */
#include "statusdefinition.h"

#include <string_view>

#include "ccdstatus.h"

namespace zrpflagpixlib {
namespace {

// A row gives its first six columns to the flag number, which leaves 63 for the description.
constexpr int lineWidth = 69, numberWidth = 6;

struct Entry {
    int flag;  ///< 0 starts a group
    // The flag's meaning, or the title where a group starts. It views a string literal, which
    // lives as long as the program.
    std::string_view text;
};

// Nothing sorts this list, so a new flag has to be put into its group by hand. Numbers 37 to 48
// are also named as reserved in statusDefinition(), whose row must change when one of them gets a
// meaning here.
constexpr Entry entries[] = {
    {ccdstatus::selectedBadStatus, "All bad events set by 'bad_status' parameter"},
    {ccdstatus::calibrationSource, "Inside the calibration source region"},
    {0, "Out of area"},
    {ccdstatus::outOfCcd, "Out of CCD"},
    {ccdstatus::outOfWindow, "Out of window"},
    {ccdstatus::outOfArea, "Out of area discrimination"},
    {0, "Pixels"},
    {ccdstatus::chargeInjectionRow, "CI row"},
    {ccdstatus::badPixel, "Bad pixel from QUIRN"},
    {ccdstatus::badColumn, "Bad column from QUIRN"},
    {ccdstatus::hotPixel, "Hot pixel from pre-pipeline"},
    {ccdstatus::flickeringPixel, "Flickering pixel"},
    {0, "Boundaries"},
    {ccdstatus::ccdBoundary, "CCD boundary"},
    {ccdstatus::windowBoundary, "Window boundary"},
    {ccdstatus::segmentBoundary, "Segment boundary"},
    {ccdstatus::areaBoundary, "Area discrimination boundary"},
    {ccdstatus::badSurroundingPixel, "At least one 3x3 surrounding pixel has a bad status"},
    {0, "Neighbors"},
    {ccdstatus::chargeInjectionTrailing, "CI trailing row"},
    {ccdstatus::chargeInjectionPreceding, "CI preceding row"},
    {ccdstatus::restOfBadColumn, "Preceding/following of bad column"},
    {ccdstatus::nearBadPixel, "Neighbors of bad/hot pixel and bad column"},
    {ccdstatus::nearFlickeringPixel, "Neighbors of flickering pixel"},
    {ccdstatus::nearRestOfBadColumn, "Neighbors of preceding/following of bad column"},
    {ccdstatus::nearOuterBoundary, "Neighbors of CCD/window boundary"},
    {ccdstatus::nearSegmentBoundary, "Neighbors of segment boundary"},
    {0, "Others"},
    {ccdstatus::outerRingMissing, "(zrpphas) 3x3 info is present but 5x5 is absent"},
    {ccdstatus::innerBlockMissing, "(zrpphas) 3x3 is absent"},
    {ccdstatus::belowEventThreshold, "(vendask - general) PHAS[0] < event threshold"},
    {ccdstatus::videoTemperatureOutOfRange,
     "(vendask - vtevnodd) Video temperature is out of range"},
    {ccdstatus::videoTemperatureMissing,
     "(vendask - vtevnodd) Lack of video temp HK at time close to event"},
    {ccdstatus::negativeCorrection, "(vendask - chtrail/CTI) Correction value is negative"},
    {ccdstatus::nullCorrection, "(vendask - general) Null value by correction process"},
    {0, "Diagnostics"},
    {ccdstatus::firstTrailingRow, "1st trailing row of the CI rows"},
    {ccdstatus::firstPrecedingRow, "1st preceding row of the CI rows"},
    {ccdstatus::secondTrailingRow, "2nd trailing row of the CI rows"},
    {ccdstatus::secondPrecedingRow, "2nd preceding row of the CI rows"},
    {ccdstatus::thirdTrailingRow, "3rd trailing row of the CI rows"},
    {ccdstatus::thirdPrecedingRow, "3rd preceding row of the CI rows"},
};

// The check matters because resize() alone would cut a longer text. Such a text comes back whole
// and its row sticks out beyond the rulers.
std::string padded(std::string text, size_t width, char fill) {
    if (text.size() < width) text.resize(width, fill);
    return text;
}

// Flag 9 gives "9", five spaces and its meaning, then spaces up to column 69. The line break comes
// after the padding and doesn't count.
std::string line(const std::string& number, std::string_view text) {
    return padded(padded(number, numberWidth, ' ').append(text), lineWidth, ' ') + "\n";
}

std::string ruler(char fill) { return std::string(lineWidth, fill) + "\n"; }

}  // namespace

std::string statusDefinition() {
    std::string text = "STATUS column is defined as the following:\n";
    text += ruler('=') + line("flag", "description") + ruler('=');
    // STATUS flags count from 1, which leaves 0 free to tell a title from a flag. The title
    // "Pixels" becomes "------(Pixels)" and dashes up to column 69.
    for (const auto& [flag, meaning] : entries)
        text += flag ? line(std::to_string(flag), meaning)
                     : padded("------(" + std::string(meaning) + ")", lineWidth, '-') + "\n";
    return text + ruler('-') + padded("37-48  Reserved", lineWidth, ' ') + "\n" + ruler('=');
}

}  // namespace zrpflagpixlib
