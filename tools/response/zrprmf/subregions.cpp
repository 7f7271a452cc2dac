/*
 * Reads line profiles from a calibration table and keeps those whose subregion may touch the
 * weighting map. The map's observation helps to choose the table, whose energies are converted to
 * keV before the values are read into one list for each quantity. These lists run in parallel,
 * with the same index for the same subregion, so rows have to be dropped from all of them
 * together. Corners are checked before that selection, energies and the number of subregions after
 * it.
 */
#include "subregions.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ccdcalibrationtable/ccdcalibrationtable.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/boundary.h"
#include "qorgen.h"
#include "responsematrix/energytable.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logWarning;

namespace zrprmf {
namespace {

using ccdcalibrationtable::ColumnValues;

// The number of rows is left open here, because the table's own NSUBREG limits only the subregions
// that remain after the selection by map.
constexpr ccdcalibrationtable::TableKind parameterTable{
    .parameter = "rmfparam",
    .title = "RMF param file",
    .fileType = "zrp rmf parameters",
    .codeName = "RMF_PARAMETERS",
    .date = nullptr,
    .dependsOnDataMode = true,
    .noRows = "Invalid data for TIME column in RMF file at row 1",
    .mostRows = std::numeric_limits<size_t>::max(),
    .rowsRead = " rows were read from the RMF param file",
    .nameInErrors = "inputfile",
    .epoch = ccdcalibrationtable::Epoch::atMiddle};

/// A keyword that can't be understood doesn't speak against the table.
bool isValidFor(const std::string& expression, const std::string& validity) {
    try {
        return boundary::areMet(boundary::parseConditions(expression),
                                boundary::parseBoundaries(validity));
    } catch (const std::runtime_error&) {
        return true;
    }
}

/// In a file that the user names only the data mode selects the table, whatever else the tables are
/// made for.
void warnOfOtherValidity(qorfits::FilePtr table, const std::string& file,
                         const ccdcalibrationtable::Observation& observation) {
    const std::string expression = observation.selectionExpression();
    // The keywords run from CBD10001 to CBD90001. A gap in the numbers is skipped and doesn't end
    // the search.
    for (int number = 1; number <= 9; ++number) {
        const std::string key = "CBD" + std::to_string(number) + "0001";
        if (!qorfits::keywordExists(table, key)) continue;
        const std::string validity = qorfits::getKeyValStr(table, key);
        // Upper case is used for the comparison only; the warning quotes the observation's
        // expression as it was.
        if (!isValidFor(qorgen::strtoupper(expression), validity))
            logWarning(1) << "The table in " << file << " is made for " << validity
                          << ", but the spectrum has " << expression << std::endl;
    }
}

// Ties each column to the list that it fills and to its number of values in a row. The pointers
// lead into data, which must outlive the result and stay in place. loadResponseData uses the
// result twice, first to read the lists and then to filter them.
std::vector<ColumnValues> columnsOf(ResponseData& data, long long energies) {
    return {{"CORNER_DETX", &data.cornerDetx, 4},
            {"CORNER_DETY", &data.cornerDety, 4},
            {"ENERGY", &data.energy, energies},
            {"PRIMARY_FWHM", &data.primaryFwhm, energies},
            {"SECONDARY_OFFSET", &data.secondaryOffset, energies},
            {"SECONDARY_AMP", &data.secondaryAmp, energies},
            {"SECONDARY_FWHM", &data.secondaryFwhm, energies},
            {"ESCAPE_OFFSET", &data.escapeOffset, energies},
            {"ESCAPE_AMP", &data.escapeAmp, energies},
            {"ESCAPE_FWHM", &data.escapeFwhm, energies},
            {"FLUOR_OFFSET", &data.fluorOffset, energies},
            {"FLUOR_AMP", &data.fluorAmp, energies},
            {"FLUOR_FWHM", &data.fluorFwhm, energies},
            {"CONST_AMP", &data.constAmp, energies}};
}

/// A subregion without one of its corners would just have no counts. Rows that only fill the table
/// have no corner at all, and so lie on no map.
void requireCorners(const ResponseData& data, const std::string& file) {
    const auto isKnown = [](double place) { return std::isfinite(place); };
    for (size_t row = 0; row < data.size(); ++row) {
        const auto known = std::ranges::count_if(data.cornerDetx[row], isKnown) +
                           std::ranges::count_if(data.cornerDety[row], isKnown);
        // Eight known coordinates make a whole subregion and none a filler row. Any other number
        // is refused, such as 6 when two X values are missing.
        if (known != 0 && known != 8) fail(file + " has a subregion without one of its corners");
    }
}

// Compares ranges along one axis, ends included: corners from 1 to 300 meet a map from 1 to 640,
// corners from 5000 on don't. A slanted subregion can pass on both axes and still hold no pixel,
// which only countsWithin finds out. Corners that are all NaN fail both comparisons.
bool overlaps(const std::vector<double>& corners, long long lower, long long upper) {
    const auto [lowest, highest] = std::ranges::minmax(corners);
    return lowest <= static_cast<double>(upper) && highest >= static_cast<double>(lower);
}

void logSubregion(const ResponseData& data, size_t row, size_t number) {
    logDebug() << "Found RMF subregion " << number << " in QUIRN row " << row << std::endl;
    for (size_t corner = 0; corner < 4; ++corner)
        logDebug() << "CORNER_DETX "
                   << "ABCD"[corner] << " = " << data.cornerDetx[row][corner] << std::endl;
    for (size_t corner = 0; corner < 4; ++corner)
        logDebug() << "CORNER_DETY "
                   << "ABCD"[corner] << " = " << data.cornerDety[row][corner] << std::endl;
}

std::vector<size_t> rowsOnMap(const ResponseData& data, const WeightMap& map) {
    std::vector<size_t> rows;
    for (size_t row = 0; row < data.size(); ++row) {
        if (!overlaps(data.cornerDetx[row], map.lowerX, map.upperX) ||
            !overlaps(data.cornerDety[row], map.lowerY, map.upperY))
            continue;
        // Before the push, the size of rows is the index that this subregion will have in the
        // filtered lists.
        if (qorlog::get_debug()) logSubregion(data, row, rows.size());
        rows.push_back(row);
    }
    return rows;
}

void keepRows(const std::vector<size_t>& rows, ResponseData::Values& values) {
    ResponseData::Values kept;
    // The lists are moved, not copied, so an index must not occur twice. rowsOnMap gives each one
    // once and in ascending order, which keeps the order of the table.
    for (const size_t row : rows) kept.push_back(std::move(values[row]));
    values = std::move(kept);
}

}  // namespace

ResponseData loadResponseData(std::string& rmfparam, const WeightMap& map) {
    // This comes first because it can replace rmfparam by the name of a file, which the later
    // messages quote.
    const ccdcalibrationtable::CalibrationTable table(parameterTable, rmfparam, map.observation);
    warnOfOtherValidity(table, rmfparam, map.observation);
    const long long capacity = qorfits::getKeyValLLong(table, "NSUBREG");
    ResponseData data;
    const std::vector<ColumnValues> columns =
        columnsOf(data, qorfits::columnLength(table, "ENERGY"));
    // The amplitudes are left out because they are ratios to the main peak and have no unit of
    // energy.
    qorfits::convertColumns(table,
                            {"ENERGY", "PRIMARY_FWHM", "SECONDARY_OFFSET", "SECONDARY_FWHM",
                             "ESCAPE_OFFSET", "ESCAPE_FWHM", "FLUOR_OFFSET", "FLUOR_FWHM"},
                            "keV");
    table.readEpoch(columns);
    // This has to precede the filter, where a subregion with a missing corner could drop out
    // unnoticed.
    requireCorners(data, rmfparam);

    // The indices are found once, while all lists still have their full length. The loop below
    // shortens the corner lists too, and after that the indices would no longer fit them.
    const std::vector<size_t> rows = rowsOnMap(data, map);
    for (const ColumnValues& column : columns)
        keepRows(rows, *std::get<ResponseData::Values*>(column.values));
    logInfo(2) << "Found " << data.size() << " total RMF subregions overlapping the WMAP"
               << std::endl;
    // Only subregions on the map count here. With an NSUBREG of 2, an epoch of three subregions
    // passes if one of them lies off the map.
    if (static_cast<long long>(data.size()) > capacity)
        fail(rmfparam + " has " + std::to_string(data.size()) +
             " subregions that overlap the WMAP, more than its NSUBREG of " +
             std::to_string(capacity));
    // Only the kept subregions need usable energies; filler rows and those off the map are gone by
    // now.
    for (const std::vector<double>& energies : data.energy)
        responsematrix::checkEnergies(energies, "ENERGY of " + rmfparam);
    return data;
}

}  // namespace zrprmf
