/*
 * Interpolates a table of measured detector properties to give, for a photon energy, the
 * efficiency, the pulse-height spectrum and the shape of a point's image. For spectra and images,
 * responseInCentre builds the main peak and the escape peaks, responseAt widens them for the
 * position, and spectrumOf or kzh_psf sums them. Efficiencies take another path, through kzh_eff,
 * which multiplies what shield and window let through by what the gas absorbs. The exported
 * thicknesses and PH_Mn steer both paths and may change between calls. Some results are kept in
 * function statics without a lock, so calls must not overlap.
 */
#include "gasresponse.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <vector>

#include "absorption.h"
#include "truncated.h"

// Read anew at each use, so a change acts on the next call. Results that are kept from earlier
// calls have to be checked against these values too.
double PH_Mn = 500, Xe_thick = 1, Be_thick = 0.00105;
char kzhres_version[19] = "kzhres version 4.0";

namespace {

constexpr int escapeLines = 5;
// The FWHM of a Gaussian is about 2.355 sigma, so dividing a FWHM by this gives its sigma.
const double fwhmOfSigma = std::sqrt(8 * std::numbers::ln2);
const double rootOfTwoPi = std::sqrt(2 * std::numbers::pi);

/// What was measured at an energy: the energy that its pulse height stands for, the resolution and
/// the image's width (FWHM, percent and length), and how many percent of the xenon's lines escape.
struct Measured {
    double energy, pulseEnergy, resolution, width, escape[escapeLines];
};
// The rows must ascend in energy, because Interpolation searches them in order. Close pairs such
// as 4.785 and 4.786 hold a jump: the resolution steps from 8 to 8.8 between them instead of being
// smeared over a wide interval. Columns other than the escape shares must stay above 0, as they
// are interpolated by ratios.
constexpr Measured measured[] = {{0.3, 0.3, 25.7, 2.21, {0, 0, 0, 0, 0}},
                                 {0.68, 0.68, 17.1, 1.47, {0, 0, 0, 0, 0}},
                                 {0.6965, 0.6965, 16.9, 1.45, {0, 0, 0, 0, 0}},
                                 {0.6975, 0.6975, 20.5, 1.68, {0, 0, 0, 0, 0}},
                                 {0.77, 0.77, 19.4844, 1.6, {0, 0, 0, 0, 0}},
                                 {0.85, 0.85, 18.5195, 1.49, {0, 0, 0, 0, 0}},
                                 {0.93, 0.93, 17.6831, 1.32, {0, 0, 0, 0, 0}},
                                 {0.9705, 0.9705, 17.3, 1.32, {0, 0, 0, 0, 0}},
                                 {0.9715, 0.9715, 18.2, 1.34, {0, 0, 0, 0, 0}},
                                 {1.01, 1.01, 17.5, 1.17, {0, 0, 0, 0, 0}},
                                 {1.1565, 1.1565, 16.4, 1.01, {0, 0, 0, 0, 0}},
                                 {1.1575, 1.1575, 16.6, 1.02, {0, 0, 0, 0, 0}},
                                 {1.25, 1.25, 16, 0.98, {0, 0, 0, 0, 0}},
                                 {1.49, 1.49, 14.8, 0.89, {0, 0, 0, 0, 0}},
                                 {1.74, 1.74, 13.5, 0.82, {0, 0, 0, 0, 0}},
                                 {2.31, 2.31, 11.5, 0.75, {0, 0, 0, 0, 0}},
                                 {2.62, 2.62, 10.8, 0.7, {0, 0, 0, 0, 0}},
                                 {3.69, 3.69, 9.2, 0.6, {0, 0, 0, 0, 0}},
                                 {4.51, 4.51, 8.2, 0.52, {0, 0, 0, 0, 0}},
                                 {4.785, 4.785, 8, 0.51, {0, 0, 0, 0, 0}},
                                 {4.786, 4.721, 8.8, 0.56, {1, 0, 0, 0, 0}},
                                 {4.95, 4.884, 8.6, 0.55, {1, 0, 0, 0, 0}},
                                 {5.105, 5.037, 8.45, 0.535, {1, 0, 0, 0, 0}},
                                 {5.106, 5.031, 8.45, 0.535, {1, 0.5, 0.2, 0.2, 0}},
                                 {5.41, 5.335, 8, 0.525, {1, 0.5, 0.2, 0.2, 0}},
                                 {5.453, 5.379, 7.97, 0.523, {1, 0.5, 0.18, 0.2, 0}},
                                 {5.454, 5.377, 7.97, 0.523, {1, 0.5, 0.18, 0.2, 0.05}},
                                 {5.9, 5.84, 7.7, 0.5, {1, 0.5, 0.16, 0.2, 0.05}},
                                 {6.4, 6.35, 7.3, 0.49, {0.93, 0.4, 0.13, 0.25, 0.05}},
                                 {6.92, 6.88, 7.05, 0.47, {0.88, 0.28, 0.1, 0.33, 0.05}},
                                 {7.47, 7.44, 6.8, 0.46, {0.81, 0.23, 0.085, 0.4, 0.05}},
                                 {8.04, 8.02, 6.5, 0.45, {0.76, 0.14, 0.07, 0.45, 0.05}},
                                 {8.63, 8.62, 6.2, 0.44, {0.7, 0.15, 0.06, 0.43, 0.05}},
                                 {9.87, 9.87, 5.75, 0.42, {0.7, 0.15, 0.06, 0.43, 0.05}},
                                 {11.91, 11.91, 5.25, 0.42, {0.7, 0.15, 0.06, 0.43, 0.05}},
                                 {14.92, 14.92, 4.7, 0.46, {0.7, 0.15, 0.06, 0.43, 0.05}},
                                 {17.46, 17.46, 4.25, 0.51, {0.7, 0.15, 0.06, 0.43, 0.05}}};
constexpr int rowCount = std::size(measured);

/// A fluorescence line of xenon, for photons above its edge.
struct EscapeLine {
    double energy, edge;
};
constexpr EscapeLine lines[escapeLines] = {
    {4.11, 4.781}, {4.416, 5.102}, {4.719, 5.102}, {4.509, 5.102}, {5.039, 5.451}};

/// The two rows beside an energy, or the last two.
class Interpolation {
public:
    explicit Interpolation(double energy) {
        // Starting at the last row but one keeps low_[1] inside the table. An energy equal to a
        // row's is taken as the upper end of the interval below it; energies outside the table are
        // extrapolated from the first or last pair.
        int row = rowCount - 2;
        while (row > 0 && measured[row].energy >= energy) --row;
        low_ = &measured[row];
        // The position between the rows on a logarithmic scale, 0 at the lower and 1 at the upper.
        // The energy must be positive. For 6 keV the rows are 5.9 and 6.4, and the share is about
        // 0.207.
        share_ = std::log(energy / low_->energy) / std::log(low_[1].energy / low_->energy);
    }
    double operator()(double Measured::* column) const {
        return between(low_->*column, low_[1].*column);
    }
    double escape(int line) const {
        // A 0 in the lower row holds until the next row is passed, so a line does not set in
        // early, and between never divides by 0.
        return low_->escape[line] == 0 ? 0 : between(low_->escape[line], low_[1].escape[line]);
    }

private:
    // A straight line between the rows in log-log terms. For 6 keV the pulse energy is 5.84 *
    // (6.35 / 5.84)^0.207, about 5.94.
    double between(double a, double b) const { return a * std::pow(b / a, share_); }

