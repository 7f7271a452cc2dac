#pragma once

#include <string>

#include "geometry.h"

namespace tarnelc {

struct s_obs {
    std::string mission, instrume, filter, instmode;
    SkyDirection pointing;
    double roll = 0;         ///< degrees
    double exposure = 0;     ///< seconds, as the next two
    bool flagsubex = false;  ///< in parts of subexposure
    double subexposure = 0;
    double dtpileup = 0;    ///< 0 or less: no pile-up
    bool resample = false;  ///< spread events over their detector pixel
    bool skipfov = false;   ///< keep photons beyond the detector
    bool skiprmf = false;   ///< channels by energy alone
};

/// "none" stands for no file.
struct s_calfiles {
    std::string psffile, vigfile, arffile, rmffile, intbackfile;
    double arfrmftol = 0;  ///< how far the grids of both may differ, as a share of a bin
};

struct s_bgfiles {
    std::string psbackfile, difbackfile, pszbackfile;
};

struct Params {
    s_obs obs;
    s_calfiles calfiles;
    s_bgfiles bgfiles;
    std::string insrcdeffile, outfile, mdbfile, mode;
    long seed = 0;  ///< 0: from the clock
    bool clobber = false, debug = false;
};

/// Opens the parameter file and reads it. Throws a Failure that names all parameters that have no
/// good value.
Params getPars(int argc, char** argv);

}  // namespace tarnelc
