/*
 * Writes the results to a new FITS file as two tables of the same layout, one for the estimated
 * rates and one for the counted ones. For each table the header keywords come first, taken from
 * the sums over the mask. Then columnsOf turns the table into a list of named columns with a value
 * for each pixel, and writeRows declares those columns and fills one row per pixel. Since that
 * list drives both steps, a further column of pixel values needs just another entry there. Numbers
 * that aren't finite lose their value in the header but are passed on unchanged to the rows.
 */
#include "outputfile.h"

#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logOut;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

// The order of these lists is the order in which the keywords and, for rateOrder, the columns are
// written. They differ in the places of MS and LP, so using one list for both would reorder the
// output.
constexpr std::pair<const char*, int> ratioOrder[] = {{"HP", highPrimary},
                                                      {"MP", midPrimary},
                                                      {"MS", midSecondary},
                                                      {"LP", lowPrimary},
                                                      {"LS", lowSecondary}};
constexpr std::pair<const char*, int> rateOrder[] = {{"HP", highPrimary},
                                                     {"MP", midPrimary},
                                                     {"LP", lowPrimary},
                                                     {"MS", midSecondary},
                                                     {"LS", lowSecondary}};

/// A number that FITS can't hold gives a keyword without a value.
void writeKey(qorfits::FilePtr file, const std::string& key, double value) {
    // Without good events in the mask the branching ratios are 0 / 0, and that NaN takes the path
    // below.
    if (std::isfinite(value)) return qorfits::writeKeyValDbl(file, key, value, "");
    // CFITSIO does nothing if the status it gets is already an error, so it must start at 0.
    int status = 0;
    if (fits_update_key_null(qorfits::cfitsio(file), key.c_str(), "", &status))
        fail("can't write the keyword " + key + " to " + qorfits::fileName(file));
}

// Names are put together from a prefix and a grade: for midSecondary the ratio goes to BRANCHMS,
// the good rate to RATEMS and the cross-talk rate to RATEMSCT. The longest have eight characters,
// the limit for a standard FITS keyword, so there is no room for longer grade names.
void writeKeys(qorfits::FilePtr file, const BranchTable& table) {
    for (const auto& [name, grade] : ratioOrder)
        writeKey(file, std::string("BRANCH") + name, table.ratios[grade]);
    for (const auto& [name, grade] : rateOrder)
        writeKey(file, std::string("RATE") + name, table.good.sumByGrade[grade]);
    for (const auto& [name, grade] : rateOrder)
        writeKey(file, std::string("RATE") + name + "CT", table.crosstalk.sumByGrade[grade]);
    writeKey(file, "RATEGOOD", table.good.sum);
    writeKey(file, "RATECT", table.crosstalk.sum);
    writeKey(file, "RATEAVG", table.totalMean);
    writeKey(file, "RATETOT", table.totalSum);
}

using NamedValues = std::pair<std::string, PixelValues>;

// Each result comes from operation(first, second) for the same pixel. The order of the arguments
// matters for a share, though not for a sum.
PixelValues combine(const PixelValues& first, const PixelValues& second, const auto& operation) {
    PixelValues result;
    for (int pixel = 0; pixel < pixelCount; ++pixel)
        result[pixel] = operation(first[pixel], second[pixel]);
    return result;
}

