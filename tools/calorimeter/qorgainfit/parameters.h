#pragma once

#include <string>

#include "eventgroups.h"
#include "groupfitter.h"

namespace qorgainfit {

/// Energies in eV, times in seconds.
struct Par {
    std::string infile, outfile, linefitfile, linetocorrect, gtifile;
    std::string energycol;  ///< holds the energy in channels
    std::string splitcol;   ///< whose values separate the groups; empty: none does
    GroupRules groups;
    double startenergy = 0, stopenergy = 0, extraspread = 0, broadening = 0;
    bool rangegiven = false;
    double evchannel = 1;  ///< eV a channel
    double binwidth = 1;   ///< channels
    bool gridprofile = false, spangti = false;
    FitParameters fit;
};

Par getPar();

}  // namespace qorgainfit
