#pragma once

#include <string>

#include "satellitevelocity/orbitchoice.h"
#include "satellitevelocity/satellitevelocity.h"

namespace tavrend {

/// How attitudes are looked up in a file.
struct AttitudeUse {
    bool interpolates = true, checksGaps = false;
    double margin = 0;  ///< seconds beyond the file's ends
};

/// The null values, as they are stored, for integer columns that have none.
struct NullValues {
    long unsignedByte, short16, int32, int64, signedByte, unsignedShort, unsignedInt;
};

struct Params {
    std::string infile, outfile, teldeffile;
    std::string attfile;  ///< "" for none
    std::string dattfile;
    std::string orbfile;  ///< "" for none
    std::string startsys, stopsys;
    std::string infileext, timecol, attext, attcol, orbext;
    bool attitudesAreEuler = false;
    NullValues nulls{};
    bool blankcol = false;
    bool inclfloatcol = false, inclfloatskycol = false, startwithfloat = false;
    std::string floatcolsuffix;

    satellitevelocity::Aberration annual, orbital;
    bool followsun = false;
    satellitevelocity::OrbitColumns orbitColumns;
    double ra = 0, dec = 0, roll = 0;
    AttitudeUse attitudeUse, deltaUse;

    std::string randomize;  ///< YES, NO or TELDEF
    int seed = 0;
    std::string randsys, randscalesys;
    long buffer = 0;

    bool attitudeIsIdentity() const;  ///< into the highest system
    bool deltaIsIdentity() const;     ///< into the others
    bool hasDelta() const;
};

Params getPar();

}  // namespace tavrend
