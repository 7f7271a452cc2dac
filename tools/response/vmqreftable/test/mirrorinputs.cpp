/*
 * Builds small tables in memory for the tests and writes them as the FITS inputs of the
 * reflectivity program. The builders return tables by value, so a test can add rows or keywords,
 * or replace a file, without affecting other tests. sampleLayers feeds surfaceLayers, and
 * writeMirrorInputs puts everything into one folder.
 */
#include "mirrorinputs.h"

// A test of the atomic data counts on there being five rows when it expects an error about row 6.
FitsTable atomicData() {
    return FitsTable("ATOMDATA", {{"Z", "1J"},
                                  {"SYMBOL", "2A"},
                                  {"NAME", "15A"},
                                  {"WEIGHT", "1D", "g/mol"},
                                  {"DENSITY", "1D", "g/cm**3"}})
        .row({6, "C", "Carbon", 12.011, 2.2})
        .row({8, "O", "Oxygen", 15.9994, 0.00143})
        .row({13, "Al", "Aluminium", 26.981538, 2.699})
        .row({14, "Si", "Silicon", 28.0855, 2.33})
        .row({79, "Au", "Gold", 196.96655, 19.3});
}

FitsTable scatteringFactors() {
    FitsTable table("SFTEST", {{"Z", "1J"},
                               {"ROWINDEX", "1J"},
                               {"ENERGY", "1D", "eV"},
                               {"F1REAL", "1D"},
                               {"F2IMG", "1D"}});
    for (const int z : {6, 8, 13, 14, 79}) {
        const bool isGold = z == 79;
        // The -9999 marks a missing f1, so f1 is known from 200 eV but f2 from 100 eV. The other
        // values grow with z: silicon has f1 = 14 * 1.01 = 14.14 at 8048.79 eV, where gold has its
        // own numbers.
        table.row({z, 1, 100, -9999, z * 0.9})
            .row({z, 2, 200, z * 0.8, z * 0.6})
            .row({z, 3, 8048.79, isGold ? 74.9851 : z * 1.01, isGold ? 7.71688 : z * 0.01})
            .row({z, 4, 30000, z, z * 0.001});
    }
    return table;
}

FitsTable surfaceLayers(const std::vector<SurfaceLayer>& layers) {
    FitsTable table("SURFACE", {{"GROUP", "1J"},
                                {"FIRSTSHELL", "1J"},
                                {"LASTSHELL", "1J"},
                                {"LAYER", "1J"},
                                {"MATERIAL", "12A"},
                                {"DENSITY", "1D", "g/cm**3"},
                                {"THICKNESS", "1D", "Angstrom"},
                                {"ROUGHNESS", "1D", "Angstrom"}});
    // Ten shells go to a group, so group 3 covers shells 21 to 30.
    for (const auto& [group, layer, material, density, thickness, roughness] : layers)
        table.row(
            {group, 10 * group - 9, 10 * group, layer, material, density, thickness, roughness});
    // NGROUPS is the group of the last layer, which equals the number of groups only if they are
    // numbered from 1 without gaps and in order.
    return table.key("TELESCOP", "QORVAN")
        .key("INSTRUME", "JVD1")
        .key("NGROUPS", layers.empty() ? 0 : layers.back().group);
}

// The last layer leaves out its roughness, which is then 0.
std::vector<SurfaceLayer> sampleLayers() {
    return {
        {1, 1, "Au", 19.3, 400, 4}, {1, -2, "Al", 2.7, 1.52e6, 5}, {2, 1, "Au", 19.3, 20, 3},
        {2, 2, "C", 2.2, 30, 3},    {2, 3, "Au", 19.3, 20, 3},     {2, 4, "C", 2.2, 30, 3},
        {2, 5, "Au", 19.3, 20, 3},  {2, 6, "C", 2.2, 30, 3},       {2, -7, "SiO2", 2.65, 2e6, 3},
        {3, -1, "Al", 2.7, 1e6, 5}, {3, -2, "Al2O3", 3.95, 5e5}};
}

void writeMirrorInputs(const std::string& folder) {
    writeFits(folder + "/atomic.fits", {atomicData()});
    writeFits(folder + "/scattering.fits", {scatteringFactors()});
    writeFits(folder + "/surface.fits", {surfaceLayers(sampleLayers())});
    // This grid is in keV while the scattering table is in eV. Its 8.04879 keV falls on the row at
    // 8048.79 eV.
    writeFits(folder + "/energies.fits", {FitsTable("ENERGYGRID", {{"ENERGY", "1D", "keV"}})
                                              .row({1})
                                              .row({5})
                                              .row({8.04879})
                                              .row({10})});
    // A test that needs other angles has to write its own angles.fits after this call, or it would
    // be overwritten.
    writeFits(folder + "/angles.fits",
              {FitsTable("ANGLEGRID", {{"ANGLE", "1D", "rad"}}).row({0}).row({0.005}).row({0.01})});
}
