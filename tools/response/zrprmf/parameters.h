#pragma once

#include <string>

#include "responsematrix/energygrids.h"

namespace zrprmf {

struct Params {
    std::string infile, outfile, rmfparam;
    double eminin = 0;  ///< eV
    responsematrix::Intervals intervals;
    double eminout = 0, deout = 0;  ///< eV
    int nchanout = 0;
    double rmfthresh = 0;
};

/// Asks for the parameters and checks what needs no file.
Params getPar();

}  // namespace zrprmf
