#pragma once

#include <string>

#include "energygrids.h"
#include "vosket.h"

namespace responsematrix {

/// What sets one matrix's header apart from the others'.
struct MatrixDescription {
    std::string telescope, instrument;
    std::string date;  ///< YYYY-MM-DDThh:mm:ss, at least up to the "T"
    std::string text;  ///< CDES0001 of MATRIX
    double threshold = 0;
};

/// Makes the file, ready for the rows of its matrix.
void createMatrixFile(vosket::RMFData& matrix, const std::string& file,
                      const MatrixDescription& description, EnergyBins input, Channels channels);
/// Tells in an extension's header what the matrix is valid for, as in "PIXEL(0:35)".
void writeValidity(vosket::RMFData& matrix, const std::string& extension, const std::string& first,
                   const std::string& second);

/// Says now and then how many rows are done.
void logProgress(int row, int rows);

}  // namespace responsematrix