std::vector<NamedValues> columnsOf(const BranchTable& table, const PixelValues& pixFrac) {
    // Rates of 3 and 1 give shares of 0.75 and 0.25. A pixel with neither gives 0 / 0, and the NaN
    // marks its share as unknown.
    const auto share = [](double part, double other) { return part / (part + other); };
    const auto sum = [](double first, double second) { return first + second; };
    const PixelValues &good = table.good.all, &crosstalk = table.crosstalk.all;
    // RATETOT is the table's own total and not RATEGOOD plus RATECT, because the counted table
    // takes it from m_all, which is counted separately.
    std::vector<NamedValues> columns = {{"RATEGOOD", good},
                                        {"RATECT", crosstalk},
                                        {"RATETOT", table.total},
                                        {"FRACPSF", pixFrac},
                                        {"FRACGOOD", combine(good, crosstalk, share)},
                                        {"FRACCT", combine(crosstalk, good, share)}};
    for (const auto& [name, grade] : rateOrder) {
        const PixelValues &goodRates = table.good.byGrade[grade],
                          &crosstalkRates = table.crosstalk.byGrade[grade];
        columns.emplace_back(std::string("RATEGOOD") + name, goodRates);
        columns.emplace_back(std::string("RATECT") + name, crosstalkRates);
        columns.emplace_back(std::string("RATETOT") + name,
                             combine(goodRates, crosstalkRates, sum));
    }
    // A loop of its own puts the exposures behind the rate columns of all grades.
    for (const auto& [name, grade] : rateOrder)
        columns.emplace_back(std::string("EXPOSURE") + name, table.exposures[grade]);
    return columns;
}

constexpr const char* neighbourColumns[] = {"CTPIXEL1", "CTPIXEL2", "CTPIXEL3", "CTPIXEL4"};

void writeRows(qorfits::FilePtr file, const std::vector<NamedValues>& columns,
               const PixelArray& pixels) {
    const char* description = "qmvbranch";
    addColumn(file, {"PIXEL", "B", description});
    // A missing neighbour is stored as noNeighbour, 99, which is declared here as the null value
    // of the column.
    for (const char* name : neighbourColumns)
        addColumn(file,
                  {.name = name, .format = "B", .description = description, .null = noNeighbour});
    for (const auto& [name, values] : columns) addColumn(file, {name, "E", description});

    int pixel = 0;
    Neighbours neighbours{};
    // The router is tied to these variables by reference, so they are declared before it, and
    // cells has its full size from the start. Growing it after the connection would move its
    // elements.
    std::vector<double> cells(columns.size());
    qorfits::Router row(file);
    // The loop counter is itself the value written to PIXEL.
    row.connectScalar(qorfits::writeOnly, "PIXEL", pixel);
    for (size_t i = 0; i < neighbours.size(); ++i)
        row.connectScalar(qorfits::writeOnly, neighbourColumns[i], neighbours[i]);
    for (size_t i = 0; i < cells.size(); ++i)
        row.connectScalar(qorfits::writeOnly, columns[i].first, cells[i]);
    for (; pixel < pixelCount; ++pixel, qorfits::nextRow(file)) {
        // proxMat has a minus sign on neighbours two places away, but a column of type B holds 0
        // to 255. The sign is dropped, so that -7 is written as 7, while 99 stays as it is.
        for (size_t i = 0; i < neighbours.size(); ++i)
            neighbours[i] = std::abs(pixels.proxMat[pixel][i]);
        for (size_t i = 0; i < cells.size(); ++i) cells[i] = columns[i].second[pixel];
        qorfits::writeRow(file);
    }
}

}  // namespace

void writeOutput(const Par& par, const PixelArray& pixels, const outputVars& results,
                 qorfits::FilePtr& output) {
    logOut() << "Write results to output file." << std::endl;
    qorfits::create(par.outfile, "", &output);
    // Keywords and rows go to the table added last, so each table must be complete before the next
    // one is added.
    qorfits::addEmptyTbl(output, "BRANCHEST");
    writeKeys(output, results.estimated);
    writeRows(output, columnsOf(results.estimated, pixels.pixFrac), pixels);
    qorfits::addEmptyTbl(output, "BRANCHCALC");
    // A run without an input file gets NONE here, as set by getPar.
    qorfits::writeKeyValStr(output, "FILETYPE", par.filetype, "");
    writeKeys(output, results.calculated);
    writeRows(output, columnsOf(results.calculated, pixels.pixFrac), pixels);
}

}  // namespace branchlib
