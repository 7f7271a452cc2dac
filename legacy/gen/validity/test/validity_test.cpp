/*
 * Checks the reading and comparing of validity expressions through the functions that Fortran can
 * call. valuesOf walks through an expression as a caller would, moving the position and then
 * reading the value there, and compare packs the answers about two expressions into a short text.
 * Tables of cases go through these helpers, with statuses mixed in where an expression is refused.
 * The last test covers whole sets and what is printed about them.
 */
#include "validity/validity.h"

#include <gmock/gmock.h>

using std::string;
using testing::HasSubstr;

namespace {

// low and high start at -1, which no case has as a value, so a text value shows that they were
// left alone.
struct Found {
    int type = 0;
    float low = -1, high = -1;
    string text;
    bool operator==(const Found&) const = default;
};
// GoogleTest finds this through the namespace of Found and uses it to show values that differ.
void PrintTo(const Found& found, std::ostream* out) {
    *out << found.type << ' ' << found.low << ' ' << found.high << ' ' << found.text;
}

int length(const string& text) { return static_cast<int>(text.size()); }

/// All values, and the status behind the last.
std::pair<std::vector<Found>, int> valuesOf(const string& expression) {
    // Position 0 asks for the first value. The walk ends with the status of cbdmp_, 2 when no
    // comma is left. A refusal by cbdgv_ gets 10 added, to tell the two apart: 11 is its status 1.
    std::vector<Found> all;
    int position = 0, status = 0;
    for (;;) {
        cbdmp_(expression.data(), &position, &status, length(expression));
        if (status != 0) return {all, status};
        Found found;
        int first = 0, last = 0;
        cbdgv_(expression.data(), &position, &found.type, &found.low, &found.high, &first, &last,
               &status, length(expression));
        if (status != 0) return {all, 10 + status};
        // first counts from 1 and last is included, so "0.5:10.0" at 8 to 15 is eight characters
        // from index 7.
        found.text = expression.substr(first - 1, last - first + 1);
        all.push_back(found);
    }
}

/// "pou" for same parameter, overlap and same unit, each "-" where it doesn't hold; or the status.
string compare(const string& first, const string& second) {
    int same = 0, overlap = 0, unit = 0, status = 0;
    cbdcom_(first.data(), second.data(), &same, &overlap, &unit, &status, length(first),
            length(second));
    if (status != 0) return std::to_string(status);
    return {same ? 'p' : '-', overlap ? 'o' : '-', unit ? 'u' : '-'};
}

}  // namespace

TEST(Validity, ValuesOfExpressions) {
    const struct {
        string expression;
        std::vector<Found> values;
        int status;
    } cases[] = {
        {"ENERGY(0.5:10.0)keV  ", {{2, 0.5, 10, "0.5:10.0"}}, 2},
        {"TEMP(-5--2,1.0E-3)", {{2, -5, -2, "-5--2"}, {3, 1e-3F, 1e-3F, "1.0E-3"}}, 2},
        {"DETNAM(\"A\",B,5X5)", {{1, -1, -1, "A"}, {1, -1, -1, "B"}, {1, -1, -1, "5X5"}}, 2},
        {"DETNAM(\"A)", {}, 11},
        {"DETNAM", {}, 1},
        {"P(" + string(78, '1') + ")", {}, 11},
    };
    // The long case has 81 characters. The last, its closing parenthesis, is cut off, so the
    // expression is refused although cbdmp_ finds a first value. DETNAM without a parenthesis
    // fails already in cbdmp_, with 1.
    for (const auto& [expression, values, status] : cases)
        EXPECT_EQ(valuesOf(expression), std::pair(values, status)) << expression;
    int count = 7, status = 0;
    cbdnv_("P(1,2,3)u", &count, &status, 9);
    EXPECT_EQ(std::pair(count, status), std::pair(3, 0));
    cbdnv_("P(1,2", &count, &status, 5);
    // The count is still that of the call before, as an expression that is refused doesn't touch
    // it.
    EXPECT_EQ(std::pair(count, status), std::pair(3, 1));
}

TEST(Validity, WrongTypesAreRefused) {
    int status = 0;
    float low = 7, high = 7;
    // The first character behind "P(", counted from 1.
    const int position = 3;
    cbdgr_("P(A)", &position, &low, &status, 4);
    EXPECT_EQ(status, 408);
    cbdgrg_("P(1)", &position, &low, &high, &status, 4);
    EXPECT_EQ(status, 2);
    const int outside = 90;
    cbdgr_("P(1)", &outside, &low, &status, 4);
    EXPECT_EQ(status, 1);
    // None of the three refused calls has written to low.
    EXPECT_EQ(low, 7);
}

