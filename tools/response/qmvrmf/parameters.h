#pragma once

#include <string>

#include "responsematrix/energygrids.h"

namespace qmvrmf {

/// What a matrix contains; each size adds to the one before.
enum MatrixSize {
    coreOnly,      ///< S: the Gaussian core
    withTail,      ///< M: the exponential tail
    withPeaks,     ///< L: the escape peaks
    withContinuum  ///< X: the electron-loss continuum
};

struct Params {
    std::string infile, outfile;
    bool outrsp = false;
    std::string arffile, rspfile;
    int pixel = 0, resolIndex = 0;  ///< used without a weighting file
    std::string time;
    MatrixSize whichrmf = coreOnly;
    std::string rmfsigma, rmftau;
    double eminin = 0;  ///< eV
    responsematrix::Intervals intervals;
    double eminout = 0, deout = 0, nchanout = 0;  ///< eV
    double rmfthresh = 0;
    double emincont = 0;  ///< keV
};

/// Asks for the parameters and checks what needs no file.
Params getPar();

}  // namespace qmvrmf
