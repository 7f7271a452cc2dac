#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

/// The instrument map of a small square detector, the table INSTMAP of its file. pixels are rows,
/// with 1 for each pixel in use: in DET of ZRP and QMV, in RAW of JVD1 and JVD2, whose DET has
/// twice their size. The optical axis is in their middle, at a focal length of 5600 mm. FOC has
/// twice as many pixels in a mm as DET, and room for the detector under any angle; its centre lies
/// on that of DET. key() replaces keywords.
FitsTable instrumentMap(const std::string& instrument,
                        const std::vector<std::vector<double>>& pixels);

/// Rows of pixels that are all in use.
std::vector<std::vector<double>> pixelsInUse(int size);