TEST(Validity, Relations) {
    const struct {
        string relation;
        float value;
        int ofNumber, ofRange;  // P(5) and P(1:5)
    } cases[] = {{"eq", 5, 1, 1}, {"eq", 3, 0, 1}, {"ne", 5, 0, 0}, {"ne", 6, 1, 1},
                 {"gt", 5, 0, 0}, {"gt", 4, 1, 1}, {"ge", 5, 1, 1}, {"lt", 5, 0, 1},
                 {"lt", 1, 0, 0}, {"le", 1, 0, 1}, {"xx", 5, 0, 0}};
    for (const auto& [relation, value, ofNumber, ofRange] : cases) {
        int number = -1, range = -1, status = 0;
        // The text A comes first to show that it fits no number and doesn't stop the search, so
        // the answer is that of the 5.
        cbdcr_("P(A,5)", relation.data(), &value, &number, &status, 6, 2);
        cbdcr_("P(1:5)", relation.data(), &value, &range, &status, 6, 2);
        EXPECT_EQ(std::pair(number, range), std::pair(ofNumber, ofRange)) << relation << value;
    }
}

TEST(Validity, ExpressionsOverlap) {
    const struct {
        const char *first, *second, *result;
    } cases[] = {
        {"DETNAM(SI*)", "DETNAM(SI_0,SI_1)", "pou"},
        {"DETNAM(SI_0)", "DETNAM(SI*)", "p-u"},
        {"D(*AB)", "D(ABAB)", "p-u"},
        {"D(*B*)", "D(ABAB)", "pou"},
        {"ENERGY(2.0:5.0)keV", "ENERGY(4.0:9.0)", "po-"},
        {"ENERGY(2.0:5.0)", "ENERGY(6.0)", "p-u"},
        {"ENERGY(2:3)", "ENERGY(5:1)", "pou"},
        {"ENERGY(2.0:5.0)", "ENERGY(5.0)", "pou"},
        {"TEMP(3)", "TEMP(1:5)", "pou"},
        {"TEMP(0.1)", "TEMP(0.10000000001)", "pou"},
        {"TEMP(0.5:1.6)", "TEMP(1.6)", "pou"},
        {"TEMP(3)", "temp(3)", "-o-"},
        {"TEMP", "TEMP(3)", "1"},
        {"D(\"A)", "D(A)", "2"},
        {"D(A)", "D(\"A)", "4"},
        {"D(1:2)", "D(\"A)", "6"},
        {"D(1)", "D(\"A)", "8"},
    };
    // A "*" works only in the first expression. Ranges that share just an end overlap, and 5:1
    // still overlaps 2:3. 0.1 and 0.10000000001 are the same in single precision. Overlap is found
    // even between TEMP and temp, which are different parameters. The last rows give the status of
    // an open quote: 2 in the first expression, and 4, 6 or 8 in the second.
    for (const auto& [first, second, result] : cases)
        EXPECT_EQ(compare(first, second), result) << first << ' ' << second;
}

TEST(Validity, SetsConflictWhereAllSharedParametersOverlap) {
    // Padded to the field length of 8 that every expression has in these sets.
    const string none = "NONE    ";
    const struct {
        string first, second;  // two expressions each
        int conflict;
        std::pair<int, int> match;
    } cases[] = {
        {"A(1:5)  B(2)    ", "B(2)    A(3)    ", 1, {2, 1}},
        {"A(1:5)  B(2)    ", "B(3)    A(3)    ", 0, {2, 1}},
        {"A(1:5)  NONE    ", "B(3)    C(3)    ", 1, {-1, -1}},
        {"A(1:5)  NONE    ", "A(3)    A(4)    ", 0, {2, -1}},
        {none + none, "B       C(3)    ", 1, {-1, -1}},
        {"A(1:5)  NONE    ", none + none, 1, {-1, -1}},
    };
    // Above 4, so that the arrays are printed too.
    const int two = 2, chatter = 5;
    testing::internal::CaptureStdout();
    // In the first row both parameters are shared and overlap, 2 of 2, a conflict. In the second
    // B(2) and B(3) don't, 1 of 2. Without a shared parameter 0 of 0 is a conflict again. Two
    // matches for A(1:5) count as 1 of 2, and the later one is kept. In the fifth row B has no
    // parenthesis, but is never parsed because the first set is all "NONE".
    for (const auto& [first, second, conflict, match] : cases) {
        int found = -1, matches[2], overlaps[2], units[2], status = 0;
        cbdcma_(first.data(), &two, second.data(), &two, &chatter, &found, matches, overlaps, units,
                &status, 8, 8);
        EXPECT_EQ(found, conflict) << first << second;
        EXPECT_EQ(std::pair(matches[0], matches[1]), match) << first << second;
        EXPECT_EQ(status, 0);
    }
    const string output = testing::internal::GetCapturedStdout();
    EXPECT_THAT(output, HasSubstr("File Parameter A(3)\n value overlaps CIF parameter A(1:5)\n"));
    EXPECT_THAT(output, HasSubstr(" value DOES NOT overlap CIF B(2)\n"));
    EXPECT_THAT(output,
                HasSubstr(" All Boundary Values in the cif are \"NONE\"               for "));
    int found = -1, matches[2], overlaps[2], units[2], status = 0;
    // Here the A without a parenthesis is parsed. The status becomes 1 and found keeps its -1.
    cbdcma_("A       B(2)    ", &two, "B(2)    A(3)    ", &two, &chatter, &found, matches, overlaps,
            units, &status, 8, 8);
    EXPECT_EQ(std::pair(found, status), std::pair(-1, 1));
}
