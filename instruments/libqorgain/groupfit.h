#pragma once

#include <array>
#include <vector>

#include "qorgain.h"
#include "weights.h"

namespace qorgain {

/// The profile, with a Gaussian of sigma, on a grid finer than the mesh and margin bins wider at
/// each end.
CalProfile::Fine buildFineProfile(const CalProfile& profile, double sigma, int margin);

/// The likelihood of a group's spectrum for any shift and width of the profile.
class GroupFit {
public:
    /// Room for spectra of so many bins.
    explicit GroupFit(int pointCount);

    /// Takes over a spectrum on the profile's mesh, which must stay as it is while likelihoods are
    /// asked for. The middles of the bins lie binOffset above the mesh points.
    void start(CalProfile& profile, const std::vector<double>& counts, double binOffset,
               int background, double maxShift);
    /// The Gaussian in the profile from now on.
    void useWidth(double sigma);

    /// ln L of a shift, but for a constant, with the likeliest scale and background, which stay in
    /// the model.
    double logLikelihoodAt(double trial);

    /// How far the best ln L with the line lies above that of mere background, which must be part
    /// of the model.
    double evidenceOfLine(double best) const;

    double totalCounts() const { return spectrum_.total; }
    double scale() const { return mixture_.weights[0]; }
    double backgroundAtMiddle() const;  ///< counts a bin
    double backgroundSlope() const;     ///< their rise per mesh unit
    double expected(int bin) const { return mixture_.at(bin); }
    double chiSquare() const;

    // The latest successful fit.
    bool successful = false;
    double shift = 0, width = 0, logLikelihood = 0;
    bool widthAtLimit = false;  ///< so that its likelihood may not be highest there
    int freedom = 0;            ///< bins less fitted values

private:
    void shiftProfile(double trial);

    Spectrum spectrum_;
    Mixture mixture_;
    int background_ = noBackground;
    double step_ = 1, binOffset_ = 0;
    CalProfile* calibration_ = nullptr;
    int margin_ = 0;
    int firstWidth_ = 0;  ///< of the four whose profiles are mixed
    std::array<double, 4> widthWeights_{};
    std::vector<double> profile_, falling_, rising_;
};

}  // namespace qorgain
