/// The text files that tarnelc reads.
#pragma once

#include "catalogue.h"

namespace mirvask {

std::string pointSourceList(const Params& par, const std::vector<PointSource>& sources);
/// Redshifts and columns at the same sources.
std::string redshiftList(const std::vector<PointSource>& sources);
/// A disc that fills the field with the spectrum of the run's other file.
std::string diffuseSourceList(const Params& par);
std::string spectrumTable(const s_engrid& grid, const std::vector<double>& spectrum);

void writeText(const std::string& path, const std::string& text);

}  // namespace mirvask
