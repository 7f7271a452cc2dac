#pragma once

#include <string>

#include "gaingroups/groupfitter.h"
#include "gaingroups/groupparameters.h"

namespace qorgainfit {

/// Energies in eV, times in seconds.
struct Par : gaingroups::GroupParameters {
    std::string infile, outfile, linefitfile, linetocorrect;
    std::string energycol;  ///< holds the energy in channels
    std::string splitcol;   ///< whose values separate the groups; empty: none does
    double broadening = 0;
    double evchannel = 1;  ///< eV a channel
    double binwidth = 1;   ///< channels
    bool gridprofile = false, spangti = false;
    gaingroups::FitParameters fit;
};

Par getPar();

}  // namespace qorgainfit
