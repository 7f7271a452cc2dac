#pragma once

#include <string>
#include <vector>

namespace qmvanticopi {

/// Polynomials from pulse height to energy, lowest power first, for each of the detector's two
/// processor boards.
struct AnticoGain {
    std::vector<double> boardA, boardB;

    double energyOf(double pha, int processor) const;
};

/// Reads the table GAIN. Throws unless it has all coefficients of both boards.
AnticoGain loadGain(const std::string& file);

}  // namespace qmvanticopi
