/*
 * Checks the two factors that turn the on-axis area into the effective area, with numbers small
 * enough to work out by hand. The off-axis ratio compares the area that the traced photons give
 * with the coarse on-axis area; the mean transmission weighs the pixel groups by their photons.
 */
#include "effectivearea.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace qorvkqarfgen;
using testing::DoubleNear, testing::HasSubstr, testing::Pointwise, testing::ThrowsMessage;

namespace {

const std::vector<double> halves{0.5, 0.5};
// Two directions, 0 and 60 arcmin off the axis, with the photons traced at each of the two
// energies.
const std::vector<photonhistory::TracedDirection> directions{{0, 0, {10, 20}}, {60, 0, {40, 80}}};

}  // namespace

TEST(OffAxisRatio, SumsTheBinsByTheirTime) {
    const photonhistory::AreaPoints coarse{{1, 2}, {50, 25}};
    const double cosine = std::cos(3.14159265358979324 / 180);  // of 60 arcmin
    // At the first energy the bins give 0.5 * 100 * 5 / 10 = 25 and 0.5 * 100 * 10 / 40 = 12.5,
    // the latter times the cosine, over an area of 50. At the second it is 0.5 * 100 * 20 / 20 =
    // 50 over 25, so 2.
    EXPECT_THAT(offAxisRatios({100, directions, halves, coarse}, {{5, 10}, {20, 0}}),
                Pointwise(DoubleNear(1e-12), {(25 + 12.5 * cosine) / 50, 2.0}));
}

TEST(OffAxisRatio, FailsWhereItHasNoValue) {
    const photonhistory::AreaPoints noArea{{1, 2}, {50, 0}}, coarse{{1, 2.5}, {50, 25}};
    const merzoq::Image<double> weights{{5, 10}, {20, 0}};
    EXPECT_THAT([&] { offAxisRatios({100, directions, halves, noArea}, weights); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no on-axis effective area at 2 keV")));
    // The second direction has no photons at the second energy, which would be a division by zero.
    const std::vector<photonhistory::TracedDirection> untraced{{0, 0, {10, 20}}, {60, 0, {40, 0}}};
    EXPECT_THAT([&] { offAxisRatios({100, untraced, halves, coarse}, weights); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no ray-traced photons at 2.5 keV")));
}

TEST(MeanTransmission, CountsTheGroupsByTheirPhotons) {
    const merzoq::Efficiencies efficiencies{
        .qe = {.count = 2, .transmission = {{1, 0.5}, {0, 1}}},
        .contamination = {.count = 1, .transmission = {{0.5}, {1}}}};
    PhotonSums sums;
    sums.qeGroups = {1, 3};
    sums.contaminationGroups = {4};
    // The first energy has (1 * 1 + 3 * 0.5) / 4 = 0.625 from the quantum efficiency, and the
    // second (1 * 0 + 3 * 1) / 4 = 0.75.
    EXPECT_THAT(meanTransmissions(efficiencies, sums),
                Pointwise(DoubleNear(1e-12), {0.625 * 0.5, 0.75}));
    // Without photons there is no mean, and the result must be 0 rather than NaN.
    sums.contaminationGroups = {0};
    EXPECT_THAT(meanTransmissions(efficiencies, sums), testing::ElementsAre(0, 0));
}
