/*
 * Checks how readSpectrum turns parameters into energies and weights, or refuses them with an
 * error. The fixture writes a small FITS spectrum and a text one into a scratch folder, and
 * parameters() fills a Params that points at one of them. Each test then alters single fields,
 * such as the mode, the channel width or the energy range, and compares the result or the message.
 */
#include "spectrum.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace qorexpmap;
using testing::DoubleNear, testing::ElementsAre, testing::HasSubstr, testing::Pointwise;
using testing::ThrowsMessage;

namespace {

/// 1 count in channel 0, 2 in channel 1 and so on.
FitsTable spectrumTable(int channels) {
    FitsTable table("SPECTRUM", {{"CHANNEL", "1J"}, {"COUNTS", "1J"}});
    table.key("INSTRUME", "ZRP");
    for (int channel = 0; channel < channels; ++channel) table.row({channel, channel + 1});
    return table;
}

struct SpectrumFiles : testing::Test {
    SpectrumFiles() {
        writeFits(folder / "spectrum.fits", {spectrumTable(10)});
        // Pairs of energy and weight, two of them on one line. What follows the "-" has to be left
        // out: 2.5 lies between 1.5 and 3 but must not turn up in the result for that range.
        writeText(folder / "spectrum.txt", "1 0.25\n2 0.5 3 1.5\n4 -\n2.5 100\n");
    }
    Params parameters(const std::string& form, const std::string& energy) const {
        Params par;
        par.m_specmode = "spec";
        par.m_specform = form;
        par.m_specfile = folder / (form == "FITS" ? "spectrum.fits" : "spectrum.txt");
        par.m_energy = energy;
        par.m_evperchan = "DEFAULT";
        return par;
    }
    const ScratchFolder folder;
};

}  // namespace

TEST_F(SpectrumFiles, GiveTheBandsEnergies) {
    // Channel times width in eV gives the energy in keV, both ends of the range included. DEFAULT
    // amounts to 6 eV: channels 3, 4 and 5 give 0.018, 0.024 and 0.030. A range may reach beyond
    // the table, so 8 to 100 ends at channel 9.
    const struct {
        const char *form, *energy, *width;
        std::vector<double> energies, weights;
    } cases[] = {
        {"FITS", "0.018,0.030", "DEFAULT", {0.018, 0.024, 0.030}, {4, 5, 6}},
        {"FITS", "0,0.5", "500", {0, 0.5}, {1, 2}},
        {"FITS", "8,100", "1000", {8, 9}, {9, 10}},
        {"ASCII", "1.5,3", "DEFAULT", {2, 3}, {0.5, 1.5}},
    };
    for (const auto& [form, energy, width, energies, weights] : cases) {
        Params par = parameters(form, energy);
        par.m_evperchan = width;
        const Spectrum spectrum = readSpectrum(par);
        EXPECT_THAT(spectrum.energies, Pointwise(DoubleNear(1e-12), energies)) << energy;
        EXPECT_EQ(spectrum.weights, weights) << energy;
    }
}

TEST_F(SpectrumFiles, ASingleEnergyNeedsNone) {
    // Two energies give their mean in this mode, even with the larger one first: (3 + 1) / 2 = 2.
    for (const auto& [energy, expected] : {std::pair{"2", 2.0}, {"3 1", 2.0}}) {
        Params par = parameters("", energy);
        par.m_specmode = "Mono";
        EXPECT_THAT(readSpectrum(par).energies, ElementsAre(expected)) << energy;
    }
}

TEST_F(SpectrumFiles, AreRefusedWithAReason) {
    // Each case spoils one field, picked by a pointer to member, of parameters that are otherwise
    // accepted.
    const struct {
        std::string Params::* parameter;
        const char *value, *message;
    } cases[] = {
        {&Params::m_energy, "", "Bad ENERGY parameter; has 0 values; must have 1 or 2 values"},
        {&Params::m_energy, "1,2,3", "Bad ENERGY parameter; has 3 values"},
        {&Params::m_energy, "3,1", "Energy min 3 is greater than energy max 1; exiting"},
        {&Params::m_energy, "20,30", "holds nothing from 20 to 30 keV"},
        {&Params::m_specmode, "line", "SPECMODE=LINE is incorrect (must be MONO or SPEC)"},
        {&Params::m_specform, "pdf", "SPECFORM=PDF is incorrect for SPECMODE=SPEC"},
        {&Params::m_specfile, "missing", "Could not open spectrum file missing; exiting"},
    };
    for (const auto& [parameter, value, message] : cases) {
        Params par = parameters("ASCII", "1,3");
        par.*parameter = value;
        EXPECT_THAT([&] { readSpectrum(par); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
    Params par = parameters("FITS", "1,3");
    par.m_evperchan = "0";
    EXPECT_THAT([&] { readSpectrum(par); },
                ThrowsMessage<std::runtime_error>(HasSubstr("evperchan must be a positive")));
}