    const Measured* low_;
    double share_;
};

/// Per unit of PH_Mn.
double pulseHeight(const Interpolation& at) { return 1.005 * at(&Measured::pulseEnergy) / 5.83; }
// A fraction of the pulse height, not percent: the table's 7.7 at 5.9 keV becomes 0.08.
double relativeFwhm(const Interpolation& at) { return 0.08 * at(&Measured::resolution) / 7.7; }
// Becomes the power in calc_obunpu. The smaller it is, the closer the collected share of the
// charge stays to 1 and the weaker the tail below the peak.
double tailPowerOf(double energy) { return morquet::xenonAbsorption(energy) / 50000 * 0.6 * 1.15; }

// The share is relative to the main peak's 1. Height and fwhm are in channels, while width is the
// FWHM of the image.
struct Peak {
    double share, height, fwhm, width;
};

/// The main peak and those of the escape lines that the energy excites.
struct Response {
    double tailPower = 0;
    double depthFwhm = 0;  ///< what the depth of absorption adds to the image's width
    std::vector<Peak> peaks;
};

// Leaves out the position, so that responseAt can reuse the result across the detector. The main
// peak is put first, and spectrumOf relies on that.
Response responseInCentre(double energy) {
    const Interpolation at(energy);
    const double height = PH_Mn * pulseHeight(at), fwhm = height * relativeFwhm(at),
                 width = 0.6 * 2 * at(&Measured::width);
    Response response{tailPowerOf(energy),
                      -10 / std::log(set_matter(energy, 1)) * 0.0821820343965408,
                      {{1, height, fwhm, width}}};
    for (int i = 0; i < escapeLines; ++i) {
        // The table holds percent. The edge is checked as well, since interpolation alone does not
        // know where a line sets in.
        const double share = energy > lines[i].edge ? at.escape(i) / 100 : 0;
        if (share <= 0) continue;
        // The escaping line takes its energy along. At 5.9 keV the 4.11 keV line leaves 0.303 of
        // it: the height falls to that share, the fwhm only to its root, 0.551, and the image
        // widens by 1 / 0.551, about 1.82. Each edge lies above its line's energy, so the share
        // left is positive.
        const double left = (energy - lines[i].energy) / energy, widening = std::sqrt(1 / left);
        response.peaks.push_back({share, height * left, fwhm * left * widening, width * widening});
    }
    return response;
}

/// Callers ask for many positions and offsets at one energy.
const Response& responseAt(double x, double y, double energy) {
    // Two stages are kept: centre for the energy and response for the position as well. The
    // returned reference points to the second, so the next call with other arguments changes what
    // it shows. NAN equals nothing, which makes the first comparison of positions fail.
    static Response centre, response;
    static double lastEnergy = -1, lastPulseHeight = 0, lastX = NAN, lastY = NAN;
    // PH_Mn belongs to the key because the heights and widths in channels are proportional to it.
    const bool isNewEnergy = energy != lastEnergy || PH_Mn != lastPulseHeight;
    if (!isNewEnergy && x == lastX && y == lastY) return response;
    if (isNewEnergy) centre = responseInCentre(energy);
    lastEnergy = energy;
    lastPulseHeight = PH_Mn;
    lastX = x;
    lastY = y;
    // Farther outside, the field is less even.
    const double radius = std::hypot(x, y);
    // Both factors start from 1 at their limits, so nothing jumps there. At a radius of 22 the
    // fwhm grows by 1 + 0.1 * 1, to 1.1 times, and the width by 1 + 0.5 * 1, to 1.5 times.
    const double forFwhm = radius >= 20 ? 1 + 0.1 * std::pow((radius - 20) / 2, 2) : 1,
                 forWidth = radius >= 15 ? 1 + 0.5 * std::pow((radius - 15) / 7, 2) : 1;
    // Starts again from the unwidened peaks; otherwise the factors of successive positions would
    // multiply.
    response = centre;
    for (Peak& peak : response.peaks) {
        peak.fwhm *= forFwhm;
        peak.width *= forWidth;
    }
    return response;
}

// Also keeps zero, negative energies and NaN away from the logarithms in Interpolation.
bool isMeasured(double energy) { return energy > 0 && energy <= 15; }

/// The sigma of a peak's image.
double imageSigma(const Response& response, const Peak& peak) {
    // Independent spreads add in quadrature. Both are FWHM, so one division turns the sum into a
    // sigma.
    return std::hypot(peak.width, response.depthFwhm) / fwhmOfSigma;
}

constexpr int channelCount = 1024;

// Covers twice the channels that callers receive, so that pulses above the last of them still
// count in the total.
std::vector<double> spectrumOf(const Response& response) {
    std::vector<double> spectrum(2 * channelCount);
    const Peak& main = response.peaks.front();
    constexpr int first = 5;
    constexpr double negligible = 1e-20;
    for (std::size_t n = first; n < spectrum.size(); ++n) {
        spectrum[n] = calc_obunpu(static_cast<double>(n), main.height, main.fwhm / fwhmOfSigma,
                                  response.tailPower);
        if (spectrum[n] < negligible) break;
    }
    // The measured tail is flatter below half of the peak's height.
    constexpr double flatFrom = 211.864406779661;
    // The bounds are the first and last index of the spectrum, as half is used as an index below.
    const std::size_t half = morquet::truncated(main.height / 2, 0, 2 * channelCount - 1);
    // Each channel below half moves midway towards the value at half, so 0.2 and 0.6 give 0.4. The
    // channel at half is not changed itself, so the order of the loop does not matter.
    if (main.height > flatFrom)
        for (std::size_t n = first; n < half; ++n) spectrum[n] = (spectrum[half] + spectrum[n]) / 2;
    for (std::size_t n = 0; n < spectrum.size() && static_cast<double>(n) < main.height; ++n) {
        for (std::size_t i = 1; i < response.peaks.size(); ++i) {
            const auto& [share, height, fwhm, width] = response.peaks[i];
            const double sigma = fwhm / fwhmOfSigma;
            // The squared distance in sigmas, so the limit of 100 below stands for 10 sigma.
            // Dividing by sigma and the root of two pi gives each escape peak an area equal to its
            // share.
            const double distance = std::pow((static_cast<double>(n) - height) / sigma, 2);
            if (distance < 100)
                spectrum[n] += share / sigma / rootOfTwoPi * std::exp(-distance / 2);
        }
    }
    return spectrum;
}

// Takes the value in the middle if the ends differ by at most 5 percent of it. Otherwise it
// averages 20 evenly spaced midpoints: for 2 to 10 keV these are 2.2, 2.6 and so on to 9.8.
double bandMean(int flag, double lowest, double highest) {
    const double first = kzh_eff(flag, lowest), last = kzh_eff(flag, highest),
                 middle = kzh_eff(flag, (lowest + highest) / 2);
    if (std::abs(first - last) <= 0.05 * middle) return middle;
    constexpr int steps = 20;
    double sum = 0;
    for (int i = 0; i < steps; ++i)
        sum += kzh_eff(flag, lowest + (highest - lowest) * (i + 0.5) / steps);
    return sum / steps;
}

}  // namespace

