/*
 * Compares written fields and read numbers with tables of expected results, picked where rounding,
 * a narrow field, a scale or blanks decide the outcome. Writing and reading are tested apart, and
 * an empty optional stands for a format or text that can't be used.
 */
#include "editdescriptors/editdescriptors.h"

#include <gmock/gmock.h>

#include <cmath>

using editdescriptors::readInteger, editdescriptors::readReal, editdescriptors::write;
using testing::Optional;

TEST(EditDescriptors, WriteReals) {
    // Among these, 9.9996 rounds up to three digits 100 and so gets a higher exponent, -0.125 is
    // an exact half and goes to the even digit, and 0.25 gives up its leading zero to fit three
    // columns. 1.5e-300 loses the letter of its exponent to the third digit.
    const struct {
        const char* format;
        double value;
        const char* text;
    } cases[] = {
        {"(1PE15.7)", 1.5, "  1.5000000E+00"},
        {"(1pe23.15)", -1.5e-300, " -1.500000000000000-300"},
        {"(E10.3)", 9.9996, " 0.100E+02"},
        {"(E9.3E3)", 0.5, ".500E+000"},
        {"(-1PE10.3)", 5, " 0.050E+02"},
        {"(D12.4)", 0, "  0.0000D+00"},
        {"(ES10.2)", 12345, "  1.23E+04"},
        {"(EN12.3)", 999999.9, "   1.000E+06"},
        {"(EN12.1)", 0.012, "    12.0E-03"},
        {"(EN12.1)", 9.96, "    10.0E+00"},
        {"(F8.2)", -0.125, "   -0.12"},
        {"(F3.2)", 0.25, ".25"},
        {"(F11.0)", 3e9, "3000000000."},
        {"(F5.1)", 12345, "*****"},
        {"(G12.4)", 0.09999999, "  0.1000    "},
        {"(G12.4)", 12345, "  0.1234E+05"},
        {"(G12.4)", 0, "   0.000    "},
        {"(G8.7)", 244.08, "********"},
        {"(1PG9.0)", 0.5, "   5.E-01"},
        {"(ES8.3)", 0, "********"},
        {"(-1PF10.2)", 0.95, "      0.09"},
        {"(F6.1)", -HUGE_VAL, "  -Inf"},
        {"(F9.1)", -HUGE_VAL, "-Infinity"},
        {"(F2.1)", NAN, "**"},
    };
    for (const auto& [format, value, text] : cases)
        EXPECT_THAT(write(format, {value}), Optional(std::string(text))) << format << ' ' << value;
}

TEST(EditDescriptors, WriteOtherValues) {
    // The sign stands in front of the zeros that fill -7 up to three digits, and 100 needs more
    // than two columns.
    EXPECT_EQ(write("(I5,I5.3,I2)", {42LL, -7LL, 100LL}), "   42 -007**");
    // -1 fits into 32 bits and is shown as such, with eight digits and not sixteen.
    EXPECT_EQ(write("(Z4,O4,Z8,B3)", {255LL, 8LL, -1LL, 5LL}), "  FF  10FFFFFFFF101");
    EXPECT_EQ(write("(A33,' ',A3,L2,2X,A)", {"text", "longer", true, "end"}),
              std::string(29, ' ') + "text lon T  end");
    EXPECT_EQ(write("('(',1PE8.1,',',E8.1,')')", {1.0, 20.0}), "( 1.0E+00, 2.0E+01)");
    // I3 finds no value, so the line ends there, but the text before it is still written.
    EXPECT_EQ(write("(2(I2,';'),'it''s',I3)", {1LL, 2LL}), " 1; 2;it's");
}

TEST(EditDescriptors, UnusableFormatsGiveNothing) {
    // "(A4)" and "(F8.2)" are sound formats that fail because they get an integer; the others
    // already fail while they are parsed.
    for (const char* format : {"", "I4", "(I4", "(I)", "(Q4)", "(F8)", "(I4))", "(%s)", "(A4)",
                               "(F8.2)", "(I999999999)", "(999(999(I4)))", "('x)", "(0I4)"})
        EXPECT_EQ(write(format, {1LL}), std::nullopt) << format;
    EXPECT_EQ(write("(I4)", {1.0}), std::nullopt);
    EXPECT_EQ(write("(I4)", {1LL, 2LL}), std::nullopt);
    // With scale 0 and no decimals, no digit would be left to show.
    EXPECT_EQ(write("(E8.0)", {1.0}), std::nullopt);
}

TEST(EditDescriptors, ReadNumbers) {
    // In "1.2345" just four characters are read, and the point in the text overrides the one
    // decimal of F4.1.
    const struct {
        const char *format, *text;
        std::optional<double> value;
    } cases[] = {
        {"(BN,f14.8)", "5", 5e-8},
        {"(BN,f14.8)", " 1 2.5 ", 12.5},
        {"(E23.0)", "51544.25D0", 51544.25},
        {"(F4.1)", "1.2345", 1.23},
        {"(BZ,F4.0)", " 1", 100},
        {"(F9.2)", "1.5-3", 0.0015},
        {"(2PF9.0)", "150", 1.5},
        {"(F9.2)", "", 0},
        {"(F9.2)", "1.2.3", {}},
        {"(F9.2)", "nan", {}},
        {"(F9.2)", "1e", {}},
        {"(F9.2)", "-", {}},
    };
    for (const auto& [format, text, value] : cases)
        EXPECT_EQ(readReal(format, text), value) << text;
    // The field is "1 2", whose blank is dropped.
    EXPECT_EQ(readInteger("( BN,I3 )", "1 234"), 12);
    EXPECT_EQ(readInteger("(I9)", "+-5"), std::nullopt);
    EXPECT_EQ(readInteger("(I9)", "-5"), -5);
    // Too large for an int.
    EXPECT_EQ(readInteger("(I11)", "3000000000"), std::nullopt);
    EXPECT_EQ(readInteger("(I9)", "1.5"), std::nullopt);
}
