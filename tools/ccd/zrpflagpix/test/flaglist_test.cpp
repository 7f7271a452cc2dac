/*
 * Tests the parsing of lists of flag numbers and ranges, such as 1:3,7, into a word of bits, and
 * the messages for text that names no flags.
 */
#include "flaglist.h"

#include <gmock/gmock.h>

using namespace zrpflagpixlib;
using testing::HasSubstr;
using testing::ThrowsMessage;

// Flag n is bit n - 1, so 1:3,7 gives 1 + 2 + 4 + 64 = 0x47. A repeated flag counts once, and a
// fraction is cut off.
TEST(NumberList, SelectsFlags) {
    const struct {
        const char* text;
        StatusWord word;
    } cases[] = {{"1:3,7", 0x47}, {"3,3", 0x4},        {" 3 , 3:3 ", 0x4},    {"2.7", 0x2},
                 {"", 0},         {"36", 0x800000000}, {"48", 0x800000000000}};
    for (const auto& [text, word] : cases)
        EXPECT_EQ(wordOfBits(parseNumberList(text)), word) << text;
}

// Both ends of a range have to be flags. An end too large for 32 bits must be refused too, with
// the range quoted as written.
TEST(NumberList, RefusesWhatIsNoFlag) {
    const struct {
        const char *text, *message;
    } cases[] = {
        {"x", "non-numeric value found: x"},
        {"2:y", "non-numeric value found: y"},
        {"5:3", "Invalid list string: for a-b intervals a must be less than b"},
        {"1:2:3", "FAIL"},
        {"0", "flags 1 to 48, not 0"},
        {"1:9999999999", "flags 1 to 48, not 1:9999999999"},
    };
    for (const auto& [text, message] : cases)
        EXPECT_THAT([&] { parseNumberList(text); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << text;
}