// A photon counts if it passes window and shield and is then absorbed in the gas, hence 1 minus
// what the gas lets through. Any flag other than 0 leaves the correction out.
double kzh_eff(int flag, double energy) {
    if (energy <= 0) return 0;
    const double window = std::exp(-1.848 * Be_thick * morquet::berylliumAbsorption(energy));
    const double efficiency = 0.84 * 0.9 * 0.942 * window * morquet::shieldTransmission(energy) *
                              (1 - set_matter(energy, Xe_thick));
    return flag == 0 ? efficiency * kzh_eff_correction(energy) : efficiency;
}

// A bump around 1.9 keV on a power law, expressed relative to that law. At the centre the powers
// cancel and the factor is 1 + 0.012 / (2.507 * 0.2), about 1.024.
double kzh_eff_correction(double energy) {
    constexpr double centre = 1.9, sigma = 0.2, slope = -2.09;
    const double height = std::pow(centre, slope) / rootOfTwoPi / sigma * 0.012;
    return 1 + height * std::exp(-0.5 * std::pow((energy - centre) / sigma, 2)) /
                   std::pow(energy, slope);
}

// The position is accepted but does not change the result.
double kzh_efficiency(int flag, double, double, double energy) { return kzh_eff(flag, energy); }

double Get_kzh_eff(int flag, double lowest, double highest, double thickness) {
    struct Band {
        double lowest, highest, window, gas;
        int flag;
        bool operator==(const Band&) const = default;
    };
    static Band last{};
    static double result = -1;
    // Micrometres to centimetres: 10.5 gives 0.00105. The value stays in Be_thick after the call
    // and so affects later calls of kzh_eff.
    const double window = thickness * 1e-4;
    const Band band{lowest, highest, window, Xe_thick, flag};
    // A result below 0 means that none is kept yet. Be_thick is compared too, because a caller may
    // have changed it since, and this call has to leave it set to the window.
    if (result >= 0 && band == last && Be_thick == window) return result;
    Be_thick = window;
    last = band;
    return result = bandMean(flag, lowest, highest);
}

