/*
 * Opens a response matrix, moves to its matrix extension and returns the energy bounds of its rows
 * in keV. Failures go to modulework::fail with the file's name.
 */
#include "energygrid.h"

#include <cmath>

#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

namespace {

// The extension starts empty, so at least one move is made and the HDU current at the call is
// never examined. Moving past the last HDU sets the status, which ends the search in fail.
void moveToMatrix(zwutils::InputFile& file, const std::string& name) {
    std::string extension;
    while (extension != "MATRIX" && extension != "SPECRESP MATRIX") {
        fits_movrel_hdu(file.handle, 1, nullptr, &file.status);
        if (file.status != 0) modulework::fail("no SPECRESP extension in '%s'", name.c_str());
        extension = fitscalls::readKey<std::string>(file.handle, "EXTNAME").value_or("");
    }
}

}  // namespace

std::vector<arf::EnergyBin> arf::readEnergyGrid(const std::string& name, const char* kind) {
    zwutils::InputFile file(name);
    if (file.status != 0) modulework::fail("%s RMF file '%s' open failed", kind, name.c_str());
    // moveToMatrix moves relative to the current HDU, so going to the primary one first makes it
    // search from the first extension.
    fits_movabs_hdu(file.handle, 1, nullptr, &file.status);
    moveToMatrix(file, name);
    fitscalls::convertColumns(file.handle, {"ENERG_LO", "ENERG_HI"}, "keV");
    const auto read = [&](const char* column) {
        return fitscalls::readColumn<double>(file.handle, column, NAN, &file.status);
    };
    const std::vector<double> low = read("ENERG_LO"), high = read("ENERG_HI");
    if (file.status != 0) modulework::fail("ENERG_LO/HI column read error for '%s'", name.c_str());
    std::vector<EnergyBin> bins;
    for (std::size_t row = 0; row < low.size(); ++row) bins.push_back({low[row], high[row]});
    return bins;
}
