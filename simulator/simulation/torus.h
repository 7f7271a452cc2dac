/// Spectra of active nuclei behind a torus of gas, from a file of templates.
#pragma once

#include <span>
#include <vector>

namespace simulation {

/// The values on the templates' four axes, ascending. The last axis runs fastest.
struct TorusGrid {
    std::vector<double> nh_values;                ///< column density, 1e22/cm2
    std::vector<double> gamma_values;             ///< photon index
    std::vector<double> tor_values, view_values;  ///< opening and viewing angle, degrees
};

struct TorusSpectra {
    std::vector<double> edges;                 ///< keV
    std::vector<std::vector<double>> spectra;  ///< photons in each bin, one template after another
};

struct TorusTemplates {
    TorusGrid grid;
    TorusSpectra spectra;
};

/// Reads the templates of $ZOVTAQ/refdata. Throws a Failure.
void loadTorus(TorusGrid& grid, TorusSpectra& templates);

enum class TorusKind {
    whole,  ///< a template as it is
    thick,  ///< without its power law: what is left is reflected
    mild,   ///< the absorbed power law and 0.37 of what is reflected
};

/// The shape of a template at a redshift, in photons for each bin of the grid. Throws a Failure
/// for a number that no template has.
std::vector<double> torusShape(TorusKind kind, const TorusGrid& grid, const TorusSpectra& templates,
                               double number, double redshift, std::span<const double> gridEdges);

}  // namespace simulation
