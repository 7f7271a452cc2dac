/// Random point sources, from laws of how many there are above each flux.
#pragma once

#include "parameters.h"
#include "simulation/random.h"

namespace mirvask {

/// The integral of x^(pf - 1) below 1 and x^(pb - 1) above, from s to h, which is above 1.
double brokenPowerLawIntegral(double pf, double pb, double h, double s);

/// Fluxes in erg/cm2/s.
struct Population {
    std::vector<double> fluxes;  ///< of the sources above fluxlim
    double unresolved = 0;       ///< of all others together
};
// Both tell what they draw.
Population drawBrokenPowerLaw(const s_logNS& logNS, const s_obs& obs, simulation::Random& random);
Population drawPowerLaw(const s_logNS& logNS, const s_obs& obs, simulation::Random& random);

struct Position {
    double ra, dec;  ///< degrees
};
/// Anywhere in the field.
std::vector<Position> scatterPositions(std::size_t count, const s_obs& obs,
                                       simulation::Random& random);

/// The share of sources beyond a redshift: their density is proportional to z exp(-z / a).
double zDistTail(double a, double z);
constexpr double farthest = 10;
/// Up to the farthest.
double drawRedshift(simulation::Random& random);

}  // namespace mirvask
