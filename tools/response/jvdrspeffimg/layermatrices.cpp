/*
 * Folds the effective areas of the detector's layers with their matrices into one response. The
 * constructor tries each layer and keeps the layout of the first: its channels and, in keV, its
 * energy bins. response() opens the matrices again, one at a time, and reads row by row, so that
 * no whole matrix is held besides the sum. writeResponseFiles() reuses the kept layout for the
 * output and turns it into one for writing.
 */
#include "layermatrices.h"

#include <algorithm>
#include <cmath>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace jvdrspeffimg {
namespace {

std::string layerName(int layer) { return "RMF_LAYER" + std::to_string(layer); }

void convertTokeV(const std::string& column, const std::string& unit,
                  std::initializer_list<std::vector<double>*> energies) {
    // A unit of eV gives a factor of 0.001, so 5000 becomes 5.
    const double factor = fitscalls::requireFactor(column, unit, "keV");
    for (std::vector<double>* values : energies)
        for (double& value : *values) value *= factor;
}

}  // namespace

LayerMatrices::LayerMatrices(const std::string& file, int layers) : file_(file), layers_(layers) {
    for (int layer = 0; layer < layers; ++layer) {
        vosket::RMFData matrix;
        vosket::openRMFFile(&matrix, file, layerName(layer));
        // Has to precede the reading of a row, whose length is the layout's number of channels.
        if (layer == 0) readLayout(matrix);
        // The photons take long. That a layer has no such row is better known before.
        std::vector<double> row(layout_.numChannels);
        // Rows count from 0 here, so this is the last energy bin's. Its content is dropped.
        vosket::readMatrixRow(&matrix, row.data(), static_cast<int>(row.size()),
                              static_cast<int>(layout_.numEnergies) - 1);
        vosket::closeRMFFile(&matrix);
    }
}

void LayerMatrices::readLayout(vosket::RMFData& matrix) {
    vosket::copyRMFData(&layout_, &matrix);
    // The copied handle belongs to the matrix, which the constructor closes.
    layout_.file = nullptr;
    // Only these bins are converted to keV; the layout gets them as its input energies in
    // writeResponseFiles().
    bins_ = {matrix.energyLow, matrix.energyHigh, matrix.energyMid};
    convertTokeV(file_ + ": ENERG_LO", matrix.energyUnit, {&bins_.low, &bins_.high, &bins_.centre});
    convertTokeV(file_ + ": E_MIN", matrix.channelEnergyUnit,
                 {&layout_.channelLow, &layout_.channelHigh, &layout_.channelMid});
    // The output's channels count from 0, whatever those of the matrices do.
    layout_.channelMin = layout_.firstChannelMin = 0;
    // With 1024 channels they run from 0 to 1023.
    layout_.channelMax = layout_.firstChannelMax = layout_.numChannels - 1;
}

// Needs an area for each of the layers in each row, and no more rows than the matrices have energy
// bins.
Matrix LayerMatrices::response(const Matrix& areas) const {
    Matrix sum(areas.size(), std::vector<double>(layout_.numChannels));
    std::vector<double> row(layout_.numChannels);
    for (int layer = 0; layer < layers_; ++layer) {
        vosket::RMFData matrix;
        vosket::openRMFFile(&matrix, file_, layerName(layer));
        for (std::size_t bin = 0; bin < areas.size(); ++bin) {
            const double area = areas[bin][layer];
            // Saves reading a row that would add nothing; its elements aren't checked either.
            if (area == 0) continue;
            vosket::readMatrixRow(&matrix, row.data(), static_cast<int>(row.size()),
                                  static_cast<int>(bin));
            // A single NaN would spread through the sum to the effective area, which adds up the
            // row.
            if (!std::ranges::all_of(row, [](double element) { return std::isfinite(element); }))
                fail(file_ + ": row " + std::to_string(bin + 1) + " of " + layerName(layer) +
                     " has elements without a value");
            // Areas of 100 and 50 in two layers, with elements of 0.02 and 0.04, give 2 + 2 = 4 in
            // this channel.
            for (std::size_t channel = 0; channel < row.size(); ++channel)
                sum[bin][channel] += area * row[channel];
        }
        vosket::closeRMFFile(&matrix);
    }
    return sum;
}

void LayerMatrices::writeResponseFiles(const std::string& file, Matrix response) {
    layout_.writeMode = true;
    // The layout must have its energies before the file and its extensions are made from it, and
    // the matrix extension must exist before its rows.
    vosket::setInputEnergies(&layout_, bins_.low.data(), bins_.high.data(), bins_.centre.data(),
                             static_cast<int>(response.size()));
    vosket::createRMFFile(&layout_, file);
    vosket::writeEboundsHDU(&layout_);
    vosket::createMatrixHDU(&layout_);
    for (std::size_t bin = 0; bin < response.size(); ++bin)
        vosket::writeMatrixRow(&layout_, response[bin].data(),
                               static_cast<int>(response[bin].size()), static_cast<int>(bin), 1);
    vosket::closeRMFFile(&layout_);
}

}  // namespace jvdrspeffimg
