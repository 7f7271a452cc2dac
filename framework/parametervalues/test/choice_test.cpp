/*
 * Checks choiceOf with a warning handler that gathers the messages in a string shared with the
 * test, so each case compares both the answer and the exact warning.
 */
#include "choice.h"

#include <gmock/gmock.h>

#include "vuq.h"

namespace {

std::string warnings;

}  // namespace

TEST(Choice, TellsWhatItTakesInPlaceOfAnUnknownOne) {
    vuq_msg_set_warn_handler([](int, const char* message) { warnings += message; });
    const struct {
        const char *value, *choice, *warning;
    } cases[] = {
        {"invert", "INVERT", ""},
        {" Yes ", "YES", ""},
        {"y", "YES", ""},
        {"N", "NO", ""},
        {"x", "NO", "annaber: 'x' is none of YES, NO, INVERT; taken as NO\n"},
        {"", "NO", "annaber: '' is none of YES, NO, INVERT; taken as NO\n"},
    };
    for (const auto& [value, choice, warning] : cases) {
        // Without this a case would also see the warnings of those before it.
        warnings.clear();
        EXPECT_EQ(parametervalues::choiceOf("annaber", value, {"YES", "NO", "INVERT"}, "NO"),
                  choice)
            << value;
        EXPECT_EQ(warnings, warning) << value;
    }
    vuq_msg_set_warn_handler(nullptr);
}
