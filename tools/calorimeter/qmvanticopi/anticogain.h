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

/// Reads the table GAIN. A board without a row has the energy 0.
AnticoGain loadGain(const std::string& file);

}  // namespace qmvanticopi
