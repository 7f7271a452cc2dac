/*
 * Turns raw pulse heights into channels corrected for a gain that changes with time and place on
 * the detector. The functions read their calibration from shared blocks, which must be filled
 * before the first call. kzh_pi_ scales by the calibration source's peak, a gain map and a radial
 * polynomial. wqj_pi_ unpacks the pulse height, corrects it with coefficients interpolated in
 * time, and packs the result again. Both draw from the random generator through cal_.seed, so
 * their results depend on the order of calls.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string>

#include "gain.h"
#include "libjyv/messages.h"
#include "specialfunctions/specialfunctions.h"
#include "stateblocks.h"
#include "unitfile.h"

using morquet::truncated;

namespace {

void reportTime(const char* kind, const char* format, double time) {
    // Room for the largest double in the longer of the formats: 309 digits, the point and 8
    // decimals.
    char number[400];
    std::snprintf(number, sizeof number, format, time);
    jyv::echo(std::string(kind) + ": TIME is out of range of gain history file: " + number);
}

void warnOfTime(double time) { reportTime("WARNING", "%25.16E", time); }

/// The calibration source's pulse height. Between its intervals, it runs straight from the middle
/// of one to that of the next.
std::optional<float> findCalibrationPeak(double time) {
    // These names follow the order in which the block declares its two members; if that changes,
    // they silently swap.
    const auto& [stop, start] = gain_history_time_;
    const int count = gain_history_.n_entries;
    // The last stop is excluded, so the search below always finds an entry. Written as a negation,
    // the test also turns away a time that is NaN.
    if (count < 1 || !(start[0] <= time && time < stop[count - 1])) return std::nullopt;
    const float* const peak = gain_history_.fe55_peak;
    // The first interval that stops at or after the time: either the time lies in it, or in the
    // gap before it.
    const auto j = std::lower_bound(stop, stop + count, time) - stop;
    if (j == 0 || time >= start[j]) return peak[j];
    // Both sides are doubled to spare halving the middles. For intervals 0 to 10 and 20 to 30,
    // time 14 gives (28 - 10) / (50 - 10) = 0.45. Within an interval the peak is constant, so it
    // jumps at the edge: just after 10 the share is already 0.25.
    const double share =
        (2 * time - start[j - 1] - stop[j - 1]) / (stop[j] + start[j] - start[j - 1] - stop[j - 1]);
    return static_cast<float>(peak[j - 1] + double{peak[j] - peak[j - 1]} * share);
}

/// What the gain varies with, away from the detector's centre; 1 where it isn't known.
float radialGain(float x, float y) {
    if (gain_history_.gmap_dim <= 0) return 1;
    const float distance = std::hypot(x - transform_.det_x_cen, y - transform_.det_y_cen);
    float gain = 0;
    // Horner's scheme from the highest power down. gmap_dim is the degree, so one more coefficient
    // than that is read.
    for (int k = gain_history_.gmap_dim; k >= 0; --k)
        gain = gain * distance + gain_history_.gmap_coef[k];
    constexpr float smallest = 1e-4F;
    // kzh_pi_ divides by this, so a gain near zero, negative or NaN must not get through.
    return gain > smallest ? gain : 1;
}

// Their meaning depends on the correction: linearGain takes the first six as two planes, adjusted
// takes all eight as thresholds, factors and exponents.
struct Coefficients {
    float values[8];
    float operator[](int k) const { return values[k]; }
};

bool isCcd(int id) { return id >= 0 && id < 4; }

/// A CCD's coefficients; a single entry holds for all times.
std::optional<Coefficients> findCoefficients(double time, int ccd) {
    const GainHistoryBlock& history = gain_history_;
    const double* const times = gain_history_time_.entry_time;
    const int count = history.n_entries;
    if (!isCcd(ccd) || count < 1) return std::nullopt;
    Coefficients found{};
    const auto each = [&](auto value) {
        for (int k = 0; k < 8; ++k) found.values[k] = value(history.ccd_coef[ccd][k]);
        return found;
    };
    if (count == 1) return each([](const float* of) { return of[0]; });
    // With the last time excluded, j stays below count. The first time is an exact hit and returns
    // before anything reads j - 1.
    if (!(times[0] <= time && time < times[count - 1])) return std::nullopt;
    const auto j = std::lower_bound(times, times + count, time) - times;
    if (times[j] == time) return each([&](const float* of) { return of[j]; });
    const double span = times[j] - times[j - 1];
    // The nearer entry weighs more: between 100 and 200, time 125 takes 0.75 of the earlier and
    // 0.25 of the later. The span can't be 0, as the time lies strictly between the two.
    const auto before = static_cast<float>((times[j] - time) / span),
               behind = static_cast<float>((time - times[j - 1]) / span);
    return each([&](const float* of) { return of[j - 1] * before + of[j] * behind; });
}

std::optional<Coefficients> coefficientsWithWarning(double time, int ccd) {
    const std::optional<Coefficients> found = findCoefficients(time, ccd);
    // An invalid CCD number stays silent, since the message speaks of the time alone.
    if (!found && isCcd(ccd)) warnOfTime(time);
    return found;
}

struct LinearGain {
    float gain, offset;
};

LinearGain linearGain(const Coefficients& c, int rawX, int rawY) {
    const auto x = static_cast<float>(rawX), y = static_cast<float>(rawY);
    return {c[0] + c[1] * x + c[2] * y, c[3] + c[4] * x + c[5] * y};
}

/// Adds what the transfer of charge lost, and what the linear gain misses at high energies.
float adjusted(const Coefficients& c, int rawX, int rawY, int ccd, float height) {
    // A pixel at rawX 1 counts as no transfer, so the terms with this factor vanish there.
    const auto transfers = static_cast<float>(rawX) - 1, y = static_cast<float>(rawY);
    float energy = height * gain_history_.chip_orig_gain[ccd];
    // The order matters: each step works on the energy that the one before has raised. The
    // conditions also keep negative bases from pow, where a fractional exponent would give NaN.
    if (energy > c[4]) energy += transfers * c[3] * (energy - c[4]);
    if (energy > 0) energy += y * (c[5] + transfers * c[6]) * std::pow(energy, c[7]);
    constexpr float highEnergyScale = 422;
    if (energy > c[1]) energy += c[0] * highEnergyScale * std::pow(energy - c[1], c[2]);
    return energy;
}

/// Pulse heights above each break stand for twice as many channels as below.
float unpacked(float channel) {
    // The slope is 1, then 2, then 4. With breaks at 1000 and 2000, channel 2500 becomes 1500 +
    // 2500 + 2 * 500 = 5000.
    const float first = std::max(0.F, channel - cal_.pha_break1),
                second = std::max(0.F, channel - cal_.pha_break2);
    return first + channel + 2 * second;
}

int packed(int channel) {
    // The reverse, with breaks on the unpacked scale: for 1000 and 3000, channel 5000 becomes 5000
    // - 2000 - 500 = 2500.
    return channel - std::max(0, channel - cal_.pi_break1) / 2 -
           std::max(0, channel - cal_.pi_break2) / 4;
}

/// The energy in eV after the temporal correction; nothing outside the history.
std::optional<float> correctedEnergy(float height, int rawX, int rawY, int ccd, double time) {
    // A negative mode takes the height itself as the energy, 0 applies the linear gain, and a
    // positive one the full adjustment.
    if (cal_.gain_corr_mode < 0) return height;
    const std::optional<Coefficients> found = coefficientsWithWarning(time, ccd);
    if (!found) return std::nullopt;
    if (cal_.gain_corr_mode > 0) return adjusted(*found, rawX, rawY, ccd, height);
    const auto [gain, offset] = linearGain(*found, rawX, rawY);
    return height * gain + offset;
}

}  // namespace

float random_(int* seed) { return ft_ran2_(seed); }

float get_cal_peak_(const double* time) {
    const std::optional<float> peak = findCalibrationPeak(*time);
    if (!peak) reportTime("CAUTION", "%20.8f", *time);
    return peak.value_or(1);
}

float get_gain_norm_(const double* time) {
    const std::optional<float> peak = findCalibrationPeak(*time);
    if (!peak) warnOfTime(*time);
    // Covers a missing peak as well as one of 0, by which the last line would divide.
    if (peak.value_or(0) == 0) return 0;
    const auto place = [](int index) { return std::clamp(index, 1, 256) - 1; };
    const float gain = cal_.gain_map[place(cal_.gain_map_iy)][place(cal_.gain_map_ix)];
    return gain * (500 / *peak) / cal_.cal_ratio;
}

int kzh_pi_(const int* pha, const int* map_x, const int* map_y, const double* time,
            const float* det_x, const float* det_y) {
    const std::optional<float> peak = findCalibrationPeak(*time);
    // Called for its message alone; the 1 it returns is dropped and the channel becomes 0.
    if (!peak) get_cal_peak_(time);
    // Map places count from 1, the row by y. Unlike in get_gain_norm_, they aren't clamped, so the
    // caller must keep them within the map.
    const float gain = cal_.gain_map[*map_y - 1][*map_x - 1];
    if (peak.value_or(0) == 0 || !(gain > 0)) return 0;
    // A random fraction spreads the whole number over its channel's width, so that rescaling
    // doesn't leave gaps or spikes in a spectrum.
    const float channel = static_cast<float>(*pha) + random_(&cal_.seed);
    const float offset = cal_.cal_adu * gain_history_.gain_offset_kev / cal_.cal_kev;
    const float value = (channel * (cal_.cal_norm / gain) * (cal_.cal_adu / *peak) - offset) /
                        gain_history_.gain_scale;
    return truncated(value / radialGain(*det_x, *det_y), 0,
                     std::max(operation_mode_.pha_channels - 1, 0));
}

int wqj_pi_(const int* pha, const int* raw_x, const int* raw_y, const int* ccd_id, const void*,
            const double* time) {
    const int last = std::max(transform_.pi_channels - 1, 0);
    if (!(cal_.pi_gain_kev > 0) || !isCcd(*ccd_id)) return 0;
    // The top pulse height goes straight to the last channel, uncorrected and without drawing a
    // random number.
    if (*pha == operation_mode_.pha_channels - 1) return last;
    const float height = unpacked(static_cast<float>(*pha) + random_(&cal_.seed));
    const std::optional<float> energy = correctedEnergy(height, *raw_x, *raw_y, *ccd_id, *time);
    if (!energy) return 0;
    // From eV to keV, then to channels of pi_gain_kev each: with both offsets 0 and 0.005 keV a
    // channel, 5900 eV is channel 1180.
    const float channel = (*energy / 1000 - cal_.pi_offset) / cal_.pi_gain_kev -
                          gain_history_.gain_offset_kev / cal_.pi_gain_kev;
    // The limit belongs to the packed scale, so clamping comes last.
    return std::clamp(packed(truncated(channel / gain_history_.gain_scale, 0)), 0, last);
}

void get_wqj_gain_(const int* raw_x, const int* raw_y, const int* ccd_id, const void*,
                   const double* time, float* gain, float* offset, int* spare_out) {
    // Without coefficients both results are 0. The mode isn't looked at, so the caller must know
    // that the history holds linear ones.
    const std::optional<Coefficients> found = coefficientsWithWarning(*time, *ccd_id);
    const LinearGain linear = found ? linearGain(*found, *raw_x, *raw_y) : LinearGain{};
    *gain = linear.gain;
    *offset = linear.offset;
    *spare_out = 0;
}

void adjust_wqj_gain_(const int* raw_x, const int* raw_y, const int* ccd_id, const void*,
                      const double* time, float* value, int* spare_out) {
    // Without coefficients the value stays as it came in.
    const std::optional<Coefficients> found = coefficientsWithWarning(*time, *ccd_id);
    if (found) *value = adjusted(*found, *raw_x, *raw_y, *ccd_id, *value);
    *spare_out = 0;
}
