/*
 * Checks the two steps by which a source gets its spectrum. Tables of cases turn lines of text
 * into bin edges in keV and photons per bin with spectrumTable, or expect its Failure. The fixture
 * then gives build_spectrum a fine energy grid, small torus templates and one source, whose
 * members a test changes before it builds again. Results are compared with fluxes worked out by
 * hand, or with another build of the same source.
 */
#include "tarnelc/spectra.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>
#include <numeric>

#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/spectralmodel.h"
#include "tarnelc/userspectrum.h"
#include "testing/scratchfolder.h"

using namespace tarnelc;
using namespace simulation;
using testing::AllOf;
using testing::DoubleNear;
using testing::Gt;
using testing::HasSubstr;
using testing::Lt;
using testing::Pointwise;
using testing::ThrowsMessage;

// The layout 1 cases pin down how edges are found from centres alone. In "wider than both
// neighbours" the bin at 5 begins at 2.5, so its mirrored end is 7.5. The step before would put it
// at 6.5, but the step from 8 to 9 puts the edge below 8 at 7.5 too, so 7.5 stays. The erg cases
// divide by the bin's middle energy: 1.60218e-9 erg is 1 keV, which at 2 keV makes 0.5 photons.
TEST(UserSpectra, HaveManyUnits) {
    const struct {
        const char* what;
        std::vector<std::string> lines;
        int layout, units;
        std::vector<double> edges, photons;
    } cases[] = {
        {"photons, unsorted", {"3 4", "1 2", "2 3"}, 1, 1, {0.5, 1.5, 2.5, 3.5}, {2, 3, 4}},
        {"far apart", {"1 2", "10 3"}, 1, 1, {0.5, 1.5, 18.5}, {2, 3}},
        {"of two widths",
         {"1 1", "3 1", "5 1", "10 1", "18 1", "26 1"},
         1,
         2,
         {0, 2, 4, 6, 14, 22, 30},
         {2, 2, 2, 8, 8, 8}},
        {"from 0, rounded",
         {"0.083 2", "0.25 3", "0.417 4"},
         1,
         1,
         {0, 0.1665, 0.3335, 0.5005},
         {2, 3, 4}},
        {"wider than both neighbours",
         {"1 1", "2 1", "5 1", "8 1", "9 1"},
         1,
         2,
         {0.5, 1.5, 2.5, 7.5, 8.5, 9.5},
         {1, 1, 5, 1, 1}},
        {"samples that aren't the middles of bins",
         {"1 1", "2 1", "2.1 1"},
         1,
         1,
         {0.5, 1.5, 2.05, 2.15},
         {1, 1, 1}},
        {"of a step that changes",
         {"1 1", "1.1 1", "1.2 1", "1.4 1", "1.6 1", "1.8 1", "2 1", "2.2 1"},
         1,
         1,
         {0.95, 1.05, 1.15, 1.25, 1.5, 1.7, 1.9, 2.1, 2.3},
         {1, 1, 1, 1, 1, 1, 1, 1}},
        {"with a jump", {"1 2", "2 2", "2 4", "3 4"}, 1, 2, {0.5, 1.5, 2, 2.5, 3.5}, {2, 1, 2, 4}},
        {"with jumps at its ends, from above",
         {"3 0", "3 2", "2 2", "1 2", "1 0"},
         1,
         2,
         {1, 1.5, 2.5, 3},
         {1, 2, 1}},
        {"photons/keV", {"1 0.5 3", "2 0.5 4"}, 2, 2, {0.5, 1.5, 2.5}, {3, 4}},
        {"with a gap", {"1 0.5 3", "4 0.5 4"}, 2, 1, {0.5, 1.5, 3.5, 4.5}, {3, 0, 4}},
        {"separated by commas",
         {"1,0.5,3D1", "2, 0.5, 4 ! comment"},
         2,
         1,
         {0.5, 1.5, 2.5},
         {30, 4}},
        {"photons/A",
         {"12.39842 1 5", "6.19921 1 7"},
         2,
         3,
         {12.39842 / 13.39842, 12.39842 / 11.39842, 12.39842 / 7.19921, 12.39842 / 5.19921},
         {10, 0, 14}},
        {"from 0 A on",
         {"1 1 2", "3 1 4"},
         2,
         9,
         {12.39842 / 4, 12.39842 / 2},
         {4 / 1.60218e-9 / (12.39842 * 0.375)}},
        {"erg/eV", {"2000 500 1.60218e-12"}, 2, 4, {1.5, 2.5}, {0.5}},
        {"erg/keV", {"2 0.5 1.60218e-9"}, 2, 5, {1.5, 2.5}, {0.5}},
        {"erg, by eV", {"2000 500 1.60218e-9"}, 2, 7, {1.5, 2.5}, {0.5}},
        {"erg, by keV", {"2 0.5 1.60218e-9"}, 2, 8, {1.5, 2.5}, {0.5}},
    };
    for (const auto& [what, lines, layout, units, edges, photons] : cases) {
        const SpectrumTable table = spectrumTable(lines, layout, units);
        // Pointwise compares the lengths too, so a gap bin too many or too few fails here.
        EXPECT_THAT(table.edges, Pointwise(DoubleNear(1e-9), edges)) << what;
        EXPECT_THAT(table.photons, Pointwise(DoubleNear(1e-9), photons)) << what;
    }
}