double get_kzh_eff_(const double* lowest, const double* highest, const double* thickness,
                    const int* flag) {
    return Get_kzh_eff(*flag, *lowest, *highest, *thickness);
}

// The gas output is for a fixed 0.1 cm, whereas the returned efficiency uses Xe_thick and includes
// the correction, so it cannot be rebuilt from the three outputs.
double kzh_elements_trans(double energy, double* shield, double* window, double* gas) {
    *shield = morquet::shieldTransmission(energy);
    *window = std::exp(-1.848 * Be_thick * morquet::berylliumAbsorption(energy));
    *gas = set_matter(energy, 0.1);
    return kzh_eff(0, energy);
}

void kzh_total_spectrum(double x, double y, double energy, double* out) {
    // Cleared first, so that the early returns leave zeros and no old values.
    std::fill_n(out, channelCount, 0.);
    if (!isMeasured(energy)) return;
    const std::vector<double> spectrum = spectrumOf(responseAt(x, y, energy));
    const double total = std::accumulate(spectrum.begin(), spectrum.end(), 0.);
    // Written as a negation so that a NaN total returns here as well. The total spans both halves
    // of the spectrum, so the output sums to less than 1 if pulses lie above channel 1023.
    if (!(total > 0)) return;
    for (int n = 0; n < channelCount; ++n) out[n] = spectrum[n] / total;
}

