/*
 * Checks random number generators, the incomplete gamma function, vector statistics and interval
 * lookups against fixed values and edge cases. The generators keep state between calls, so most
 * expectations on them depend on the draws before. The ranlux tests draw through nextOfRanlux and
 * start through startRanlux, which also captures the printed text. The later tests mostly run
 * tables of cases, where -1 stands for a refusal or for nothing found.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "reports/messages.h"
#include "testing/captured.h"
#include "testing/commalocale.h"
#include "trenzal/gamma.h"
#include "trenzal/randomnumbers.h"
#include "trenzal/vectors.h"
#include "zwio.h"
#include "zwutils.h"

using testing::ElementsAre;
using testing::FloatEq;
using testing::FloatNear;
using testing::HasSubstr;

namespace {

// Each call moves the generator on by count numbers, so two calls give consecutive stretches of
// one sequence.
std::vector<float> nextOfRanlux(int count) {
    std::vector<float> numbers(count);
    ranlux_(numbers.data(), &count);
    return numbers;
}

// With k1 and k2 at 0 the sequence begins at the seed; the counts from rluxat_ lead back to a
// later place. Callers that ignore the returned text thereby keep it off the output.
std::string startRanlux(int lux, int seed, int k1 = 0, int k2 = 0) {
    return outputOf([&] { rluxgo_(&lux, &seed, &k1, &k2); });
}

constexpr double infinity = std::numeric_limits<double>::infinity();

}  // namespace

TEST(Ranlux, GivesThePublishedNumbers) {
    EXPECT_THAT(startRanlux(3, 0), HasSubstr("LUXURY LEVEL SET BY RLUXGO : 3     P= 223\n RANLUX "
                                             "INITIALIZED BY RLUXGO FROM DEFAULT SEED\n"));
    std::vector<float> first = nextOfRanlux(100);
    EXPECT_THAT(std::vector(first.begin(), first.begin() + 3),
                ElementsAre(FloatNear(0.53981817F, 1e-7F), FloatNear(0.76155043F, 1e-7F),
                            FloatNear(0.06029940F, 1e-7F)));
}

TEST(Ranlux, GoesOnWhereItStopped) {
    // Two levels, and two values above 24, which RANLUX takes as the block length itself.
    for (const int luxury : {0, 4, 100, 223}) {
        startRanlux(luxury, 7);
        // RANLUX works in blocks of 24, and 61 = 2 * 24 + 13 stops it inside a block, which is
        // harder to restore than a boundary.
        nextOfRanlux(61);
        int lux = 0, seed = 0, k1 = 0, k2 = 0, state[25];
        // The state is saved in both forms, as seed with counts and as 25 integers, before the
        // next draw moves it.
        rluxat_(&lux, &seed, &k1, &k2);
        rluxut_(state);
        const std::vector<float> next = nextOfRanlux(50);
        startRanlux(lux, seed, k1, k2);
        EXPECT_EQ(nextOfRanlux(50), next) << luxury;
        // The generator has gone on by 50 numbers again, so only the saved integers can bring it
        // back.
        outputOf([&] { rluxin_(state); });
        EXPECT_EQ(nextOfRanlux(50), next) << luxury;
    }
    EXPECT_THAT(startRanlux(10, -1), testing::AllOf(HasSubstr("ILLEGAL LUXURY RLUXGO:      10"),
                                                    HasSubstr("negative input seed")));
}

TEST(RandomNumbers, StartAnewFromTheirSeeds) {
    std::int64_t zero = 0, minusOne = -1;
    // Seeds that aren't positive start the sequence. Both 0 and -1 lead to the same number and
    // leave the same positive state in the variable.
    const float number = vmq_ran2(&zero);
    EXPECT_EQ(vmq_ran2(&minusOne), number);
    EXPECT_EQ(zero, minusOne);
    EXPECT_GT(zero, 0);
    std::int64_t seed = 1;
    // The result must not be positive, or vmq_ran2 would go on instead of starting.
    get_ran2seed(&seed);
    EXPECT_LE(seed, 0);

    const double next = 0, again = -1, quarter = 3.25;
    // Multiplied by 2^22 the numbers are whole and can be compared exactly. 0 asks for the next
    // number and -1 for the last one again; a positive argument starts from its fraction, here
    // 0.25. The first value holds only if nothing in the process has drawn from drand_ before.
    EXPECT_EQ(drand_(&next) * 4194304, 1731);
    EXPECT_EQ(drand_(&again) * 4194304, 1731);
    EXPECT_EQ(drand_(&next) * 4194304, 2831506);
    EXPECT_EQ(drand_(&next) * 4194304, 677277);
    EXPECT_EQ(drand_(&quarter), 0.25);

    double drawn[2];
    for (double& each : drawn) {
        outputOf([] { UniRndNumInit(7); });
        each = UniRndNum();
    }
    EXPECT_EQ(drawn[0], drawn[1]);
}

TEST(Gamma, AgreesWithTables) {
    // Some rows can be checked by hand: for a = 1, q is exp(-x), so x = 3 gives 0.0498 and x = 800
    // is too small for a float; for a = 2 and x = 1 it is 2 / e = 0.7358.
    const struct {
        float a, x;
        double q;
    } cases[] = {
        {1, 0, 1},   {2, 1, 0.735758882}, {1, 3, 0.0497870684},        {0.5, 0.1, 0.654720846},
        {100, 1, 1}, {1, 800, 0},         {1000, 1100, 0.00105932325}, {10000, 10000, 0.498670192}};
    for (const auto& [a, x, expected] : cases) {
        float q = -1, alsoQ = -1, p = -1, logGamma = 0;
        EXPECT_EQ(vmq_gammq(a, x, &q), 0);
        // The tolerance is relative, so an expected 0 must be met exactly.
        EXPECT_NEAR(q, expected, 1e-6 * expected) << a << " " << x;
        EXPECT_EQ(vmq_gcf(&alsoQ, a, x, &logGamma), 0);
        EXPECT_EQ(alsoQ, q) << a << " " << x;
        EXPECT_EQ(vmq_gser(&p, a, x, &logGamma), 0);
        EXPECT_NEAR(p, 1 - expected, 1e-6) << a << " " << x;
    }
    EXPECT_NEAR(vmq_gammln(0.5), 0.5723649, 1e-6);
    // Refused arguments return 1 and leave the result as it was, which the 5 shows.
    float q = 5;
    EXPECT_EQ(vmq_gammq(0, 1, &q), 1);
    EXPECT_EQ(vmq_gammq(1, -1, &q), 1);
    EXPECT_EQ(vmq_gammq(1, NAN, &q), 1);
    EXPECT_EQ(q, 5);
}

TEST(Vectors, CountAndCompare) {
    // Sums wrap at 2^8 = 256: 260 becomes 4, and -2 becomes 254. The last one, 3 - 261 = -258, has
    // to wrap twice.
    EXPECT_EQ(WrapAdd(8, 250, 10), 4U);
    EXPECT_EQ(WrapAdd(8, 3, -5), 254U);
    EXPECT_EQ(WrapAdd(8, 3, -261), 254U);
    EXPECT_THAT((std::vector{CeilPow2(0), CeilPow2(3), CeilPow2(4096), CeilPow2(32769)}),
                ElementsAre(1, 4, 4096, 0));
    EXPECT_TRUE(IsClose(101, 100, 1));
    EXPECT_FALSE(IsClose(102, 100, 1));
    EXPECT_FALSE(IsClose(0, 0, 1));
    const double values[] = {2, 5, 1, 5, 1};
    double best = 0;
    // Of equal extremes the first counts: 5 stands at 1 and 3, 1 at 2 and 4.
    EXPECT_EQ(MaxDVector(values, 5, &best), 1U);
    EXPECT_EQ(MinDVector(values, 5, &best), 2U);
    EXPECT_EQ(best, 1);
}

TEST(Vectors, HaveMediansAndMeans) {
    const double values[] = {4, 1, 3, 2}, withNan[] = {1, NAN, 3}, same[] = {0.1, 0.1, 0.1};
    double median = 0, stats[2];
    VectorMedian(values, 4, &median);
    EXPECT_EQ(median, 2.5);
    VectorMedian(values, 3, &median);
    EXPECT_EQ(median, 3);
    // The squared deviations add up to 5 and are divided by the count, 4, not by 3.
    EXPECT_EQ(VectorStatistics_D(values, 4, stats, 0), 0);
    EXPECT_THAT(stats, ElementsAre(2.5, std::sqrt(1.25)));
    // The limits 0 and 2 leave out the 3, and NAN lies in no range, so only the 1 remains.
    EXPECT_EQ(VectorStatistics_D(withNan, 3, stats, 0, 0.0, 2.0), 0);
    EXPECT_THAT(stats, ElementsAre(1, 0));
    EXPECT_EQ(VectorStatistics_D(same, 3, stats, 0), 0);
    EXPECT_NEAR(stats[1], 0, 1e-16);
    EXPECT_EQ(VectorStatistics_D(values, 4, stats, 1), 2);
    // Floats near 5e8 are 32 apart, so the mean, 16 above the first, exists only in double
    // precision.
    const float times[] = {5e8F, 5e8F + 32};
    EXPECT_EQ(VectorStatistics_F(times, 2, stats, 0), 0);
    EXPECT_EQ(stats[1], 16);
}

TEST(Intervals, AreReadFromTexts) {
    const CommaLocale callersLocale;
    // A global shared with other tests, so it is set back to -1 at the end.
    zovtaq_chatpar = 0;
    // A missing lower boundary becomes 0 and a missing upper one infinity, so an empty text is one
    // interval over both. A number without a dash is taken as a lower boundary, with a message.
    const struct {
        const char* text;
        int room, count;
        DoubleInterval last;
        const char* message;
    } cases[] = {
        {"1-2,3-", 2, 2, {3, infinity}, ""},
        {"-5.5", 2, 1, {0, 5.5}, ""},
        {"", 1, 1, {0, infinity}, ""},
        {"7", 2, 1, {7, infinity}, "Missing upper boundary"},
        {"2-1", 2, -1, {}, "lower boundary is larger"},
        {"1-2;3-4;5-6", 2, -1, {}, "Too many intervals"},
        {"a-b", 2, -1, {}, "`a-b' is no interval"},
        {"", 0, -1, {}, ""},
    };
    for (const auto& [text, room, count, last, message] : cases) {
        DoubleInterval found[2];
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(ExpandDoubleIntervals(text, found, room), count); }),
                    HasSubstr(message))
            << text;
        // A count of -1 would index before the array.
        if (count < 1) continue;
        EXPECT_EQ(found[count - 1].lower, last.lower) << text;
        EXPECT_EQ(found[count - 1].upper, last.upper) << text;
    }
    zovtaq_chatpar = -1;
}

TEST(Intervals, AreFoundInAscendingValues) {
    // Four edges make three intervals. An edge belongs to the interval above it, so 10 is in 1 and
    // 30 in none.
    const int edges[] = {0, 10, 20, 30};
    std::vector<int> places;
    for (const int value : {-1, 5, 10, 29, 30})
        places.push_back(InWhichIntInterval(value, 3, edges));
    EXPECT_THAT(places, ElementsAre(-1, 0, 1, 2, -1));

    // The range runs from the last grid point not above low to the first not below high, cut at
    // the end of the grid: 1.5 to 2.5 gives 1 to 3. Nothing is found if the bounds are reversed or
    // only touch the grid from outside.
    const double grid[] = {0, 1, 2, 3, 4};
    const struct {
        double low, high;
        int first, last;  // -1: none
    } cases[] = {{1.5, 2.5, 1, 3}, {-1, 0.5, 0, 1}, {4, 5, -1, -1},
                 {1, 9, 1, 4},     {-2, 0, -1, -1}, {2, 1, -1, -1}};
    for (const auto& [low, high, first, last] : cases) {
        const IndexRange* found = FindInterval(grid, 5, low, high);
        EXPECT_EQ(found ? int(found->first) : -1, first) << low;
        EXPECT_EQ(found ? int(found->last) : -1, last) << low;
    }
}

TEST(Intervals, AreAdjustedToFourClosePoints) {
    // Only elements 1 to 4 hold four neighbouring ones, so 1 is the one possible start. Places 1,
    // 3 and 5 are moved there, while 0 and 6 get -1.
    const double values[] = {9, 1, 1, 1, 1, 9, 9, 9};
    std::vector<int> starts;
    for (const int place : {0, 1, 3, 5, 6})
        starts.push_back(AdjustIndex4Points(values, place, 8, 1, 0.5));
    EXPECT_THAT(starts, ElementsAre(-1, 1, 1, 1, -1));
}
