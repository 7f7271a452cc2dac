/*
 * Prepares a copy of an occurrence file for a tool to change. copyOccurrences must come first, as
 * it opens the copy and selects EVENTS; letListsGrow then works on that open file, before longer
 * lists are written. familyOf needs no file and turns the instrument and detector names into the
 * family by which column layouts are chosen.
 */
#include "occurrencecopy.h"

#include "fitscalls/lists.h"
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
    int status = 0;
    // Later on, what is lost would be taken from lists that were written since.
    if (fitscalls::requireListsWithin(qorfits::cfitsio(file), &status) == BAD_HEAP_PTR)
        fail(infile + " is damaged: lists of its EVENTS reach beyond their end");

    std::string description;
    // The separator goes only between entries, and an empty lastKeyword adds nothing.
    for (const std::string& keyword :
         {std::string("TELESCOP"), std::string("INSTRUME"), std::string("DETNAM"), lastKeyword})
        if (!keyword.empty())
            description += (description.empty() ? "" : "   ") + keyword + ":  " +
                           qorfits::getKeyValStr(file, keyword);
    logInfo(2) << description << std::endl;
    if (!qormission::isValidTELESCOP(qorfits::getKeyValStr(file, "TELESCOP")))
        fail("Bad TELESCOP keyword in event file");
}

// The room is a multiple of what the lists take now: with 1000 bytes and a factor of 3, 3000 are
// asked for.
void letListsGrow(qorfits::FilePtr file, long long factor) {
    fitsfile* const table = qorfits::cfitsio(file);
    int status = 0;
    const long long size = fitscalls::sizeOfLists(table, &status);
    if (fitscalls::makeRoomForLists(table, factor * size, &status))
        fail("can't make room for the lists of " + qorfits::fileName(file));
}

std::string familyOf(const std::string& instrument, const std::string& detector) {
    // Upper case comes first, so "jvd1" passes as "JVD1"; the detector is still as given when it's
    // compared with CAMERA, so "camera" throws.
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
