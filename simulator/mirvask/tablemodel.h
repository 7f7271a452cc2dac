#pragma once

#include "parameters.h"

namespace mirvask {

/// Writes a spectrum as a table model for fits, which only scale it.
void writeTableModel(const std::string& path, const s_engrid& grid,
                     const std::vector<double>& spectrum);

}  // namespace mirvask
