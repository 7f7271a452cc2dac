#pragma once

#include <string>
#include <vector>

namespace qmvrmf {

/// The pixels and resolutions whose responses a matrix adds up, and the weight of each.
struct Weightings {
    std::vector<int> pixelList;  ///< 0 to 35
    std::vector<int> gradeList;  ///< 0 for H, 1 for M, 2 for L
    std::vector<double> weightList;

    void add(int pixel, int grade, double weight);
    size_t size() const { return weightList.size(); }

    // What the matrix is valid for, as response files say it.
    std::string pixelExpr() const;
    std::string gradeExpr() const;
};

Weightings readWeightings(const std::string& file);

}  // namespace qmvrmf
