#pragma once

#include <string>
#include <vector>

/// A place in FOC coordinates.
struct FocPoint {
    double x = 0, y = 0;
};

struct Param {
    std::string attfile, orbfile, outfile;
    double tstart = 0, tstop = 0;  ///< s; the attitude file's where one isn't positive
    double bintime = 0, textend = 0;
    std::string reference, timecol, teldeffile, optaxis, cor2file, cor3file, saafile, leapsecfile;
    std::string attext, attcol, attform, orbext, orbcol, orbform;

    FocPoint jvd1, jvd2, zrp, qmv;               ///< the optical axes
    double tstart_actual = 0, tstop_actual = 0;  ///< what the table covers
};

Param getPar();

bool usesReference(const Param& par);
/// The optical axes that optaxis lists.
void readOpticalAxes(Param& par);
/// The first count names in orbcol.
std::vector<std::string> orbitColumns(const Param& par, size_t count);
