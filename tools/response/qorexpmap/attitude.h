#pragma once

namespace qorexpmap {

/// A row of the housekeeping table: time in s, the rest in degrees.
struct EHKrow {
    double m_time = 0;
    double m_ra = 0, m_dec = 0, m_roll = 0;  ///< the satellite's pointing
    double m_ra_pnt = 0, m_dec_pnt = 0;      ///< the instrument's optical axis
};

/// Where the satellite and the optical axis point, in degrees.
struct Pointing {
    double ra = 0, dec = 0, roll = 0, ra_pnt = 0, dec_pnt = 0;
};

/// The pointing of a row, each full circle's angle within 180 degrees of the reference's: so they
/// can be averaged as plain numbers.
Pointing pointingNear(const EHKrow& row, const Pointing& reference);

/// A weighted mean.
class MeanPointing {
public:
    void add(const Pointing& pointing, double weight);
    double weight() const { return weight_; }
    /// 0 in all angles without any weight.
    Pointing mean() const;

private:
    Pointing sum_;
    double weight_ = 0;
};

/// With right ascensions and roll in [0, 360).
Pointing inFullCircle(Pointing pointing);

}  // namespace qorexpmap
