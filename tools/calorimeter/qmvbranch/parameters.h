#pragma once

#include <string>

#include "qorfits.h"

namespace branchlib {

/// The tool's parameters, by their names. Those that a kind of run doesn't read stay 0 or empty.
struct Par {
    std::string infile, outfile;
    std::string filetype;  ///< in capitals; "NONE" without an input, for simulating a source
    double countrate = 0, exposure = 0;
    std::string pixfrac, pixmask, ctelpixfile;
    std::string dtprimary, dtmidhigh, dtlowmid;
    double dtprimarySec = 0, dtmidhighSec = 0, dtlowmidSec = 0;  ///< known after getdt
    double calpixrate = 0, ctphafrac1 = 0, ctphafrac2 = 0;
    double debin = 0, enrgthr = 0;  ///< eV
    bool flagmerge = false;
    double dtmerge = 0, dtmax = 0;  ///< s, unlike the parameters
    double maxenergy = 0;           ///< keV
    bool flagburst = false;
    double ratburst = 0, tburst = 0, trise = 0, tdecay = 0;
    double rtmax = 0, dmmin = 0;
    int seed = 0;

    bool isReal() const { return filetype == "REAL"; }
    /// A file of simulated events, which have sky positions and energies.
    bool isSimulated() const { return filetype == "SIM"; }
    bool hasInput() const;
};

Par getPar();

/// Settles the intervals by which events are graded. For the delta-time file there are the input's
/// events, null without one, and the observation's start.
void getdt(Par& par, qorfits::FilePtr events, double time, const std::string& date);

}  // namespace branchlib
