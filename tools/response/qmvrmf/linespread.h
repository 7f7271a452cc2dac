#pragma once

#include <vector>

#include "linesigma.h"
#include "linetau.h"
#include "parameters.h"

namespace qmvrmf {

/// The tables' values at the centre of each input bin. Those that the matrix doesn't need are 0.
struct LineSpread {
    std::vector<std::vector<double>> fwhm;  ///< [pair of pixel and resolution][bin]
    std::vector<double> tau, fracTau, fracElc;
    std::vector<std::vector<double>> fracPeak;  ///< [escape peak][bin]
};

LineSpread findLineSpread(const std::vector<double>& energies,
                          const qmvrmf_sigma::DataType& sigmaTable,
                          const qmvrmf_tau::DataType& tauTable, MatrixSize size);

}  // namespace qmvrmf
