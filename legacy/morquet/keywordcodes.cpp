/*
 * Turns the text of a keyword into a number by searching it for known names. The public functions
 * share one search and differ in the table they give it; it runs from the table's end, so where
 * several names occur, the order of the entries decides.
 */
#include "keywordcodes.h"

namespace {

struct Code {
    std::string_view part;
    int code;
};

/// The code of the last entry that occurs in the value; -1 when none does.
template <std::size_t count>
int lastOccurring(const Code (&codes)[count], std::string_view value) {
    // The test comes before the decrement, so i runs from count - 1 down to 0 without wrapping.
    // "FAST2" holds both FAST and FAST2; the later entry is met first and gives 5, not 4.
    for (std::size_t i = count; i-- > 0;)
        if (value.find(codes[i].part) != value.npos) return codes[i].code;
    return -1;
}

constexpr Code instruments[] = {{"KZH3", 5}, {"KZH2", 4}, {"WQJ2", 3}, {"WQJ1", 2}, {"WQJ0", 1}};
constexpr Code positionMethods[] = {{"FLF", 1}, {"POW2", 2}};
constexpr Code bitRates[] = {{"HIGH", 32}, {"MEDIUM", 16}, {"LOW", 1}, {"NA", 1024}};
// A name that holds another one stands behind it.
constexpr Code dataModes[] = {
    {"NA", 100},         {"PH", 1},         {"PH2", 2},         {"MPC", 3},
    {"MEMORY_CHECK", 4}, {"PCAL", 5},       {"FAINT", 1},       {"BRIGHT", 2},
    {"BRIGHT2", 3},      {"FAST", 4},       {"FAST2", 5},       {"FRAME", 6},
    {"HISTOGRAM", 7},    {"DARK_IMAGE", 8}, {"INTEGRATION", 9}, {"NONOBSERVATION", 10}};

}  // namespace

int morquet::instrumentCode(std::string_view instrume) {
    return lastOccurring(instruments, instrume);
}
int morquet::positionMethodCode(std::string_view posDet) {
    return lastOccurring(positionMethods, posDet);
}
int morquet::dataModeCode(std::string_view datamode) { return lastOccurring(dataModes, datamode); }
int morquet::bitRateCode(std::string_view bitRate) { return lastOccurring(bitRates, bitRate); }
