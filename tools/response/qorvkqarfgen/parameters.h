#pragma once

#include <string>
#include <vector>

namespace qorvkqarfgen {

struct Par {
    std::string telescop, instrume;
    std::string emapfile, qefile, obffile, fwfile, contamifile;
    std::vector<double> abundlist, colslist, covfaclist;
    std::string gatevalvefile, rmffile, onaxisffile, onaxiscfile;
    std::string outfile, regionfile, skyregfile, vmqevtfile;
    int minphoton = 0;

    bool hasRegions() const;
};

/// Reads the parameters and finds the calibration files, but for that of the filter wheel.
Par getPar();

}  // namespace qorvkqarfgen
