/*
 * Checks with a linear gain that average plus offset gives the reference energy's channel, even if
 * the range cuts off part of the line.
 */
#include "pixelmeshes.h"

#include <gmock/gmock.h>

TEST(BuildMeshes, RefersToTheLinesEnergyWhateverTheRange) {
    // A lopsided line whose broad half sticks out of a narrow range.
    callines::CalLines lines;
    lines.count = 2;
    lines.energy = {6000, 5980};
    lines.width = {1, 10};
    lines.intensity = {1, 1};
    lines.reference = 5990;
    qorqmv::engain::EnergyGainData gain;
    // Every pixel has 0.5 eV per channel, so 5990 eV lies at channel 11980.
    for (auto& pixel : gain.coefficients)
        for (auto& coefficients : pixel) coefficients = {0, 0.5, 0};

    qmvgain::Par par;
    par.range.start = par.range.stop = -1;
    par.broadening = 5;
    // The narrow range starts at 5975 eV, half a width below the broad component; the wide one
    // holds both wings.
    for (const double spread : {5.0, 100.0}) {
        par.range.extra = spread;
        const qmvgain::PixelMeshes meshes = qmvgain::buildMeshes(par, lines, {1, {gain}});
        const qorgain::CalProfile& profile = meshes.profiles[7];
        EXPECT_EQ(profile.mesh.front(), (5980 - spread) / 0.5);
        EXPECT_NEAR(profile.average + profile.referenceOffset, 5990 / 0.5, 1e-6) << spread;
        EXPECT_NEAR(meshes.sigmas[7], 5 / 2.3548 / 0.5, 1e-3);
    }
}
