/*
 * Passes a request on to findCalibrationFile with "BeLVOR" filled in as the telescope; the file
 * name and extension numbers come back through the caller's buffers.
 */
#include "calibrationdatabase.h"

#include <string>

#include "vmqmisc/calibrationlookup.h"

int CalGetFileName(int maxret, const char* DateObs, const char* TimeObs, const char* DateEnd,
                   const char* TimeEnd, const char* DataSet, char* CalFileName, const char* expr,
                   long* extno, const char* instrument, const char* detnam) {
    // instrument, detnam, DataSet and expr must not be null, since strings are built from them
    // before the lookup.
    const std::vector<std::string> selection = {
        "instrument='" + std::string(instrument) + "' detnam='" + detnam + "'",
        "dataset='" + std::string(DataSet) + "' expr=\"" + expr + "\"."};
    return vmqmisc::findCalibrationFile({maxret, DateObs, TimeObs, DateEnd, TimeEnd, "BeLVOR",
                                         instrument, detnam, DataSet, expr, selection, selection},
                                        CalFileName, extno);
}
