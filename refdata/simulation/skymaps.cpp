/*
 * Computes maps of the whole sky, with right ascension growing along a row and declination from
 * row to row, starting in the south.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "files.h"

namespace {

constexpr double degree = std::numbers::pi / 180;
constexpr double poleRa = 192.85948, poleDec = 27.12825;  // of the Milky Way, J2000

double sineOfGalacticLatitude(double ra, double dec) {
    return std::sin(dec * degree) * std::sin(poleDec * degree) +
           std::cos(dec * degree) * std::cos(poleDec * degree) * std::cos((ra - poleRa) * degree);
}

// In the plane itself the layers would be endless.
double hydrogenColumn(double ra, double dec) {
    // Layers seen at an angle get thicker as 1 / sine. Within 1 degree of the plane the sine is
    // held, which limits the column to about 21800; at the poles it is 173.
    const double sine = std::max(std::abs(sineOfGalacticLatitude(ra, dec)), std::sin(1 * degree));
    return 384 / sine - 211;
}

}  // namespace

void writeHydrogenMap(FitsOutput& file) {
    std::vector<double> pixels;
    // Centres of pixels: the first is at 1, -89 degrees.
    for (int row = 0; row < 90; ++row)
        for (int column = 0; column < 180; ++column)
            pixels.push_back(hydrogenColumn(2 * column + 1, 2 * row - 89));
    file.writeImage(FLOAT_IMG, 180, 90, pixels);
    file.writeKey("BUNIT", "1e18 cm-2");
}

void writeEvenMap(FitsOutput& file, double rate) {
    file.writeImage(FLOAT_IMG, 360, 180, std::vector<double>(360 * 180, rate));
}
