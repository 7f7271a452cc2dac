#pragma once

#include <vector>

#include "qorgain.h"

namespace gaingroups {

/// What messages call the parameters of the uncertainties.
struct UncertaintyNames {
    const char *shiftTrials, *widthTrials, *shiftReach, *widthReach;
};

/// The parameters of the fit that both tools have. Lengths are in channels.
struct FitParameters {
    bool fitWidth = false;
    int background = qorgain::noBackground;
    double averageRadius = 0;
    double startWidth = 0;
    int maxCycles = 0;
    double convergence = 0;
    double shiftStep = 0, maxShift = 0, shiftTolerance = 0;
    double widthStep = 0, maxWidthChange = 0, widthTolerance = 0, minWidth = 0;

    bool uncertainties = false, functions = false;
    int shiftTrials = 0, widthTrials = 0;
    double shiftReach = 0, widthReach = 0;  ///< in standard deviations

    /// Reads the parameters from avgwinrad on, lengths in bins of so many channels. Without
    /// uncertainties there are no trials.
    void readSearch(double binWidth);
    /// Throws when the search can't work with these values.
    void check(const UncertaintyNames& names) const;
};

/// Fits the first events, and the uncertainties if asked for. False when the fit failed; the
/// profile as it was before the fit then stands for the fitted one.
bool fitGroup(const FitParameters& parameters, const std::vector<qorgain::EventData>& events,
              int count, qorgain::CalProfile& profile, double sigma, qorgain::FitResults& results);

}  // namespace gaingroups
