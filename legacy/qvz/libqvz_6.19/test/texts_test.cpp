/*
 * Checks the library's helpers for texts and numbers: parsing angles and element ranges, finding
 * and sorting texts, writing numbers, random noise, splines, day numbers and printed summaries.
 * Most tests run a table of cases through one function called the Fortran way, with lengths of
 * texts at the end of the arguments. Where a function prints its result, the output is captured
 * and searched for the expected lines. The tests share no state with each other through fixtures;
 * each makes its own buffers.
 */
#include "texts.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>

#include "inputchecks.h"
#include "numerics.h"
#include "padded.h"
#include "summaries.h"
#include "testing/captured.h"
#include "testing/commalocale.h"
#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::HasSubstr;

// Parts after the first count as minutes and seconds: 12 30 36 is 12 + 30/60 + 36/3600 = 12.51. In
// mode 1 such a text is in hours and is multiplied by 15, giving 187.65, while a plain 12.5 stays
// as it is. The sign holds for the whole angle, even with "-0". D works as an exponent like E. A
// wrong text keeps what was read before the fault: 12 for "12:30", and the caller's own -1 where
// nothing was read.
TEST(Angles, AreDecimalOrHaveMinutes) {
    const struct {
        std::string text;
        int mode;
        double degrees;
        int isWrong;
    } cases[] = {{"12.5", 1, 12.5, 0},
                 {"12 30 36", 0, 12.51, 0},
                 {"12 30 36", 1, 187.65, 0},
                 {"-0 30  ", 0, -0.5, 0},
                 {"  +10", 0, 10, 0},
                 {"12.", 0, 12, 0},
                 {"12:30", 0, 12, 1},
                 {"1.5E2", 0, 150, 0},
                 {"15d-1", 0, 1.5, 0},
                 {"12 30.5", 0, 12.508333333333333, 0},
                 {"1 2 3.25", 0, 1.0342361111111112, 0},
                 {std::string(4, '\0'), 0, -1, 1}};
    for (const auto& [text, mode, degrees, isWrong] : cases) {
        double found = -1;
        int wrong = 0;
        parsedeg_(text.data(), &found, &mode, &wrong, static_cast<int>(text.size()));
        EXPECT_NEAR(found, degrees, 1e-12) << text;
        EXPECT_EQ(wrong, isWrong) << text;
    }
}

namespace {

/// One text for each dimension, such as "1-10:2".
std::string parse(const std::string& text, const std::vector<int>& sizes, int* status) {
    const int dimensions = static_cast<int>(sizes.size());
    // Each dimension owns 15 slots, one dimension behind the other, so range i of dimension d is
    // at 15 * d + i.
    std::vector<int> counts(dimensions), firsts(15 * dimensions), lasts = firsts, steps = firsts;
    qvzcolparse_(text.c_str(), &dimensions, sizes.data(), counts.data(), firsts.data(),
                 lasts.data(), steps.data(), status, static_cast<int>(text.size()));
    std::string found;
    for (int d = 0; d < dimensions; ++d) {
        for (int i = 15 * d; i < 15 * d + counts[d]; ++i)
            found += std::to_string(firsts[i]) + "-" + std::to_string(lasts[i]) + ":" +
                     std::to_string(steps[i]) + " ";
        found += ";";
    }
    return found;
}

}  // namespace

// A colon between two numbers makes a range, and a step follows as the last part, as in 1:10:2 or
// 5-9:2. An asterisk, a lone "-" or an empty text takes the whole dimension, starting at 0.
TEST(Elements, AreChosenInEachDimension) {
    const struct {
        std::string text;
        std::vector<int> sizes;
        std::string elements;
    } cases[] = {
        {"", {64, 4}, "0-64:1 ;0-4:1 ;"},
        {"[5]", {64}, "5-5:1 ;"},
        {"[1:10:2,20-30;*]", {64, 4}, "1-10:2 20-30:1 ;0-4:1 ;"},
        {"(-10,50-,-)", {64}, "0-10:1 50-64:1 0-64:1 ;"},
        {"60:99,70,3*,*:4,5-9:2,7-:3", {64}, "60-64:1 70-64:1 0-64:1 0-64:4 5-9:2 7-64:3 ;"}};
    for (const auto& [text, sizes, elements] : cases) {
        int status = 0;
        EXPECT_EQ(parse(text, sizes, &status), elements) << text;
        EXPECT_EQ(status, 0) << text;
    }
    // Status 10 is a text that can't be read, 11 more than the 15 ranges that fit, 12 a number of
    // dimensions that doesn't match, be it too large or too small. An open end is allowed after
    // "-" but not after ":".
    const struct {
        std::string text;
        std::vector<int> sizes;
        int status;
        std::string message;
    } wrong[] = {{"[a:5]", {64}, 10, "Error parsing requested subset [a:5]"},
                 {"[5:]", {64}, 10, "Error parsing requested subset [5:]"},
                 {"1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1", {64}, 11, "Too many ranges requested1,1"},
                 {"[1;2]", {64}, 12, "Too many dimensions requested"},
                 {"[1]", {64, 4}, 12, "Incorrect number of dimensions specified[1]"}};
    for (const auto& [text, sizes, status, message] : wrong) {
        int found = 0;
        EXPECT_THAT(errorsOf([&] { parse(text, sizes, &found); }), HasSubstr(message));
        EXPECT_EQ(found, status);
    }
}

