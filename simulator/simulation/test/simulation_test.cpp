#include <gmock/gmock.h>

#include <cmath>
#include <fstream>

#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/random.h"
#include "simulation/startup.h"
#include "simulation/textlines.h"
#include "testing/scratchfolder.h"

using namespace simulation;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

TEST(Tables, FindTheFirstValueThatIsNotBelow) {
    const std::vector<double> table{1, 2, 3};
    const struct {
        double value;
        std::size_t place;
    } cases[] = {{0.5, 0}, {1, 0}, {2, 1}, {2.5, 2}, {3, 2}, {9, 2}};
    for (const auto& [value, place] : cases) EXPECT_EQ(find_bin(table, value), place) << value;
}

TEST(Tables, InterpolatePowerLawsWhereTheyCan) {
    const std::vector<double> x{1, 10}, power{1, 100}, fromZero{0, 100};
    const double middle = std::sqrt(10);
    EXPECT_NEAR(interp_loglog(x, power, middle), 10, 1e-12);
    EXPECT_NEAR(interp_loglog(x, fromZero, middle), 24.0253073352, 1e-9);
    EXPECT_EQ(interp_loglog(x, power, 0.1), 1);
    EXPECT_EQ(interp_loglog(x, power, 11), 100);
}

TEST(Bands, IncludeTheCentresWithinThem) {
    const std::vector<double> centres{1, 2, 3, 4}, photons{1, 10, 100, 1000};
    const struct {
        const char* band;
        double low, high, sum;
    } cases[] = {
        {"the whole grid", 0, 9, 4321},
        {"two centres, without the upper edge", 2, 4 - 1e-9, 320},
        {"a single centre", 1.5, 2.5, 20},
        {"between two centres", 2.1, 2.9, 0},
        {"up to the last centre", 4, 4, 4000},
        {"above the grid", 5, 9, 0},
        {"below the grid", 0.1, 1, 0},
    };
    for (const auto& [band, low, high, sum] : cases)
        EXPECT_DOUBLE_EQ(band_sum(centres, photons, low, high), sum) << band;
}

TEST(Spectra, KeepTheirPhotonsOnAnotherGrid) {
    const std::vector<double> edges{1, 2, 4}, photons{6, 10};
    EXPECT_THAT(spec_interp(edges, photons, edges), Pointwise(DoubleNear(1e-12), photons));
    EXPECT_THAT(spec_interp(edges, photons, std::vector<double>{0, 1, 1.5, 5, 6}),
                Pointwise(DoubleNear(1e-12), {0., 3., 13., 0.}));
}

TEST(RandomNumbers, HaveTheirDistributions) {
    Random random(17);
    constexpr int count = 40000;
    double sum = 0, squares = 0, few = 0, many = 0;
    for (int i = 0; i < count; ++i) {
        const double deviate = random.gaussian();
        sum += deviate;
        squares += deviate * deviate;
        few += random.poisson(3);
        many += random.poisson(50);
    }
    EXPECT_NEAR(sum / count, 0, 0.02);
    EXPECT_NEAR(squares / count, 1, 0.03);
    EXPECT_NEAR(few / count, 3, 0.04);
    EXPECT_NEAR(many / count, 50, 0.15);
    EXPECT_EQ(random.poisson(0), 0);
}

TEST(TextLines, AreDataUnlessTheyStartLikeAComment) {
    const ScratchFolder folder;
    std::ofstream(folder / "list") << "! a\n  # b\n@c\nd 1\n\n \t\n 1 2\n-3,4\n";
    EXPECT_THAT(readDataLines(folder / "list", false), ElementsAre(" 1 2", "-3,4"));
    std::ofstream(folder / "long") << std::string(299, '1') << '\n' << std::string(300, '1');
    EXPECT_THROW(readLines(folder / "long"), Failure);
    EXPECT_THROW(readLines(folder / "missing"), Failure);
}

TEST(TextLines, GiveTheNumberTheyStartWith) {
    const struct {
        const char* text;
        double number;
    } cases[] = {{"3.0e20", 3e20}, {"\t+1.5keV", 1.5}, {"-.5", -0.5}, {"x1", 0},
                 {"", 0},          {"inf", 0},         {"nan", 0}};
    for (const auto& [text, number] : cases) EXPECT_EQ(leadingNumber(text), number) << text;
}

TEST(Paths, TakeVariablesOfTheEnvironment) {
    setenv("SIMULATION_TEST", "/data", 1);
    const struct {
        const char *path, *expanded;
    } cases[] = {
        {"$SIMULATION_TEST/refdata/psf.fits[2]", "/data/refdata/psf.fits[2]"},
        {"../cal/psf.fits", "../cal/psf.fits"},
        {"/cal/../psf.fits", "/cal/../psf.fits"},
        {"NONE", "none"},
        {"", ""},
    };
    for (const auto& [path, expanded] : cases) EXPECT_EQ(expand_env_path(path), expanded);
    EXPECT_THROW(expand_env_path("$SIMULATION_MISSING/psf.fits"), Failure);
    EXPECT_THROW(expand_env_path(std::string(300, 'a')), Failure);
}
