/*
 * Checks the stream class by itself, without setup() or a log file. Text written to the root
 * stream passes to a child, which compares the message's level with the chatter limit, and from
 * there into a string that the tests read. The fixture sets the limit to 2.
 */
#include <gmock/gmock.h>

#include <iomanip>
#include <sstream>

#include "qorlog.h"

namespace {

/// A stream over a child that obeys the chatter setting and writes into a text.
struct Tree : testing::Test {
    Tree() {
        qorlog::SetMaximumChatter(2);
        root.connect(child);
        child.connect(target);
    }

    qorlog::OStream root{false}, child{true};
    std::ostringstream target;
};

// Libraries write while they load, before anything is set up.
const bool passesWhileLoading = qorlog::OStream(true).setChatLevel(99).active();

// The value was computed during static initialisation; testing it here turns a wrong one into an
// ordinary failure.
TEST(OStream, PassesEveryLevelBeforeSetUp) { EXPECT_TRUE(passesWhileLoading); }

// writeFormatted() takes a va_list, which needs a variadic function to make it.
int format(qorlog::OStream& stream, const char* text, ...) {
    std::va_list arguments;
    va_start(arguments, text);
    const int length = stream.writeFormatted(text, arguments);
    va_end(arguments);
    return length;
}

TEST_F(Tree, EachMessageDecidesAnewWhetherAChildWrites) {
    // The 3 is dropped at limit 2, and the 2 after it must pass again: a refused message doesn't
    // silence the child.
    for (unsigned level : {1, 3, 2}) root.setChatLevel(level) << level;
    EXPECT_EQ(target.str(), "12");
}

TEST_F(Tree, WritesOnceHoweverOftenAStreamIsConnected) {
    root.connect(child);
    // Connecting a stream to itself must have no effect, or a message would go round in circles.
    root.connect(root);
    child.connect(target);
    root << "once" << std::endl;
    EXPECT_EQ(target.str(), "once\n");
    root.disconnect(child);
    root << "never";
    EXPECT_EQ(target.str(), "once\n");
}

TEST_F(Tree, GoesOnAfterANullText) {
    const char* constant = nullptr;
    char* variable = nullptr;
    const unsigned char* bytes = nullptr;
    root << constant << variable << bytes << "next";
    EXPECT_EQ(target.str(), "next");
}

TEST_F(Tree, CutsFormattedTextButTellsItsLength) {
    // The number is padded to 5000 characters, of which 4095 blanks are written; the 7 at the end
    // is cut off.
    EXPECT_EQ(format(root, "%5000d", 7), 5000);
    EXPECT_EQ(target.str(), std::string(4095, ' '));
    // A message above the limit writes nothing but still reports its 6 characters.
    EXPECT_EQ(format(root.setChatLevel(3), "%s", "hidden"), 6);
    EXPECT_EQ(target.str().size(), 4095);
}

TEST_F(Tree, FormatsStayForLaterMessages) {
    EXPECT_EQ(root.precision(3), 6);
    EXPECT_EQ(root.precision(), 3);
    EXPECT_EQ(root.fill('*'), ' ');
    root.setf(std::ios::hex, std::ios::basefield);
    // Precision 3 gives 1.23; 255 in hexadecimal is "ff", filled with two stars to the width of 4,
    // which holds for that one value.
    root << 1.23456 << " " << std::setw(4) << 255 << std::dec << " " << 255;
    EXPECT_EQ(target.str(), "1.23 **ff 255");
}

TEST(OStream, IsHarmlessWithoutTargets) {
    qorlog::OStream stream(false);
    stream << "lost" << std::endl;
    EXPECT_EQ(stream.precision(5), 0);
    EXPECT_EQ(stream.fill(), '\0');
}

}  // namespace
