/*
 * Tests how lines of a source list become Source records and how wrong lines are reported. A line
 * has ten fields separated by commas and may end with a term for a pulse, a burst, an extended
 * model or an image. Model terms are turned into rows of numbers that the sampling of positions
 * uses directly. Lists can be joined, which renumbers their bursts, and a separate file of
 * redshifts fills in a range of sources afterwards.
 */
#include "tarnelc/sources.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>

#include "simulation/failure.h"
#include "simulation/spectralmodel.h"
#include "testing/scratchfolder.h"

using namespace tarnelc;
using simulation::Failure;
using testing::DoubleNear;
using testing::HasSubstr;
using testing::Pointwise;
using testing::ThrowsMessage;

namespace {

// A valid line to which the tests append a term after a comma, so that only the term can cause a
// difference.
const std::string start = "150.1, 2.2, 3.0e20, plaw, 1.8, 1.0e-13, 0.5-2.0, none, 1, 1";

SourceList parsed(const std::vector<std::string>& lines) { return parsedSources(lines, "", false); }

}  // namespace

TEST(SourceLists, HaveOneSourceALine) {
    // Blank lines and comments make no source. In the first real line, spaces inside a field
    // vanish, so "15 0 . 1" is 150.1, and the empty field between two commas is skipped, so -2 is
    // the declination. Model and term names may be in any case, text after a bar or after the term
    // is ignored, and brackets in a file name are kept.
    const SourceList list =
        parsed({"  # a comment", "", " ", "15 0 . 1,,-2, 0, USERspec, none, -, 0-0, spec.txt, 2, 9",
                start + ", pulse(10, 0.5) | a note", start + ", burst(1,2,3,4)",
                start + ", BURST(5,0,0,0), a burst (bright)", start + ", image(sky.fits[2], 1, 20)",
                "\t1,\t2\t, 0,\tmono, 1, 1, 1-2, none, 1, 1,\textmod(flat,0,1)"});
    ASSERT_EQ(list.sources.size(), 6);
    const Source& user = list.sources[0];
    EXPECT_EQ(user.ra, 150.1);
    EXPECT_EQ(user.dec, -2);
    EXPECT_EQ(user.spec_type, userSpectrum);
    EXPECT_EQ(user.spec_file, "spec.txt");
    EXPECT_EQ(user.units, 9);
    const Source& pulse = list.sources[1];
    EXPECT_EQ(pulse.spec_type, simulation::powerLaw);
    EXPECT_EQ(pulse.band_upper, 2);
    EXPECT_EQ(pulse.period, 10);
    EXPECT_EQ(pulse.pulse_fraction, 0.5);
    EXPECT_EQ(list.sources[2].tdecay, 3);
    EXPECT_EQ(list.sources[3].iz, 2);
    EXPECT_EQ(list.sources[4].image_file, "sky.fits[2]");
    EXPECT_EQ(list.sources[4].sdmat, (SpatialRow{imageSource, 1, 20}));
}

TEST(SourceLists, TurnModelsIntoRows) {
    const double half = std::sqrt(0.5);
    // Widths become standard deviations, 2.35482 / 2.35482 = 1, and angles a cosine and a sine.
    // The ellipse from 1 to 3 keeps 1 squared and 9 - 1 = 8. For a beta of 0.4 the exponent is 1.5
    // - 3 * 0.4 = 0.3, and the limits 2 and 4 with a core of 2 give 2^0.3 and 5^0.3. A beta of 0.5
    // makes this exponent 0, so logarithms take its place.
    const struct {
        const char* term;
        SpatialRow row;
    } cases[] = {
        {"extmod(gaussian,2.35482,4.70964,45)", {2, 1, 2, half, half}},
        {"extmod(pow,1.5,1,4)", {3, 1.5, 1, 4, 0.25}},
        {"extmod(ellipse,0.5,90,1,3)", {4, 0.5, 0, 1, 1, 8}},
        {"extmod(beta,0.5,2,0.8,0,0,4)", {5, 0, 2, 0.8, 1, 0, 0, std::log(5)}},
        {"extmod(beta,0.4,2,1,0,2,4)",
         {5, 1 / 0.3, 2, 1, 1, 0, std::pow(2, 0.3), std::pow(5, 0.3)}},
        {"extmod(flat,2,2)", {6, 4, 0}},
    };
    // Compared with a tolerance because, for instance, the cosine of 90 degrees isn't exactly 0 in
    // floating point.
    for (const auto& [term, row] : cases)
        EXPECT_THAT(parsed({start + "," + term}).sources[0].sdmat, Pointwise(DoubleNear(1e-8), row))
            << term;
}

