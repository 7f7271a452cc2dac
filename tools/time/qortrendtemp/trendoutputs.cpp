/*
 * Writes results in two forms: single points as lines of text, and their averages as rows of a
 * FITS table. writeBins does the averaging itself, then logs each bin and writes its row.
 */
#include "trendoutputs.h"

#include <algorithm>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/outputs.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qortrendtemp {
namespace {

// The bin must be made from these same points, as its indices are looked up in them, and must not
// be empty. A bin with first 2 and count 2 is shown as 2 to 3, the last index included.
void logBin(const Bin& bin, const std::vector<Point>& points) {
    std::ostringstream text;
    text << std::setprecision(4) << std::setw(6) << points[bin.first].temperature << "  "
         << std::setw(6) << points[bin.first + bin.count - 1].temperature << "  " << std::setw(3)
         << bin.first << "  " << std::setw(3) << bin.first + bin.count - 1 << "  " << std::setw(4)
         << bin.count << "  " << std::setprecision(6) << std::setw(18) << bin.mean.temperature
         << "  " << std::setprecision(10) << std::setw(18) << bin.mean.frequency;
    logInfo(3) << "BIN TEMP1,TEMP2,IDX1,IDX2,NPTS,TEMPAVG,FREQAVG: " << text.str() << std::endl;
}

}  // namespace

void writePoints(const std::string& name, const std::vector<Point>& points) {
    // The text goes to the draft's own path, and finish is reached only after the stream has
    // closed without error.
    zwutils::OutputDraft draft(name);
    std::ofstream text(draft.path());
    text << "# " << std::setw(12) << "Temperature" << std::setw(12) << "Frequency"
         << "\n";
    text << std::scientific;
    for (const Point& point : points)
        text << std::setprecision(4) << std::setw(12) << point.temperature << std::setprecision(8)
             << std::setw(20) << point.frequency << "\n";
    // Closing flushes the buffer, so a full disk may show only here; the test has to come after
    // it.
    text.close();
    if (!text) fail("can't write " + name);
    draft.finish();
}

void writeBins(const std::vector<Point>& points, double width, qorfits::FilePtr output) {
    Point mean;
    int count = 0;
    // The router is tied to the variables mean and count, so they must be set before writeRow and
    // outlive the router.
    qorfits::Router row(output);
    row.connectScalar(qorfits::writeOnly, "FREQ", mean.frequency);
    row.connectScalar(qorfits::writeOnly, "TEMP", mean.temperature);
    row.connectScalar(qorfits::writeOnly, "NPTTEMP", count);
    for (const Bin& bin : averageInBins(points, width)) {
        logBin(bin, points);
        constexpr size_t mostInColumn = 32767;
        if (bin.count > mostInColumn)
            logInfo(2) << "NPTTEMP stops at " << mostInColumn << ", the bin at "
                       << bin.mean.temperature << " has " << bin.count << " points" << std::endl;
        mean = bin.mean;
        // 32769 points are written as 32767. Limiting comes before the cast, so the value also
        // fits an int.
        count = static_cast<int>(std::min(bin.count, mostInColumn));
        qorfits::writeRow(output);
        qorfits::nextRow(output);
    }
}

}  // namespace qortrendtemp
