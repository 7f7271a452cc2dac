/*
 * Builds the energies and weights over which an efficiency is averaged. readSpectrum takes a band
 * from the energy parameter; MONO then gives one energy of weight 1, while SPEC reads either
 * counts by channel from a FITS extension or pairs of energy and weight from text. The readers
 * pass what lies in the band to Spectrum::add, which keeps the total in step with the weights. A
 * file that leaves no positive total is refused, so the total can serve as a divisor.
 */
#include "spectrum.h"

#include <cmath>
#include <fstream>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "parametervalues/numberlist.h"
#include "qorgen.h"
#include "text/formatted.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using qorlog::logWarning;

namespace qorexpmap {
namespace {

struct Band {
    double low, high;  // keV
};

std::vector<double> readEnergies(const std::string& parameter) {
    std::vector<double> energies;
    parametervalues::listStringsToDoubles(parameter, energies);
    // A single value becomes both ends of the band, as readSpectrum takes front and back.
    if (energies.size() == 1 || energies.size() == 2) return energies;
    logError() << "ENERGY parameter = " << parameter << std::endl;
    fail("Bad ENERGY parameter; has " + std::to_string(energies.size()) +
         " values; must have 1 or 2 values; exiting");
}

/// keV; the file's current HDU may tell the instrument.
double defaultChannelWidth(const std::string& instrume) {
    const std::string instrument = qorgen::strtoupper(instrume);
    // Names other than these two get 0.1 keV.
    return instrument == "ZRP" ? 0.006 : instrument == "QMV" ? 0.0005 : 0.1;
}

double channelWidth(const std::string& evperchan) {
    std::vector<double> numbers;
    parametervalues::listStringsToDoubles(evperchan, numbers);
    // The negated comparison refuses NaN too.
    if (numbers.size() != 1 || !(numbers[0] > 0))
        fail("evperchan must be a positive number or DEFAULT, not " + evperchan);
    // From eV to keV: 6 gives 0.006.
    return numbers[0] * 0.001;
}

/// The channel whose width the energy completes. Energies on a channel's boundary must not fall
/// below it by rounding.
long long channelOf(double energy, double width) {
    // In doubles 0.3 / 0.1 is just below 3 and would be cut to 2; the factor lifts it to 3.
    return static_cast<long long>(energy / width * (1 + 1e-12));
}

Spectrum readChannels(const Params& par, const Band& band) {
    const qorfits::OpenFile file(par.m_specfile);
    const bool isDefault = text::isEqualNoCase(par.m_evperchan, "DEFAULT");
    // Spectra have INSTRUME beside their channels, and perhaps in front of them.
    std::string instrume;
    // This has to happen before the move, which makes another HDU the current one.
    if (isDefault && qorfits::keywordExists(file, "INSTRUME"))
        instrume = qorfits::getKeyValStr(file, "INSTRUME");
    logInfo(2) << "Moving to SPECTRUM extension in specfile" << std::endl;
    qorfits::move(file, "SPECTRUM");
    if (isDefault && instrume.empty()) instrume = qorfits::getKeyValStr(file, "INSTRUME");
    const double width = isDefault ? defaultChannelWidth(instrume) : channelWidth(par.m_evperchan);

    // Both channels belong to the band. With 0.006 keV per channel, 1 to 5 keV gives channels 166
    // to 833, the first of which stands for 0.996 keV.
    const long long first = channelOf(band.low, width), last = channelOf(band.high, width);
    Spectrum spectrum;
    long long channel = 0;
    double counts = 0;
    qorfits::Router columns(file);
    // A null channel becomes -1, which lies below the first channel of any band that starts at 0
    // or above.
    columns.connectScalar(qorfits::readOnly, "CHANNEL", channel, qorfits::ifNull(-1));
    columns.connectScalar(qorfits::readOnly, "COUNTS", counts);
    qorfits::forEachRow(file, [&] {
        // One NaN among the counts would make the total NaN.
        if (first <= channel && channel <= last && !std::isnan(counts))
            spectrum.add(static_cast<double>(channel) * width, counts);
    });
    return spectrum;
}

Spectrum readText(const Params& par, const Band& band) {
    std::ifstream file(par.m_specfile);
    if (!file) fail("Could not open spectrum file " + par.m_specfile + "; exiting");
    Spectrum spectrum;
    // The loop ends when a pair can't be read in full, be it at the end of the file or at other
    // text.
    for (double energy = 0, weight = 0; file >> energy >> weight;)
        if (band.low <= energy && energy <= band.high) spectrum.add(energy, weight);
    // Only a stop before the end sets no eof. The pairs read so far are kept.
    if (!file.eof())
        logWarning(1) << par.m_specfile << " is read up to the first text that is no number"
                      << std::endl;
    return spectrum;
}

}  // namespace

void Spectrum::add(double energy, double weight) {
    energies.push_back(energy);
    weights.push_back(weight);
    // The weights must be added through here, or total no longer matches them.
    total += weight;
}

Spectrum readSpectrum(const Params& par) {
    const std::vector<double> energies = readEnergies(par.m_energy);
    const Band band{energies.front(), energies.back()};
    const std::string mode = qorgen::strtoupper(par.m_specmode);
    const std::string form = qorgen::strtoupper(par.m_specform);
    Spectrum spectrum;
    if (mode == "MONO") {
        // One value gives itself, as both ends are equal; two give their mean in either order. The
        // form and the file of a spectrum aren't looked at.
        spectrum.add((band.low + band.high) * 0.5, 1);
        return spectrum;
    }
    if (mode != "SPEC") fail("SPECMODE=" + mode + " is incorrect (must be MONO or SPEC); exiting");
    if (band.low > band.high)
        fail(text::formatted("Energy min %g is greater than energy max %g; exiting", band.low,
                             band.high));
    if (form != "FITS" && form != "ASCII")
        fail("SPECFORM=" + form + " is incorrect for SPECMODE=" + mode +
             " (must be FITS or ASCII); exiting");
    spectrum = form == "FITS" ? readChannels(par, band) : readText(par, band);
    // The negation also catches a NaN total, which a weight in the file could cause.
    if (!(spectrum.total > 0))
        fail("the spectrum " + par.m_specfile +
             text::formatted(" holds nothing from %g to %g keV", band.low, band.high));
    return spectrum;
}

}  // namespace qorexpmap
