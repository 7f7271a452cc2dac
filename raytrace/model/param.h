#pragma once

#include <string>

#include "vectors.h"

namespace model {

enum sourceTypes_e {
    POINT = 0,
    FLATCIRCLE = 1,
    BETAMODEL = 2,
    PHOTONLIST = 3,
    GROUNDMODEL = 4,
    DIAGNOSTICMODE = 5
};

/// What the PSF file holds. Radii count from 0 on.
struct PSFParameters {
    bool m_hasImages = false;  ///< otherwise encircled energies
    long m_numRadii = 0;
    double m_stepArcsec = 1;
};

/// The tool's parameters, with the calibration files found and their extensions completed, and the
/// switches that follow from them.
struct Param {
    std::string m_mirrorfile, m_obstructfile, m_frontreffile, m_backreffile, m_pcolreffile,
        m_scatterfile;
    int m_numphoton = 0;  ///< for each energy and source position
    std::string m_energy;
    int m_seed = 0;
    std::string m_misalign, m_transmode, m_scattermode;
    std::string m_source, m_betapars;
    double m_flatradius = 0;  ///< arcmin
    std::string m_psrcfile, m_diagpars, m_offaxis, m_roll, m_annulus, m_rectangle;
    std::string m_outeafile, m_outpsffile, m_psfpars;
    double m_resultsplanez = 0;
    bool m_resplaneonly = false;
    std::string m_outphistfile, m_phisttype;
    std::string m_externobjects, m_fastmode;
    std::string m_telescop, m_instrume, m_validdate, m_validtime;

    // The numbers in the texts of the same names.
    vector1Ddbl m_energyVec, m_offaxisVec, m_rollVec;
    PSFParameters m_psf;

    sourceTypes_e m_sourceType = POINT;
    bool m_pairedOffaxisRoll = false;
    bool m_doPcolRefl = false;       ///< a pre-collimator reflectivity file is given
    bool m_doPrecollimator = false;  ///< the telescope has a pre-collimator
    bool m_writeHistory = false, m_fullHistory = false;
    bool m_doExtObjects = false, m_doTopExtObjects = false, m_doBottomExtObjects = false;
    bool m_superFastMode = false, m_fastMode = false;
    /// The run's energies are those of the front reflectivity file from m_minEnergy to m_maxEnergy.
    bool m_useRefEnergyRange = false;
    double m_minEnergy = 0, m_maxEnergy = 0;  ///< keV
};

}  // namespace model
