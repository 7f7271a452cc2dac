#include "energygrid.h"

#include "modulework/modulework.h"
#include "tablecolumn.h"

namespace {

void moveToMatrix(zwutils::InputFile& file, const std::string& name) {
    std::string extension;
    while (extension != "MATRIX" && extension != "SPECRESP MATRIX") {
        char text[FLEN_VALUE] = "";
        fits_movrel_hdu(file.handle, 1, nullptr, &file.status);
        if (file.status != 0) modulework::fail("no SPECRESP extension in '%s'", name.c_str());
        int ignored = 0;
        fits_write_errmark();
        fits_read_key(file.handle, TSTRING, "EXTNAME", text, nullptr, &ignored);
        fits_clear_errmark();
        extension = text;
    }
}

}  // namespace

std::vector<arf::EnergyBin> arf::readEnergyGrid(const std::string& name, const char* kind) {
    zwutils::InputFile file(name);
    if (file.status != 0) modulework::fail("%s RMF file '%s' open failed", kind, name.c_str());
    fits_movabs_hdu(file.handle, 1, nullptr, &file.status);
    moveToMatrix(file, name);
    const long rows = zwutils::countRows(file);
    const std::vector<double> low = readColumn(file, "ENERG_LO", rows);
    const std::vector<double> high = readColumn(file, "ENERG_HI", rows);
    if (file.status != 0) modulework::fail("ENERG_LO/HI column read error for '%s'", name.c_str());
    std::vector<EnergyBin> bins;
    for (long row = 0; row < rows; ++row) bins.push_back({low[row], high[row]});
    return bins;
}
