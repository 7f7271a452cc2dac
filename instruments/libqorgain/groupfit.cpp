#include "groupfit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "voigt.h"

namespace {

/// Grid points a bin: at least four in the Gaussian's sigma wherever it is wider than half a bin.
/// Even, so that a bin's edges are on the grid.
int finenessFor(double sigmaInBins) { return sigmaInBins >= 2 ? 2 : sigmaInBins >= 1 ? 4 : 8; }

// A narrower line can't be told from this one by bins of the mesh.
constexpr double minSigmaInBins = 0.2;

/// Between neighbouring widths of which a profile is built, in ln sigma.
constexpr double widthSpacing = 0.1;

/// Of four evenly spaced values, for a place t (0 to 1) between the middle ones: a cubic whose
/// slope has no steps.
std::array<double, 4> cubicWeights(double t) {
    return {t * (-1 + t * (2 - t)) / 2, 1 + t * t * (-5 + 3 * t) / 2, t * (1 + t * (4 - 3 * t)) / 2,
            t * t * (t - 1) / 2};
}

/// Energy and its rise per bin at a place on the mesh, also beyond its ends.
struct LocalEnergy {
    double energy, perBin;
};

LocalEnergy energyAt(const std::vector<double>& energies, double place) {
    const int last = static_cast<int>(energies.size()) - 2;
    const int bin = std::clamp(static_cast<int>(std::floor(place)), 0, last);
    const double perBin = energies[bin + 1] - energies[bin];
    return {energies[bin] + (place - bin) * perBin, perBin};
}

double densityAt(const callines::CalLines& lines, double energy, double sigma) {
    double density = 0, area = 0;
    for (int i = 0; i < lines.count; ++i) {
        area += lines.intensity[i];
        density +=
            lines.intensity[i] * qorgain::voigt(energy - lines.energy[i], sigma, lines.width[i]);
    }
    return density / area;
}

}  // namespace

qorgain::CalProfile::Fine qorgain::buildFineProfile(const CalProfile& profile, double sigma,
                                                    int margin) {
    const double step = profile.mesh[1] - profile.mesh[0];
    const double sigmaInBins = std::max(sigma / step, minSigmaInBins);
    const double sigmaEnergy = sigmaInBins * step * energyPerMeshUnit(profile);
    const int perBin = finenessFor(sigmaInBins);
    const int size = (profile.count - 1 + 2 * margin) * perBin + 1;
    // Half a bin more at each end, for the averages.
    CalProfile::Fine fine{margin, perBin, std::vector<double>(size + perBin)};
    for (int i = 0; i < size + perBin; ++i) {
        const double place = (i - perBin / 2.0) / perBin - margin;
        const auto [energy, energyPerBin] = energyAt(profile.energy, place);
        fine.values[i] = densityAt(profile.lines, energy, sigmaEnergy) * energyPerBin;
    }
    // What a bin collects is the integral over its width: Simpson's rule.
    for (int i = 0; i < size; ++i) {
        const double* edge = &fine.values[i];
        double sum = edge[0] + edge[perBin];
        for (int k = 1; k < perBin; ++k) sum += edge[k] * (k % 2 ? 4 : 2);
        fine.values[i] = sum / (3 * perBin);
    }
    fine.values.resize(size);
    return fine;
}

qorgain::GroupFit::GroupFit(int pointCount) {
    for (std::vector<double>* array : {&spectrum_.counts, &profile_, &falling_, &rising_})
        array->reserve(pointCount);
    spectrum_.filled.reserve(pointCount);
}

void qorgain::GroupFit::start(CalProfile& profile, const std::vector<double>& counts,
                              double binOffset, int background, double maxShift) {
    const int bins = profile.count;
    successful = false;
    calibration_ = &profile;
    step_ = profile.mesh[1] - profile.mesh[0];
    margin_ = static_cast<int>(std::min(std::ceil(maxShift / step_), 1.0 * bins)) + 1;
    binOffset_ = binOffset;
    background_ = background;
    spectrum_.counts.assign(counts.begin(), counts.begin() + bins);
    spectrum_.total = std::accumulate(spectrum_.counts.begin(), spectrum_.counts.end(), 0.0);
    spectrum_.filled.clear();
    for (int bin = 0; bin < bins; ++bin)
        if (spectrum_.counts[bin] > 0) spectrum_.filled.push_back(bin);

    // A sloping background falls from one end of the mesh and rises to the other.
    profile_.resize(bins);
    falling_.resize(bins);
    rising_.resize(bins);
    for (int bin = 0; bin < bins; ++bin) {
        rising_[bin] = background == slopingBackground ? bin / (bins - 1.0) : 0;
        falling_[bin] = 1 - rising_[bin];
    }
    mixture_.shapeCount = 1 + background;
    mixture_.shapes = {profile_.data(), falling_.data(), rising_.data()};
}

