/*
 * Pins down how parseColumnBounds reads a comma-separated text into tnull, tlmin and tlmax, and
 * which texts make it throw std::runtime_error.
 */
#include "columnbounds.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;
using zrpphaslib::parseColumnBounds;

// An empty item at the end keeps its default, as tlmax 32767 does for "1,2,", but an empty one
// before a later item counts as 0, as in "1,,3". A fourth item is ignored even when it is out of
// range.
TEST(ColumnBounds, TakesUpToThreeItems) {
    const struct {
        const char* text;
        int tnull, tlmin, tlmax;
    } cases[] = {
        {"", -32768, -32767, 32767},
        {"-999", -999, -32767, 32767},
        {"1,2,", 1, 2, 32767},
        {"1,,3", 1, 0, 3},
        {"1,2,3,99999", 1, 2, 3},
        {" +5, 6.0 ,1e3", 5, 6, 1000},
        {"32767,-32768,32767", 32767, -32768, 32767},
    };
    for (const auto& [text, tnull, tlmin, tlmax] : cases) {
        const auto bounds = parseColumnBounds(text);
        EXPECT_EQ(bounds.tnull, tnull) << text;
        EXPECT_EQ(bounds.tlmin, tlmin) << text;
        EXPECT_EQ(bounds.tlmax, tlmax) << text;
    }
}

TEST(ColumnBounds, RefusesWhatDoesNotFitTheColumns) {
    // The second text has two items out of range; the message is expected to name the first of
    // them.
    const struct {
        const char *text, *name;
    } cases[] = {
        {"32768", "TNULL"}, {"0,-32769,99999", "TLMIN"}, {"0,0,99999999999999999999", "TLMAX"}};
    for (const auto& [text, name] : cases)
        EXPECT_THAT([&] { parseColumnBounds(text); },
                    ThrowsMessage<std::runtime_error>(
                        HasSubstr(std::string(name) + " should be between -32768 and 32767")));
    // An item has to be a number to its end: 6x is refused although it begins with one.
    for (const char* text : {"DEFAULT", "1,6x", "nan"})
        EXPECT_THAT([&] { parseColumnBounds(text); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("parameter colbound: ")))
            << text;
}
