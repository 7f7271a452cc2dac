/*
 * Reads the whole matrix of a response file into memory, one vector for each input bin, and adds
 * up the values of a vector.
 */
#include "readmatrix.h"

#include <numeric>

#include "vosket.h"

std::vector<std::vector<double>> readMatrix(const std::string& path) {
    vosket::RMFData file;
    vosket::openRMFFile(&file, path, "MATRIX");
    const int bins = static_cast<int>(file.numEnergies);
    const int channels = static_cast<int>(file.numChannels);
    std::vector<std::vector<double>> rows(bins, std::vector<double>(channels));
    // Rows are filled in place, so they got their full length above.
    for (int bin = 0; bin < bins; ++bin)
        vosket::readMatrixRow(&file, rows[bin].data(), channels, bin);
    vosket::closeRMFFile(&file);
    return rows;
}

double sumOf(const std::vector<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0);
}
