#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

// Tables from which mirror reflectivities are calculated. Keywords can be added with key().

/// ATOMDATA: carbon, oxygen, aluminium, silicon and gold.
FitsTable atomicData();
/// SFTEST: scattering factors of these elements from 100 eV to 30 keV, made up but for those of
/// gold at 8048.79 eV and without an absorption edge.
FitsTable scatteringFactors();

struct SurfaceLayer {
    int group;
    int layer;  ///< 1, 2, ... from the top down, with a minus in the substrate
    std::string material;
    double density;        ///< g/cm^3
    double thickness;      ///< Angstrom
    double roughness = 0;  ///< Angstrom
};
/// SURFACE of QORVAN's instrument JVD1, with NGROUPS. Group n is on the shells 10 n - 9 to 10 n.
FitsTable surfaceLayers(const std::vector<SurfaceLayer>& layers);
/// Group 1 has 400 Angstrom of gold on 0.152 mm of aluminium, group 2 three pairs of gold and
/// carbon on silicon oxide, group 3 bare aluminium with aluminium oxide below.
std::vector<SurfaceLayer> sampleLayers();

/// Writes them as atomic.fits, scattering.fits and surface.fits, and the grids energies.fits, 1, 5,
/// 8.04879 and 10 keV, and angles.fits, 0, 0.005 and 0.01 rad.
void writeMirrorInputs(const std::string& folder);
