/*
 * Plain settings of one run, handed by const reference to writePlotScript, which reads infile,
 * outfile and outext from them.
 */
#pragma once

#include <string>

namespace flormek {

struct InversionParams {
    std::string infile, outfile, outext;
    bool margingti = false;
    std::string tstart, tstop;  ///< a number or "DEFAULT"
    double dt = 0;
    bool clobber = false;
    int chatter = 0;
    std::string logfile;
    bool debug = false, history = false;
    std::string mode;
};

}  // namespace flormek
