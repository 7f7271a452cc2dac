#pragma once

#include <string>

#include "gaingroups/groupfitter.h"
#include "gaingroups/groupparameters.h"

namespace qmvgain {

/// Energies in eV, pulse heights in channels, times in seconds.
struct Par : gaingroups::GroupParameters {
    std::string infile, outfile, gainfile, linefitfile;
    int tempidx = 1;       ///< gain temperature of the mesh, from 1
    int gaincoeffidx = 0;  ///< grade whose gain is used: 0 for H, 1 for M, 3 for L
    std::string linetocorrect, itypecol, calmethod;
    int ntemp = 0;
    bool tempfromenergy = true;  ///< temperatures from a table of energies, not of pulse heights
    double pxphaoffset = 0, broadening = 0;
    bool gridprofile = false, spangti = false, usemp = false, ckrisetime = false;
    bool ckant = false, ckctrec = false, ckctel = false, extrap = false;
    gaingroups::FitParameters fit;
};

Par getPar();

}  // namespace qmvgain