// A repeated centre with a value other than 0 keeps its width of 0 and is refused, unlike the
// empty ends at a jump, which are dropped. In layout 2 a half width of 0 is refused whatever the
// value. The last case spans 0 to 2 A; its bin is dropped because an energy can't be had from a
// wavelength of 0, and nothing remains.
TEST(UserSpectra, MustHaveLinesAndBinsThatCanBeUsed) {
    const struct {
        std::vector<std::string> lines;
        int layout, units;
        const char* message;
    } cases[] = {
        {{}, 1, 1, "no data"},
        {{"1 2"}, 1, 1, "need two lines"},
        {{"1 2", "1 2"}, 1, 1, "don't ascend"},
        {{"1 0.5 1", "2 0 9", "3 0.5 1"}, 2, 2, "don't ascend"},
        {{"1 2", "2 3;4"}, 1, 1, "can't read the spectrum's line: 2 3;4"},
        {{"1 2", "2 3"}, 2, 1, "too few numbers: 1 2"},
        {{"1 1 2"}, 2, 3, "no data"},  // but for endless energies
    };
    for (const auto& [lines, layout, units, message] : cases)
        EXPECT_THAT([&] { spectrumTable(lines, layout, units); },
                    ThrowsMessage<Failure>(HasSubstr(message)));
}

namespace {

// The grid has 99 bins of 0.1 keV from 0.1 to 10 keV. Bin i begins at 0.1 * (i + 1) keV, so bin 49
// is 5 to 5.1 keV; the indices in the tests rest on this.
struct SourceSpectra : testing::Test {
    SourceSpectra() {
        std::vector<double> edges;
        for (int i = 1; i <= 100; ++i) edges.push_back(0.1 * i);
        grid = EnergyGrid(edges);
        templates.grid = {{1}, {2}, {0, 10}, {0}};
        templates.spectra.edges = {2, 4, 8};
        templates.spectra.spectra = {{1, 1}, {30, 60}};
        source = {.spec_type = powerLaw,
                  .spec_par = 2,
                  .flux_par = 1e-12,
                  .band_lower = 2,
                  .band_upper = 8};
    }

    // Reads the members at the time of the call, so a test can change the source between two
    // builds.
    std::vector<double> build(double rate = 1) const {
        return build_spectrum(source, rate, grid, templates, false);
    }
    // The energy flux from 2 to 8 keV in erg, the band in which the constructor sets flux_par.
    double flux(const std::vector<double>& photons) const {
        return ergPerKev * band_sum(grid.edges, photons, {2, 8});
    }

    EnergyGrid grid;
    TorusTemplates templates;
    Source source;
};

}  // namespace

TEST_F(SourceSpectra, HaveTheirFluxAtTheRateOfTheMoment) {
    const ScratchFolder folder;
    std::ofstream(folder / "spectrum.txt") << "3 1 0.25\n5 1 0.25\n";
    source.spec_file = folder / "spectrum.txt";
    source.spec_format = 2;
    source.units = 1;
    source.spec_par = 1;
    // Runs through the enumerators from powerLaw to torusMild, so the order of the enumeration
    // decides what is covered.
    for (int type = powerLaw; type <= torusMild; ++type) {
        source.spec_type = type;
        // The user's file has its own flux: 0.25 photons around 3 keV and 0.25 around 5 keV are
        // 0.75 + 1.25 = 2 keV. The line is at spec_par, 1 keV, outside the band from 2 to 8 keV,
        // so its flux is 0.
        const double expected = type == userSpectrum ? 2 * ergPerKev : 1e-12;
        EXPECT_NEAR(flux(build()) / expected, type == line ? 0 : 1, 0.01) << type;
        EXPECT_DOUBLE_EQ(flux(build(3)), 3 * flux(build())) << type;
    }
}

