#include "qestra.h"

#include <gmock/gmock.h>

#include <string>

namespace {
std::string written;
}

#pragma GCC visibility push(default)
extern "C" void cxwrite(const char* text, int level) {
    written += std::to_string(level) + " " + text + "\n";
}
#pragma GCC visibility pop

TEST(AstMessages, GoToTheTerminalAtTheirLevel) {
    astPutErr_(1, "no frame");
    setastchat(2);
    astPutErr_(0, "no axis");
    EXPECT_EQ(written, "10 no frame\n2 no axis\n");
    EXPECT_EQ(getastchat(), 2);
}
