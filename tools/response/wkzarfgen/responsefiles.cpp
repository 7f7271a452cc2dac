/*
 * Assigns response files to camera units by the DETNAM in each file, not by their order, and
 * refuses a set that doesn't fit the unit asked for. findResponseFiles() goes one of two ways, for
 * a single unit or for all three, and both end in names indexed by unit minus one. Only then is
 * the matrix of each chosen file checked for rows that are too long.
 */
#include "responsefiles.h"

#include <algorithm>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace wkzarfgen {
namespace {

struct Response {
    std::string detector;  ///< the unit's name, QK1 to QK3
    long long energyCount;
};

// Three characters are enough to tell the unit, so a DETNAM of QK1A counts as QK1.
Response readResponse(const std::string& name) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    return {qorfits::getKeyValStr(file, "DETNAM").substr(0, 3), qorfits::numRows(file)};
}

std::string detectorOf(int unit) { return "QK" + std::to_string(unit); }

ResponseFiles findOne(const std::vector<std::string>& files, int unit) {
    if (files.size() != 1)
        fail("ccid parameter is greater than zero, but multiple RSP files provided");
    const Response response = readResponse(files[0]);
    if (response.detector != detectorOf(unit))
        fail("ccid parameter not consistent with DETNAM of response file");
    ResponseFiles result;
    result.units[unit - 1] = files[0];
    result.energyCount = response.energyCount;
    return result;
}

// With exactly three files, each of a known unit and none of a unit already taken, every place is
// filled at the end.
ResponseFiles findAll(const std::vector<std::string>& files) {
    if (files.size() != unitCount) fail("ccid parameter is zero, but did not get 3 RSP files");
    ResponseFiles result;
    std::vector<long long> counts;
    for (const std::string& file : files) {
        const Response response = readResponse(file);
        int unit = 1;
        while (unit <= unitCount && response.detector != detectorOf(unit)) ++unit;
        if (unit > unitCount)
            fail("RPS file (" + file + ") has invalid DETNAM; expecting QK1, QK2, or QK3");
        std::string& place = result.units[unit - 1];
        if (!place.empty())
            fail("cannot have multiple RSP files with DETNAM = " + response.detector);
        place = file;
        counts.push_back(response.energyCount);
    }
    if (counts[0] != counts[1] || counts[0] != counts[2])
        fail("Number of rows in input response files is inconsistent.");
    result.energyCount = counts[0];
    return result;
}

void checkMatrix(const std::string& name) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    const int column = qorfits::name2Num(file, "MATRIX");
    const long long rows = qorfits::numRows(file);
    // Starts with the column's width for every row, which is final for a fixed-length column.
    // CFITSIO gives variable-length columns a negative type, and for them the descriptors
    // overwrite it with each row's own length.
    std::vector<LONGLONG> lengths(rows, qorfits::columnLength(file, "MATRIX")), places(rows);
    int status = 0;
    if (qorfits::columnType(file, "MATRIX") < 0)
        fits_read_descriptsll(qorfits::cfitsio(file), column, 1, rows, lengths.data(),
                              places.data(), &status);
    if (status) fail("can't read the lengths of the rows of MATRIX in " + name);
    const auto tooLong = std::ranges::find_if(lengths, [](auto n) { return n > maxElements; });
    // FITS counts rows from 1, so index 1 in lengths is reported as row 2.
    if (tooLong != lengths.end())
        fail("Response array in row " + std::to_string(tooLong - lengths.begin() + 1) +
             " larger than expected (" + std::to_string(*tooLong) +
             "); maximum supported size is " + std::to_string(maxElements));
}

}  // namespace

ResponseFiles findResponseFiles(const std::vector<std::string>& files, int unit) {
    const ResponseFiles found = unit > 0 ? findOne(files, unit) : findAll(files);
    for (const std::string& file : found.units)
        if (!file.empty()) checkMatrix(file);
    return found;
}

}  // namespace wkzarfgen