void qorgain::GroupFit::useWidth(double sigma) {
    // A Gaussian wider than the mesh is flat there.
    const double sigmaInBins =
        std::clamp(sigma / step_, minSigmaInBins, static_cast<double>(profile_.size()));
    const double place = std::log(sigmaInBins / minSigmaInBins) / widthSpacing;
    firstWidth_ = static_cast<int>(place);
    widthWeights_ = cubicWeights(place - firstWidth_);

    std::vector<CalProfile::Fine>& logarithms = calibration_->logarithms;
    if (logarithms.size() < firstWidth_ + widthWeights_.size())
        logarithms.resize(firstWidth_ + widthWeights_.size());
    for (int node = firstWidth_; node < firstWidth_ + 4; ++node) {
        CalProfile::Fine& fine = logarithms[node];
        if (fine.perBin > 0 && fine.margin >= margin_) continue;
        fine = buildFineProfile(
            *calibration_, step_ * minSigmaInBins * std::exp((node - 1) * widthSpacing), margin_);
        // A lone event far off must cost likelihood, not make it vanish.
        for (double& value : fine.values) value = std::log(std::max(value, 1e-200));
    }
}

/// Interpolates the logarithm, since the wings of a Gaussian fall too steeply for the profile
/// itself.
void qorgain::GroupFit::shiftProfile(double trial) {
    const double farthest = margin_ + static_cast<double>(profile_.size());
    const double moved = std::clamp((trial - binOffset_) / step_, -farthest, farthest);
    std::fill(profile_.begin(), profile_.end(), 0);
    for (int node = 0; node < 4; ++node) {
        const CalProfile::Fine& fine = calibration_->logarithms[firstWidth_ + node];
        const double place = (fine.margin - moved) * fine.perBin, whole = std::floor(place);
        std::array<double, 4> weights = cubicWeights(place - whole);
        for (double& weight : weights) weight *= widthWeights_[node];
        const int last = static_cast<int>(fine.values.size()) - 4;
        int first = static_cast<int>(whole) - 1;
        for (double& value : profile_) {
            const double* const near = &fine.values[std::clamp(first, 0, last)];
            value += weights[0] * near[0] + weights[1] * near[1] + weights[2] * near[2] +
                     weights[3] * near[3];
            first += fine.perBin;
        }
    }
    for (double& value : profile_) value = std::exp(value);
}

double qorgain::GroupFit::logLikelihoodAt(double trial) {
    shiftProfile(trial);
    return fitWeights(spectrum_, mixture_);
}

double qorgain::GroupFit::evidenceOfLine(double best) const {
    Mixture mereBackground{mixture_.shapeCount - 1, {mixture_.shapes[1], mixture_.shapes[2]}, {}};
    return best - fitWeights(spectrum_, mereBackground);
}

double qorgain::GroupFit::backgroundAtMiddle() const {
    if (background_ == slopingBackground) return (mixture_.weights[1] + mixture_.weights[2]) / 2;
    return background_ == constantBackground ? mixture_.weights[1] : 0;
}

double qorgain::GroupFit::backgroundSlope() const {
    if (background_ != slopingBackground) return 0;
    return (mixture_.weights[2] - mixture_.weights[1]) / ((profile_.size() - 1) * step_);
}

double qorgain::GroupFit::chiSquare() const {
    double sum = 0;
    for (size_t bin = 0; bin < profile_.size(); ++bin) {
        const double model = expected(static_cast<int>(bin));
        const double difference = spectrum_.counts[bin] - model;
        sum += difference * difference / model;
    }
    return sum;
}
