/*
 * Checks the spectra of the diffuse sky and of the unresolved sources, and the map and template
 * lookups behind them. The inputs are small and made by hand, so that most results can be followed
 * on paper. Fluxes are compared by turning photons back into energy with energyFlux(), and
 * quietly() hides what the code prints.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "mirvask/catalogue.h"
#include "mirvask/diffuse.h"
#include "mirvask/skymap.h"
#include "simulation/numerics.h"
#include "testing/captured.h"

using namespace mirvask;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Gives one more edge than centres. Each is computed from the lower end, so that rounding errors
// don't add up over many bins.
s_engrid grid(double low, double high, int bins) {
    s_engrid grid;
    const double width = (high - low) / bins;
    for (int i = 0; i <= bins; ++i) grid.ebin_edges.push_back(low + i * width);
    for (int i = 0; i < bins; ++i) grid.ebin_mid.push_back(low + (i + 0.5) * width);
    return grid;
}

double energyFlux(const s_engrid& grid, const std::vector<double>& photons, double low,
                  double high) {
    return simulation::ergPerKev * simulation::band_sum(grid.ebin_edges, photons, {low, high});
}

// The result is made before the call fills it, so its type needs a default constructor and can't
// be void.
template <typename Call>
auto quietly(const Call& call) {
    decltype(call()) result;
    outputOf([&] { result = call(); });
    return result;
}

// Two values on each axis. The spectra are power laws with as many photons as their number tells.
TorusTemplates templates() {
    TorusTemplates made;
    made.grid = {{1, 1000}, {1.6, 2}, {30, 60}, {0, 90}};
    made.spectra.edges = {0.1, 1, 10, 100};
    // Two values on each of four axes make 2 * 2 * 2 * 2 = 16 templates.
    for (int number = 0; number < 16; ++number)
        made.spectra.spectra.push_back({100. + number, 10, 1});
    return made;
}

}  // namespace

// Expected values were computed apart from this code, from the same formulas.
TEST(HotGas, FollowsFromSurveyRates) {
    const struct {
        const char* name;
        SurveyRates rates;
        double column, radius, continuum;
        double temperature, halo, bubble;
    } cases[] = {
        {"average sky",
         {600, 110, 125},
         3.489263e20,
         20,
         0,
         0.3431,
         1.366470676e-12,
         2.425590837e-12},
        {"less the charge exchange",
         {600, 110, 125},
         3.489263e20,
         20,
         1e-15,
         0.3431,
         1.366470676e-12,
         1.628631591e-12},
        {"dense gas", {600, 110, 125}, 5e21, 10, 0, 0.5437, 8.287287872e-13, 6.277321019e-13},
        {"no halo left", {900, 40, 125}, 1e20, 10, 0, 0.1719, 0, 9.544415130e-13},
        {"no bubble left", {600, 110, 125}, 3.489263e20, 20, 1e-14, 0.3431, 1.366470676e-12, 0},
    };
    // Between the first two cases only the continuum changes: it is taken from the bubble and
    // leaves the halo alone. Where nothing remains, as in the last two, the flux is exactly 0 and
    // not negative.
    for (const auto& test : cases) {
        s_obs obs;
        obs.nhgal = test.column;
        obs.radius = test.radius;
        const HotGas gas = hotGas(test.rates, obs, test.continuum);
        EXPECT_EQ(gas.haloTemperature, test.temperature) << test.name;
        EXPECT_NEAR(gas.haloFlux, test.halo, 1e-20) << test.name;
        EXPECT_NEAR(gas.bubbleFlux, test.bubble, 1e-20) << test.name;
    }
}

// Behind the bubble, a harder sky is a hotter halo: each step is of the twentieth part of a decade.
TEST(HotGas, TemperaturesRiseInEqualSteps) {
    s_obs obs;
    obs.nhgal = 1e20;
    // Starts at the lowest temperature, the one of the case without a halo. Ten steps of a factor
    // of 1.122 lead to 0.5437, that of the dense gas.
    double last = 0.1719;
    int steps = 0;
    // The rate rises slowly enough for no temperature to be skipped, which would show as a step
    // that is too large.
    for (double hard = 100; hard < 300; hard += 0.1) {
        const double next = hotGas({600, 200, hard}, obs, 0).haloTemperature;
        if (next == last) continue;
        EXPECT_NEAR(next / last, std::pow(10, 0.05), 0.001) << next;
        last = next;
        ++steps;
    }
    EXPECT_EQ(steps, 10);
}

TEST(SkyMap, Pixels) {
    // Pixels of 90 by 60 degrees. A direction on an edge belongs to the pixel that begins there:
    // (90, -30) is column 1 of row 1, index 5, with the value 6. The far ends belong to the last
    // pixel.
    const SkyMap map{{4, 3, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}}};
    EXPECT_EQ(map.at(0, -90), 1);
    EXPECT_EQ(map.at(89.9, -30.1), 1);
    EXPECT_EQ(map.at(90, -30), 6);
    EXPECT_EQ(map.at(360, 90), 12);
    EXPECT_EQ(map.boxMean(100, 0, 1), 6);    // all but the last column
    EXPECT_EQ(map.boxMean(0, -90, 1), 3.5);  // 1, 2, 5 and 6
}

TEST(ChargeExchange, LinesAndContinuum) {
    s_obs obs;
    obs.radius = 10;
    const s_engrid all = grid(0.1, 5, 980);
    const auto lines = quietly([&] { return chargeExchangeSpectrum(obs, all, {3, 0}, false); });
    // 3 photons/cm2/s/sr from 314 square arcmin, times the strengths of the lines.
    double photons = 0;
    for (double bin : lines) photons += bin;
    // 8.461595e-8 is a square arcmin in steradians, and 1.271 the sum of the strengths.
    EXPECT_NEAR(photons, 3 * 314.159 * 8.461595e-8 * 1.271, 2e-7);
    const auto both = quietly([&] { return chargeExchangeSpectrum(obs, all, {0, 1e-15}, false); });
    // The continuum is a flux per square arcmin between 0.2 and 2 keV, here times 314.159.
    EXPECT_NEAR(energyFlux(all, both, 0.2, 2), 3.14159e-13, 1e-17);
    // The grid begins just above the line at 0.5609, and this has to be told.
    EXPECT_THAT(outputOf([&] { chargeExchangeSpectrum(obs, grid(0.565, 5, 980), {3, 0}, false); }),
                HasSubstr("elo = 0.565000   line_en = 0.560900   ehi = 5.000000\n"));
}

TEST(TorusIndex, IsOfTheNearestTemplate) {
    const simulation::TorusGrid grid = templates().grid;
    // Values beyond the ends of an axis take the end.
    EXPECT_EQ(torusIndex(grid, 1, 0.1, 0, -1), 0u);
    EXPECT_EQ(torusIndex(grid, 3, 1e5, 90, 100), 15u);
    EXPECT_EQ(torusIndex(grid, 1.8, 30, 45, 45), 0u);   // halfway is still the lower
    // The logarithm of 40 is 1.6, nearer to 3 than to 0, though 40 itself is nearer to 1 than to
    // 1000. With the high value on three axes and the low viewing angle, which counts by one, the
    // number is 8 + 4 + 2.
    EXPECT_EQ(torusIndex(grid, 1.9, 40, 46, 44), 14u);  // by the logarithm of the column
}

TEST(SharedBins, AreDrawnByTheirShares) {
    const SharedBins bins{{0, 1, 3, 4}, {0.5, 0, 0.5}};
    simulation::Random random(1);
    int counts[4] = {};
    // Whole numbers sort the draws: 0 is the first bin, 1 and 2 the empty one, 3 the last.
    for (int i = 0; i < 10000; ++i) ++counts[static_cast<int>(bins.draw(random))];
    // Five times the standard deviation of 50.
    EXPECT_NEAR(counts[0], 5000, 250);
    EXPECT_THAT(counts, ElementsAre(10000 - counts[3], 0, 0, counts[3]));
}

// What the sources of each mix emit together has the flux that they were not drawn with, behind
// the Galaxy's gas.
TEST(Unresolved, HasItsFlux) {
    Params par;
    par.engrid = grid(0.5, 10.5, 1000);
    par.logNS.bandpasslo = 2;
    par.logNS.bandpasshi = 10;
    par.logNS.specmod1 = "brems";
    par.logNS.specpar1 = 5;
    par.logNS.specmod2 = "pow";
    par.logNS.specpar2 = 2;
    // Only the two highest ranges of columns have sources. In lower ones a source's own gas would
    // take flux after the scaling, and the sum would fall short of 4e-13.
    par.logNS.fabs = {0, 0, 0, 0, 0.5, 0.5};
    par.logNS.fpar = {0.2, 0.2, 0.2, 0.2, 0.2};
    // Holds par by reference, so each call sees what the loops have set by then.
    const auto flux = [&] {
        const auto photons =
            quietly([&] { return unresolvedSpectrum(par, 3e-13, 1e-13, templates()); });
        return energyFlux(par.engrid, photons, 2, 10);
    };
    for (int mix : {oneModel, absorbed, throughTorus}) {
        par.logNS.spectype1 = mix;
        // Whether the second population has its own model or joins the first, 3e-13 and 1e-13 must
        // add up to the same.
        for (bool same : {false, true}) {
            par.logNS.samespec = same;
            par.obs.nhgal = 0;
            EXPECT_NEAR(flux(), 4e-13, 1e-17) << mix << same;
            par.obs.nhgal = 1e23;
            EXPECT_LT(flux(), 3.5e-13) << mix << same;
        }
    }
}
