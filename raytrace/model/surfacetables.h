/// The reflectivity, transmission and absorption of the telescope's surfaces.
#pragma once

#include <vector>

#include "param.h"
#include "photons.h"
#include "reflecttransgrids.h"
#include "telescope.h"

namespace model {

/// What the front reflectivity file says besides its tables.
struct SurfaceProperties {
    std::vector<int> m_shellGroup;       ///< surface group by shell; empty when unknown
    bool m_doThickTransmission = false;  ///< the attenuation of foils is known
    bool m_isMultilayer = false;         ///< its energies must not be interpolated
};

/// Reads the surface tables of all files for the photons' range of energies. Without a
/// MASS_ABSORPTION table nothing can tell what external objects transmit: the telescope and the
/// parameters lose theirs.
SurfaceProperties readReflectTrans(Param& param, const Photons& photons, Telescope& telescope,
                                   ReflectTransGrids& reflectTransGrids);

/// Interpolates the tables to the energies, in keV. doPcol tells whether there is a table for the
/// pre-collimator. Throws for an energy outside a table.
void remapReflectTrans(const ReflectTransGrids& reflGrids, const vector1Ddbl& outEnergies,
                       bool doPcol, bool doThickTransmission, RemappedReflectTransGrids& out);

}  // namespace model
