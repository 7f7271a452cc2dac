#include "fitscheck.h"

#include <cctype>

#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;

namespace mirrortools {
namespace {
std::string toolName = "mirrortools";
}

void nameInFITSErrors(const std::string& tool) { toolName = tool; }

void checkForFITSError(int status, const std::string& action, const std::string& fileName) {
    if (status == 0) return;
    fits_report_error(stdout, status);
    fail(toolName + " error: FITSIO error while " + action + " file " + fileName);
}

void failWhile(const std::string& action, const std::string& fileName, const std::string& reason) {
    fail(toolName + " error: FITSIO error while " + action + " file " + fileName + ": " + reason);
}

void requireDiskFile(const std::string& name) {
    if (name == "-" || name.find("://") != name.npos) fail("input file name is not a disk file");
}

energyUnits_e getEnergyUnit(fitsfile* file, const std::string& fileName, int column) {
    int status = 0;
    char value[FLEN_VALUE] = "";
    fits_read_keyword(file, ("TUNIT" + std::to_string(column)).c_str(), value, nullptr, &status);
    checkForFITSError(status, "checking units of energy in", fileName);
    std::string unit = value;
    std::erase_if(unit, [](unsigned char c) { return std::isspace(c) || c == '\''; });
    if (text::isEqualNoCase(unit, "keV")) return KEV;
    if (text::isEqualNoCase(unit, "eV")) return EV;
    fail("Energy column must have TUNIT of eV or keV, in file " + fileName);
}

}  // namespace mirrortools
