#include "groupfit.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "voigt.h"

namespace {

/// Grid points a bin: at least four in the Gaussian's sigma wherever it is wider than half a bin.
/// Even, so that a bin's edges are on the grid.
int finenessFor(double sigmaInBins) { return sigmaInBins >= 2 ? 2 : sigmaInBins >= 1 ? 4 : 8; }

// A narrower line can't be told from this one by bins of the mesh.
constexpr double minSigmaInBins = 0.2;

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

void qorgain::buildFineProfile(const CalProfile& profile, double sigma, int margin,
                               CalProfile::Fine& fine) {
    const double step = profile.mesh[1] - profile.mesh[0];
    const double sigmaInBins = std::max(sigma / step, minSigmaInBins);
    const double sigmaEnergy = sigmaInBins * step * energyPerMeshUnit(profile);
    const int perBin = finenessFor(sigmaInBins);
    fine.sigma = sigma;
    fine.margin = margin;
    fine.perBin = perBin;
    const int size = (profile.count - 1 + 2 * margin) * perBin + 1;
    fine.values.resize(size + perBin);  // half a bin more at each end, for the averages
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
}

qorgain::GroupFit::GroupFit(int pointCount) {
    for (std::vector<double>* array : {&spectrum_.counts, &profile_, &falling_, &rising_})
        array->reserve(pointCount);
    spectrum_.filled.reserve(pointCount);
}

void qorgain::GroupFit::start(const CalProfile& profile, const std::vector<double>& counts,
                              int background) {
    const int bins = profile.count;
    successful = false;
    calibration_ = &profile;
    step_ = profile.mesh[1] - profile.mesh[0];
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
    buildFineProfile(*calibration_, sigma, calibration_->fine.margin, ownFine_);
    fine_ = &ownFine_;
}

/// Cubic interpolation; all bins lie alike between grid points, so they share four weights.
void qorgain::GroupFit::shiftProfile(double trial) {
    const double place = (fine_->margin - trial / step_) * fine_->perBin;
    const double whole = std::floor(place), t = place - whole;
    const double weights[] = {t * (-1 + t * (2 - t)) / 2, 1 + t * t * (-5 + 3 * t) / 2,
                              t * (1 + t * (4 - 3 * t)) / 2, t * t * (t - 1) / 2};
    const int size = static_cast<int>(fine_->values.size());
    for (size_t bin = 0; bin < profile_.size(); ++bin) {
        const int first = static_cast<int>(whole) - 1 + static_cast<int>(bin) * fine_->perBin;
        double value = 0;
        for (int i = 0; i < 4; ++i)
            value += weights[i] * fine_->values[std::clamp(first + i, 0, size - 1)];
        // A lone event far off must cost likelihood, not make it vanish.
        profile_[bin] = std::max(value, 1e-200);
    }
}

double qorgain::GroupFit::logLikelihoodAt(double trial) {
    shiftProfile(trial);
    return fitWeights(spectrum_, mixture_);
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
