#pragma once

#include <string>
#include <vector>

namespace zrpflagpixlib {

/// The tool's parameters, by their names.
struct Params {
    std::string infile, outfile, outbadpix, outbadimg;
    std::string badpixfile, hotpixfile, flickpixfile, maskfile;
    int npixnbr = 0, nboundnbr = 0, citrailnbr = 0, ciprenbr = 0;
    std::string bad_status;
    bool copyphas = false, resetflags = false;

    std::vector<int> badStatusList;  ///< bad_status as bits of a status word
};

Params getPar();

}  // namespace zrpflagpixlib
