/// What the mirrors' foils are made of.
#pragma once

#include <string>
#include <vector>

#include "atomicdata.h"

namespace vmqreftable {

/// A row of the table that describes the surface.
struct SurfaceRow {
    int m_group;             ///< counted from 1
    int m_layer;             ///< counted from 1, and negative in the substrate: 1, 2, -3
    std::string m_material;  ///< its formula
    double m_density;        ///< g/cm^3
    double m_thickness;      ///< Angstrom
    double m_roughness;      ///< of the layer's upper side, in Angstrom
};

struct Layer {
    size_t m_materialindex;
    double m_density, m_thickness, m_roughness;
};

/// Foils with the same layers.
struct Group {
    std::vector<Layer> m_layers;  ///< from the top down
    size_t m_numFilms = 0;        ///< thin films; what follows is the substrate, at least one layer
};

/// What some layer is made of.
struct Material {
    std::string m_name;
    double m_density;  ///< of the first layer
    Formula m_formula;
    bool m_startsAsFilm;  ///< the first layer is a thin film
    int m_filmcount = 0, m_substratecount = 0;
    double m_substratethickness = 0;  ///< of the first substrate layer, in Angstrom
};

/// What stands for a missing DETNAM.
inline const std::string noDetector = "VALUE_UNDEFINED";

struct Surface {
    std::string m_detnam = noDetector;
    std::vector<Group> m_groups;
    std::vector<Material> m_materials;  ///< in the order of their first layers
};

/// Reads the table. telescop and instrume are what its keywords should say.
void initialize_surface(const std::string& mirrorfile, const std::string& telescop,
                        const std::string& instrume, const AtomicData& atomic, Surface& surface);

/// Groups and materials of rows in order. fileName is for errors.
void arrangeRows(const std::vector<SurfaceRow>& rows, const AtomicData& atomic,
                 const std::string& fileName, Surface& surface);

}  // namespace vmqreftable
