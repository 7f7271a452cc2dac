/*
 * Appends a table of good times to an output that is already open under a unit number, then closes
 * the output. append creates the extension and fills its header and its two columns; a failure on
 * the way is thrown as cfaces::Failure and caught in finishWithGoodTimes, which gives up the
 * output and stops. Besides the table passed in, the header and the column names draw on the
 * shared gtinfo_ and gtistuff_, which must be filled before.
 */
#include "goodtimewriter.h"

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "outputunits.h"
#include "reports.h"

namespace qvz {
namespace {

/// The usual one where the extractor didn't set any.
std::string columnName(const char* name, const char* usual) {
    // The letters read from the shared field, which carries no length of its own.
    constexpr int longest = 40;
    const std::string given = cfaces::fromPadded(name, longest);
    return given.empty() ? usual : given;
}

void writeHeader(fitsfile* file, const GoodTimeTable& table) {
    constexpr int decimals = 15;
    HeaderWriter header(file);
    header.text("HDUCLASS", "OGIP", "format conforms to OGIP/VZOD standards");
    header.text("HDUCLAS1", "GTI", "Extension contains Good Time Intervals");
    header.text("HDUCLAS2", "ALL", "Extension contains Good Time Intervals");
    header.text("INSTRUME", cfaces::fromPadded(gtinfo_.instrume, 80),
                "Instrument used for observation");
    writeReferenceDate(header);
    // The zero point is 0 because the times written already include it; a reader adding TIMEZERO
    // mustn't shift them again.
    header.real("TIMEZERO", 0, decimals, "Offset to be added to TSTART, TSTOP, and Time");
    // An integer and a fractional keyword keep more digits of a large time than a single one
    // would.
    header.split("TSTART", table.startTime, decimals, "Integer observation start time",
                 "Fractional observation start time");
    header.split("TSTOP", table.stopTime, decimals, "Integer observation stop time",
                 "Fractional observation stop time");
    header.text("OBJECT", cfaces::fromPadded(gtinfo_.object, 80),
                "OBJECT from the FIRST input file");
    writePointing(header, "RA_PNT", "DEC_PNT");
    writeDates(header, table.order);
    header.text("TIMESYS", cfaces::fromPadded(gtinfo_.timesys, 40),
                "Time measured from 1993 Jan 1 00:00 UT");
    // Whatever the inputs count in, these times are seconds.
    header.text("TIMEUNIT", "s", "unit for time related keywords");
    // Taken from the caller and not summed up from the intervals here.
    header.real("ONTIME", table.onTime, decimals, "time on source");
    writeCreator(header);
}

void writeIntervals(fitsfile* file, const Intervals& intervals) {
    // CFITSIO writes a column at a time, so the pairs are split into two arrays. Columns 1 and 2
    // are start and stop, in the order append defines them.
    std::vector<double> starts, stops;
    for (const Interval& interval : intervals) {
        starts.push_back(interval.start);
        stops.push_back(interval.stop);
    }
    int status = 0;
    if (fits_write_col(file, TDOUBLE, 1, 1, 1, std::ssize(starts), starts.data(), &status))
        throw cfaces::Failure(status, "Error in writing GSTRT value");
    if (fits_write_col(file, TDOUBLE, 2, 1, 1, std::ssize(stops), stops.data(), &status))
        throw cfaces::Failure(status, "Error in writing GSTP value");
}

void append(int unit, const GoodTimeTable& table) {
    fitsfile* file = CUnit2FITS(unit);
    // Tells of a unit without a file before anything is written through the null pointer.
    if (!file) throw cfaces::Failure(BAD_FILEPTR, "There is no output for the good times");
    // Completes the extension that is current until now; appendTable makes the new one current, so
    // this can't wait.
    HeaderWriter(file).checksum();
    int status = 0;
    if (fitscalls::appendTable(file, "STDGTI", std::ssize(table.intervals),
                               {{columnName(gtistuff_.gtistartcol, "START"), "1D", "s"},
                                {columnName(gtistuff_.gtistopcol, "STOP"), "1D", "s"}},
                               &status))
        throw cfaces::Failure(status, "Error in writing header information");
    // The keywords go in before the rows, so a growing header has no written data to push along.
    writeHeader(file, table);
    writeIntervals(file, table.intervals);
    // Comes last, since a later change to header or rows would leave the checksum outdated.
    HeaderWriter(file).checksum();
}

}  // namespace

void finishWithGoodTimes(int unit, const GoodTimeTable& table) {
    try {
        append(unit, table);
    } catch (const cfaces::Failure& failure) {
        reportError(failure.what(), failure.status);
        // The incomplete output is given up before the program stops.
        abandonOutput(unit);
        jyv::stop();
    }
    // By now the table is written, so a failure to close is just reported and the program goes on.
    if (const int status = closeOutput(unit))
        reportError("Error in closing up output file", status);
}

// A count equal to the capacity still passes. Above it, the output is given up first, because stop
// ends the program.
void requireGoodTimeCapacity(int unit, long long count, int capacity) {
    if (count <= capacity) return;
    abandonOutput(unit);
    stop({" ", "TOO MANY GTIs!!!", "The code can only handle 12800 at this time",
          "Do not use fine phase filtering !", "Use TIMEMIN and TIMEMAX to shorten data.",
          "Aborting..."});
}

}  // namespace qvz
