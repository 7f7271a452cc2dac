/*
 * Models the diffuse glow of the sky as hot gas in the Galaxy and charge exchange. For the gas,
 * count rates of three survey bands at the field's position are split into a halo behind the
 * Galaxy's neutral hydrogen and a local bubble in front of it, which gives a temperature and two
 * fluxes for plasma spectra. Charge exchange is a sum of a few lines and a thermal continuum. The
 * continuum's part is taken off the bubble's flux, so that it does not count twice.
 */
#include "diffuse.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "simulation/numerics.h"
#include "skymap.h"

using namespace simulation;

namespace mirvask {
namespace {

// What a halo's rates mean, by the ratio of its rates in the IJ and M bands. The first three
// columns and d are cm2 for each hydrogen atom.
struct HaloRow {
    // Upper limit of the ratio, itself excluded.
    double below;
    double a, b, c, d, e;
    double temperature;  // keV
};
// Sorted by the limit, as the binary search needs; the infinite limit at the end catches all
// larger ratios.
constexpr HaloRow haloRows[] = {
    {0.167, 6.7961521e-22, 3.6896383e-22, 5.32e-17, 7.4305473e-21, 8.228, 0.1719},
    {0.214, 6.165959e-22, 3.5355703e-22, 4.11e-17, 7.5221802e-21, 5.331, 0.1929},
    {0.263, 5.6704685e-22, 3.4076196e-22, 3.28e-17, 7.4938726e-21, 3.622, 0.2165},
    {0.314, 5.2751283e-22, 3.2896391e-22, 2.74e-17, 7.4300901e-21, 2.602, 0.2429},
    {0.367, 4.9492623e-22, 3.1864584e-22, 2.39e-17, 7.3893951e-21, 1.967, 0.2725},
    {0.419, 4.6791972e-22, 3.0998715e-22, 2.16e-17, 7.3849013e-21, 1.539, 0.3057},
    {0.469, 4.4587872e-22, 3.0284875e-22, 2e-17, 7.4302016e-21, 1.23, 0.3431},
    {0.516, 4.2824252e-22, 2.9688256e-22, 1.9e-17, 7.520915e-21, 1.004, 0.3849},
    {0.565, 4.1421945e-22, 2.9153916e-22, 1.85e-17, 7.691211e-21, 0.84, 0.4319},
    {0.625, 4.0256746e-22, 2.858326e-22, 1.85e-17, 7.9517284e-21, 0.726, 0.4846},
    {HUGE_VAL, 3.9222212e-22, 2.7890494e-22, 1.9e-17, 8.3102749e-21, 0.66, 0.5437},
};

const HaloRow& haloRow(double ratio) {
    // Finds the first row whose limit is above the ratio: 0.2 gives the row of 0.214, and exactly
    // 0.167 already the second one. The end is reached only by a ratio that is infinite or not a
    // number, which gets the last row.
    const auto* row = std::ranges::upper_bound(haloRows, ratio, {}, &HaloRow::below);
    return row == std::end(haloRows) ? *std::prev(row) : *row;
}

constexpr double bubbleTemperature = 0.1085;  // keV
constexpr Band haloBand{0.47, 1.21}, bubbleBand{0.12, 0.284};

// A rate from few photons is replaced by the mean around it.
double rateAt(const char* name, double fewest, const s_obs& obs, bool verbose) {
    const SkyMap map = readImage(name, verbose);
    const double rate = map.at(obs.ra, obs.dec);
    return rate < fewest ? map.boxMean(obs.ra, obs.dec, 1) : rate;
}

struct Line {
    double energy;    // keV
    double strength;  // relative to the triplet of O VII
};
// The first three strengths add up to 1, so together they carry the whole O VII rate that the user
// gives.
constexpr Line chargeExchangeLines[] = {
    {0.5609, 0.666}, {0.574, 0.167}, {0.5685, 0.167}, {0.6536, 0.25}, {0.6657, 0.021}};

}  // namespace

SurveyRates surveyRates(const s_obs& obs, bool verbose) {
    return {rateAt("rac.fits", 100, obs, verbose), rateAt("ram.fits", 30, obs, verbose),
            rateAt("raij.fits", 30, obs, verbose)};
}

HotGas hotGas(const SurveyRates& rates, const s_obs& obs, double swcxcont) {
    constexpr double densest = 1.1210762331838564e21;  // beyond it, the halo hardly shows
    const double N = obs.nhgal, Ne = std::min(N, densest);
    // Without the more distant background that shines through the Galaxy.
    const double IJc = std::max(rates.IJ - 107.5 * std::exp(-1.474e-22 * N), 5.);
    const double Mc = rates.M - 60.4 * std::exp(-4.34e-22 * N);
    const double Mu = Mc * std::exp(4.46e-22 * Ne);
    // The limit of 10 leaves a transmission of 5e-5, practically nothing.
    const double tM = std::min(10., 7.75e-21 * Ne), tC = std::min(10., 7.43e-21 * N);
    // The halo's share of the M band, by taking away the bubble's.
    const double X = Mc - (rates.C - 238.8 * std::exp(-tC) - 1.23 * Mu * std::exp(-tM)) / 59.5;
    const HaloRow& first = haloRow(IJc * std::exp(3e-22 * Ne) / std::max(X, 5.));
    // The second look uses the absorption of the row found first, since the coefficients
    // themselves depend on the temperature sought.
    const HaloRow& row = haloRow(IJc * std::exp(first.b * Ne) / (X * std::exp(first.a * Ne)));
    const double Ym = row.c * X * std::exp(row.a * Ne);
    const double Yc = rates.C - 238.8 * std::exp(-tM) - row.e * X * std::exp(-row.d * Ne);
    const double area = obs.area();
    // Where the subtractions leave less than nothing, a flux becomes 0 and its component vanishes.
    // The capped column is passed on, so that the halo is absorbed by the same gas that was
    // assumed here.
    return {row.temperature, std::max(Ym * area / 1.04, 0.),
            std::max(3.497e-18 * Yc * area / 1.05 - 0.6342 * swcxcont * area, 0.), Ne};
}

std::vector<double> galacticSpectrum(const s_obs& obs, const s_engrid& grid, const s_flux& flux,
                                     bool verbose) {
    const HotGas gas = hotGas(surveyRates(obs, verbose), obs, flux.swcxcont);
    std::vector<double> halo =
        sourceSpectrum(thermalPlasma, gas.haloTemperature, gas.haloFlux, haloBand, grid, verbose);
    // The halo's flux is meant before absorption, so it is scaled first and absorbed afterwards.
    // The bubble lies in front of the gas and must not be in this spectrum yet.
    absorb(halo, gas.column, 0, grid.ebin_edges);
    std::vector<double> sum =
        sourceSpectrum(thermalPlasma, bubbleTemperature, gas.bubbleFlux, bubbleBand, grid, verbose);
    addSpectrum(sum, halo);
    std::printf("   thalo_keV = %e\n   fluxm = %e\n   tlhb_keV = %e\n   fluxc = %e\n",
                gas.haloTemperature, gas.haloFlux, bubbleTemperature, gas.bubbleFlux);
    return sum;
}

std::vector<double> chargeExchangeSpectrum(const s_obs& obs, const s_engrid& grid,
                                           const s_flux& flux, bool verbose) {
    constexpr double steradians = 8.461594994e-8;  // in a square arcmin
    constexpr double continuumTemperature = 0.102;
    constexpr Band continuumBand{0.2, 2};
    // Turns photons per steradian into those of the field. The factor for erg works together with
    // each line's energy in keV, multiplied in below.
    const double scale = steradians * flux.swcxOVII * obs.area() * ergPerKev;
    const Band all{grid.ebin_edges.front(), grid.ebin_edges.back()};
    std::vector<double> sum(grid.ebin_mid.size());
    for (const auto& [energy, strength] : chargeExchangeLines) {
        // A line outside the grid is left out with a warning instead of stopping the run; one
        // exactly on an outer edge still counts.
        if (energy < all.low || energy > all.high) {
            std::printf(
                "   WARNING: line energy outside of specified bandpass, excluding.\n"
                "   elo = %f   line_en = %f   ehi = %f\n",
                all.low, energy, all.high);
            continue;
        }
        addSpectrum(sum,
                    sourceSpectrum(line, energy, energy * strength * scale, all, grid, verbose));
    }
    // The continuum is given per square arcmin as a flux between 0.2 and 2 keV, whatever range the
    // grid covers.
    addSpectrum(sum, sourceSpectrum(thermalPlasma, continuumTemperature, obs.area() * flux.swcxcont,
                                    continuumBand, grid, verbose));
    return sum;
}

}  // namespace mirvask