double kzh_psf(double x, double y, double energy, double dx, double dy) {
    if (!isMeasured(energy)) return 0;
    const Response& response = responseAt(x, y, energy);
    double brightness = 0, total = 0;
    for (const Peak& peak : response.peaks) {
        // Each Gaussian is divided by 2 pi times its variance, so it integrates to its share;
        // dividing by the sum of shares brings the whole to 1.
        const double variance = std::pow(imageSigma(response, peak), 2);
        const double distance = (dx * dx + dy * dy) / variance;
        total += peak.share;
        // The distance is squared, so peaks are dropped beyond about 4.5 sigma and the result is
        // exactly 0 far out.
        if (distance < 20) brightness += peak.share * std::exp(-distance / 2) / variance;
    }
    return brightness / (2 * std::numbers::pi) / total;
}

double Get_kzh_psf(double x, double y, double energy, double dx, double dy) {
    return kzh_psf(x, y, energy, dx, dy);
}

double get_kzh_psf_(const double* x, const double* y, const double* energy, const double* dx,
                    const double* dy) {
    return kzh_psf(*x, *y, *energy, *dx, *dy);
}

// The arrays need room for 6 entries. The weights are not normalised: the main peak comes first
// with 1, and callers divide by the sum for a total of 1. With an energy out of range nothing is
// written.
int kzh_psf_sigma(double x, double y, double energy, double* weights, double* sigmas_x,
                  double* sigmas_y) {
    if (!isMeasured(energy)) return 0;
    const Response& response = responseAt(x, y, energy);
    int count = 0;
    for (const Peak& peak : response.peaks) {
        weights[count] = peak.share;
        sigmas_x[count] = sigmas_y[count] = imageSigma(response, peak);
        ++count;
    }
    return count;
}