TEST(SourceLists, TellWhatIsWrong) {
    // A line's faults are collected and told together, in the order of its fields. Numbers must be
    // complete, so 3x10^22 isn't read as 3. A power law needs different radii, unlike the flat
    // model, which takes equal ones as a ring. A tab before the # doesn't make a comment as spaces
    // do, so that line counts as a source with two fields.
    const struct {
        std::string line, message;
    } cases[] = {
        {"361,-91,-1,odd,-1,0,2-0.5,none,1,1",
         "Error: Source 1 RA out of bounds (0 <= RA <= 360): 361.000000\n"
         "Error: Source 1 DEC out of bounds (-90 <= DEC <= 90): -91.000000\n"
         "Error: Source 1 column density out of bounds (NH >= 0): -1.000000\n"
         "Error: Did not recognize source 1 spectral model: odd\n"
         "Error: Source 1 spectral parameter (specpar) must be >= 0: -1.000000\n"
         "Error: Source 1 flux parameter (fluxpar) must be > 0: 0.000000\n"
         "Error: Source 1 bandpass must be positve and have band_lo < band_hi: 2.000000-0.500000"},
        {"1,2,3,pl,4,5,1-2,none,3,0", "either 1 or 2: 3\nError: Source 1 spectral flux unit"},
        {"\t# 1, 2", "Source 1 has 2 fields, not 10"},
        {start + ",pulse(10,1.5)", "pulse fraction must be between zero and one."},
        {start + ",pulse(10,0.5,3)", "pulse should have exactly 2 arguments: 3"},
        {start + ",pulse", "Source 1 has no arguments"},
        {start + ",burst(-1,2,3)", "exactly 4 arguments: 3\nError: Source 1 tburst should be >= 0"},
        {start + ",extmod(disc,1)",
         "unrecognized extmod argument: disc\nError: Could not recognize source 1"},
        {start + ",extmod(pow,1,2,2)", "powerlaw must have rmin < rmax"},
        {start + ",extmod(beta,0.5,0,1,0,0,5)", "r_core must be > 0"},
        {start + ",extmod(gauss,1,1,400)", "position angle is out of bounds (0 <= p4 <= 360)"},
        {"1,2,3x10^22,pl,power,4,1-2,none,1,1",
         "Error: Source 1 has a field that isn't a number: 3x10^22\n"
         "Error: Source 1 has a field that isn't a number: power"},
        {start + ", pulse(10,0.5), a note, extmod(flat,0,1)",
         "Source 1 can have only one of pulse, burst, extmod and image: pulse(10,0.5),anote,"},
        {start + ",jump(1)", "source 1 type (extmod, pulse, or image): jump"},
    };
    for (const auto& [line, message] : cases)
        EXPECT_THAT([&] { parsed({line}); }, ThrowsMessage<Failure>(HasSubstr(message)));
}

TEST(SourceLists, NumberTheirBurstsThrough) {
    SourceList list = parsed({start + ",burst(1,2,3,4)", start});
    // The second list numbers its bursts from 1 again, so appending has to add the bursts already
    // there: its burst becomes number 2. A source without a burst keeps 0 and must not be shifted.
    list.append(parsed({start, start + ",burst(1,2,3,4)"}));
    EXPECT_EQ(list.nburst, 2);
    EXPECT_EQ(list.sources[2].iz, 0);
    EXPECT_EQ(list.sources[3].iz, 2);
}

TEST(Redshifts, BelongToTheBackgroundsSources) {
    const ScratchFolder folder;
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before it is read. The second row has no column density, which then stays 0.
    std::ofstream(folder / "z.txt") << "# redshift, column\n0.5, 1e21 \n 2\n";
    std::vector<Source> sources(4);
    read_redshift_list(folder / "z.txt", 1, 2, sources, false);
    const double expected[][2] = {{0, 0}, {0.5, 1e21}, {2, 0}, {0, 0}};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(sources[i].zred, expected[i][0]);
        EXPECT_EQ(sources[i].nhint, expected[i][1]);
    }
    std::vector<Source> others(4);
    // This range asks for more sources than the file has rows, and then not even the first source
    // gets a redshift.
    read_redshift_list(folder / "z.txt", 0, 3, others, false);
    EXPECT_EQ(others[0].zred, 0);
}
