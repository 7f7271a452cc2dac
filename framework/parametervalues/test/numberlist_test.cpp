/*
 * Checks listStringsToDoubles with texts it must split and texts it must refuse, including what
 * the error message says.
 */
#include "numberlist.h"

#include <gmock/gmock.h>

using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::Property;
using testing::ThrowsMessage;

TEST(NumberList, TakesBlanksAndCommasAsSeparators) {
    const struct {
        const char* text;
        std::vector<double> values;
    } cases[] = {
        {"1, 2.5 3", {1, 2.5, 3}},
        {"1,,2", {1, 2}},
        {"\t-1e3\n.5 ,", {-1000, 0.5}},
        {"7", {7}},
        {"", {}},
        {" \t\n", {}},
    };
    for (const auto& [text, expected] : cases) {
        // The 99 must be gone afterwards, even for an empty text, which shows that old values are
        // replaced.
        std::vector<double> values{99};
        parametervalues::listStringsToDoubles(text, values);
        EXPECT_THAT(values, ElementsAreArray(expected)) << "'" << text << "'";
    }
}

TEST(NumberList, RefusesWhatIsNoNumber) {
    std::vector<double> values;
    // ",1" fails because just blanks are skipped before the first number, so its first token is
    // empty; "1 grid.fits" fails at its second token.
    for (const std::string text : {"1x", "1 grid.fits", ",1", "0x10", "1;2", "nan", "1e999"})
        EXPECT_THAT([&] { parametervalues::listStringsToDoubles(text, values); },
                    ThrowsMessage<std::runtime_error>(
                        HasSubstr("listStringsToDoubles() -> There was an error converting input "
                                  "parameter '" +
                                  text + "' to a list of real numbers.")))
            << text;
}
