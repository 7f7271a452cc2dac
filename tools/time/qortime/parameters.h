#pragma once

#include <string>

namespace qortimelib {

struct Par {
    std::string infile, outfile, timfile, lookupfile, coldeffile, delayfile, offsetfile,
        leapsecfile;
    std::string timecol;            ///< column that receives the times
    std::string gtistart, gtistop;  ///< columns of intervals, in upper case
    bool calctime = true, calcutc = true, writekeys = true;
    int interp = 0;  ///< a type of qormath
};

Par getPar();

}  // namespace qortimelib
