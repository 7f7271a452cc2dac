/// The wedges that off-axis pointings fall into: annuli about the optical axis, cut into the more
/// sectors the further out they lie.
#pragma once

namespace qorexpmap {

/// Where a target lies as seen from the optical axis.
struct OffAxis {
    double theta = 0;  ///< arcmin
    double phi = 0;    ///< degrees, in a frame turned by the roll; 0 also on that frame's axes
};

// Right ascensions, declinations and rolls are in degrees.

double computeTheta(double targetRa, double axisRa, double targetDec, double axisDec);
OffAxis computeThetaPhi(double targetRa, double axisRa, double targetDec, double axisDec,
                        double roll);

/// Annulus 0 is one wedge, annulus n has n * numphi of them. They count from 0 in the innermost
/// annulus in use.
struct WedgeGrid {
    double delta = 1;  ///< width of the annuli, arcmin
    long long numphi = 1;
    long long min_theta_bin = 0;  ///< the innermost annulus in use

    long long annulus(double theta) const { return static_cast<long long>(theta / delta); }
    /// The number of wedges in so many annuli from the innermost in use on.
    long long wedgeCount(long long num_theta_bins) const;
};

long long getIndexFromWedge(const OffAxis& target, const WedgeGrid& grid);

struct WedgeBounds {
    double thetaLow, thetaHigh;  ///< arcmin
    double phiLow, phiHigh;      ///< degrees
};
WedgeBounds getWedgeFromIndex(long long index, const WedgeGrid& grid);

}  // namespace qorexpmap
