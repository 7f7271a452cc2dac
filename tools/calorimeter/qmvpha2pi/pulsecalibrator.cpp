/*
 * Turns one pulse at a time into energies, a temperature and an output channel. calibrate() first
 * turns down pulses without a good status, a time or a height, then gets upi from the gain at one
 * fixed temperature. followDrift() looks up the temperature at the time of the pulse and gets epi,
 * the secondary energy and the channel from it. The parameters and the calibration are held by
 * reference, and the channel counts add up over the calls on an object.
 */
#include "pulsecalibrator.h"

#include <cmath>

#include "energy.h"
#include "libqorgen_1.0/qorrandom.h"

namespace {

constexpr int calibrationPixel = 12;
constexpr int baseline = 5;  // a grade

// Grade 5 and those above it use the gain of grade 0, while 3 stays 3. A negative grade passes
// through unchanged.
int gainGradeOf(int grade) { return grade < baseline ? grade : 0; }

template <typename... T>
void setNull(qorqmv::Nullable<T>&... values) {
    ((values.null = 1), ...);
}

}  // namespace

namespace qorqmv {

// upiTemperature counts from 1, so 2 takes entry 1. at() throws for an index without an entry,
// even when no UPI is asked for.
PulseCalibrator::PulseCalibrator(const Par& par, const Calibration& calibration)
    : par_(par),
      calibration_(calibration),
      upiGain_(calibration.gain.entries.at(calibration.upiTemperature - 1)),
      calibrationPixelServesAll_(calibration.drift.calibrationType == "CAL-PIX") {
    // Keeps the order of the drift pixels, so that a pixel number is also the index of its search.
    for (const TempDataPixel& history : calibration.drift.pixels)
        temperatures_.emplace_back(history, par.extrap);
}

// A number out of range comes back as it is, even with a calibration pixel for all, so that
// hasDrift() can turn it down.
int PulseCalibrator::driftPixel(int pixel) const {
    const bool isPixel = pixel >= 0 && pixel < pixelCount;
    return isPixel && calibrationPixelServesAll_ ? calibrationPixel : pixel;
}

bool PulseCalibrator::hasDrift(int pixel) const {
    const int source = driftPixel(pixel);
    return source >= 0 && source < pixelCount && !temperatures_[source].isEmpty();
}

Outcome PulseCalibrator::calibrate(const Pulse& pulse, Energies& energies) {
    energies = {};
    auto& [upi, epi, secondary, channel, temperature] = energies;
    const bool lacksDrift = par_.calcpi && !hasDrift(pulse.pixel);
    if (!pulse.isGood || pulse.time.null || pulse.pha.null) {
        setNull(upi, epi, secondary, channel, temperature);
        // The order decides which outcome is reported: a null time on a pixel without drift gives
        // noDrift, not nullTime.
        return !pulse.isGood     ? Outcome::badStatus
               : lacksDrift      ? Outcome::noDrift
               : pulse.time.null ? Outcome::nullTime
                                 : Outcome::nullPha;
    }
    // Drawn once per pulse, so that equal primary and secondary heights get equal energies.
    const double offset = par_.pxphaoffset + (par_.randomize ? qorgen::getRandom() - 0.5 : 0);
    if (par_.calcupi)
        engain::applyGain(static_cast<double>(pulse.pha.value) + offset, pulse.pixel,
                          gainGradeOf(pulse.grade), upiGain_, upi.value, upi.null);
    if (!par_.calcpi) return Outcome::complete;
    if (!lacksDrift) return followDrift(pulse, offset, energies);
    // upi stays as computed, since it needs no drift temperature.
    setNull(epi, secondary, channel, temperature);
    return Outcome::noDrift;
}

Outcome PulseCalibrator::followDrift(const Pulse& pulse, double offset, Energies& energies) {
    auto& [upi, epi, secondary, channel, temperature] = energies;
    // The index is valid only because calibrate() has asked hasDrift() before.
    const auto place = temperatures_[driftPixel(pulse.pixel)].locate(pulse.time.value);
    if (par_.gapdt > 0 && place.gap > par_.gapdt) {
        setNull(epi, secondary, channel, temperature);
        return Outcome::driftGap;
    }
    temperature.value = place.temperature;
    const auto energyOf = [&](long long pha) {
        return computeEPI(par_, static_cast<double>(pha) + offset, pulse.pixel, pulse.grade,
                          place.temperature, gainGradeOf(pulse.grade), calibration_.gain,
                          calibration_.scales);
    };
    epi.value = energyOf(pulse.pha.value);
    if (par_.hasSecondary() && pulse.secondaryPha.null) {
        // epi and temperature depend on the primary height alone and keep their values.
        setNull(secondary, channel);
        return Outcome::nullSecondary;
    }
    secondary.value = par_.hasSecondary() ? energyOf(pulse.secondaryPha.value) : epi.value;
    channel = channelOf(secondary.value, pulse.grade);
    return Outcome::complete;
}

Nullable<long long> PulseCalibrator::channelOf(double energy, int grade) {
    // Ordinarily 6000 eV gives 1 + 5999.5 / 0.5 = channel 12000. With an offset of 100 and a width
    // of 10 it gives 1 + 590 = 591.
    const double start = par_.extended ? par_.offset : 0.5;
    const double width = par_.extended ? par_.binwidth : 0.5;
    // Only a channel in range is sure to have a whole number: an energy may be NaN or huge.
    const double channel = std::floor(1 + (energy - start) / width);
    const double highest = static_cast<double>(calibration_.highestChannel);
    if (grade == baseline) {
        if (channel >= static_cast<double>(calibration_.lowestChannel) && channel <= highest)
            return {static_cast<long long>(channel)};
        ++channelCounts_.baselineOutside;
        return {0, 1};
    }
    // Written as a negation so that NaN, which fails every comparison, ends here too.
    if (!(channel >= 0)) {
        ++channelCounts_.belowRange;
        return {0, 1};
    }
    if (channel <= highest) return {static_cast<long long>(channel)};
    ++channelCounts_.aboveRange;
    // Too high an energy is counted but keeps the highest channel, whereas a baseline event out of
    // range becomes null.
    return {calibration_.highestChannel};
}

}  // namespace qorqmv
