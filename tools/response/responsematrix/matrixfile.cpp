/*
 * Sets a response matrix file up to the point where its rows can be written, adds keywords on
 * validity and reports progress. The steps share one RMFData: createMatrixFile opens the file with
 * it, fills in the header texts and channel limits, then the energy grids, and only then writes
 * the channel boundaries and creates the matrix extension.
 */
#include "matrixfile.h"

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;
using qorlog::logOut;

namespace responsematrix {

void createMatrixFile(vosket::RMFData& matrix, const std::string& file,
                      const MatrixDescription& description, EnergyBins input, Channels channels) {
    debugLine("Setting up RMF file.");
    vosket::createRMFFile(&matrix, file);
    // Assigns the whole structure, so members not named here go back to their defaults. The date
    // takes characters 0 to 9 and the time 11 to 18, past the "T". A text that ends with the "T"
    // gives an empty time, and a shorter one makes substr throw.
    matrix.output = {.telescop = description.telescope,
                     .instrume = description.instrument,
                     .filter = "",
                     .detnam = "PIXEL",
                     .loThres = description.threshold,
                     .chantype = "PI",
                     .cvsd0001 = description.date.substr(0, 10),
                     .cvst0001 = description.date.substr(11, 8),
                     .matrixCdes0001 = description.text,
                     .eboundsCdes0001 = "Energy boundaries of spectral channels"};
    // Channels count from 0, so 4096 of them give the limits 0 and 4095.
    matrix.channelMin = matrix.firstChannelMin = 0;
    matrix.channelMax = matrix.firstChannelMax = channels.size() - 1;

    debugLine("setting input energy  grid");
    vosket::setInputEnergies(&matrix, input.low.data(), input.high.data(), input.mid.data(),
                             input.size());
    debugLine("setting channel energies");
    EnergyBins& bins = channels.bins;
    vosket::setChannelEnergies(&matrix, bins.low.data(), bins.high.data(), bins.mid.data(),
                               bins.size());
    debugLine("writing EBOUND HDU");
    vosket::writeEboundsHDU(&matrix);
    debugLine("Setting up matrix HDU");
    vosket::createMatrixHDU(&matrix);
    debugLine("done setting up rmf file");
}

void writeValidity(vosket::RMFData& matrix, const std::string& extension, const std::string& first,
                   const std::string& second) {
    const std::string comment = "Keyword information for Trebonu Software";
    // The keywords below go into the header of the extension moved to here.
    qorfits::move(matrix.file, extension);
    qorfits::writeKeyValStr(matrix.file, "CBD10001", first, comment);
    qorfits::writeKeyValStr(matrix.file, "CBD20001", second, comment);
}

void logProgress(int row, int rows) {
    // Row 0 passes this test too.
    if (row % 1000 == 0)
        logOut() << "Completed " << row << " energy channels out of " << rows << std::endl;
}

}  // namespace responsematrix
