/*
 * Draws uniform and normal deviates from one shared generator, so the same seed and calls repeat
 * the same numbers.
 */
#include "random.h"

#include <cmath>
#include <numbers>
#include <random>

namespace zirvo {
namespace {

std::mt19937_64 generator;

}  // namespace

void seedRandom(unsigned seed) { generator.seed(seed); }

double uniformDeviate() { return static_cast<double>(generator() >> 11) * 0x1p-53; }

double normalDeviate() {
    // Subtracting from 1 keeps the logarithm's argument above 0.
    const double radius = std::sqrt(-2 * std::log(1 - uniformDeviate()));
    return radius * std::cos(2 * std::numbers::pi * uniformDeviate());
}

}  // namespace zirvo
