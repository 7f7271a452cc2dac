/*
 * Passes a query for a calibration file on to vmqmisc::findCalibrationFile, with the telescope and
 * instrument names filled in, and looks up an extension's number by its name. The two count
 * differently: a number from CalGetFileName is one less than that from CalGetExtNumber for the
 * same HDU.
 */
#include "calibrationdatabase.h"

#include <string>

#include "highfits/reportedfile.h"
#include "reports/reports.h"
#include "vmqmisc/calibrationlookup.h"

using reports::Failure;

int CalGetFileName(int maxret, const char* DateObs, const char* TimeObs, const char* DateEnd,
                   const char* TimeEnd, const char* DataSet, char* CalFileName, const char* expr,
                   long* extno) {
    // Only for the two message texts; the lookup gets both values on their own as well. Neither
    // DataSet nor expr may be null, as strings are built from them.
    const std::string selection = std::string(DataSet) + " expr=\"" + expr + "\".";
    return vmqmisc::findCalibrationFile({maxret,
                                         DateObs,
                                         TimeObs,
                                         DateEnd,
                                         TimeEnd,
                                         "VURKO",
                                         "VMQ",
                                         "-",
                                         DataSet,
                                         expr,
                                         {"dataset=" + selection},
                                         {"dataset: " + selection}},
                                        CalFileName, extno);
}

int CalGetExtNumber(const char* filename, const char* extname, long* extnum) {
    // A Failure thrown inside becomes messages and a status of 1, with *extnum unchanged.
    return reports::statusOf("CalGetExtNumber", [&] {
        highfits::ReportedFile file(filename);
        if (!file)
            throw Failure()
                .line("CalGetExtNumber: Unable to open\n")
                .line("CalGetExtNumber: '%s' file.\n", filename);
        if (!file.moveTo(extname))
            throw Failure()
                .line("CalGetExtNumber: Unable to find  '%s' extension\n", extname)
                .line("CalGetExtNumber: in '%s' file\n", filename);
        // CFITSIO returns the same number that it stores in hdu.
        int hdu = 0;
        *extnum = fits_get_hdu_num(file, &hdu);
    });
}
