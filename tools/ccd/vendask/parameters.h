#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vendasklib {

struct Params {
    std::string infile, outfile;
    std::string hkfile, hkext, hkcolstem, hkvideoid;
    std::vector<char> hkvideoidlist;  ///< the first character of each item of hkvideoid
    std::string vtevnoddfile, chtrailfile, ctifile, spthfile, gainfile, patternfile;
    std::string startcol;
    bool evnoddcor = false, chtrailcor = false, cticor = false, gaincor = false;
    bool ctigrade = false, copygrade = false;

    std::string phcut;
    std::optional<double> phcutvalue;  ///< of phcut; none where the CTI calibration's cut holds
    int badpixopt = 0;
    bool spthiter = false, spthquirn = false;
    double spthoffset = 0, spthslope = 0;
    std::string evtthre;
    int negativeph = 0, deltatime = 0;
    bool debugcol = false, randomize = false;
    int seed = 0;
};

/// Asks for the parameters and checks what needs no file.
Params getPar();

}  // namespace vendasklib
