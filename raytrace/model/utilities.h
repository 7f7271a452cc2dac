/// Small routines that all parts of the ray-trace tool share.
#pragma once

#include <algorithm>
#include <sstream>
#include <string>

#include "vectors.h"

namespace model {

/// The extreme elements of a vector that isn't empty.
template <typename T>
T getMinValue(const std::vector<T>& values) {
    return *std::min_element(values.begin(), values.end());
}
template <typename T>
T getMaxValue(const std::vector<T>& values) {
    return *std::max_element(values.begin(), values.end());
}

/// True when the magnitudes differ by at most tolerance times the larger one.
bool isNearlyEqual(double a, double b, double tolerance);
/// Energies may have passed through files with single precision.
inline constexpr double sameEnergy = 1e-6;

/// Whether a parameter names something; "none", in any case, doesn't.
bool isGiven(const std::string& value);
bool containsNoCase(const std::string& text, const std::string& part);

/// The name of another table in the same FITS file.
std::string otherTable(const std::string& name, const std::string& extension);

/// As a stream writes the value by itself: a double with 6 digits.
template <typename T>
std::string toString(T value) {
    std::ostringstream text;
    text << value;
    return text.str();
}

/// Finds x between two neighbours of the first numGridPts values of an ascending grid. An inner
/// grid point is the upper neighbour; at the first and the last one both indices are the point
/// itself. Throws for an x outside the grid.
void bisectionLocate(const vector1Ddbl& xGrid, long numGridPts, double x, int& lowIdx,
                     int& highIdx);
/// Linear interpolation in an ascending grid, which isn't left: an xIn outside throws. Grids of two
/// points are a line without ends. An xIn that differs from an end by rounding is that end.
void bisectionInterp(long numGridPts, const vector1Ddbl& xGrid, const vector1Ddbl& yGrid,
                     double xIn, double& yOut);

}  // namespace model
