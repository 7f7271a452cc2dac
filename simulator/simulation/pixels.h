/// Images as FITS files hold them.
#pragma once

#include <vector>

#include "libzwutils_2.7/inputfile.h"

namespace simulation {

struct Pixels {
    long nx = 0, ny = 0;
    std::vector<double> values;  ///< row after row; undefined ones are 0
};

/// Reads the current HDU, which must be an image of two axes.
Pixels readPixels(zwutils::InputFile& file);

}  // namespace simulation
