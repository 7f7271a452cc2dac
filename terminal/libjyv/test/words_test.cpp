/*
 * Tests how command lines are split into words and how words become numbers, values of expressions
 * and ranges. Tables of inputs and results state the rules, including what is refused. Some calls
 * go through the Fortran entry points, to check how results are cut to the caller's room and which
 * arguments stay untouched.
 */
#include "libjyv/words.h"

#include <gmock/gmock.h>

#include "jyv.h"
#include "testing/commalocale.h"

using testing::ElementsAre;

namespace {

// Ends when the place reaches the end of the line, so a comma at the very end doesn't add an empty
// word.
std::vector<std::string> wordsOf(std::string_view line) {
    std::vector<std::string> words;
    for (std::size_t place = 0; place < line.size();) words.push_back(jyv::nextWord(line, place));
    return words;
}

}  // namespace

TEST(Words, AreSeparatedByBlanksAndSingleCommas) {
    // The first comma after plot ends that word, and the second one ends an empty word.
    EXPECT_THAT(wordsOf("fit  model ,plot,,x"), ElementsAre("fit", "model", "plot", "", "x"));
    EXPECT_THAT(wordsOf("  \"a, \"\"b\"\" c\" , d"), ElementsAre("a, \"b\" c", "d"));
    EXPECT_THAT(wordsOf("\"\"\"quoted\" \"open end"), ElementsAre("\"quoted", "open end"));
    // The second quote comes right after the opening one and isn't doubled, so it belongs to the
    // word, which ends at the third.
    EXPECT_THAT(wordsOf("\"\" x\" y"), ElementsAre("\" x", "y"));
}

TEST(Words, LongerThanTheCallersRoomAreConsumedWhole) {
    // 40 characters don't fit into 32; the place still moves past the whole word, so the second
    // call finds the next one.
    const std::string line = std::string(40, 'w') + " next";
    const int count = static_cast<int>(line.size());
    int place = 0, length = 0;
    char word[32];
    alf_(line.c_str(), &count, &place, word, &length, count, sizeof word);
    EXPECT_EQ(length, 32);
    alf_(line.c_str(), &count, &place, word, &length, count, sizeof word);
    EXPECT_EQ(std::string(word, length), "next");
}

TEST(Numbers, AreToldFromOtherWords) {
    for (const char* word : {"12", "5.", "-3", "1e5", "no", "NO"})
        EXPECT_TRUE(jyv::isNumber(word)) << word;
    for (const char* word : {"", ".", "1e", "x1", "nothing"})
        EXPECT_FALSE(jyv::isNumber(word)) << word;
}

TEST(Expressions, FollowTheirPrecedence) {
    // The decimal point has to work although the caller's locale writes a comma.
    const CommaLocale callersLocale;
    const struct {
        const char* text;
        double value;
    } cases[] = {
        {"2.5+3*4", 14.5},
        {"(2+3)*4", 20},
        {"2*(3+4)", 14},
        {"2^3^2", 64},
        {"1D3", 1000},
        {"2*-3", -6},
        {"2--3", 5},
        {"5 x", 5},
        {"1-2-3", -4},
        {"2*3^2+1", 19},
        {"((7))", 7},
        {"8/(1+(2-1))/2", 2},
        {"123456789", 123456789},
        {".5e1+", 5},
        {"1+2*3^(1+1)", 19},
        {"-(0-1)", NAN},
        {"(1", NAN},
        {"x", NAN},
        {"1e", NAN},
        {"", NAN},
        {"1+2*3^(4+5*6)", NAN},
    };
    // NAN stands for no value in the table, and the matcher takes two of them as equal.
    for (const auto& [text, value] : cases)
        EXPECT_THAT(jyv::evaluate(text).value_or(NAN), testing::NanSensitiveDoubleEq(value))
            << text;
    EXPECT_EQ(jyv::evaluate("no"), jyv::noValue);
}

TEST(Ranges, TakeMissingEndsFromTheDefaults) {
    const struct {
        std::string text;
        int first, last, status;
    } cases[] = {
        {"3..7", 3, 7, 0},
        {"..7", 10, 7, 0},
        {"3..", 3, 20, 0},
        {"2.9", 2, 2, 0},
        {"123456789", 123456789, 123456789, 0},
        {"x..7", 0, 7, 1},
        {"3000000000", 0, 0, 1},
        {"..", 10, 20, 9},
    };
    for (const auto& [text, first, last, status] : cases) {
        const int length = static_cast<int>(text.size()), from = 10, to = 20;
        // The status starts at 9, which shows that ".." leaves it alone.
        int begin = 0, end = 0, found = 9;
        irange_(text.c_str(), &length, &from, &to, &begin, &end, &found, length);
        EXPECT_THAT((std::vector{begin, end, found}), ElementsAre(first, last, status)) << text;
    }
}
