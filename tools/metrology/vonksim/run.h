#pragma once

#include <array>
#include <string>

#include "libqormission/metrologyteldef.h"
#include "opticalbench/definitions.h"
#include "parameters.h"
#include "qorfits.h"

namespace vonksim {

/// An imager unit.
struct Unit {
    std::string name;    ///< JVD1 or JVD2
    std::string infile;  ///< empty when the unit takes no part
    std::string outfile;
    std::string teldef;  ///< name of the definition's file
    qormission::teldef::JVDTelDef definition;
    qorfits::FilePtr events = nullptr;  ///< the output

    bool isUsed() const { return !infile.empty(); }
};

struct Camera {
    std::string name;  ///< VONK1 or VONK2
    std::string outfile;
    std::string teldef;
    qormission::teldef::VONKTelDef definition;
    qorfits::FilePtr stream = nullptr;
};

/// What initialize prepares.
struct Run {
    Run();
    /// The one that tells what both units share.
    const Unit& firstUnit() const { return units[units[0].isUsed() ? 0 : 1]; }

    std::array<Unit, 2> units;
    std::array<Camera, 2> cameras;
    opticalbench::CoordinateDefinition coordinates;  ///< the first unit's
    double tstart = 0, tstop = 0;                    ///< what all event files cover
};

/// Checks the inputs, reads the definitions and makes the outputs, still without the rows.
void initialize(const Params& par, Run& run);

}  // namespace vonksim