// A quoted name with "!" is replaced by the value of that keyword in the current HDU. Other texts,
// and names that the header lacks, stay unchanged with their quotes.
TEST(Texts, TakeTheirValuesFromHeaders) {
    const ScratchFolder folder;
    writeFits(folder / "in", {FitsTable("X", {{"A", "1D"}}).key("OBJECT", "CRAB")});
    const FitsUnit unit(folder / "in" + "[1]");
    const std::pair<std::string, std::string> cases[] = {
        {"\"!OBJECT\"", "CRAB"}, {"3.5", "3.5"}, {"\"!NONE\"", "\"!NONE\""}};
    for (const auto& [text, value] : cases) {
        Padded found(text, 20);
        outputOf([&] { parsemacro_(&unit.number, found.data(), found.size()); });
        EXPECT_EQ(found.trimmed(), value);
    }
}

// The search starts at the keyword, so C skips the brackets of D. A doubled opening delimiter
// isn't part of the result. The count is 4 for both texts of five characters, and 0 if the keyword
// is missing.
TEST(Texts, AreFoundBetweenDelimiters) {
    const std::string text = "D[0~4] & C[5~255] & E[[1~300]";
    const std::pair<std::string, std::string> cases[] = {{"C", "5~255"}, {"E", "1~300"}, {"X", ""}};
    for (const auto& [keyword, between] : cases) {
        Padded found("", 20);
        int count = -1, isFound = -1;
        scnstrforint_(text.c_str(), keyword.c_str(), "[", "]", found.data(), &count, &isFound,
                      static_cast<int>(text.size()), 1, 1, 1, found.size());
        EXPECT_EQ(found.trimmed(), between);
        EXPECT_EQ(count, between.empty() ? 0 : 4);
        EXPECT_EQ(isFound, !between.empty());
    }
}

// Entries move along with their keys. Those with equal keys come out in reverse here: a1 stood
// before a2 and ends behind it.
TEST(Texts, AreSortedByKeys) {
    PaddedArray entries({"c", "a1", "a2"}, 80);
    int keys[] = {3000, 1, 1};
    const int count = 3;
    sortit_(entries.data(), keys, &count, 80);
    EXPECT_THAT(keys, ElementsAre(1, 1, 3000));
    EXPECT_EQ(entries.at(0) + entries.at(1) + entries.at(2), "a2a1c");
}

TEST(Numbers, BecomeTexts) {
    Padded line("", 80), digits("xxxxx", 12);
    const double value = 12.5;
    // Alive until the end of the test, so the numbers below must be written with a point whatever
    // locale the caller has set.
    const CommaLocale callersLocale;
    // A Fortran function that returns a text gets the buffer and its length first; the 7 at the
    // end is the length of "RATE = ".
    comnum_(line.data(), 80, "RATE = ", &value, 7);
    EXPECT_EQ(line.trimmed(), "RATE = 1.25000E+01");
    const int number = -42;
    int length = 0, isWrong = 0, start = 0, end = 0;
    cint2char_(&number, digits.data(), &length, &isWrong, digits.size());
    // Only the three characters of the number are written; the rest of the caller's text isn't
    // blanked.
    EXPECT_EQ(digits.trimmed(), "-42xx");
    EXPECT_EQ(length, 3);
    const std::string path = "/data/obs/file.fits";
    grab_name_(path.c_str(), &start, &end, static_cast<int>(path.size()));
    // Positions count from 1 and include the last character: the name follows the slash at 10 and
    // ends with the path at 19.
    EXPECT_EQ(std::pair(start, end), std::pair(11, 19));
}

