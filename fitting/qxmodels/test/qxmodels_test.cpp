/*
 * Checks the models in two groups: Models calls the functions on valarrays, Arrays calls the entry
 * points for plain arrays. The two evaluate overloads hide the difference in calling, and grid
 * makes even bins. Expected values are integrals over a band, ratios that a shift in energy must
 * give, or results simple enough to work out by hand.
 */
#include "qxmodels/qxmodels.h"

#include <gmock/gmock.h>

#include <cmath>

#include "qxmodels/modelfunctions.h"

using testing::Each;
using testing::ElementsAre;

namespace {

using Face = void(const float*, const int*, const float*, const int*, float*, float*);

std::vector<float> evaluate(Face* model, const std::vector<float>& edges,
                            const std::vector<float>& params) {
    const int bins = static_cast<int>(edges.size()) - 1, spectrum = 1;
    // Starts at -1, which no model should give, so that a bin left unwritten shows up.
    std::vector<float> flux(bins, -1);
    // The null fluxError checks in passing that the entry points accept a caller without room for
    // errors.
    model(edges.data(), &bins, params.data(), &spectrum, flux.data(), nullptr);
    return flux;
}

RealArray evaluate(QXCCall* model, const RealArray& edges, const RealArray& params) {
    // flux starts empty here, so the model has to size it; callModelFunction passes one that
    // already has its length.
    RealArray flux, errors;
    model(edges, params, 1, flux, errors, "");
    return flux;
}

RealArray grid(double low, double high, int bins) {
    RealArray edges(bins + 1);
    // Each edge is computed from low rather than from the edge before, so rounding doesn't add up
    // along the grid.
    for (int i = 0; i <= bins; ++i) edges[i] = low + (high - low) * i / bins;
    return edges;
}

}  // namespace

// The expected photons in a band were integrated with scipy from the published formulas and tables.
TEST(Models, EmitWhatTheoryTells) {
    // Some can be checked by hand: index 1 from 2 to 8 keV gives ln 4 = 1.386, and the line within
    // one deviation on both sides gives 0.683.
    const struct {
        const char* name;
        QXCCall* model;
        RealArray params;
        double low, high, photons;
    } cases[] = {
        {"steep power law", powerLaw, {1.7}, 0.5, 2, 1.4413322657714474},
        {"index 1", powerLaw, {1}, 2, 8, 1.3862943611198906},
        {"almost 1", powerLaw, {1 + 1e-9}, 2, 8, 1.3862943591980785},
        {"index 5 far out", powerLaw, {5}, 500, 515, 4.460518083372444e-13},
        {"wide line", emissionLine, {6.4, 0.1}, 6.3, 6.5, 0.682689492137},
        {"black body", blackBody, {0.5}, 0.5, 1.5, 0.49407959881070906},
        {"bremsstrahlung", bremsstrahlung, {2}, 1, 3, 0.12180061623412979},
        {"cool bremsstrahlung", bremsstrahlung, {0.5}, 0.5, 5, 0.08896779467144067},
        {"plasma", thermalPlasma, {1, 1, 0}, 0.5, 2, 0.9687420011053256},
        {"its hard part", thermalPlasma, {1, 1, 0}, 2, 10, 0.034743131632050034},
        {"cool, poor plasma", thermalPlasma, {0.2, 0.3, 0}, 0.3, 1, 0.4375136717205991},
        {"iron lines", thermalPlasma, {6, 0.3, 0}, 6, 8, 0.014637522570941709},
        {"hotter than the table", thermalPlasma, {60, 1, 0}, 1, 10, 0.26167150932657235},
        // The same band at the source; the photons arrive twice as slowly.
        {"distant plasma", thermalPlasma, {1, 1, 1}, 0.25, 1, 0.9687420011053256 / 2},
    };
    for (const auto& test : cases) {
        const RealArray flux = evaluate(test.model, grid(test.low, test.high, 300), test.params);
        ASSERT_EQ(flux.size(), 300u) << test.name;
        // The ratio makes the tolerance relative, so 4e-13 photons are tested as strictly as 1.4.
        EXPECT_NEAR(flux.sum() / test.photons, 1, 1e-5) << test.name;
    }
}

TEST(Models, PlasmaEnergyFluxes) {
    for (const auto& [low, high, expected] :
         {std::tuple{0.5, 2., 1.480e-23}, std::tuple{2., 10., 1.435e-24}}) {
        // Every photon is counted with its bin's middle energy below, so the bins must be fine:
        // 0.0003 keV in the first band.
        const RealArray edges = grid(low, high, 5000);
        const RealArray flux = evaluate(thermalPlasma, edges, {1, 1, 0});
        double sum = 0;
        for (size_t i = 0; i < flux.size(); ++i) sum += flux[i] * (edges[i] + edges[i + 1]) / 2;
        // 1.60218e-9 erg is 1 keV, and 1e14 is the unit of the norm; what remains is in erg cm3/s.
        EXPECT_NEAR(sum * 1.60218e-9 / 1e14 / expected, 1, 1e-3);
    }
}

// A recombination edge inside a bin counts from its own energy on.
TEST(Models, PlasmaDoesNotDependOnTheBins) {
    // One bin alone, so that an edge counted for the whole bin, or not at all, can't be made up
    // for by a neighbour.
    EXPECT_NEAR(evaluate(thermalPlasma, {1.25, 1.3}, {0.6, 1, 0})[0], 0.005972196, 1e-7);
}

