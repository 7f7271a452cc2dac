/*
 * Checks the stored coefficients, what loading makes of them for a given year, and the field
 * computed from the result. load() leaves its coefficients in the global coeff_, and fieldAt() and
 * btot_ work from whatever was loaded last, so a test has to load before it asks for a field. One
 * test takes its expected values straight from dgrf_, through differences of the potential.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "potential.h"
#include "toruvin.h"

namespace {

struct Loaded {
    int terms;
    double epoch;
    std::string label;
    double moment, colatitude, longitude;
};

Loaded load(int model, double year, int momentFlag = 0) {
    Loaded loaded{};
    char label[32];
    toruvin::BModel bmodel{};
    readc_(&model, &year, &loaded.terms, &loaded.epoch, label, &bmodel, &momentFlag,
           &loaded.colatitude, &loaded.longitude);
    // The label has no end mark, so its length is given here. An entirely blank one becomes empty,
    // since npos + 1 is 0.
    loaded.label.assign(label, 32);
    loaded.label.erase(loaded.label.find_last_not_of(' ') + 1);
    loaded.moment = bmodel.moment;
    return loaded;
}

std::array<double, 3> fieldAt(double r, double colatitude, double longitude) {
    std::array<double, 3> field{};
    bint_(&r, &colatitude, &longitude, &field[0], &field[1], &field[2]);
    return field;
}

}  // namespace

TEST(ReferenceSeries, KeepsItsLayout) {
    EXPECT_EQ(std::string(dgrf_.labels[0], 32), "DGRF 1945                       ");
    EXPECT_EQ(std::string(dgrf_.labels[14], 32), "IGRF 2015                       ");
    const float* g10 = dgrf_.values[0][1];
    EXPECT_EQ(g10[0], -30594);
    EXPECT_EQ(g10[14], -29442);
    EXPECT_EQ(dgrf_.rates[0][1][0], 8);
    EXPECT_EQ(dgrf_.rates[0][1][14], 10.3F);
    // g takes the cells [m][n] with m <= n and h those below the diagonal: h(3,2) is at [3][1].
    const float *h11 = dgrf_.values[1][0], *h32 = dgrf_.values[3][1];
    EXPECT_EQ(h11[14], 4797.1F);
    EXPECT_EQ(dgrf_.rates[1][0][14], -26.6F);
    EXPECT_EQ(h32[0], 186);
}

TEST(Coefficients, FollowTheYear) {
    // Before 1945 the first rate runs backwards, to -30634 in 1940; after 2015 the last one runs
    // on: -29442 + 10 * 10.3 = -29339.
    const struct {
        double year, epoch;
        const char* label;
        double g10;
    } cases[] = {
        {1940, 1945, "DGRF 1945", -30594 - 5 * 8}, {1945, 1945, "DGRF 1945", -30594},
        {1947.5, 1945, "DGRF 1945", -30574},       {2014.99, 2010, "DGRF 2010", -29442.10914},
        {2015, 2015, "IGRF 2015", -29442},         {2025, 2015, "IGRF 2015", -29339},
    };
    for (const auto& [year, epoch, label, g10] : cases) {
        const Loaded loaded = load(0, year);
        EXPECT_EQ(loaded.terms, 11);
        EXPECT_EQ(loaded.epoch, epoch) << year;
        EXPECT_EQ(loaded.label, label) << year;
        // coeff_ holds the sign turned. Floats near 30000 are about 0.002 apart, hence the
        // tolerance.
        EXPECT_NEAR(-coeff_.values[0][1], g10, 2e-3) << year;
    }
}

TEST(Coefficients, GiveTheDipole) {
    const Loaded loaded = load(0, 2015);
    EXPECT_NEAR(loaded.colatitude, 9.69, 0.005);
    EXPECT_NEAR(loaded.longitude, -72.63, 0.01);
    EXPECT_EQ(loaded.moment, 0.311653);
    EXPECT_NEAR(load(0, 2015, 1).moment, std::hypot(0.29442, 0.01501, 0.047971), 1e-8);
}

TEST(OlderModels, FollowTheSeriesAround1960) {
    EXPECT_EQ(load(1, 1990).terms, 7);
    EXPECT_EQ(coeff_.values[0][1], 30411.2);
    EXPECT_EQ(coeff_.values[1][1], 2169);  // -g(1,1) of 1960 in any year
    for (const double year : {1955, 1960, 1965}) {
        load(0, year);
        // This must be a copy, as loading model 2 overwrites coeff_.
        const toruvin::Coefficients series = coeff_;
        const Loaded loaded = load(2, year);
        EXPECT_EQ(loaded.terms, 11);
        EXPECT_EQ(loaded.epoch, 1960);
        const double years = year - 1960;
        EXPECT_DOUBLE_EQ(coeff_.values[0][1], 30401.2 - 14.03 * years + 0.062 * years * years);
        // g(1,0) has a parabola of its own, 30401.2 + 70.15 + 1.55 = 30472.9 for 1955. With it
        // replaced, the whole table has to agree with the series.
        coeff_.values[0][1] = series.values[0][1];
        for (int i = 0; i < 13; ++i)
            EXPECT_THAT(coeff_.values[i],
                        testing::Pointwise(testing::DoubleNear(1e-3), series.values[i]))
                << year;
    }
}

TEST(Field, IsTheGradientOfThePotential) {
    load(0, 2010);
    const double points[][3] = {{1, 0.3, 0}, {1.1, 1.5, 2}, {1.5, 2.9, -1}, {4, 1, 5}};
    // Index 13 is the epoch 2010 loaded above, so no rate enters. potential() asks for h only
    // where m > 0, which keeps m - 1 in range.
    const auto g = [](int n, int m) { return dgrf_.values[m][n][13]; };
    const auto h = [](int n, int m) { return dgrf_.values[n][m - 1][13]; };
    for (const auto& [r, theta, phi] : points)
        EXPECT_THAT(fieldAt(r, theta, phi),
                    testing::Pointwise(testing::DoubleNear(1e-7), gradient(g, h, r, theta, phi)))
            << r << ' ' << theta << ' ' << phi;
}

TEST(Field, IsSmoothOnTheAxis) {
    load(0, 2010);
    for (const double theta : {0., M_PI})
        EXPECT_THAT(fieldAt(1, theta, 0.5),
                    testing::Pointwise(testing::DoubleNear(1e-6), fieldAt(1, theta + 1e-7, 0.5)));
}

TEST(Field, HasNoExternalPart) {
    load(0, 2010);
    const double point[] = {3, 1, 2}, argument = 1;
    // A positive value brings in bext_, which adds nothing, so both cases must match bint_.
    for (const int external : {0, 2}) {
        double field[3], magnitude;
        btot_(point, &argument, &argument, &argument, &argument, &argument, &argument, &external,
              field, &magnitude);
        EXPECT_THAT(field, testing::ElementsAreArray(fieldAt(3, 1, 2)));
        EXPECT_DOUBLE_EQ(magnitude, std::hypot(field[0], field[1], field[2]));
    }
}
