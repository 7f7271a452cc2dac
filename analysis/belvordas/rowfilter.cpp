/*
 * Deletes the rows of a table whose TIME lies outside a list of good intervals. The intervals are
 * read first, then the table's file is opened for writing and checked for the same time origin and
 * for seconds as unit. Each row's time gets a place in the list, and keepRows moves the kept rows
 * to the front and cuts off the rest. The epoch and unit checks come before the first change to
 * the file.
 */
#include <fitsio.h>

#include <cmath>
#include <vector>

#include "files.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/lists.h"
#include "fitscalls/rows.h"
#include "fitscalls/times.h"
#include "highfits/checkedfile.h"
#include "reports/reports.h"
#include "zwutils.h"

using reports::Failure;

namespace {

// Frees the list also when a Failure is thrown. It starts zeroed, so nothing is freed when reading
// never filled it.
struct GoodTimes {
    ~GoodTimes() {
        if (list.start) ZWgti_free(&list);
    }
    ZWgti list{};
};

// Opens the good times' file again to read its epoch. Equal numbers mean equal moments only if
// both files count from the same one.
void checkEpoch(fitsfile* events, const char* gtifile, const char* extension) {
    highfits::ReportedFile good(gtifile);
    highfits::checkOpened(good, gtifile);
    highfits::moveToExtension(good, extension, gtifile);
    if (!fitscalls::isSameEpoch(fitscalls::readEpoch(events), fitscalls::readEpoch(good)))
        throw Failure()
            .line("the times count from another date (MJDREF, TIMEZERO)\n")
            .line("in '%s' file.\n", gtifile);
}

/// In seconds. The file is changed, so that another unit can't be converted.
std::vector<double> readTimes(fitsfile* file, const char* name) {
    int status = 0;
    fitscalls::requireUnit(file, {"TIME"}, "s");
    const long long rows = fitscalls::countRows(file, &status);
    if (status)
        throw Failure()
            .line("Unable to get the total number of rows in\n")
            .line("'%s' file.\n", name);
    const int column = fitscalls::findColumn(file, "TIME");
    if (column == 0)
        throw Failure().line("'%s' column does not exist\n", "TIME").line("in '%s' file. \n", name);
    const auto times = fitscalls::readCells<double>(file, column, 1, rows, NAN, &status);
    if (status)
        throw Failure().line("Unable to read %s column\n", "TIME").line("in %s file.\n", name);
    return times;
}

/// Keeps the rows whose place in the good times isn't negative.
int keepRows(fitsfile* file, const std::vector<long>& places) {
    std::vector<long long> rows;
    // FITS rows count from 1: places 0, -1 and 2 keep rows 1 and 3.
    for (std::size_t i = 0; i < places.size(); ++i)
        if (places[i] >= 0) rows.push_back(static_cast<long long>(i) + 1);
    // Nothing to delete, so the file isn't touched.
    if (rows.size() == places.size()) return 0;
    int status = 0;
    fitscalls::requireListsWithin(file, &status);  // while the file is as it was
    // The list ascends, so rows move only towards the front. Of 5 rows with 2, 4 and 5 kept, these
    // go to rows 1 to 3, then 2 rows are deleted from row 4 on.
    fitscalls::copyRows(file, rows, file, 1, &status);
    fits_delete_rows(file, std::ssize(rows) + 1, std::ssize(places) - std::ssize(rows), &status);
    // The checksum is renewed only where the table had one.
    if (fitscalls::readKey<std::string>(file, "DATASUM")) fits_write_chksum(file, &status);
    return status;
}

}  // namespace

int FilterTimesByGTI(const char* infile, const char* extname, const char* gtifile,
                     const char* gtiextname) {
    return reports::statusOf("FilterTimesByGTI", [&] {
        GoodTimes good;
        int status = 0;
        if (ZWgti_read(gtifile, &good.list, gtiextname, nullptr, nullptr, nullptr, nullptr,
                       &status))
            throw Failure().line("Unable to read GTI info from '%s' file.\n", gtifile);
        highfits::ReportedFile file(infile, READWRITE);
        highfits::checkOpened(file, infile);
        highfits::moveToExtension(file, extname, infile);
        checkEpoch(file, gtifile, gtiextname);
        const std::vector<double> times = readTimes(file, infile);
        std::vector<long> places(times.size());
        if (ZWgti_where(&good.list, long(times.size()), times.data(), places.data(), &status))
            throw Failure().line("unable to check if times are included in GTI intervals\n");
        if (keepRows(file, places))
            throw Failure().line("Unable to delete row not in GTI\n").line("in %s file.\n", infile);
        highfits::closeFile(file, infile);
    });
}
