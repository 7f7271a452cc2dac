/// Compton scattering of a photon: its angle by positions and by energies.
#pragma once

#include "jvdwkzevtid/channeltables.h"
#include "signals.h"

namespace wkzevtidlib {

constexpr double electronRestEnergy = 510.998928;  // keV

/// The cosine of the angle by which a way from a over b to c bends in b.
double computeCosThetaG(const Vector& a, const Vector& b, const Vector& c);

/// That cosine's uncertainty for position errors ea, eb and ec, by the largest change within them
/// or by first-order propagation.
double computeDeltaCosThetaG_corner(const Vector& a, const Vector& b, const Vector& c,
                                    const Vector& ea, const Vector& eb, const Vector& ec);
double computeDeltaCosThetaG_analytic(const Vector& a, const Vector& b, const Vector& c,
                                      const Vector& ea, const Vector& eb, const Vector& ec);

/// The cosine of the scattering angle of a photon with these energies in keV. Below -1 the energies
/// don't allow a scattering.
inline double cosThetaK(double before, double after) {
    return 1 - electronRestEnergy / after + electronRestEnergy / before;
}

/// The uncertainty of cosThetaK from the variance of the energy that the hit took and the error of
/// what was left. This isn't the first-order propagation, which would let other orders of the hits
/// pass.
double cosThetaKError(double takenVariance, double before, double after, double afterError);

/// The position errors of a hit.
Vector camCoordErrors(int layer, int layerType, const jvdwkzevtid::remap::GeomKeywords& geometry);

}  // namespace wkzevtidlib