// In a bin as a whole, a line would have the same flux wherever in the bin it lies.
TEST(Models, FluxFollowsNarrowLinesWithinABin) {
    // Bins of 0.1 keV; the one with index 4 runs from 6.4 to 6.5.
    const RealArray edges = grid(6, 7, 10);
    // The energy that a fit would see, with each bin's photons at its middle. If a line stayed
    // whole in its bin, 6.42 and 6.49 would both give 6.45.
    const auto meanEnergy = [&](const RealArray& flux) {
        double sum = 0;
        for (size_t i = 0; i < flux.size(); ++i) sum += flux[i] * (edges[i] + edges[i + 1]) / 2;
        return sum / flux.sum();
    };
    // The widths 0.07999 and 0.08 lie on both sides of where widthForBin changes its formula, 2 *
    // 0.4 * 0.1, and so would show a step there.
    for (const double energy : {6.4, 6.42, 6.45, 6.49})
        for (const double width : {0., 0.05, 0.07999, 0.08})
            EXPECT_NEAR(meanEnergy(evaluate(emissionLine, edges, {energy, width})), energy, 2e-3)
                << width;
    // At width 0 the line counts as 0.04 wide, so the bin reaches 1.25 deviations to each side of
    // its middle and holds about 0.79.
    EXPECT_GT(evaluate(emissionLine, edges, {6.45, 0})[4], 0.75)
        << "fits would make up for what the neighbours get, with too much flux";
    // The gas is too cool for more than the line of iron at 6.7 keV.
    const auto shifted = [&](double redshift) {
        // An abundance of 1e4 leaves the continuum of hydrogen and helium far behind the rest.
        return meanEnergy(evaluate(thermalPlasma, edges, {2, 1e4, redshift}));
    };
    // Both shifts leave the line near 6.48 keV, in the same bin. Whole in that bin, it would give
    // a ratio of 1, which is 0.001 off and beyond the tolerance.
    EXPECT_NEAR(shifted(0.035) / shifted(0.034), 1.034 / 1.035, 2e-4);
}

TEST(Models, GridsFromEnergy0StayFinite) {
    // One parameter list serves all five, as each reads just the leading values it needs.
    for (QXCCall* model : {powerLaw, blackBody, bremsstrahlung, thermalPlasma, photoAbsorption}) {
        const RealArray flux = evaluate(model, {0, 0.1, 0.2}, {1, 1, 0});
        EXPECT_TRUE(std::isfinite(flux.sum()) && flux.min() > 0) << flux[0] << " " << flux[1];
    }
}

TEST(Arrays, GasWithoutHeatEmitsNothing) {
    for (Face* model : {qxrays_, qxblbd_, qxbrms_})
        EXPECT_THAT(evaluate(model, {1, 2, 3}, {0, 1, 0}), Each(0));
}

TEST(Arrays, NarrowLineIsInOneBin) {
    // A line on the edge at 2 belongs to the bin above it. The next two miss the grid: 0.9 is
    // below it, and the last edge, 4, has no bin above.
    EXPECT_THAT(evaluate(qxgaul_, {1, 2, 3, 4}, {2, -0.1f}), ElementsAre(0, 1, 0));
    EXPECT_THAT(evaluate(qxgaul_, {1, 2, 3, 4}, {0.9f, -0.1f}), Each(0));
    EXPECT_THAT(evaluate(qxgaul_, {1, 2, 3, 4}, {4, -0.1f}), Each(0));
}

TEST(Arrays, Absorption) {
    // The outer pairs are narrow bins around 1 and 6.4 keV; the results at index 0 are for 1 keV.
    const std::vector<float> edges{0.99f, 1.01f, 6.39f, 6.41f};
    EXPECT_THAT(evaluate(qxphab_, edges, {0, 0}), Each(1));
    // From the row up to 1.303 keV: 120.6 + 169.3 - 47.7 = 242.2, times 0.01.
    EXPECT_NEAR(-std::log(evaluate(qxphab_, edges, {1, 0})[0]), 2.422, 1e-3);
    // Gas at redshift 1 sees photons of 1 keV at 2 keV.
    EXPECT_NEAR(-std::log(evaluate(qxphab_, edges, {10, 1})[0]), 4.3013, 1e-3);
    // The last formula also holds above 10 keV.
    EXPECT_NEAR(-std::log(evaluate(qxphab_, {19, 21}, {100, 0})[0]), 0.1507, 1e-4);
}

TEST(Arrays, PowerLawTakesDoubles) {
    // The integral of E^-2 is 1 - 1/2 = 0.5 over the first bin and 1/2 - 1/4 = 0.25 over the
    // second.
    const double edges[] = {1, 2, 4}, index = 2;
    // The sevens must survive, since the power law gives no errors.
    double flux[2], errors[2] = {7, 7};
    C_powerLaw(edges, 2, &index, 1, flux, errors, "pl");
    EXPECT_THAT(flux, ElementsAre(testing::DoubleEq(0.5), testing::DoubleEq(0.25)));
    EXPECT_THAT(errors, Each(7));
}
