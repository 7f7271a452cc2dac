/*
 * Writes a ray trace as two tables that must agree: the photons that arrived, and the blocks of
 * photons that were sent out. A block is one direction with one energy. A photon's number alone
 * tells its block, so both tables rely on the same order, with energies running fastest within
 * each direction.
 */
#include "tracedphotons.h"

#include <cmath>

namespace {

FitsTable arrivedPhotons(const TestTrace& trace, const std::vector<TestPhoton>& photons) {
    const int blocks = static_cast<int>(trace.directions.size() * trace.energies.size());
    FitsTable table("PHOTONHISTORY", {{"energy", "1D", "keV"},
                                      {"finalxpos", "1D", "mm"},
                                      {"finalypos", "1D", "mm"},
                                      {"pathcode", "32A"},
                                      {"finalxdir", "1D"},
                                      {"finalydir", "1D"},
                                      {"finalzdir", "1D"},
                                      {"rowindex", "1J"}});
    table.key("GEOMAREA", trace.geometricArea)
        .key("TOTNPHOT", blocks * trace.photonsEach)
        .key("SRCMDL", trace.sourceModel);
    for (const auto& [number, x, y, xdir, path] : photons) {
        // With 10 photons each and energies 2 and 4, number 10 is in block 0 (2 keV), number 11 in
        // block 1 (4 keV) and number 21 in block 2, the second direction at 2 keV again.
        const int block = (number - 1) / trace.photonsEach;
        // The z direction completes a vector of length 1 and is negative, for flight downwards.
        // This needs xdir between -1 and 1.
        table.row({trace.energies[block % trace.energies.size()], x, y, path, xdir, 0,
                   -std::sqrt(1 - xdir * xdir), number});
    }
    return table;
}

FitsTable inputPhotons(const TestTrace& trace) {
    FitsTable table("INPUTPHOTONS", {{"INITIALTHETA", "1D", "arcmin"},
                                     {"INITIALAZIMDIR", "1D", "deg"},
                                     {"ENERGY", "1D", "keV"},
                                     {"NUMPHOTONS", "1J"}});
    table.key("NOFFAXIS", trace.directions.size())
        .key("NAZIMUTH", trace.directions.size())
        .key("NUMENRG", trace.energies.size());
    // This nesting defines the numbering of blocks that arrivedPhotons undoes. Swapping the loops
    // would give photons the wrong energies.
    for (const auto& [theta, azimuth] : trace.directions)
        for (const double energy : trace.energies)
            table.row({theta, azimuth, energy, trace.photonsEach});
    return table;
}

}  // namespace

std::vector<FitsTable> photonHistory(const TestTrace& trace,
                                     const std::vector<TestPhoton>& arrived) {
    return {arrivedPhotons(trace, arrived), inputPhotons(trace)};
}
