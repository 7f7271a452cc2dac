/// The tables of the output: the probabilities for each group of foils, and the mass absorption of
/// each material, both with a row for each energy.
#pragma once

#include <vector>

#include "grids.h"
#include "multilayer.h"
#include "opticalconstants.h"
#include "parameters.h"
#include "reflectivityfile.h"
#include "surface.h"

namespace vmqreftable {

struct Output {
    ReflectivityFile m_file;
    int m_reflectivityHDU = 0, m_absorptionHDU = 0;
};

/// Makes both tables, with all but their rows.
Output initialize_output(const Param& param, const Energy& energy, const Angle& angle,
                         const Surface& surface);

/// Writes the whole table, for each energy the constants of all materials.
void writeMassAbsorption(const Energy& energy,
                         const std::vector<std::vector<OpticalConstants>>& constants,
                         Output& output);

/// Writes the row of one energy.
void writeProbabilities(const Energy& energy, size_t index, const Angle& angle,
                        const std::vector<Probabilities>& groups, Output& output);

}  // namespace vmqreftable
