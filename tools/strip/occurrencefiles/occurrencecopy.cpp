#include "occurrencecopy.h"

#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"
#include "qormission.h"

using qorlog::fail;
using qorlog::logInfo;

namespace occurrencefiles {

void copyOccurrences(const std::string& infile, const std::string& outfile, qorfits::FilePtr& file,
                     const std::string& lastKeyword) {
    logInfo(2) << "Input file:   " << infile << std::endl;
    logInfo(2) << "Output file:  " << outfile << std::endl;
    qorfits::clone(infile, outfile, &file, true);
    qorfits::selectTable(file, "EVENTS");
    qormission::checkEmptyTable(file, infile);

    std::string description;
    for (const std::string& keyword :
         {std::string("TELESCOP"), std::string("INSTRUME"), std::string("DETNAM"), lastKeyword})
        if (!keyword.empty())
            description += (description.empty() ? "" : "   ") + keyword + ":  " +
                           qorfits::getKeyValStr(file, keyword);
    logInfo(2) << description << std::endl;
    if (!qormission::isValidTELESCOP(qorfits::getKeyValStr(file, "TELESCOP")))
        fail("Bad TELESCOP keyword in event file");
}

std::string familyOf(const std::string& instrument, const std::string& detector) {
    const std::string unit = qorgen::strtoupper(instrument);
    if (unit == "JVD1" || unit == "JVD2") {
        if (detector != "CAMERA") fail("DETNAM must be CAMERA for JVD");
        return "JVD";
    }
    if (unit != "WKZ1" && unit != "WKZ2") fail("valid INSTRUME not found in FITS file header");
    const std::string name = qorgen::strtoupper(detector);
    if (name != "QK1" && name != "QK2" && name != "QK3")
        fail("DETNAM must be QK1, QK2, or QK3 for WKZ");
    return "WKZ";
}

}  // namespace occurrencefiles
