/*
 * Builds the response to one input energy as a row over the output channels. For each call, row
 * prepares what depends on the energy alone: the unsmoothed tail, the continuum and the places of
 * the escape peaks. Then addPair shapes the parts that depend on the line width of each weighting
 * pair, scales them to their fractions and adds them to the row by the pair's weight. The methods
 * pass their results on in members, so they have to run in this order.
 */
#include "lineresponse.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/gridplace.h"
#include "libqorgen_1.0/qortest.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logOut;

namespace qmvrmf {
namespace {

bool isOne(double sum) { return qorgen::isEqual(sum, 1.0, 1e-7); }

[[noreturn]] void failAt(double energy, const std::string& reason) {
    fail(reason + " at an input energy of " + std::to_string(energy) + " keV");
}

}  // namespace

// peaks_ stays empty for a model without peaks, so the loops over it need no test of the size.
LineResponse::LineResponse(const ResponseModel& model)
    : model_(model),
      spread_(findLineSpread(model.input.mid, model.sigmaTable, model.tauTable, model.size)),
      row_(model.channels.size()),
      peaks_(model.size >= withPeaks ? model.tauTable.peakEnergy.size() : 0) {}

// The result refers to a member that the next call clears and fills again, so a caller that needs
// several rows has to copy each.
std::vector<double>& LineResponse::row(int bin) {
    bin_ = bin;
    energy_ = model_.input.mid[bin];
    std::ranges::fill(row_, 0);
    if (model_.size >= withTail) prepareTail();
    if (model_.size >= withContinuum) {
        debugLine("Response matrix: compute continuum contribution for input channel ", bin);
        fillContinuum(continuum_, model_.channels.at(model_.emincont), model_.channels.at(energy_));
    }
    preparePeaks();
    for (size_t pair = 0; pair < model_.weightings.size(); ++pair) addPair(pair);
    return row_;
}

/// The channel that holds the line's energy has no part in the tail.
void LineResponse::prepareTail() {
    debugLine("Response matrix: compute exponetial contribution for output channel ", bin_);
    // A tail without a sum is left out, as one that is too short may be.
    if (std::isnan(spread_.tau[bin_]) && spread_.fracTau[bin_] != 0)
        failAt(energy_, "TAU of the LINETAU table is missing");
    const responsematrix::Channels& channels = model_.channels;
    fillShoulder(shoulder_, channels, energy_, spread_.tau[bin_],
                 channels.at(energy_ - model_.tauTable.rangeTau), channels.at(energy_) - 1);
}

void LineResponse::preparePeaks() {
    peakFraction_ = 0;
    for (size_t i = 0; i < peaks_.size(); ++i) {
        Peak& peak = peaks_[i];
        peak.energy = energy_ - model_.tauTable.peakEnergy[i];
        // An escape peak is as wide as a line at its own energy, so its width is later taken from
        // this bin and not from bin_. A line at 5 keV with a peakEnergy of 2 has its peak at 3
        // keV.
        peak.nearestBin = gridplace::nearestIn(model_.input.mid, peak.energy);
        peak.isInRange = peak.energy >= model_.input.mid[0];
        // Peaks below the first input energy don't count here, so their share stays in the core.
        if (peak.isInRange) peakFraction_ += spread_.fracPeak[i][bin_];
    }
}

// Runs for each pair, as the width differs, and starts from the same shoulder each time.
void LineResponse::smoothTail(double range, double fwhm) {
    debugLine("Response matrix: convolve exponential contribution with Gaussian for input channel ",
              bin_);
    const responsematrix::Channels& channels = model_.channels;
    // The window must reach down at least as far as the shoulder, or the offset of the copy below
    // would be negative. It also reaches above the line, where smoothing moves part of the tail.
    const double reach = std::max(range, model_.tauTable.rangeTau);
    tail_.reach(channels.at(energy_ - reach), channels.at(energy_ + range));
    unsmoothed_.assign(tail_.size(), 0);
    std::ranges::copy(shoulder_.values, unsmoothed_.begin() + (shoulder_.first - tail_.first));
    qormath::convolveWithGaussianFixed(channels.centresFrom(tail_.first), unsmoothed_.data(),
                                       tail_.size(), qormath::convertFWHM2sigma(fwhm),
                                       tail_.values.data());
    for (const double value : tail_.values) tail_.sum += value;
}

void LineResponse::shapeParts(size_t pair) {
    // The range is looked up by the pair's grade, but the width by the pair itself.
    const double range = model_.sigmaTable.range[model_.weightings.gradeList[pair]];
    const double fwhm = spread_.fwhm[pair][bin_];
    if (fwhm == 0 || std::isnan(fwhm))
        failAt(energy_, "PIXEL" + std::to_string(model_.weightings.pixelList[pair]) +
                            " of the LINESIGMA table has no width");
    debugLine("Response matrix: compute Gaussian core contribution for input channel ", bin_);
    fillGaussian(core_, model_.channels, energy_, fwhm, energy_ - range, energy_ + range);
    if (model_.size >= withTail) smoothTail(range, fwhm);
    for (Peak& peak : peaks_) {
        debugLine("Response matrix: escape peak energies for input channel: ", bin_, ":",
                  &peak - peaks_.data(), " Estart_pk = ", peak.energy - range,
                  " Estop_pk = ", peak.energy + range);
        if (peak.isInRange)
            fillGaussian(peak.component, model_.channels, peak.energy,
                         spread_.fwhm[pair][peak.nearestBin], peak.energy - range,
                         peak.energy + range);
    }
}

void LineResponse::addPair(size_t pair) {
    shapeParts(pair);
    // What a part can't take stays in the core.
    double coreFraction = 1 - peakFraction_;
    // With fractions of 0.02 for the peaks, 0.1 for the tail and 0.03 for the continuum, the core
    // gets 0.85, or 0.95 if the tail has no sum. A NaN sum fails this test too, as it does the
    // same one in addParts, and the two must agree for the total to be 1.
    if (tail_.sum > 0) coreFraction -= spread_.fracTau[bin_];
    if (continuum_.sum != 0) coreFraction -= spread_.fracElc[bin_];
    if (qorlog::get_debug()) logFractions(coreFraction);

    const PartialSums sums = addParts(coreFraction, model_.weightings.weightList[pair]);
    // These are running totals, such as 0.85, 0.95, 0.98 and 1 with the fractions above. A part
    // left out repeats the total before it. The weight isn't in them, so each pair has to reach 1
    // by itself.
    if (isOne(sums.core) || isOne(sums.tail) || isOne(sums.peaks) || isOne(sums.continuum)) return;
    logOut() << "response not normalized,"
             << "sumgau " << sums.core << "sumexp " << sums.tail << "sumpks " << sums.peaks
             << "sumcon " << sums.continuum << std::endl;
    failAt(energy_, "response matrix is not properly normalized");
}

/// Each part is scaled to its fraction of the response.
LineResponse::PartialSums LineResponse::addParts(double coreFraction, double weight) {
    const auto add = [&](const Component& part, double fraction) {
        // Divides by the sum, which is why the tail, the continuum and the peaks are tested before
        // they are added.
        const double scale = fraction / part.sum;
        part.addTo(row_, weight * scale);
        return scale * part.sum;
    };
    PartialSums sums;
    sums.core = add(core_, coreFraction);
    sums.tail = sums.core + (tail_.sum > 0 ? add(tail_, spread_.fracTau[bin_]) : 0);
    sums.continuum = sums.tail + (continuum_.sum != 0 ? add(continuum_, spread_.fracElc[bin_]) : 0);
    if (model_.size < withPeaks) return sums;
    sums.peaks = sums.continuum;
    // The component of a peak out of range isn't refilled and may still hold the shape for an
    // earlier energy, so it must not be added.
    for (size_t i = 0; i < peaks_.size(); ++i)
        if (peaks_[i].isInRange && peaks_[i].component.sum > 0)
            sums.peaks += add(peaks_[i].component, spread_.fracPeak[i][bin_]);
    return sums;
}

// Prints the tail's and the continuum's fractions from the tables even when those parts are left
// out; the core's fraction then includes them.
void LineResponse::logFractions(double coreFraction) const {
    logDebug() << "Response matrix: fractions in components for input channel" << bin_ << std::endl;
    logDebug() << "Fraction in Gaussian: " << coreFraction << std::endl;
    logDebug() << "Fraction in exponential: " << spread_.fracTau[bin_] << std::endl;
    logDebug() << "Fraction in escape peaks: " << peakFraction_ << std::endl;
    logDebug() << "Fraction in continuum: " << spread_.fracElc[bin_] << std::endl;
    logDebug() << "Response matrix: compute total matrix contribution for each output channel; "
                  "input channel number:"
               << bin_ << std::endl;
}

}  // namespace qmvrmf
