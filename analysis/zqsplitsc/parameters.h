#pragma once

#include <string>

namespace zqsplitsc {

struct Params {
    std::string infile, chu123hkfile, hkfile, chu123rangefile;
    std::string outdir;  ///< ends in a slash
    bool isStrict = false;
    bool timecut = false;
    std::string stemout;
    bool cleanup = false;
};

/// Asks for them, makes the output folder and shows them all.
Params getParams();

}  // namespace zqsplitsc
