#pragma once

#include <vector>

#include "qorgain.h"
#include "weights.h"

namespace qorgain {

/// The profile, with a Gaussian of sigma, on a grid finer than the mesh and margin bins wider at
/// each end. Keeps the memory that fine already has.
void buildFineProfile(const CalProfile& profile, double sigma, int margin, CalProfile::Fine& fine);

/// The likelihood of a group's spectrum for any shift and width of the profile.
class GroupFit {
public:
    /// Room for spectra of so many bins.
    explicit GroupFit(int pointCount);

    /// Takes over a spectrum on the profile's mesh.
    void start(const CalProfile& profile, const std::vector<double>& counts, int background);
    /// The profile to shift; it must stay as it is while likelihoods are asked for.
    void use(const CalProfile::Fine& fine) { fine_ = &fine; }
    /// The same for a width of which no fine profile exists yet.
    void useWidth(double sigma);

    /// ln L of a shift, but for a constant, with the likeliest scale and background, which stay in
    /// the model.
    double logLikelihoodAt(double trial);

    double totalCounts() const { return spectrum_.total; }
    double scale() const { return mixture_.weights[0]; }
    double backgroundAtMiddle() const;  ///< counts a bin
    double backgroundSlope() const;     ///< their rise per mesh unit
    double expected(int bin) const { return mixture_.at(bin); }
    double chiSquare() const;

    // The latest successful fit.
    bool successful = false;
    double shift = 0, width = 0, logLikelihood = 0;
    int freedom = 0;  ///< bins less fitted values

private:
    void shiftProfile(double trial);

    Spectrum spectrum_;
    Mixture mixture_;
    int background_ = noBackground;
    double step_ = 1;
    const CalProfile* calibration_ = nullptr;
    const CalProfile::Fine* fine_ = nullptr;
    CalProfile::Fine ownFine_;
    std::vector<double> profile_, falling_, rising_;
};

}  // namespace qorgain
