/*
 * Tests how expand_item_list splits a text at commas, with its options to trim items, skip empty
 * ones and leave commas within parentheses alone. A helper copies the C array into a vector, which
 * the tests compare with the expected items.
 */
#include <cstdlib>
#include <gmock/gmock.h>

#include "zwutils.h"

using Items = std::vector<std::string>;

namespace {
Items expand(const char* text, int trim, int skipempty, int guard, int& status) {
    // Starts at -1 so that the call has to set it, to 0 after a failure as well; otherwise the
    // range below would end before it begins.
    int count = -1;
    char** items = expand_item_list(text, &count, ',', trim, skipempty, guard, &status);
    const Items result(items, items + count);
    std::free(items);
    return result;
}
}  // namespace

TEST(ItemList, SplitsAsAsked) {
    const struct {
        const char* text;
        int trim, skipempty, guard;
        Items items;
    } cases[] = {
        {"0.5, 1 ,2", 1, 1, 0, {"0.5", "1", "2"}},
        {"0.5, 1 ,2", 0, 1, 0, {"0.5", " 1 ", "2"}},
        {",a, ,b,", 1, 1, 0, {"a", "b"}},
        {",a, ,b,", 1, 0, 0, {"", "a", "", "b", ""}},
        {"", 1, 1, 0, {}},
        {"a.fits(1,2),b", 1, 1, 1, {"a.fits(1,2)", "b"}},
        {"a(1,2),b", 1, 1, 0, {"a(1", "2)", "b"}},
        {"f(g(1,2),3),b", 1, 1, 1, {"f(g(1,2),3)", "b"}},
    };
    for (const auto& [text, trim, skipempty, guard, items] : cases) {
        // A success must reset the status and not just leave it.
        int status = 99;
        EXPECT_EQ(expand(text, trim, skipempty, guard, status), items) << text;
        EXPECT_EQ(status, 0) << text;
    }
}

// Counting parentheses isn't enough: ")(" has one of each but closes before it opens.
TEST(ItemList, RefusesWhatItCannotSplit) {
    for (const char* text : {static_cast<const char*>(nullptr), "f(1,2", "1),2", ")("}) {
        int status = 0;
        EXPECT_EQ(expand(text, 1, 1, 1, status), Items{}) << (text ? text : "null");
        EXPECT_NE(status, 0) << (text ? text : "null");
    }
}
