/// The tables of calibration files.
#pragma once

#include <string>

#include "libqorfits_1.0/openfile.h"
#include "merzoq.h"

namespace merzoq {

/// Fails unless x can be searched in: there are rows, in ascending order.
void checkGrid(const std::vector<double>& grid, const std::string& where,
               const std::string& column);

/// The current table, one function for each element of the column's cells.
Curves readCurves(qorfits::FilePtr table, const std::string& gridColumn, const std::string& column);

/// The column by energy, from the file's table. Without a unit its own isn't looked at.
Curves readSpectra(const std::string& file, const std::string& column, const char* unit = "");

/// Fails for efficiencies in percent. Measured ones may go a little beyond 1.
void checkShares(const Curves& curves, const std::string& file, const std::string& column);

/// The image of that name, which must have the given size.
Image<double> readPixels(const std::string& file, const std::string& extension, long xsize,
                         long ysize);

}  // namespace merzoq
