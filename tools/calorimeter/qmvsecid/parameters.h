/*
 * Holds what getPar reads, for the passes over the events.
 */
#pragma once

#include <string>

namespace qmvsecid {

struct Par {
    std::string infile, outfile, itypecol;
    std::string dtprimary, dtlowmid, dtmidhigh;  ///< milliseconds or the delta-time file
    double tol = 0;                              ///< s
    bool ckctrec = false, ckctel = false, ckant = false, ckrisetime = false, regrade = false;

    // STATUS is connected only if one of these checks wants it.
    bool needsStatus() const { return ckctrec || ckctel || ckant; }
};

Par getPar();

}  // namespace qmvsecid
