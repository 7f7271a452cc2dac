/*
 * Tests how boundaries such as ENERGY(0.5:10.0)keV are parsed and compared with conditions such as
 * ENERGY.eq.10. The first test sends pairs of expressions through both parsers and areMet, the
 * second looks at the parsed values and their places in the text, and the third expects
 * std::runtime_error for malformed expressions.
 */
#include "boundary.h"

#include <gmock/gmock.h>

// A range includes its upper end, so 10 meets 0.5:10.0 and 10.1 doesn't. Case matters in values
// but not in names: si_0 misses SI_0, while datamode is still held against DATAMODE and fails with
// WINDOW2.
TEST(Boundary, AdmitsWhatTheExpressionsSay) {
    const struct {
        const char *boundaries, *conditions;
        bool met;
    } cases[] = {
        {"ENERGY(0.5:10.0)keV", "ENERGY.eq.10", true},
        {"ENERGY(0.5-10.0)keV", "ENERGY.eq.10.1", false},
        {"ENERGY(1.0E-3:2)keV", "ENERGY.eq.0.01", true},
        {"TEMP(-5--2)", "TEMP.eq.-3", true},
        {"TEMP(1.0D-1 - +2)", "TEMP.eq.1", true},
        {"TEMP(1.0D1)", "TEMP.eq.10", true},
        {"PIXEL(1,4:6)", "PIXEL.eq.5", true},
        {"PIXEL(1,4:6)", "PIXEL.eq.2", false},
        {"DETNAM(SI_0,\"SI 1\")", "DETNAM.EQ.SI 1", true},
        {"DETNAM(SI*)", "DETNAM.eq.SI_1", true},
        {"DETNAM(*1)", "DETNAM.eq.SI_1", true},
        {"DETNAM(*_*)", "DETNAM.eq.SI_1", true},
        {"DETNAM(SI)", "DETNAM.eq.SI_1", false},
        {"DETNAM(SI_0)", "DETNAM.eq.si_0", false},
        {"CISTATUS(0)", "CISTATUS.eq.A", false},
        {"TEMP(:5)", "TEMP.eq.5", false},  // a text
        {"FILTER(NAN)", "FILTER.eq.NAN", true},
        {"DATAMODE(WINDOW1);CISTATUS(0)", "DATAMODE.eq.WINDOW1.and.CISTATUS.eq.0", true},
        {"DATAMODE(WINDOW1);CISTATUS(0)", "DATAMODE.eq.WINDOW1.and.CISTATUS.eq.1", false},
        {"DATAMODE(WINDOW1);CISTATUS(0)", "datamode.eq.WINDOW2", false},
        {"DATAMODE(WINDOW1)", "CISTATUS.eq.1", true},  // valid for any CISTATUS
        {"DATAMODE(WINDOW1)", "-", true},
        {"NONE", "CISTATUS.eq.1", true},
    };
    for (const auto& [boundaries, conditions, met] : cases)
        EXPECT_EQ(boundary::areMet(boundary::parseConditions(conditions),
                                   boundary::parseBoundaries(boundaries)),
                  met)
            << boundaries << " for " << conditions;
}

TEST(Boundary, TellsWhatItsValuesAreAndWhereTheyStand) {
    using Range = std::pair<double, double>;
    // The empty place between two commas is a value of its own, and -5--2 is the range from -5 to
    // -2.
    const std::string text = "DETNAM(\"A B\", 5X5,,1.0E-3,-5--2) keV ;TEMP(3)";
    const auto boundaries = boundary::parseBoundaries(text);
    ASSERT_EQ(boundaries.size(), 2u);
    EXPECT_EQ(boundaries[0].units, "keV");
    EXPECT_EQ(boundaries[1].units, "");
    const struct {
        decltype(boundary::Value::content) content;
        const char* place;
    } expected[] = {
        {"A B", "A B"}, {"5X5", "5X5"}, {"", ""}, {0.001, "1.0E-3"}, {Range(-5, -2), "-5--2"}};
    ASSERT_EQ(boundaries[0].values.size(), std::size(expected));
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        // The places are offsets into the whole expression, with end just behind the value and
        // quotes left out.
        const auto& [content, begin, end] = boundaries[0].values[i];
        EXPECT_EQ(content, expected[i].content) << i;
        EXPECT_EQ(text.substr(begin, end - begin), expected[i].place) << i;
    }
    // Searching from TEMP onwards passes over the 3 in 1.0E-3.
    EXPECT_EQ(boundaries[1].values[0].begin, text.find('3', text.find("TEMP")));
}

TEST(Boundary, RefusesMalformedExpressions) {
    EXPECT_THROW(boundary::parseBoundaries("ENERGY(0.5:10"), std::runtime_error);
    EXPECT_THROW(boundary::parseBoundaries("ENERGY"), std::runtime_error);
    EXPECT_THROW(boundary::parseConditions("ENERGY=5"), std::runtime_error);
    EXPECT_THROW(boundary::parseConditions("ENERGY.eq.5.and."), std::runtime_error);
}
