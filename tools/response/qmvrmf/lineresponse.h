#pragma once

#include <vector>

#include "linesigma.h"
#include "linespread.h"
#include "linetau.h"
#include "parameters.h"
#include "responsematrix/component.h"
#include "responsematrix/energygrids.h"
#include "weightings.h"

namespace qmvrmf {

/// What a matrix is calculated from.
struct ResponseModel {
    MatrixSize size = coreOnly;
    Weightings weightings;
    qmvrmf_sigma::DataType sigmaTable;
    qmvrmf_tau::DataType tauTable;  ///< empty for the core alone
    responsematrix::EnergyBins input;
    responsematrix::Channels channels;
    double emincont = 0;  ///< lowest energy of the continuum, keV
};

/// Calculates the response to photons of one energy after the other. The model must outlive it.
class LineResponse {
public:
    explicit LineResponse(const ResponseModel& model);

    /// The response in each channel to photons in the middle of an input bin, from 0. Valid until
    /// the next call. Throws where a pixel's response can't be normalised to 1.
    std::vector<double>& row(int bin);

private:
    using Component = responsematrix::Component;
    /// An escape peak.
    struct Peak {
        double energy = 0;
        std::size_t nearestBin = 0;  ///< whose width it has
        bool isInRange = false;
        Component component;
    };
    /// What the parts of a response add up to, in the order in which they are added.
    struct PartialSums {
        double core = 0, tail = 0, continuum = 0, peaks = 0;
    };

    void prepareTail();
    void preparePeaks();
    void smoothTail(double range, double fwhm);
    void shapeParts(size_t pair);
    void addPair(size_t pair);
    PartialSums addParts(double coreFraction, double weight);
    void logFractions(double coreFraction) const;

    const ResponseModel& model_;
    const LineSpread spread_;
    std::vector<double> row_;

    // What is known of the current bin:
    int bin_ = 0;
    double energy_ = 0;
    double peakFraction_ = 0;  ///< of all escape peaks in range
    Component shoulder_;       ///< the tail before it is smoothed, the same for all pairs
    Component continuum_;
    std::vector<Peak> peaks_;
    // What is known of the current pair:
    Component core_, tail_;
    std::vector<double> unsmoothed_;
};

}  // namespace qmvrmf
