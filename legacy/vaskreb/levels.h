/// How intensities become the levels of a colour, from 0 to a highest one.
#pragma once

#include <array>
#include <span>
#include <vector>

namespace vaskreb {

/// The intensities of level 0 and of the highest one.
struct Cuts {
    double min, max;
};

/// One level for each colour: red, green and blue.
using Levels = std::array<int, 3>;

/// The boundaries between levels that share the positive pixels evenly: element k is the highest
/// intensity of level k, and the last one highest, which no pixel exceeds.
std::vector<double> equaliseHistogram(std::span<const int> pixels, double highest,
                                      int highestLevel);

/// The number of boundaries below an intensity.
int locateLevel(std::span<const double> boundaries, double intensity);

int linearLevel(double intensity, const Cuts& cuts, int highestLevel);
int logarithmicLevel(double intensity, const Cuts& cuts, int highestLevel);
/// Place between the cuts: 0 below them, above 1 behind them.
double cutFraction(double intensity, const Cuts& cuts);
/// The colour with the largest fraction gets the highest level, the others their share of it.
Levels relativeLevels(const std::array<double, 3>& fractions, int highestLevel);

/// The pixel value that holds all three levels.
int encode(const Levels& levels, int base);

}  // namespace vaskreb
