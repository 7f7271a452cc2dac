/*
 * Runs the whole program on small FITS files and checks its event and trace files, messages and
 * exit status. CameraFolder supplies the calibration files and the usual parameters, hitsIn turns
 * pixels and energies into an occurrence, and the test writes these as in.fits before it calls
 * run(). The columns are then read back as flat lists of numbers, which setBits splits into rows
 * for the status bits. Several runs share one folder, so those that replace an earlier result need
 * clobber=yes.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "recostatus.h"
#include "testdata/occurrences.h"
#include "testdata/stripcalibration.h"
#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"
#include "testphotons.h"

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsNan;
using testing::Not;
using namespace wkzevtidlib;

namespace {

using Numbers = std::vector<double>;

/// A folder with the camera's calibration files.
class CameraFolder : public ScratchFolder {
public:
    // Runs before any test writes in.fits; a test can overwrite single calibration files
    // afterwards.
    CameraFolder() {
        writeStripCalibration(path(), "WKZ");
        writeProbabilities(path());
    }
    ProgramResult run(const std::vector<std::string>& changes = {}) const {
        // The changes are parameters of the form name=value, applied to the usual ones.
        return runProgram(
            "wkzevtid", path(),
            withChanges({"infile=in.fits", "outfile=out.fits", "remapfile=remapping.fits",
                         "fluorefile=lines.fits", "badpixfile=badpix.fits",
                         "probseqfile=probseq.fits", "probfovfile=probfov.fits"},
                        changes));
    }
    Numbers column(const char* name, const char* file = "out.fits") const {
        return readColumn(*this / file, "EVENTS", name);
    }
};

/// An occurrence with the energy in each of the pixels.
EventValues hitsIn(const std::vector<Pixel>& pixels, const Numbers& energies,
                   const EventValues& others = {}) {
    // The qualified name is needed because wkzevtidlib, whose names are all visible here, has a
    // Signal too.
    std::vector<::Signal> signals;
    // The energies are repeated when there are fewer than pixels, so {50} gives each pixel 50 keV.
    // The list must not be empty unless the pixels are.
    for (std::size_t i = 0; i < pixels.size(); ++i)
        signals.push_back({readoutOf(pixels[i]), energies[i % energies.size()]});
    return withSignals(signals, others);
}

/// The set bits of each row.
std::vector<std::vector<int>> setBits(const Numbers& column, int width) {
    // Element i is bit i % width of row i / width. The bits of a row come out in ascending order,
    // so expected lists must be ascending as well.
    std::vector<std::vector<int>> rows(column.size() / width);
    for (std::size_t i = 0; i < column.size(); ++i)
        if (column[i] != 0) rows[i / width].push_back(static_cast<int>(i) % width);
    return rows;
}

std::vector<std::vector<int>> recoStatus(const CameraFolder& folder) {
    return setBits(folder.column("RECO_STATUS"), recoStatusBits);
}

}  // namespace

TEST(Wkzevtid, ReachesEveryOutcome) {
    // Six neighbours in a chain are too many for one cluster. The first three alone make a row
    // whose outcome depends on the energies: 50, 60, 50 merges into one hit, while 60, 50, 50 has
    // the wrong shape.
    const std::vector<Pixel> line{{0, 1, 3}, {0, 2, 3}, {0, 3, 3}, {0, 4, 3}, {0, 5, 3}, {0, 5, 2}};
    // No two of these touch, so they stay five hits, one more than can be put in order.
    const std::vector<Pixel> apart{{0, 1, 1}, {0, 1, 3}, {0, 1, 5}, {0, 3, 1}, {0, 3, 3}};
    const std::vector<Pixel> triangle{{0, 1, 1}, {0, 5, 1}, {2, 3, 5}};
    // The probability file gives 0 to sequences that begin in such a layer, so each order fails
    // there and the escape calculation follows.
    const std::vector<Pixel> beside{{200, 1, 1}, {200, 5, 1}, {200, 3, 5}};
    // More signals than the limit of 100, yet the expected outcome is RECO_READALL: the flag
    // decides before the count does.
    const std::vector<Pixel> all(250, Pixel{0, 1, 1});
    // The first of two hits can take at most E - E / (1 + 2E / 511) of the energy E: about 28 of
    // 100 keV, 116 of 240 and 421 of 600. So 50 + 50 fits neither order, 40 + 200 fits one and 300
    // + 300 both, which leaves the last to the tie-breaking. A second signal of 23 or 27 keV lies
    // in the fluorescence range of silicon or CdTe and is merged with its origin.
    const struct {
        EventValues occurrence;
        std::vector<int> bits;
    } cases[] = {
        {hitsIn({{0, 1, 1}}, {50}, {{"FLAG_TRIGPAT", bitCell(31)}}),
         {RECO_PSEUDO, RECO_ONE_SIGNAL}},
        {hitsIn({{0, 1, 1}}, {50}, {{"FLAG_CALMODE", 1}}), {RECO_CALMODE, RECO_SKIP_RECO}},
        {hitsIn(all, {50}, {{"FLAG_HITPAT", bitCell(4, {3})}}), {RECO_READALL, RECO_SKIP_RECO}},
        {hitsIn({{0, 1, 1}}, {50}, {{"PROC_STATUS", bitCell(32, {1})}}), {RECO_BAD_PROC_STATUS}},
        {{}, {RECO_NO_SIGNALS}},
        {hitsIn({{0, 1, 1}}, {50}, {{"FLAG_HITPAT", bitCell(4, {2})}}), {RECO_FASTBGO_HITPAT}},
        {hitsIn({{0, 1, 1}}, {50}, {{"FLAG_FASTBGO", bitCell(4, {1})}}), {RECO_FASTBGO_HITPAT}},
        {hitsIn(std::vector<Pixel>(101, Pixel{0, 1, 1}), {50}), {RECO_TOO_MANY_SIGNALS}},
        {hitsIn({{0, 1, 1}, {0, 2, 2}, {0, 5, 5}, {0, 5, 4}}, {4.9, NAN, 50, 50}),
         {RECO_ALL_SIGNALS_LOW}},
        {hitsIn(line, {50}), {RECO_CLUSTER_TOO_MANY_SIGNALS}},
        {hitsIn({line[0], line[1], line[2]}, {60, 50, 50}), {RECO_CLUSTER_WRONG_SHAPE}},
        {hitsIn({{0, 3, 3}, {1, 3, 3}, {2, 3, 3}, {3, 3, 3}}, {50}), {RECO_SI_SI_GROUP_TOO_LARGE}},
        {hitsIn(apart, {50}), {RECO_TOO_MANY_HITS}},
        {hitsIn({{0, 1, 1}, {2, 3, 3}}, {50}), {RECO_ALL_BAD_F_M_EQ_2}},
        {hitsIn(triangle, {300}),
         {RECO_ALL_BAD_F_M_GT_2, RECO_GOTO_ESCAPE_CALC_VIA_G_FAILURE, RECO_PERFORM_ESCAPE_CALC}},
        {hitsIn({{200, 1, 1}, {210, 5, 5}}, {300}), {RECO_ALL_LOW_PROB_M_EQ_2}},
        {hitsIn(beside, {160, 110, 170}),
         {RECO_ALL_LOW_PROB_M_GT_2, RECO_GOTO_ESCAPE_CALC_VIA_PROBSEQ_FAILURE,
          RECO_PERFORM_ESCAPE_CALC}},
        {hitsIn({{0, 3, 3}, {2, 3, 3}, {4, 3, 3}}, {50}),
         {RECO_SINGULARITY_IN_ESCAPE_CALC, RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE}},
        {hitsIn({{0, 1, 1}}, {50}), {RECO_ONE_SIGNAL}},
        {hitsIn({{0, 1, 1}, {0, 1, 2}}, {50, 1}), {RECO_ONE_GOOD_SIGNAL}},
        {hitsIn({line[0], line[1], line[2]}, {50, 60, 50}), {RECO_ONE_HIT_REMAINING_1_0}},
        {hitsIn({{100, 1, 1}, {100, 3, 1}}, {50, 27}), {RECO_ONE_HIT_REMAINING_1A_1A}},
        {hitsIn({{100, 1, 1}, {101, 1, 1}}, {50, 27}), {RECO_ONE_HIT_REMAINING_1A_1B}},
        {hitsIn({{100, 1, 1}, {4, 1, 1}}, {50, 23}), {RECO_ONE_HIT_REMAINING_1A_2}},
        {hitsIn({{1, 1, 1}, {0, 1, 1}}, {50, 23}), {RECO_ONE_HIT_REMAINING_1A_3}},
        {hitsIn({{0, 1, 1}, {2, 3, 3}}, {40, 200}), {RECO_ONE_SEQUENCE_REMAINING_F}},
        {hitsIn({{0, 1, 1}, {200, 3, 3}}, {300}), {RECO_ONE_SEQUENCE_REMAINING_PROBSEQ}},
        {hitsIn({{0, 1, 1}, {2, 3, 3}}, {300}), {RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK}},
    };
    std::vector<EventValues> occurrences;
    for (const auto& test : cases) occurrences.push_back(test.occurrence);
    const CameraFolder folder;
    writeFits(folder / "in.fits", {comptonOccurrences(occurrences)});
    // The background and calibration rows get their outcomes with rejectbgo and skipreco switched
    // on. One run covers all cases, so no row may depend on what the one before left behind.
    const ProgramResult result = folder.run({"rejectbgo=yes", "skipreco=yes", "b=1"});
    ASSERT_EQ(result.status, 0) << result.err;
    const auto bits = recoStatus(folder);
    // Must hold before the loop, which uses the row number as the index of the case.
    ASSERT_EQ(bits.size(), std::size(cases));
    for (std::size_t i = 0; i < bits.size(); ++i) EXPECT_EQ(bits[i], cases[i].bits) << i + 1;
    const Numbers signals = folder.column("NUMSIGNAL");
    EXPECT_EQ(signals[3], 0);    // rejected before they are counted
    EXPECT_EQ(signals[7], 101);  // too many

    // No angle agrees within no error, and nobody knows what a full read-out is.
    writeFits(folder / "in.fits", {comptonOccurrences({hitsIn(beside, {160, 110, 170})})});
    FitsTable badPixels("BADPIX",
                        {{"READOUT_ID_RMAP", "1I"}, {"ACTIVE", "1B"}, {"THRESHOLD", "1E"}});
    // The three pixels with signals are the only ones in this table, so the occurrence has a
    // signal in each active pixel. That adds RECO_NOTSURE to the outcome.
    for (const Pixel& pixel : beside) badPixels.row({readoutOf(pixel), 1, 5});
    writeFits(folder / "badpix.fits", {badPixels});
    // With b=0 the angles from positions and energies would have to be equal, so the first pass
    // fails on them before it comes to the probabilities. The outcome names the angles, unlike
    // that of the same hits above.
    ASSERT_EQ(folder.run({"b=0", "clobber=yes"}).status, 0);
    EXPECT_THAT(recoStatus(folder), ElementsAre(ElementsAre(RECO_NOTSURE, RECO_ALL_BAD_G,
                                                            RECO_GOTO_ESCAPE_CALC_VIA_G_FAILURE,
                                                            RECO_PERFORM_ESCAPE_CALC)));
}

TEST(Wkzevtid, FindsTheWayOfSimulatedPhotons) {
    // The escaping photon flies on towards this point, which has no signal; it serves to set the
    // last scattering angle.
    const Vector elsewhere{9, -3, -35};
    // The expected sequence has a digit for each hit, its layer type plus 1, in the order of the
    // photon: layers 3, 0 and 210 give 113. The minus sign stands for an escape. Doubled, the
    // energies are well away from whole numbers, so rounding can't move PI to the next channel.
    const struct {
        const char* name;
        std::vector<Pixel> hits;  // in the order of the photon
        double energy;
        const Vector* escape;
        int sequence;
    } cases[] = {
        {"two hits", {{2, 2, 4}, {100, 4, 1}}, 300.3, nullptr, 12},
        {"two hits upwards", {{101, 5, 5}, {0, 2, 3}}, 900.3, nullptr, 21},
        {"three hits", {{3, 1, 1}, {0, 4, 4}, {210, 2, 2}}, 511.2, nullptr, 113},
        {"four hits", {{4, 3, 3}, {0, 5, 1}, {101, 1, 4}, {2, 1, 1}}, 1000.3, nullptr, 1121},
        {"escape", {{210, 5, 5}, {100, 3, 3}, {0, 3, 3}}, 800.3, &elsewhere, -321},
    };
    std::vector<EventValues> occurrences;
    for (const auto& test : cases) {
        std::vector<Vector> positions;
        for (const Pixel& pixel : test.hits) positions.push_back(positionOf(pixel));
        // The energies follow the photon's order. They must be reversed together with the pixels
        // below, or each would land in the wrong one. Undoing that reversal is what the program is
        // tested for.
        const Numbers energies = deposits(test.energy, positions, test.escape);
        // In the file the hits come backwards.
        occurrences.push_back(
            hitsIn({test.hits.rbegin(), test.hits.rend()}, {energies.rbegin(), energies.rend()}));
    }
    const CameraFolder folder;
    writeFits(folder / "in.fits", {comptonOccurrences(occurrences)});
    const ProgramResult result = folder.run({"weight3=0", "b=1"});
    ASSERT_EQ(result.status, 0) << result.err;

    const Numbers numberOfHits = folder.column("NUMHITS");
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const auto& test = cases[i];
        SCOPED_TRACE(test.name);
        // Works for columns with one value per row; NUMHITS has five and is indexed separately.
        const auto value = [&](const char* column) { return folder.column(column)[i]; };
        const Vector first = positionOf(test.hits[0]), second = positionOf(test.hits[1]);
        const double distance =
            std::hypot(second[0] - first[0], second[1] - first[1], second[2] - first[2]);
        const double degrees = 180 / M_PI;
        // For the escape this is more than the sum of the signals, so the missing energy must have
        // been computed from the last angle.
        EXPECT_NEAR(value("ENE_TOTAL"), test.energy, 1e-3);
        // Channels are half a keV wide, so 300.3 keV falls into channel 600.
        EXPECT_EQ(value("PI"), std::floor(value("ENE_TOTAL") * 2));
        EXPECT_NEAR(value("OFFAXIS"), 0, 1e-3);
        // The angle is measured from straight down, the direction of arrival, so the z difference
        // is first minus second. A photon that goes up has more than 90 degrees.
        EXPECT_NEAR(value("COMPTON_TH"), std::acos((first[2] - second[2]) / distance) * degrees,
                    1e-3);
        EXPECT_NEAR(value("COMPTON_PH"),
                    std::atan2(second[1] - first[1], second[0] - first[0]) * degrees, 1e-3);
        EXPECT_NEAR(value("DISTANCE0"), distance, 1e-5);
        EXPECT_NEAR(value("CAMERAX"), first[0], 1e-5);
        EXPECT_NEAR(value("CAMERAY"), first[1], 1e-5);
        EXPECT_NEAR(value("CAMERAZ"), first[2], 1e-5);
        // OFFAXIS is close to 0, and the grid has 0.75 there, against 0.25 and 0.5 at its ends.
        EXPECT_EQ(value("LIKELIHOOD"), 0.75);
        EXPECT_EQ(value("SEQ_HITS"), test.sequence);
        // Each case has hits in layers of type 0 and in others. A single hit in layer 101 gives 2,
        // as the next test shows.
        EXPECT_EQ(value("MATTYPE"), 3);
        EXPECT_EQ(value("NUMSIGNAL"), test.hits.size());
        // The first four elements stand for 1 to 4 hits and the fifth for an escape; three hits
        // set element 2 of the row.
        EXPECT_EQ(numberOfHits[5 * i + test.hits.size() - 1], 1);
        EXPECT_EQ(numberOfHits[5 * i + 4], test.escape != nullptr);
    }
}

TEST(Wkzevtid, RepeatsTheOccurrenceAndGivesNullsWithoutAnEvent) {
    const CameraFolder folder;
    // The first occurrence has 1 keV, below the threshold, and so yields no event. Its other
    // values are extreme: an identifier beyond 32 bits, a missing time and the largest unsigned
    // 32-bit live time.
    writeFits(folder / "in.fits", {comptonOccurrences({hitsIn({{0, 1, 1}}, {1},
                                                              {{"OCCURRENCE_ID", (1LL << 32) + 17},
                                                               {"TIME", null},
                                                               {"FLAG_CCBUSY", bitCell(3, {2})},
                                                               {"LIVETIME", 4294967295.0}}),
                                                       hitsIn({{101, 2, 3}}, {150})})});
    ASSERT_EQ(folder.run().status, 0);
    EXPECT_EQ(columnNames(folder / "out.fits", "EVENTS").size(), 32U);
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "DATE-OBS"), "2016-03-01T00:00:00");
    EXPECT_THAT(folder.column("TIME"), ElementsAre(IsNan(), 1500));
    // Of 2^32 + 17 the lower 32 bits remain, which is 17. The second occurrence has the identifier
    // 1 from the test data.
    EXPECT_THAT(folder.column("OCCURRENCE_ID"), ElementsAre(17, 1));
    // Three bits for each row; bitCell counts from 1, so {2} sets the middle one.
    EXPECT_THAT(folder.column("FLAG_CCBUSY"), ElementsAre(0, 1, 0, 0, 0, 0));
    EXPECT_EQ(folder.column("LIVETIME")[0], 4294967295.0);
    // Integer columns have the null -999, the floating-point ones below NaN. DELCOMPTON differs
    // from both: it is -1 even for the row with an event.
    for (const char* column : {"PI", "SEQ_HITS", "MATTYPE"})
        EXPECT_EQ(folder.column(column)[0], -999) << column;
    for (const char* column : {"ENE_TOTAL", "CAMERAX", "CAMERAY", "CAMERAZ", "LIKELIHOOD"})
        EXPECT_THAT(folder.column(column)[0], IsNan()) << column;
    EXPECT_THAT(folder.column("DELCOMPTON"), Each(-1));

    EXPECT_EQ(folder.column("PI")[1], 300);
    EXPECT_EQ(folder.column("ENE_TOTAL")[1], 150);
    // One hit in a layer of type 1 gives the single digit 2.
    EXPECT_EQ(folder.column("SEQ_HITS")[1], 2);
    EXPECT_EQ(folder.column("MATTYPE")[1], 2);
    EXPECT_EQ(folder.column("CAMERAZ")[1], -27);
    // A single hit has no second point and so no scattering angle, although the event itself is
    // valid.
    EXPECT_THAT(folder.column("COMPTON_TH")[1], IsNan());
}

TEST(Wkzevtid, ScreensSignalsAsTheParametersSay) {
    // Each of these meets one rule. 5 keV equals the threshold and still counts, 45 keV passes or
    // fails with the data mode, and 9999 is a read-out number that the calibration doesn't know.
    // The last has two read-out numbers but one energy, so its second signal can't be good.
    const EventValues strange = hitsIn({{0, 5, 4}}, {50}), weak = hitsIn({{0, 1, 1}}, {45}),
                      atThreshold = hitsIn({{0, 1, 1}}, {5}),
                      two = hitsIn({{0, 1, 1}, {0, 5, 1}}, {50, 3}),
                      unknown = withSignals({{9999, 50}}),
                      withoutEnergy = {{"READOUT_ID_RMAP", Numbers{1, 2}}, {"EPI", Numbers{50}}};
    // numsignal can lower the limit but not raise it: 101 signals are too many even with 500. At 0
    // the occurrences with two signals are still accepted. The column filter in the last case
    // divides by zero and so takes the position from each pixel, after which no signal is usable.
    const struct {
        const char* change;
        EventValues occurrence;
        RecoStatus outcome;
    } cases[] = {
        {"strangepix=0", strange, RECO_ALL_SIGNALS_LOW},
        {"strangepix=1", strange, RECO_ONE_SIGNAL},
        {"datamode=none", weak, RECO_ONE_SIGNAL},
        {"datamode=CAMERA_X_NORMAL2", weak, RECO_ALL_SIGNALS_LOW},
        {"numsignal=1", two, RECO_TOO_MANY_SIGNALS},
        {"numsignal=2", two, RECO_ONE_GOOD_SIGNAL},
        {"numsignal=500", hitsIn(std::vector<Pixel>(101, Pixel{0, 1, 1}), {50}),
         RECO_TOO_MANY_SIGNALS},
        {"numsignal=0", atThreshold, RECO_ONE_SIGNAL},
        {"numsignal=0", unknown, RECO_ALL_SIGNALS_LOW},
        {"numsignal=0", withoutEnergy, RECO_ONE_GOOD_SIGNAL},
        {"remapfile=remapping.fits[1][col *; CAMERAY=CAMERAY/0]", atThreshold,
         RECO_ALL_SIGNALS_LOW},
    };
    const CameraFolder folder;
    for (const auto& [change, occurrence, outcome] : cases) {
        // What the row before has must not count.
        writeFits(folder / "in.fits",
                  {comptonOccurrences({hitsIn({{0, 1, 1}, {0, 5, 1}}, {50}), occurrence})});
        const ProgramResult result = folder.run({change, "clobber=yes"});
        ASSERT_EQ(result.status, 0) << result.err;
        // Exactly one bit may be set; a further one from the first row would fail here.
        EXPECT_THAT(recoStatus(folder)[1], ElementsAre(outcome)) << change;
    }
}

TEST(Wkzevtid, TracesEveryStep) {
    const CameraFolder folder;
    writeFits(
        folder / "in.fits",
        {comptonOccurrences({hitsIn({{0, 1, 1}}, {1}),
                             // A pair to merge, then three hits that need a second try
                             hitsIn({{200, 1, 1}, {200, 5, 1}, {200, 3, 5}, {200, 3, 4}},
                                    {160, 110, 170, 5}, {{"OCCURRENCE_ID", 2}}),
                             hitsIn({{0, 1, 1}, {2, 3, 3}}, {300}, {{"OCCURRENCE_ID", 3}})})});
    // With b=0 the three hits fail on their angles and are tried again with an escape, which
    // writes a second trace row for the same occurrence.
    const ProgramResult result = folder.run({"outtracefile=trace.fits", "b=0"});
    ASSERT_EQ(result.status, 0) << result.err;
    const auto trace = [&](const char* column) { return folder.column(column, "trace.fits"); };
    EXPECT_EQ(columnNames(folder / "trace.fits", "EVENTS").size(), 47U);
    EXPECT_THAT(trace("OCCURRENCE_ID"), ElementsAre(1, 2, 2, 3));
    EXPECT_THAT(trace("ESCAPE_FLAG"), ElementsAre(0, 0, 1, 0));
    EXPECT_THAT(trace("NUMSIGNAL"), ElementsAre(1, 4, 4, 2));
    EXPECT_THAT(trace("M"), ElementsAre(0, 3, 3, 2));
    EXPECT_THAT(trace("NUMPERM"), ElementsAre(0, 6, 6, 2));
    // The lists have a varying length: one placeholder for the first occurrence, which has no good
    // signal, then 4 elements in each of the two tries and 2 for the last occurrence.
    EXPECT_THAT(trace("SIGARRAY0"), ElementsAre(-1, 0, 1, 2, 3, 0, 1, 2, 3, 0, 1));
    // The first row has no such list yet; it gets the length of a new file's.
    EXPECT_THAT(trace("SIGARRAY1_0"), ElementsAre(-1, 0, 1, 2, 2, 0, 1, 2, 2, 0, 1));
    EXPECT_THAT(trace("CLSTRSHAPE"), ElementsAre(1, 2, 2, 1));
    // Four places in each row, whatever the number of hits; unused ones are -1.
    EXPECT_THAT(trace("HITARRAY"),
                ElementsAre(-1, -1, -1, -1, 0, 1, 2, -1, 0, 1, 2, -1, 0, 1, -1, -1));
    // One element for each hit in each order: 6 * 3 = 18 in both tries of the second occurrence
    // and 2 * 2 = 4 in the last, after the placeholder of the first.
    EXPECT_EQ(trace("E").size(), 1U + 18 + 18 + 4);
    // Only the last occurrence reaches the tie-breaking, with one score for each of its 2 orders;
    // the other rows have a placeholder.
    EXPECT_EQ(trace("FOM").size(), 1U + 1 + 1 + 2);
    // Element 0 is the placeholder. The first order starts with the total energy, 160 + 110 + 170
    // + 5, which includes the merged signal.
    EXPECT_EQ(trace("E")[1], 445);
}

TEST(Wkzevtid, ReconstructsOneOccurrenceOrNone) {
    const CameraFolder folder;
    std::vector<EventValues> occurrences;
    // The identifiers are 1, 2, 3, 4, 3. Asking for 3 must still give one row, so a repeated
    // identifier isn't reconstructed twice.
    for (int id = 1; id <= 5; ++id)
        occurrences.push_back(
            hitsIn({{0, 1, 1}, {2, 3, 3}}, {300}, {{"OCCURRENCE_ID", id == 5 ? 3 : id}}));
    writeFits(folder / "in.fits", {comptonOccurrences(occurrences)});
    const ProgramResult one = folder.run({"occurrenceid=3", "chatter=2"});
    EXPECT_THAT(folder.column("OCCURRENCE_ID"), ElementsAre(3));
    EXPECT_THAT(one.out, HasSubstr("best_k (favored premutation) = "));
    EXPECT_THAT(one.out, HasSubstr("   Multiple-signal reconstruction attempted:    1"));

    // An identifier that doesn't occur is no error; the output exists and has no rows.
    ASSERT_EQ(folder.run({"occurrenceid=9", "clobber=yes"}).status, 0);
    EXPECT_EQ(countRows(folder / "out.fits", "EVENTS"), 0);
    // An input table without rows must also end in complete, empty files, the trace included.
    writeFits(folder / "in.fits", {comptonOccurrences({})});
    ASSERT_EQ(folder.run({"outtracefile=trace.fits", "clobber=yes"}).status, 0);
    EXPECT_EQ(countRows(folder / "trace.fits", "EVENTS"), 0);
}

TEST(Wkzevtid, FindsItsCalibrationFiles) {
    const CameraFolder folder;
    // The instrument and detector are in lower case here but in capitals in the database, so the
    // search must not depend on case.
    writeFits(folder / "in.fits", {comptonOccurrences({hitsIn({{0, 1, 1}}, {50})})
                                       .key("INSTRUME", "wkz1")
                                       .key("DETNAM", "qk1")});
    const auto set = [](const char* file, const char* codeName) {
        return CalibrationSet{
            .file = file, .telescope = "QORVAN", .instrument = "WKZ", .codeName = codeName};
    };
    // Bad pixels belong to one detector of one instrument, while the other files are entered for
    // WKZ as a whole.
    CalibrationSet badPixels = set("badpix.fits", "BADPIX");
    badPixels.instrument = "WKZ1";
    badPixels.detector = "QK1";
    const auto database = writeCalibrationDatabase(
        folder.path(),
        {set("remapping.fits", "REMAPPING"), set("lines.fits", "LINE_ENERGY"), badPixels,
         set("probseq.fits", "PROB_SEQUENCE"), set("probfov.fits", "LIKELIHOOD")});
    // No calibration file is named among the parameters, so each has to come from the database.
    const ProgramResult result =
        runProgram("wkzevtid", folder.path(), {"infile=in.fits", "outfile=out.fits"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("probfov.fits"));
    // 50 keV in channels of half a keV; a right value shows that the files were not just found but
    // used.
    EXPECT_EQ(folder.column("PI"), Numbers{100});
}

TEST(Wkzevtid, RefusesWrongInput) {
    // A case changes parameters, a header key or nothing but what its fields say; an empty key
    // leaves the header as it is. The messages are parts of the error output, in some cases just
    // the name of the file, table or column concerned.
    const struct {
        std::vector<std::string> changes;
        const char *key, *value, *message;
    } cases[] = {
        {{"strangepix=2"}, "", "", "do not know how to handle 'strange' signals yet"},
        {{"outtracefile=  "}, "", "", "outtracefile cannot be blank or null"},
        {{"delgmethod=analytical"}, "", "", "must be 'analytic' or 'corner'"},
        {{"paraoffset1=0"}, "", "", "paraoffset1 parameter must not be 0"},
        {{"distz=inf"}, "", "", "distz parameter must be a finite distance"},
        {{}, "INSTRUME", "WKZ3", "should be WKZ1 or WKZ2"},
        {{}, "DETNAM", "QK4", "should be QK1, QK2, or QK3"},
        {{}, "DETNAM", "QK2", "badpix.fits has no table BADPIX for WKZ1 QK2 NORMAL1"},
        {{}, "DATAMODE", "NORMAL1", "expecting underscore character"},
        {{"datamode=NORMAL1"}, "", "", "expecting underscore character"},
        {{"remapfile=lines.fits"}, "", "", "READOUT_ID_RMAP"},
        {{"outfile=badpix.fits", "clobber=yes"}, "", "", "badpix.fits"},
        {{"outtracefile=out.fits"}, "", "", "out.fits"},
        {{"probseqfile=probfov.fits"}, "", "", "PROB_SEQUENCE"},
    };
    const CameraFolder folder;
    // One case names this calibration file as the output and allows overwriting. The comparison at
    // the end shows that it was refused before the file was touched.
    const std::string badPixels = readText(folder / "badpix.fits");
    for (const auto& [changes, key, value, message] : cases) {
        FitsTable events = comptonOccurrences({EventValues{}});
        if (*key) events.key(key, value);
        writeFits(folder / "in.fits", {events});
        const ProgramResult result = folder.run(changes);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        // Checked after each run, so a refused run leaves no partial output, and no file from one
        // case can affect the next.
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
    EXPECT_EQ(readText(folder / "badpix.fits"), badPixels);
}
