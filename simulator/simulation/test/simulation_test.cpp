/*
 * Tests the numerics, torus templates, random numbers, text lines and paths against values that
 * can be worked out by hand. Many tests loop over a table of cases and print the case when it
 * fails. Tests that need files write them to a ScratchFolder, and those that need environment
 * variables set them for the whole process.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/random.h"
#include "simulation/startup.h"
#include "simulation/textlines.h"
#include "simulation/torus.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace simulation;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;
using testing::ThrowsMessage;

TEST(Tables, FindTheFirstValueThatIsNotBelow) {
    const std::vector<double> table{1, 2, 3};
    const struct {
        double value;
        // 2.5 lies between two points and gets the upper one; 9 is above all and gets the last
        // place instead of one past the end.
        std::size_t place;
    } cases[] = {{0.5, 0}, {1, 0}, {2, 1}, {2.5, 2}, {3, 2}, {9, 2}};
    for (const auto& [value, place] : cases) EXPECT_EQ(find_bin(table, value), place) << value;
}

TEST(Tables, InterpolatePowerLawsWhereTheyCan) {
    const std::vector<double> x{1, 10}, power{1, 100}, fromZero{0, 100};
    const double middle = std::sqrt(10);
    // Halfway in log x, the power law gives 100^0.5 = 10.
    EXPECT_NEAR(interp_loglog(x, power, middle), 10, 1e-12);
    // The first y is 0, which rules out a power law, so this is linear: 100 * (3.16228 - 1) / 9 =
    // 24.0253.
    EXPECT_NEAR(interp_loglog(x, fromZero, middle), 24.0253073352, 1e-9);
    EXPECT_EQ(interp_loglog(x, power, 0.1), 1);
    EXPECT_EQ(interp_loglog(x, power, 11), 100);
    EXPECT_EQ(interp_loglog(x, power, std::nan("")), 1);
}

TEST(Bands, IncludeTheirShareOfEachBin) {
    // The bins are centred on 1, 2, 3 and 4 and hold powers of ten, so each digit of a sum shows
    // one bin: 1 + 20 + 300 + 4000 = 4321. The band from 2 to 3 takes half of 20 and half of 300.
    const std::vector<double> edges{0.5, 1.5, 2.5, 3.5, 4.5}, photons{1, 10, 100, 1000};
    const struct {
        const char* band;
        double low, high, sum;
    } cases[] = {
        {"the whole grid", 0, 9, 4321},    {"a single bin", 1.5, 2.5, 20},
        {"halves of two bins", 2, 3, 160}, {"a quarter of one", 4.125, 4.375, 1000},
        {"above the grid", 5, 9, 0},       {"below the grid", 0.1, 0.5, 0},
    };
    for (const auto& [band, low, high, sum] : cases)
        EXPECT_DOUBLE_EQ(band_sum(edges, photons, {low, high}), sum) << band;
}

TEST(Bands, WithoutAnEndReachNoFurtherThanTheRun) {
    const std::vector<double> edges{1, 2, 4};
    // The 0 and the infinity each meet one of the constructor's conditions, so neither side is
    // extended.
    EXPECT_EQ(BandGrid(edges, {0, HUGE_VAL}).edges(), edges);
}

TEST(Spectra, KeepTheirPhotonsOnAnotherGrid) {
    const std::vector<double> edges{1, 2, 4}, photons{6, 10};
    EXPECT_THAT(spec_interp(edges, photons, edges), Pointwise(DoubleNear(1e-12), photons));
    // The running sums are 0, 6 and 16 at 1, 2 and 4. The one at 1.5 is 3, by linear interpolation
    // as the first sum is 0, which leaves 16 - 3 = 13 for the bin that reaches past the table.
    EXPECT_THAT(spec_interp(edges, photons, std::vector<double>{0, 1, 1.5, 5, 6}),
                Pointwise(DoubleNear(1e-12), {0., 3., 13., 0.}));
}

namespace {

/// Templates on two bins, each three times what the nucleus emits.
struct Torus {
    // Two values on each of four axes make 16 templates. The columns, 0 and 1e6 in columnUnit, let
    // everything or nothing through.
    TorusGrid grid{{0, 1e6}, {1, 2}, {0, 10}, {0, 30}};
    TorusSpectra templates{{1, 3, 5}, std::vector<std::vector<double>>(16)};

    Torus() {
        for (std::size_t i = 0; i < 16; ++i) {
            // The last two axes vary fastest, so i / 4 drops them and the remainder picks the
            // photon index, as emitted does.
            const double index = grid.gamma_values[i / 4 % 2];
            // The bins are 2 wide and centred on 2 and 4, so the incident photons are 2 *
            // centre^-index and 6 is three times that.
            templates.spectra[i] = {6 * std::pow(2, -index), 6 * std::pow(4, -index)};
        }
    }
};

}  // namespace

TEST(TorusTemplates, AreSplitIntoTheirParts) {
    // Template 3 has index 1: {3, 1.5} in all, {1, 0.5} of it incident and {2, 1} the rest. Mild
    // without gas is 1 + 0.37 * 2 = 1.74 in the first bin. The number 3.9 is cut to 3.
    const struct {
        TorusKind kind;
        double number;
        std::vector<double> photons;
    } cases[] = {
        {TorusKind::whole, 3.9, {3, 1.5}},          {TorusKind::thick, 3, {2, 1}},
        {TorusKind::thick, 12, {1, 0.25}},           // the other photon index
        {TorusKind::mild, 0, {1.74, 0.87}},          // without gas
        {TorusKind::mild, 15, {0.37, 0.37 * 0.25}},  // with gas that lets nothing through
    };
    const Torus torus;
    for (const auto& [kind, number, photons] : cases)
        EXPECT_THAT(torusShape(kind, torus.grid, torus.templates, number, 0, torus.templates.edges),
                    Pointwise(DoubleNear(1e-6), photons))
            << number;
}

TEST(TorusTemplates, AreAsManyAsTheirGridHas) {
    const ScratchFolder folder;
    std::filesystem::create_directory(folder / "refdata");
    setenv("ZOVTAQ", folder.path().c_str(), 1);
    TorusGrid grid;
    TorusSpectra templates;
    EXPECT_THAT([&] { loadTorus(grid, templates); },
                ThrowsMessage<Failure>(HasSubstr("Could not open fits file")));
    FitsTable axes("PARAMETERS", {{"NUMBVALS", "1J"}, {"VALUE", "2D"}});
    // The counts ask for 2 * 1 * 1 * 1 = 2 spectra. Each cell holds two values, of which an axis
    // with count 1 takes the first.
    for (const int count : {2, 1, 1, 1}) axes.row({count, std::vector<double>{1, 2}});
    FitsTable energies("ENERGIES", {{"ENERG_LO", "1D"}, {"ENERG_HI", "1D"}});
    energies.row({1, 2}).row({2, 4});
    FitsTable spectra("SPECTRA", {{"PARAMVAL", "4D"}, {"INTPSPEC", "2D"}});
    // The zeros only fill the first column, as spectra are read from the second by its position.
    // One row is too few for the grid.
    spectra.row({std::vector<double>(4), std::vector<double>{5, 6}});
    const std::string path = folder / "refdata/torus1006.fits";
    writeFits(path, {FitsTable(), axes, energies, spectra});
    EXPECT_THAT([&] { loadTorus(grid, templates); },
                ThrowsMessage<Failure>(HasSubstr("must have same number of rows as num_spec")));
    spectra.row({std::vector<double>(4), std::vector<double>{7, 8}});
    writeFits(path, {FitsTable(), axes, energies, spectra});
    // loadTorus appends spectra, so what it fills has to start empty.
    templates = {};
    loadTorus(grid, templates);
    EXPECT_THAT(grid.nh_values, ElementsAre(1, 2));
    EXPECT_THAT(templates.edges, ElementsAre(1, 2, 4));
    EXPECT_THAT(templates.spectra, ElementsAre(ElementsAre(5, 6), ElementsAre(7, 8)));
}

TEST(RandomNumbers, HaveTheirDistributions) {
    // The fixed seed makes each run of the test draw the same numbers.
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
    // The tolerances are at least four standard errors: here 1 / sqrt(40000) = 0.005, and for the
    // mean of 50 sqrt(50) / 200 = 0.035.
    EXPECT_NEAR(sum / count, 0, 0.02);
    EXPECT_NEAR(squares / count, 1, 0.03);
    EXPECT_NEAR(few / count, 3, 0.04);
    EXPECT_NEAR(many / count, 50, 0.15);
    EXPECT_EQ(random.poisson(0), 0);
}

TEST(TextLines, AreDataUnlessTheyStartLikeAComment) {
    const ScratchFolder folder;
    std::ofstream(folder / "list") << "! a\n  # b\n@c\nd 1\n\n \t\n 1 2\r\n-3,4\n";
    // "d 1" goes because it starts with a letter, and " 1 2" has lost its carriage return but kept
    // its leading blank.
    EXPECT_THAT(readDataLines(folder / "list", false), ElementsAre(" 1 2", "-3,4"));
    // 299 characters are just allowed, so it is the second line, without a line end, that throws.
    std::ofstream(folder / "long") << std::string(299, '1') << '\n' << std::string(300, '1');
    EXPECT_THROW(readLines(folder / "long"), Failure);
    EXPECT_THROW(readLines(folder / "missing"), Failure);
}

TEST(TextLines, GiveTheNumberTheyStartWith) {
    const struct {
        const char* text;
        double number;
    } cases[] = {{"3.0e20", 3e20}, {"\t+1.5keV", 1.5}, {"-.5", -0.5}, {"x1", 0},
                 {"", 0},          {"inf", 0},         {"nan", 0},    {"1.5D-3", 1.5e-3}};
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
    EXPECT_THROW(expand_env_path("$SIMULATION_MISSING/psf.fits"), std::runtime_error);
    // One character more than the limit.
    EXPECT_THROW(expand_env_path(std::string(300, 'a')), std::runtime_error);
}
