#pragma once

#include <string>

namespace qmvflagpix {

/// The tool's parameters, by their names. What belongs to a check that is off isn't read. The delta
/// times are texts: a number of seconds or the name of the delta-time file.
struct Par {
    std::string infile, inantfile, outfile, gtifile;
    char antzjp = 'A';  ///< board of the anti-coincidence events, A or B
    std::string antshift;
    bool calcant = false;
    std::string antdtpre, antdtfol;
    int antswitch = 0, antphathr = 0, antdurthr = 0;
    bool calcctrec = false;
    std::string ctrecdt;
    bool calcprox = false;
    std::string proxdt;
    bool calcctel = false;
    std::string pixdeffile, cteldt;
    int ctelnear = 0;
    bool calcctel2 = false;
    std::string cteldt2;
    int ctelnear2 = 0;
    bool calczdq = false;
    std::string zdqdt, inzdqgti;
    double kalow = 0, kahigh = 0, kbeta = 0;  ///< in units of EPI
    bool dtflag = false, ckrisetime = false, resetflags = false;
};

Par getPar();

}  // namespace qmvflagpix
