/*
 * Checks how texts are trimmed, compared and searched and how numbers are written, with cases at
 * the edges: nothing but blanks, empty texts, different lengths, a byte outside ASCII.
 */
#include "text/text.h"

#include <gtest/gtest.h>

#include "text/numbers.h"

TEST(Text, IsTrimmedAtBothEndsOnly) {
    EXPECT_EQ(text::trimmed(" \ta b\r\n"), "a b");
    EXPECT_EQ(text::trimmed("ab"), "ab");
    EXPECT_EQ(text::trimmed(" \t "), "");
    EXPECT_EQ(text::trimmed(""), "");
}

TEST(Text, IsComparedWithoutRegardToCase) {
    EXPECT_TRUE(text::isEqualNoCase("Angstrom", "ANGSTROM"));
    EXPECT_FALSE(text::isEqualNoCase("NC", "NCx"));
    EXPECT_TRUE(text::isNone("None"));
    // The whole value is compared, untrimmed: a blank or more letters behind it make it another
    // word.
    for (const char* other : {"", "-", "NONE ", "NONESUCH"}) EXPECT_FALSE(text::isNone(other));
}

TEST(Text, GetsCapitals) { EXPECT_EQ(text::upperCase("ra_Obj [m] \xe9"), "RA_OBJ [M] \xe9"); }

TEST(Text, IsFoundWithoutRegardToCase) {
    EXPECT_EQ(text::findNoCase("A.eq.1", ".EQ."), 1u);
    EXPECT_EQ(text::findNoCase("A=1", ".eq."), std::string_view::npos);
    EXPECT_EQ(text::findNoCase("A", ""), 0u);
}

TEST(Text, TellsNumbersInShort) {
    EXPECT_EQ(text::shortest(0.1F), "0.1");
    // Rounding leaves this sum a little above 0.3, which takes 17 digits to tell; 15 digits hide
    // it.
    EXPECT_EQ(text::shortest(0.1 + 0.2), "0.30000000000000004");
    EXPECT_EQ(text::precise(0.1 + 0.2), "0.3");
    EXPECT_EQ(text::precise(1e-5), "1e-05");
    EXPECT_EQ(text::precise(123456789.012345), "123456789.012345");
}
