#pragma once

#include "qxmodels/modelfunctions.h"

namespace qxmodels {

enum class Lines {
    inOneBin,  ///< for simulated photons, which all have a line's energy
    /// Between two bins, by the distance of their middles: the flux then changes steadily with the
    /// redshift, so that fits can find it.
    divided
};

/// thermalPlasma's flux, from its parameters.
RealArray plasmaFlux(const RealArray& energy, const RealArray& params, Lines lines);

}  // namespace qxmodels