// A power law of index 2 with an energy flux of 1 keV in each factor e has 1 photon / E^2.
TEST_F(SourceSpectra, HaveTheFluxOfABandThatTheRunDoesNotCover) {
    // The bands lie within a single grid bin (3.02 to 3.05), partly outside the grid or, as 14 to
    // 195 and 0.01 to 0.05, wholly outside. All must lead to the same photons at 5 keV, so the
    // flux can't be scaled by a sum over the grid.
    const struct {
        double low, high;
    } bands[] = {{2, 8}, {3.02, 3.05}, {5, 20}, {14, 195}, {0.01, 0.05}, {0.03, 30}};
    for (const auto& [low, high] : bands) {
        source.band_lower = low;
        source.band_upper = high;
        source.flux_par = ergPerKev * std::log(high / low);
        EXPECT_NEAR(build()[49] / (1 / 5. - 1 / 5.1), 1, 0.015) << low;  // 5 to 5.1 keV
    }
}

TEST_F(SourceSpectra, HaveTheirLineInNarrowBands) {
    source.spec_type = line;
    source.spec_par = 6.43;  // in a bin from 6.4 to 6.5 keV
    source.flux_par = ergPerKev;
    // The first two bands share the line's grid bin, yet only the first holds 6.43 keV. The whole
    // 1 keV of flux then goes into that bin, at its middle: 1 / 6.45 photons.
    const struct {
        double low, high, photons;
    } bands[] = {{6.42, 6.44, 1 / 6.45}, {6.4, 6.42, 0}, {2, 8, 1 / 6.45}, {6, 200, 1 / 6.45}};
    for (const auto& [low, high, photons] : bands) {
        source.band_lower = low;
        source.band_upper = high;
        EXPECT_NEAR(build()[63], photons, 1e-9) << low;
    }
}

TEST_F(SourceSpectra, LoseWhatGasAbsorbs) {
    const std::vector<double> bare = build();
    source.nh = 1e22;
    const std::vector<double> absorbed = build();
    EXPECT_LT(absorbed[8], 0.3 * bare[8]);  // at 1 keV
    EXPECT_GT(absorbed[98], 0.99 * bare[98]);
    // With nh back at 0, only the gas at the source's redshift absorbs. Dividing by the bare
    // spectrum leaves the share that gets through, which must lie between those of bins 17 and 18,
    // on both sides of 1.9 keV.
    source.nh = 0;
    source.nhint = 1e22;
    source.zred = 1;
    // At 0.95 keV the gas sees 1.9 keV.
    EXPECT_THAT(build()[8] / bare[8],
                AllOf(Gt(absorbed[17] / bare[17]), Lt(absorbed[18] / bare[18])));
}

TEST_F(SourceSpectra, ShiftTheirTemplates) {
    source.spec_type = torusWhole;
    // A fraction must still find a template, though 2 has none in the test below.
    source.spec_par = 1.9;
    source.zred = 1;
    source.band_lower = 1;
    source.band_upper = 4;
    const std::vector<double> photons = build();
    const auto sum = [&](int from, int to) {
        return std::accumulate(photons.begin() + from, photons.begin() + to, 0.0);
    };
    // A redshift of 1 halves the template's edges 2, 4 and 8 to 1, 2 and 4 keV, which are the
    // beginnings of bins 9, 19 and 39. The ratio 0.5 is that of 30 to 60 photons in the second
    // template, and within a template's bin the photons are spread evenly.
    EXPECT_EQ(sum(0, 9), 0);
    EXPECT_NEAR(sum(9, 19) / sum(19, 39), 0.5, 1e-9);
    EXPECT_NEAR(photons[9], photons[18], 1e-9 * photons[9]);
    EXPECT_EQ(sum(40, 99), 0);
}

TEST_F(SourceSpectra, AreRefusedWithoutTheirData) {
    source.spec_type = torusWhole;
    source.spec_par = 2;
    EXPECT_THAT([&] { build(); }, ThrowsMessage<Failure>(HasSubstr("no torus template 2")));
    source.spec_type = userSpectrum;
    // read_user_spectrum looks for the file before it uses layout or units, so these needn't be
    // set here.
    source.spec_file = "missing.txt";
    EXPECT_THAT([&] { build(); },
                ThrowsMessage<Failure>(HasSubstr("user input spectra file: missing.txt")));
}
