/// Piecewise cubic functions, one for each value of a key such as the number of a read-out.
///
/// Their table has one row an interval, the intervals of a function in rising order:
///
///     the key's column   the function's number
///     LOW, HIGH          the interval; the function's next one starts at HIGH
///     COEF               the polynomial's 4 coefficients, constant first; where one is missing,
///                        there is no function
///
/// A file may hold several such tables under one name; INSTRUME and DETNAM tell them apart.
#pragma once

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#pragma GCC visibility push(default)
namespace qormission::spline {

struct SplineSet {
    std::vector<double> knots;                        ///< the ends of the intervals
    std::vector<std::array<double, 4>> coefficients;  ///< one set an interval
};
using SplineSetMap = std::unordered_map<int, SplineSet>;

/// Replaces what functions holds by the table for the instrument and detector.
void load(const std::string& file, const std::string& extension, const std::string& keyColumn,
          const std::string& instrument, const std::string& detector, SplineSetMap& functions);

/// The coefficients around x: a of the interval that holds it and, where two intervals meet in x, b
/// of the upper one. Returns 0, or 1 when the function isn't defined there.
int get_coeff(const SplineSetMap& functions, int key, double x, bool& atBoundary, double a[4],
              double b[4]);

/// Stores the function's value in y. Returns 0, or 1 when the function isn't defined in x.
int evaluate(const SplineSetMap& functions, int key, double x, double& y);

}  // namespace qormission::spline
#pragma GCC visibility pop
