#pragma once

#include <array>
#include <string>
#include <vector>

/// The Gaussian core of the calorimeter's response.
namespace qmvrmf_sigma {

/// Energies are in keV.
struct DataType {
    std::array<double, 3> range{};  ///< how far the core reaches on either side, by resolution
    std::vector<double> energy;
    std::vector<std::vector<double>> fwhm;  ///< [pair of pixel and resolution][energy]
};

/// Reads the file's table LINESIGMA for pairs of a pixel (0 to 35) and a resolution (0 to 2).
DataType load(const std::string& file, const std::vector<int>& pixels,
              const std::vector<int>& resolutions);

}  // namespace qmvrmf_sigma
