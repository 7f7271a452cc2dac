/*
 * Tells how much of an X-ray beam passes gases and thin foils. Absorption comes from a table for
 * xenon, from power laws for Mylar and aluminium and from a fitted formula for beryllium. The
 * transmissions multiply it by density and thickness, add up the layers and take the exponential
 * of the negative sum. Energies are in keV for the table and the transmissions, but in eV for the
 * power laws, so callers convert in between.
 */
#include "absorption.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "gasresponse.h"

namespace {

struct Point {
    double energy, absorption;
};
// Where two energies lie next to each other, an edge lies between them.
constexpr Point xenon[] = {
    {0.3, 8252.8},    {0.35, 7335.9},     {0.4, 6418.9},     {0.45, 5593.6},   {0.5, 4584.9},
    {0.6, 3667.9},    {0.6965, 2292.5},   {0.6975, 26592.5}, {0.7, 25675.5},   {0.75, 16047.2},
    {0.8, 11462.3},   {0.849367, 9421.6}, {0.9, 8729.7},     {0.9705, 8046.6}, {0.9715, 9169.8},
    {1.1565, 6877.4}, {1.1575, 7702.7},   {1.5, 4376},       {2, 2166},        {3, 805.6},
    {4, 400.5},       {4.78, 260.3},      {4.79, 739.6},     {5, 659.1},       {5.1, 626.6},
    {5.11, 881},      {5.45, 741.5},      {5.456, 859},      {6, 669.5},       {8, 314},
    {10, 173.2},      {15, 57.9},         {20, 26.4}};

/// factor * energy^-power, up to an energy in eV.
struct Band {
    // The end belongs to the band. Bands must ascend, and the last must end at INFINITY, as the
    // search has no other stop.
    double end, factor;
    // Being floats, the powers are rounded before they are widened; as doubles they would give
    // slightly different results.
    float power;
};
constexpr Band mylar[] = {{283.84, 1.8871e9, 2.3434F},
                          {531.7, 3.5631e10, 2.4406F},
                          {1560, 2.655e11, 2.6547F},
                          {INFINITY, 5.2462e12, 3.05F}};
constexpr Band aluminium[] = {
    {243.534, 2.2377e7, 1.1203F}, {1559.9, 7.6486e10, 2.601F}, {INFINITY, 2.6897e12, 2.7469F}};

template <std::size_t count>
double absorption(const Band (&bands)[count], double energy) {
    // For Mylar at 1000 eV this stops at the third band, whose end is 1560, and gives about 2884.
    const Band* band = bands;
    while (energy > band->end) ++band;
    return band->factor * std::pow(energy, -double{band->power});
}

/// Layers of Mylar and aluminium.
struct Shield {
    double mylar, aluminium;  // cm
};
constexpr Shield thin{2.2e-5, 2.8e-6}, thick{5.4e-5, 3.7e-6};
// Chosen by the set, 0 to 3.
constexpr Shield shields[] = {thin, thin, thick, thick};

}  // namespace

double morquet::berylliumAbsorption(double energy) {
    if (energy <= 0) return 0;
    const double l = std::log(energy), squared = l * l, cubed = squared * l;
    // At an energy of 1 the logarithms vanish and the powers are 1, which leaves the sum of the
    // three factors over 14.96, about 567.2.
    return (8476.983956373722 * std::pow(energy, -2.83487) *
                std::exp(-0.210021 * squared + 0.0229526 * cubed) +
            7.452876013671918 * std::pow(energy, -0.046192) *
                std::exp(-0.337018 * squared + 0.0186939 * cubed) +
            0.5015364461217262 * std::pow(energy, 0.946448) *
                std::exp(-0.171142 * squared + 0.00651413 * cubed)) /
           14.96;
}

double morquet::xenonAbsorption(double energy) {
    const Point* const above =
        std::upper_bound(std::begin(xenon), std::end(xenon), energy,
                         [](double value, const Point& point) { return value < point.energy; });
    // Outside the table there is no absorption. The first energy, 0.3, still counts as inside, the
    // last, 20, does not.
    if (above == std::begin(xenon) || above == std::end(xenon)) return 0;
    const Point& below = above[-1];
    // A straight line between the logarithms of both. For 2.5 the share between 2 and 3 is 0.55,
    // and the absorption about 1257.
    const double share = std::log(energy / below.energy) / std::log(above->energy / below.energy);
    return below.absorption * std::pow(above->absorption / below.absorption, share);
}

double morquet::shieldTransmission(double energy) {
    if (energy <= 0) return 0;
    const double inEv = energy * 1000;
    // The factors are density times twice the thick shield: 1.41 * 2 * 5.4e-5 and 2.69 * 2 *
    // 3.7e-6. They don't follow when that shield is changed.
    return std::exp(-1.5228e-4 * myler_(&inEv) - 1.9906e-5 * almnm_(&inEv));
}

double set_matter(double energy, double depth) {
    if (energy <= 0) return 0;
    constexpr double heliumPressure = 0.048, xenonPressure = 1.152;  // atmospheres
    constexpr double heliumDensity = 0.000179, xenonDensity = 131.3 / 22400;
    constexpr double wavelengthOfKev = 12.396;
    const double helium =
        0.195 * heliumPressure * depth * heliumDensity * std::pow(wavelengthOfKev / energy, 2.83);
    // Beyond the xenon table its term is 0, and helium alone weakens the beam.
    return std::exp(-helium -
                    xenonPressure * depth * xenonDensity * morquet::xenonAbsorption(energy));
}

double myler_(const double* energy) { return absorption(mylar, *energy); }
double almnm_(const double* energy) { return absorption(aluminium, *energy); }

double trns_(const double* energy, const int* set) {
    const double inEv = *energy * 1000;
    // Tiny but not 0, unlike the other transmissions.
    if (inEv <= 0) return 1e-20;
    // Other numbers are drawn to the nearest set: -1 is taken as 0, and 7 as 3.
    const Shield& shield = shields[std::clamp(*set, 0, 3)];
    constexpr double open = 0.942F;  // beside the mesh that holds it
    return open *
           std::exp(-1.41 * shield.mylar * myler_(&inEv) - 2.69 * shield.aluminium * almnm_(&inEv));
}
