#pragma once

#include <bitset>
#include <string>

namespace qorqmv {

struct Par {
    std::string infile, outfile;
    bool calcupi = true, calcpi = true;
    std::string driftfile, gainfile, scalefile;
    int tempidx = 0;         ///< gain temperature of UPI, from 1; negative: that of the drift table
    double pxphaoffset = 0;  ///< added to every pulse height
    std::string secphacol, addepicol, method;
    bool scaleepi = false;
    std::bitset<8> scaledGrades;  ///< those that a scale file without M and L is for
    std::string itypecol;
    bool extended = false;
    double binwidth = 0, offset = 0;  ///< channels of the extended range, eV
    int tlmax = 0;
    double gapdt = 0;  ///< s; 0 or less: no limit
    int ntemp = 0;
    bool writetemp = false, extrap = false, randomize = false;
    int seed = 0;

    /// Whether a column of its own has the secondary-corrected pulse heights.
    bool hasSecondary() const { return secphacol != "PHA"; }
};

/// Asks for the parameters and checks what needs no file.
Par getPar();

}  // namespace qorqmv
