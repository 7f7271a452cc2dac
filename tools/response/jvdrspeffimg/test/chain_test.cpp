/*
 * Runs several programs one after the other in a scratch folder and compares what comes out at the
 * end with what went in. The first test moves events with a simulated motion and checks that the
 * flat field of jvdrspeffimg moves a single open pixel back to where the event was. The second
 * traces photons from the axis and checks that the response repeats the telescope's own area. Each
 * program reads files that earlier steps wrote, so the steps can't change places.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "imagerdata.h"
#include "testdata/areacalibration.h"
#include "testdata/instrumentmap.h"
#include "testdata/metrologydata.h"
#include "testdata/observation.h"
#include "testdata/responsematrix.h"
#include "testdata/testtelescope.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

namespace {

// RAW lies in the middle of ACT, so without motion an ACT coordinate is the RAW one plus (256 -
// 128) / 2 = 64.
constexpr int rawSize = 128, actSize = 256;

// ASSERT_EQ leaves just this function, which therefore returns void; the calling test goes on
// after a failure.
void expectSuccess(const ProgramResult& result) { ASSERT_EQ(result.status, 0) << result.err; }

/// The brightest pixel, from 1.
std::pair<int, int> brightest(const std::vector<std::vector<double>>& rows) {
    // Stays 0, 0 if no pixel is above 0. Of equally bright pixels the first one found is kept.
    std::pair<int, int> place;
    double highest = 0;
    for (std::size_t y = 0; y < rows.size(); ++y)
        for (std::size_t x = 0; x < rows[y].size(); ++x)
            if (rows[y][x] > highest) {
                highest = rows[y][x];
                place = {x + 1, y + 1};
            }
    return place;
}

}  // namespace

TEST(FlatField, MovesPixelsAsTheirEventsMoved) {
    const ScratchFolder folder;
    writeMetrologyDefinitions(folder.path());
    const std::vector<std::pair<int, int>> events{{100, 150}, {150, 100}, {128, 150}};
    std::vector<EventValues> rows;
    // The events come at 102, 104 and 106 s, so that each one meets another phase of the motion.
    for (std::size_t i = 0; i < events.size(); ++i)
        rows.push_back(
            {{"TIME", 102 + 2 * i}, {"ACTX", events[i].first}, {"ACTY", events[i].second}});
    writeFits(folder / "events.fits", {imagerEvents(1, rows)});
    expectSuccess(
        runProgram("vonksim", folder.path(),
                   {"infile1=events.fits", "infile2=NONE", "outrootjvd=moved", "outrootvonk=camera",
                    "jvd1teldef=jvd1.teldef", "jvd2teldef=jvd2.teldef", "vonk1teldef=vonk1.teldef",
                    "vonk2teldef=vonk2.teldef", "typemotion=3", "freq1=0.1", "freq2=0.03",
                    "xamp1=1", "yamp1=1", "ramp1=30", "seed=1"}));
    expectSuccess(runProgram(
        "vonk2det", folder.path(),
        {"instrume=1", "infile1=camera1.fits", "infile2=camera2.fits", "outfile=offsets.fits",
         "vonk1teldef=vonk1.teldef", "vonk2teldef=vonk2.teldef", "jvdteldef=jvd1.teldef"}));
    // The optical axis rests at 64.5, the middle of 128 pixels. It gets a row for each time of the
    // offsets, because jvdrspeffimg refuses tables with different numbers of rows.
    FitsTable axis("AXIS", {{"TIME", "1D"}, {"RAWX_FLOAT", "1D"}, {"RAWY_FLOAT", "1D"}});
    for (const double time : readColumn(folder / "offsets.fits", "VONK_OFFSETS", "TIME"))
        axis.row({time, 64.5, 64.5});
    writeFits(folder / "axis.fits", {axis});

    const auto rawX = readColumn(folder / "moved1.fits", "EVENTS", "RAWX");
    const auto rawY = readColumn(folder / "moved1.fits", "EVENTS", "RAWY");
    for (std::size_t i = 0; i < events.size(); ++i) {
        const double time = 102 + 2 * static_cast<double>(i);
        // Just 0.2 s around the event are good time, so the flat field shows the detector as it
        // lay at that moment.
        writeFits(folder / "map.fits", exposureMap({.goodTimes = {{{time - 0.1, time + 0.1}}},
                                                    .rawSize = rawSize,
                                                    .actSize = actSize}));
        std::vector<std::vector<double>> hole(rawSize, std::vector<double>(rawSize));
        // One open pixel where the event was detected. The image has its rows first and counts
        // from 0, RAW from 1.
        hole.at(static_cast<int>(rawY[i]) - 1).at(static_cast<int>(rawX[i]) - 1) = 1;
        writeFits(folder / "hole.fits", {FitsTable::image("", hole), onAxisArea({{2, 1}})});
        // The exclamation mark lets each round replace the flat field of the round before. The
        // baffle can be all zeros because no response is asked for and no photon has to pass it.
        expectSuccess(runProgram(
            "jvdrspeffimg", folder.path(),
            {"instrume=JVD1", "erange=2,2", "dattfile=axis.fits", "filtoffsetfile=offsets.fits",
             "emapfile=map.fits", "qefile=NONE", "rmffile=NONE", "onaxisffile=hole.fits",
             "onaxiscfile=hole.fits", "vigfile=NONE", "outflatfile=!flat.fits", "stopsys=ACT",
             "outfile=NONE", "vmqevtfile=NONE", "baffle=0,0,0,0,0,0"}));
        const auto [x, y] = brightest(readPixelRows(folder / "flat.fits", ""));
        EXPECT_LE(std::abs(x - events[i].first), 1) << i;
        EXPECT_LE(std::abs(y - events[i].second), 1) << i;
        // Without this a motion of almost nothing would pass the test: the event has to be over 3
        // pixels away from RAW plus 64, its place without any correction.
        EXPECT_GT(std::hypot(rawX[i] + 64 - x, rawY[i] + 64 - y), 3) << "hardly a motion";
    }
}

TEST(TracedArea, IsTheTelescopesForATargetOnTheAxis) {
    const ScratchFolder folder;
    std::vector<std::string> arguments = writeTelescope(folder.path(), TestTelescope({60, 62}));
    for (const char* argument :
         {"numphoton=3000", "energy=1 2 4", "seed=5", "misalign=-1 -1 -1 -1 -1 -1",
          "externobjects=none", "source=point", "offaxis=0", "roll=-360", "phisttype=brief",
          "resplaneonly=yes", "outphistfile=photons.fits", "outeafile=area.fits"})
        arguments.push_back(argument);
    expectSuccess(runProgram("vmqraytrace", folder.path(), arguments));

    writeFits(folder / "ehk.fits", {housekeeping({{100, 80, 20}, {160, 80, 20}, {210, 80, 20}})});
    // 40 and 60 s of good time, together the 100 s that the flat field must show at the end.
    writeFits(folder / "gti.fits", {goodTimes({{100, 140}, {150, 210}})});
    writeFits(folder / "instrument.map", {instrumentMap("JVD1", pixelsInUse(100))});
    expectSuccess(runProgram("qorexpmap", folder.path(),
                             {"ehkfile=ehk.fits", "gtifile=gti.fits", "instrume=JVD1",
                              "instmap=instrument.map", "outfile=map.fits"}));

    // The bins have their middles at 1, 2 and 4 keV, the energies that were traced, so the areas
    // can be compared one by one.
    writeFits(folder / "layers.rmf", layerMatrices({0.5, 1.5, 2.5, 5.5}, 1));
    // No efficiency and no vignetting are applied, and the baffle's openings of 9 mm lie around
    // the middle, so what remains is the telescope's area. The same area file serves as the fine
    // and the coarse one.
    expectSuccess(runProgram(
        "jvdrspeffimg", folder.path(),
        {"instrume=JVD1", "erange=1,4", "dattfile=NONE", "filtoffsetfile=NONE", "emapfile=map.fits",
         "qefile=NONE", "rmffile=layers.rmf", "onaxisffile=area.fits", "onaxiscfile=area.fits",
         "vigfile=NONE", "outflatfile=flat.fits", "outmaptype=EXPOSURE", "stopsys=SKY",
         "outfile=out", "vmqevtfile=photons.fits", "minphoton=1", "baffle=50.5,50.5,9,0,9,100"}));
    const std::vector<double> expected = readColumn(folder / "area.fits", "EFFAREA1", "EFFAREA");
    const std::vector<double> areas = readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
    ASSERT_EQ(expected.size(), 3);
    // Both areas come from the same traced photons, so chance cancels and the tolerance can be far
    // smaller than the scatter of 3000 photons.
    for (int energy = 0; energy < 3; ++energy)
        EXPECT_NEAR(areas.at(energy) / expected[energy], 1, 1e-6) << energy;
    const auto flat = readPixelRows(folder / "flat.fits", "");
    EXPECT_NEAR(flat.at(flat.size() / 2).at(flat.size() / 2), 100, 1e-4);
}
