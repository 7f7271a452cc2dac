/*
 * Writes small histories and exposure maps to a scratch folder and reads them back through the
 * code under test. The cases share one trace of four directions at two energies with 5 photons
 * each, 40 in all, whose first two directions are equal and get joined. Photon and block numbers
 * in the expectations follow from that layout.
 */
#include "photonhistory.h"

#include <gmock/gmock.h>

#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "testdata/tracedphotons.h"
#include "testing/scratchfolder.h"

using photonhistory::directionsFor, photonhistory::TracedPhotons;
using qorfits::OpenFile;
using testing::ElementsAre, testing::HasSubstr, testing::ThrowsMessage;

namespace {

struct History : testing::Test {
    std::string write(std::vector<FitsTable> tables) {
        const std::string path = folder / "photons.fits";
        writeFits(path, tables);
        return path;
    }
    // The history is constructed inside the lambda because the constructor itself is what has to
    // throw.
    void expectRefusal(std::vector<FitsTable> tables, const std::string& message) {
        const OpenFile history(write(std::move(tables)));
        EXPECT_THAT([&] { TracedPhotons traced(history); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }

    const ScratchFolder folder;
    TestTrace trace{.directions = {{1, 0}, {1, 0}, {1, 90}, {2, 90}}, .photonsEach = 5};
};

}  // namespace

TEST_F(History, JoinsEqualNeighbours) {
    const OpenFile history(write(photonHistory(trace, {{1, 0, 0}})));
    TracedPhotons traced(history);
    EXPECT_EQ(traced.total, 40);
    EXPECT_EQ(traced.sourceCount, 4);
    EXPECT_EQ(traced.geometricArea, 100);
    EXPECT_THAT(traced.energies, ElementsAre(2, 4));
    // Only the first two directions are joined; the third has the same theta but another azimuth.
    // sourceCount still tells 4.
    ASSERT_EQ(traced.directions.size(), 3);
    EXPECT_THAT(traced.directions[0].photons, ElementsAre(10, 10));
    EXPECT_THAT(traced.directions[1].photons, ElementsAre(5, 5));
    EXPECT_EQ(traced.directions[1].azimuth, 90);
    EXPECT_EQ(traced.directions[2].theta, 2);
}

TEST_F(History, KnowsWhereEachPhotonCameFrom) {
    const OpenFile history(write(photonHistory(trace, {{1, 0, 0}})));
    TracedPhotons traced(history);
    // Each block holds 5 photons, so 11 opens the third block, which belongs to direction 0 again
    // because of the joining. The last two cases step back after 40, as a number needn't follow
    // the one before.
    const struct {
        long long number;
        std::size_t direction, energy, block;
    } cases[] = {{1, 0, 0, 0},  {5, 0, 0, 0},  {6, 0, 1, 1}, {11, 0, 0, 2}, {20, 0, 1, 3},
                 {21, 1, 0, 4}, {40, 2, 1, 7}, {3, 0, 0, 0}, {26, 1, 1, 5}};
    for (const auto& expected : cases) {
        const auto [direction, energy, block] = traced.originOf(expected.number);
        EXPECT_EQ(direction, expected.direction) << expected.number;
        EXPECT_EQ(energy, expected.energy) << expected.number;
        EXPECT_EQ(block, expected.block) << expected.number;
    }
    // The numbers just outside 1 to 40. Zero would otherwise be taken for one of the first block.
    for (const long long number : {0, 41})
        EXPECT_THAT([&] { traced.originOf(number); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("none of the 40 photons")));
}

TEST_F(History, MustBeConsistent) {
    auto tables = photonHistory(trace, {{1, 0, 0}});
    // Every pair of an angle and an azimuth was traced, not one azimuth for each angle.
    tables[1].key("NOFFAXIS", 2);
    // Two directions at two energies cover 4 of the 8 rows, so the blocks end at photon 20 while
    // the total says 40.
    expectRefusal(tables, "Inconsistency in number of photons in raytracing event file");
    // Five directions at two energies would need 10 rows, and there are 8.
    tables[1].key("NOFFAXIS", 5);
    expectRefusal(tables, "Attempt to read past end of raytracing event file");
    expectRefusal(photonHistory(trace, {}), "photons.fits");
    expectRefusal(photonHistory({.geometricArea = 0}, {{1, 0, 0}}), "GEOMAREA must be positive");
    // The second direction starts at row 3, after the two energies of the first.
    trace.directions[1] = {NAN, 0};
    expectRefusal(photonHistory(trace, {{1, 0, 0}}),
                  "row 3 of INPUTPHOTONS has no valid direction");
}

TEST_F(History, GivesThePhotonsInOrder) {
    const OpenFile history(write(photonHistory(trace, {{7, 1, 2, 0.6}, {9, 3, 4, 0, "20621011"}})));
    // Reading the traced photons leaves the file at the input table, so this also shows that
    // ArrivedPhotons moves back to its own.
    const TracedPhotons traced(history);
    photonhistory::ArrivedPhotons photons(history);
    ASSERT_TRUE(photons.next());
    // The direction is a unit vector towards smaller z: 0.6 along x and 0 along y leave -0.8.
    EXPECT_THAT((std::vector{photons->x, photons->y, photons->xdir, photons->ydir, photons->zdir}),
                ElementsAre(1, 2, 0.6, 0, -0.8));
    EXPECT_EQ(photons->number, 7);
    ASSERT_TRUE(photons.next());
    EXPECT_EQ(photons->path, "20621011");
    EXPECT_FALSE(photons.next());
}

TEST(Directions, AreSharedOutByTime) {
    EXPECT_EQ(directionsFor({1}), 1);
    // Of ten bins, a quarter of the time gives 2.5, rounded up to 3, and three quarters give 7.5,
    // rounded up to 8. The eight empty bins get one each.
    EXPECT_EQ(directionsFor({0.25, 0.75, 0, 0, 0, 0, 0, 0, 0, 0}), 3 + 8 + 8);
    for (const double noShare : {double(NAN), -0.1, 1e8})
        EXPECT_THROW(directionsFor({0.5, noShare}), std::runtime_error) << noShare;

    const ScratchFolder folder;
    writeFits(
        folder / "map.fits",
        {FitsTable("OFFAXISHIST", {{"FRACTION", "1D"}, {"OFFAXISVAL", "1D"}, {"AZIMUTH", "1D"}})
             .row({0.75, 0.316, 88.15})
             .row({0.25, 0.5, 0})});
    const OpenFile map(folder / "map.fits");
    // The shares of two bins come to 1.5 and 0.5, rounded to 2 directions and 1. Only the first
    // azimuth has a minus sign, and the 0 appears as 360.
    EXPECT_THAT(photonhistory::whatToTrace(map),
                HasSubstr("offaxis=\"0.316 0.316 0.5\" "
                          "roll=\"-88.15 88.15 360\" resplaneonly=yes"));
}