double kzh_kappa(double energy, double* tail_power, double* absorption, double* relative_fwhm) {
    // The energy is not checked here and must be positive.
    const Interpolation at(energy);
    *tail_power = tailPowerOf(energy);
    *absorption = morquet::xenonAbsorption(energy);
    *relative_fwhm = relativeFwhm(at);
    return pulseHeight(at);
}

// Sums a Gaussian in channel / z over the distribution of z. The factor remaining - left is the
// probability of z falling within a step, and 1 / z converts the density from channel / z to
// channel.
double calc_obunpu(double channel, double peak, double sigma, double power) {
    if (channel <= 0) return 0;
    power = std::abs(power);
    const auto deviation = [&](double z) { return (channel / z - peak) / sigma; };
    // Far below the peak, where only a narrow range of z counts, the steps are shorter.
    const bool isFarBelow = peak - channel > 5 * sigma;
    constexpr double step = 0.02, finestStep = 0.2;
    // At z = 0 the deviation has no bound; 100 stands in for it as a large starting value.
    double z = 0, remaining = 1, sum = 0, lastDeviation = 100;
    while (z < 1) {
        double next = z + step;
        if (isFarBelow) {
            // The deviation falls as z grows. Near the Gaussian's centre, or when a step would
            // jump across it, the step is cut so that the deviation drops by 0.2 at most.
            const double reached = deviation(next), limit = lastDeviation - finestStep;
            const bool counts =
                lastDeviation * reached < 0 || std::abs(lastDeviation) < 3 || std::abs(reached) < 3;
            const bool isTooLong = reached < limit && counts;
            // Solves deviation(z) = limit for z. With channel 100, peak 500, sigma 17 and a last
            // deviation of 3, the limit is 2.8 and z becomes 100 / 547.6, about 0.1826, instead of
            // going a full 0.02 on.
            if (isTooLong) next = channel / (peak + sigma * limit);
            lastDeviation = isTooLong ? limit : reached;
        }
        // Ends the last step exactly at 1, where left is 0 for a positive power, so the
        // probabilities of the steps add up to 1.
        next = std::min(next, 1.);
        const double middle = (z + next) / 2, left = std::pow(1 - next, power);
        sum += std::exp(-std::pow(deviation(middle), 2) / 2) / middle * (remaining - left);
        remaining = left;
        z = next;
    }
    return sum / (rootOfTwoPi * sigma);
}

double erfcc(double x) { return std::erfc(x); }

float eef_(const void*, const float* radius, const float* energy) {
    const float r = *radius, e = *energy;
    if (r == 0) return 0;
    const float inner = 0.37273F + 0.013695F * e + 0.0023062F * e,
                outer = 2.2771F + 0.012846F * e + 0.02F + 0.002F * e,
                weight = 6.1508F - 0.047136F * e - 0.0069433F * e - 0.062403F;
    const auto within = [&](float limit) {
        // The part of an image falling off as exp(-r / scale) that lies within the limit,
        // integrated over the area.
        const auto share = [&](float scale) {
            return 1 - (1 + limit / scale) * std::exp(-limit / scale);
        };
        return share(inner) + weight * share(outer);
    };
    // The share is relative to the light within 12, so a radius of 12 gives 1.
    constexpr float whole = 12;
    return within(r) / within(whole);
}
