/*
 * Turns the user's text of flag numbers into bits and these into a status word. Commas are split
 * first, then each item at its colon: "1:3,7" gives the bits 0, 1, 2 and 6, and the word 71.
 */
#include "flaglist.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "qorgen.h"

using qorlog::fail;

namespace zrpflagpixlib {
namespace {

std::vector<std::string> split(const std::string& text, char separator) {
    int status = 0;
    const std::vector<std::string> items = zwutils::itemsOf(text, separator, status);
    if (status) fail("failure in expand_item_list call: status = " + std::to_string(status));
    return items;
}

// A number too large for long long comes back as the largest one, which the range check of
// parseNumberList then rejects.
long long toNumber(const std::string& text) {
    if (!qorgen::isNumber(text)) fail("non-numeric value found: " + text);
    return std::strtoll(text.c_str(), nullptr, 10);
}

}  // namespace

std::vector<int> parseNumberList(const std::string& text) {
    std::vector<int> bits;
    for (const std::string& item : split(text, ',')) {
        const std::vector<std::string> ends = split(item, ':');
        if (ends.size() != 1 && ends.size() != 2) fail("FAIL");
        // A single number is both front and back, so "7" is read as the range 7 to 7.
        const long long low = toNumber(ends.front()), high = toNumber(ends.back());
        if (high < low) fail("Invalid list string: for a-b intervals a must be less than b");
        if (low < 1 || high > ccdstatus::flagCount) fail("STATUS has flags 1 to 48, not " + item);
        for (long long flag = low; flag <= high; ++flag) bits.push_back(static_cast<int>(flag - 1));
    }
    return bits;
}

StatusWord wordOfBits(const std::vector<int>& bits) {
    StatusWord word = 0;
    // The 1 must be a long long, as bits go up to 47. Repeated bits do no harm, and an empty list
    // gives 0, which selects no pixel.
    for (int bit : bits) word |= 1LL << bit;
    return word;
}

}  // namespace zrpflagpixlib
