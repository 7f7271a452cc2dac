/*
 * Builds the strip imager's efficiency for each energy, pixel and layer. Each layer is read and
 * checked as a set of curves, one a pixel, then interpolated at the asked energies and sorted into
 * the result, where the layer is the innermost index.
 */
#include "libqorlog_1.0/report.h"
#include "tables.h"

using qorlog::fail;

namespace merzoq {
namespace {

/// Images of one layer, by energy; each is a row of xsize x ysize values, x first.
Curves readLayer(const std::string& file, int layer, std::size_t pixels) {
    const std::string column = "QE" + std::to_string(layer);
    const qorfits::OpenFile table(file, "QE");
    qorfits::convertColumns(table, {"ENERGY"}, "keV");
    const Curves curves = readCurves(table, "ENERGY", column);
    checkGrid(curves.grid, file + ", QE", "ENERGY");
    checkShares(curves, file, column);
    // checkGrid has refused an empty table, so there is a first row, and readCurves gives all rows
    // the same length.
    if (curves.values.front().size() != pixels)
        fail(file + ", QE: " + column + " has " + std::to_string(curves.values.front().size()) +
             " pixels for a detector of " + std::to_string(pixels));
    return curves;
}

}  // namespace

std::vector<Image<LayerEfficiency>> readjvdqedata(const std::string& file, long rawxsize,
                                                  long rawysize,
                                                  const std::vector<double>& energies) {
    std::vector<Image<LayerEfficiency>> result(
        energies.size(), {static_cast<std::size_t>(rawxsize),
                          std::vector<LayerEfficiency>(static_cast<std::size_t>(rawysize))});
    for (int layer = 0; layer < jvdLayers; ++layer) {
        const Curves curves = readLayer(file, layer, rawxsize * rawysize);
        for (std::size_t i = 0; i < energies.size(); ++i) {
            const std::vector<double> pixels = curves.at(energies[i]);
            // The cells run along x first: with rawxsize 3, pixel x = 1, y = 1 is element 1 * 3 +
            // 1 = 4.
            for (long x = 0; x < rawxsize; ++x)
                for (long y = 0; y < rawysize; ++y)
                    result[i][x][y][layer] = pixels[y * rawxsize + x];
        }
    }
    return result;
}

}  // namespace merzoq
