/*
 * Adds the response to one photon energy in one subregion to a matrix row, as up to four Gaussian
 * peaks and a flat shelf. Widths, offsets and amplitudes are checked before anything is added, so
 * a profile that these checks refuse leaves the row as it was. The caller combines subregions by
 * passing the same row again with other weights.
 */
#include "lineprofile.h"

#include <cmath>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logInfo;

namespace zrprmf {
namespace {

using responsematrix::Component;

[[noreturn]] void refuse(double energy, const std::string& reason) {
    logInfo(2) << " *** For energy " << energy << " keV:" << std::endl;
    logInfo(2) << reason << std::endl;
    fail("Error creating response. " + reason);
}

/// A width of 0, as in a table that wasn't filled, is refused even where it wouldn't matter.
void check(const std::string& name, const LowerPeak& peak, double energy) {
    if (peak.fwhm == 0) refuse(energy, name + " FWHM should not be zero");
    if (peak.amplitude == 0) return;
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(peak.fwhm > 0 && std::isfinite(peak.fwhm)))
        refuse(energy, name + " FWHM should be a positive number");
    // The product is infinite or NaN if either factor is, so one test covers both.
    if (!std::isfinite(peak.offset * peak.amplitude))
        refuse(energy, name + " offset and amplitude should be numbers");
}

}  // namespace

void makeResponse(const responsematrix::Channels& channels, double energy,
                  const LineProfile& profile, double weight, std::vector<double>& row) {
    const LowerPeak primary{0, 1, profile.primaryFwhm};
    check("Primary", primary, energy);
    check("Secondary", profile.secondary, energy);
    check("Escape", profile.escape, energy);
    check("Fluorescent", profile.fluor, energy);

    // Amplitudes count relative to the primary's 1: with a secondary of 0.25 alone the total is
    // 1.25, and the peaks get 0.8 and 0.2 of the weight before part.sum comes in.
    const double amplitudes = 1 + profile.secondary.amplitude + profile.escape.amplitude +
                              profile.fluor.amplitude + profile.constAmp;
    if (!(amplitudes > 0 && std::isfinite(amplitudes)))
        refuse(energy, "The amplitudes should add up to a positive number");
    // Reused for every part, so add() has to follow each fill before the next one.
    Component part;
    const auto add = [&](double amplitude) {
        // The sum starts at 1, so that a part outside the channels isn't scaled up.
        part.addTo(row, weight * amplitude / (amplitudes * (1 + part.sum)));
    };
    for (const LowerPeak& peak : {primary, profile.secondary, profile.escape, profile.fluor}) {
        if (peak.amplitude == 0) continue;
        const double centre = energy - peak.offset;
        // Five sigma to each side: a width of 0.1 keV gives a sigma of 0.0425 and a reach of
        // 0.212.
        const double reach = 5 * qormath::convertFWHM2sigma(peak.fwhm);
        fillGaussian(part, channels, centre, peak.fwhm, centre - reach, centre + reach);
        add(peak.amplitude);
    }
    if (profile.constAmp == 0) return;
    fillContinuum(part, 0, channels.at(energy));
    add(profile.constAmp);
}

}  // namespace zrprmf
