/*
 * Reads the widths of the Gaussian core into memory, one curve over energy for each pair of pixel
 * and resolution. Local variables are bound to the table's columns once, the row loop refills
 * them, and its callback copies out the widths that the pairs ask for.
 */
#include "linesigma.h"

#include "libqorfits_1.0/columnlength.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "responsematrix/energytable.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvrmf_sigma {
namespace {

constexpr double keV = 0.001;

}  // namespace

// The two lists run in parallel: pair i is pixels[i] with resolutions[i]. Their values index the
// 36 by 3 array directly, so they must be in range already.
DataType load(const std::string& file, const std::vector<int>& pixels,
              const std::vector<int>& resolutions) {
    const qorfits::OpenFile table(file, "LINESIGMA");
    logInfo(2) << "Opened " << file << " extension LINESIGMA" << std::endl;
    if (!qorfits::readOK(table)) fail("Sigma QUIRN file " + file + " has no data");
    DataType data;
    // High, mid, low is the order of the resolution indices 0, 1 and 2.
    data.range = {responsematrix::readRange(table, "RANGEHIG"),
                  responsematrix::readRange(table, "RANGEMID"),
                  responsematrix::readRange(table, "RANGELOW")};
    logInfo(3) << "Number of linesigma energies: " << qorfits::numRows(table) << std::endl;
    logInfo(3) << "Range of the Gaussian component: " << data.range[0] << " " << data.range[1]
               << " " << data.range[2] << std::endl;

    double energy = 0;
    std::array<std::array<double, 3>, 36> fwhm{};
    qorfits::Router row(table);
    qorfits::convertColumns(table, {"Energy"}, "eV");
    row.connectScalar(qorfits::readOnly, "Energy", energy);
    for (size_t pixel = 0; pixel < fwhm.size(); ++pixel) {
        const std::string column = "PIXEL" + std::to_string(pixel);
        qorfits::checkLength(table, column, fwhm[pixel].size());
        qorfits::convertColumns(table, {column.c_str()}, "eV");
        row.connectFixedLengthArray(qorfits::readOnly, column, fwhm[pixel].data(), nullptr,
                                    fwhm[pixel].size());
    }
    data.fwhm.resize(pixels.size());
    // Each row adds one value to energy and one to every curve, which keeps them equally long. A
    // cell of 6 eV is stored as 0.006.
    qorfits::forEachRow(table, [&] {
        data.energy.push_back(energy * keV);
        for (size_t pair = 0; pair < pixels.size(); ++pair)
            data.fwhm[pair].push_back(fwhm[pixels[pair]][resolutions[pair]] * keV);
    });
    responsematrix::checkEnergies(data.energy, "LINESIGMA of " + file);
    return data;
}

}  // namespace qmvrmf_sigma