// The seed is passed by address and carried from draw to draw, so the sequence is the same in each
// run.
TEST(Noise, FollowsItsDistribution) {
    int seed = -5;
    const auto meanOf = [&](float mean) {
        double sum = 0;
        for (int i = 0; i < 4000; ++i) sum += poiss_(&mean, &seed);
        return sum / 4000;
    };
    // The mean of 4000 draws scatters by sqrt(3 / 4000) = 0.03 here and sqrt(100 / 4000) = 0.16
    // below, so both tolerances leave about five times that.
    EXPECT_NEAR(meanOf(3), 3, 0.15);
    EXPECT_NEAR(meanOf(100), 99.5, 0.8) << "the decimals are cut off";
    // Without a positive mean there is no draw: the number is cut towards zero, and NaN gives 0.
    for (const auto& [mean, value] :
         {std::pair(-2.7F, -2), std::pair(0.0F, 0), std::pair(std::nanf(""), 0)})
        EXPECT_EQ(poiss_(&mean, &seed), value);
    const double exposure = 10;
    const float a = 1.5, b = NAN;
    float noisy = 0, error = 0;
    poisnois_(&exposure, &a, &a, "count/s", &noisy, &a, &error, &seed, 7);
    // With n counts in 10 s the rate is n / 10 and its error sqrt(n) / 10, so the squared error
    // times 10 is the rate again. For n = 16 that is 1.6 and 0.4.
    EXPECT_FLOAT_EQ(error * error * 10, noisy);
    EXPECT_NEAR(noisy * 10, std::round(noisy * 10), 1e-4);
    // NaN as the third argument makes both results NaN.
    poisnois_(&exposure, &a, &b, "count/s", &noisy, &a, &error, &seed, 7);
    EXPECT_TRUE(std::isnan(noisy) && std::isnan(error));
}

/// Many points, so that the slopes must begin anew on the way.
TEST(Splines, FollowSmoothCurves) {
    constexpr int count = 40;
    double x[count], y[count], b[count], c[count], d[count];
    for (int i = 0; i < count; ++i) {
        x[i] = 0.1 * i;
        y[i] = std::sin(x[i]);
    }
    splinb_(x, y, b, c, d, &count);
    // Keeps away from the ends of the table at 0 and 3.9, where a spline follows the sine less
    // closely.
    for (double place = 0.5; place < 3.5; place += 0.07)
        EXPECT_NEAR(splint_(&place, x, y, b, c, d, &count), std::sin(place), 1e-5) << place;
    for (int i = 0; i < count; ++i) y[i] = 3 * x[i] + 1;
    // The coefficients belong to the old values, so they must be computed again before splint_ is
    // called.
    splinb_(x, y, b, c, d, &count);
    // Lies beyond the last point; a straight line must go on as 3 * 10 + 1 = 31.
    const double outside = 10;
    EXPECT_NEAR(splint_(&outside, x, y, b, c, d, &count), 31, 1e-9);
}

// The numbers are one less than the Modified Julian Date, whose day 0 is 17 November 1858. 4 and
// 15 October 1582 are neighbours, as the calendar changed from Julian to Gregorian between them.
TEST(Days, AreCounted) {
    const std::array<int, 4> cases[] = {{1, 1, 2000, 51543},
                                        {17, 11, 1858, -1},
                                        {4, 10, 1582, -100842},
                                        {15, 10, 1582, -100841},
                                        {29, 2, 1996, 50141}};
    for (const auto& [day, month, year, number] : cases)
        EXPECT_EQ(mjdconvert_(&day, &month, &year), number) << year;
}

// With ONE the columns are summed: 100 + 50 = 150 counts in 10 + 0 s give 15 per second, and 0 + 7
// are removed.
TEST(Summaries, AddAllColumnsForOne) {
    PaddedArray names({"A", "B"}, 40);
    double counts[] = {100, 50}, none[] = {0, 0}, removed[] = {0, 7};
    const double exposures[] = {10, 0};
    const int count = 2;
    const auto write = [&](const std::string& option) {
        return outputOf([&] {
            // The 3 at the end is the length of the option, so write takes only options of three
            // letters.
            wrtlast2scr_(names.data(), none, counts, nullptr, none, none, &count, option.c_str(),
                         removed, none, "SPECTRUM      ", exposures, 40, 3);
        });
    };
    EXPECT_THAT(
        write("ONE"),
        testing::AllOf(HasSubstr("Combination of many columns\n"),
                       HasSubstr("Total Counts for FITS SPECTRUM                    150.00\n"),
                       HasSubstr("15.000000\n"), HasSubstr("Total counts removed by MFRACEXP:"),
                       HasSubstr("7.00\n")));
    EXPECT_THAT(write("ALL"), HasSubstr("Not Applicable\n"));
    // The sums must not be left in the caller's arrays, which both calls share.
    EXPECT_EQ(counts[0], 100);
}

// The name is cut to 13 characters. A total of ten digits is printed without decimals, while the
// smaller numbers keep one.
TEST(Summaries, KeepTheFirstDigitsOfLargeCounts) {
    PaddedArray names({"XeCnt_and_more"}, 80);
    const double total = 1234567890, good = 12.5, none = 0, bits = 3;
    const int count = 1;
    const std::string output = outputOf([&] {
        wrtupdate2scr_(names.data(), &total, &good, &none, &none, &none, &bits, &count, 80);
    });
    EXPECT_THAT(output, HasSubstr("XeCnt_and_mor 1234567890       12.5        0.0"));
    EXPECT_THAT(output, HasSubstr("Channel    Bitmask\n"));
}
