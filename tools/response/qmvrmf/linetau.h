#pragma once

#include <string>
#include <vector>

/// What else there is in the calorimeter's response: the share of each part by energy.
namespace qmvrmf_tau {

/// Energies are in keV.
struct DataType {
    double rangeTau = 0;  ///< how far the exponential tail reaches below the line
    std::vector<double> energy;
    std::vector<double> tau;                    ///< over which the tail falls by a factor e
    std::vector<double> fracTau, fracElc;       ///< tail, electron-loss continuum
    std::vector<std::vector<double>> fracPeak;  ///< [escape peak][energy]
    std::vector<double> peakEnergy;             ///< how far each escape peak lies below the line
};

/// Reads the file's table LINETAU.
DataType load(const std::string& file);

}  // namespace qmvrmf_tau
