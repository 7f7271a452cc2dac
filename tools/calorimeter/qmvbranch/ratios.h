#pragma once

#include "estimate.h"

namespace branchlib {

/// Numbers of events by pixel.
struct Nevtgr {
    using Counts = std::array<long long, qorqmv::pixelCount>;
    Counts m_all{}, m_good{}, m_bad{}, m_crosstalk{};
    Counts m_baseline{}, m_lost{}, m_rejected{}, m_quickDouble{};
    /// Photons that reached the pixel, with those that were lost or taken for one. Real files only.
    Counts m_total{};
    ByGrade<Counts> m_goodByGrade{}, m_crosstalkByGrade{};

    /// itype must be one of the grades.
    void addGood(int pixel, int itype);
    void addCrosstalk(int pixel, int itype);
};

/// Good events or cross-talk, in counts/s.
struct Rates {
    PixelValues all{};
    ByGrade<PixelValues> byGrade{};
    // Over the pixels in the mask
    double sum = 0;
    ByGrade<double> sumByGrade{};
};

struct BranchTable {
    Rates good, crosstalk;
    PixelValues total{};  ///< of all rows, in counts/s
    double totalSum = 0, totalMean = 0;
    /// The exposure's share for each grade in seconds, 0 outside the mask.
    ByGrade<PixelValues> exposures{};
    ByGrade<double> ratios{};
};

/// The tool's results. What can't be told, as for a pixel without events, is not a number.
struct outputVars {
    BranchTable estimated, calculated;
};

outputVars calcBranch(const Par& par, double exposure, const BranchEstimate& estimate,
                      const PixelNumbers& mask, const Nevtgr& counts);

}  // namespace branchlib
