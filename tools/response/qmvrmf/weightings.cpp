/*
 * Reads a weighting file into the parallel lists of a Weightings and describes its pixels and
 * resolutions as text for headers. readWeightings checks the table as a whole, then each row as it
 * is read, and the sum of the weights last. The two expressions rely on that, as they need at
 * least one entry and grades from 0 to 2.
 */
#include "weightings.h"

#include <algorithm>
#include <numeric>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"

using qorlog::fail;

namespace qmvrmf {
namespace {

constexpr int pixels = 36, resolutions = 3;

void checkTable(qorfits::FilePtr table, const std::string& file) {
    qormission::checkEmptyTable(table, file);
    if (!qormission::isValidTELESCOP(qorfits::getKeyValStr(table, "TELESCOP")))
        fail("TELESCOP keyword in input weighting factor file is invalid.");
    if (qorfits::getKeyValStr(table, "INSTRUME") != "QMV")
        fail("INSTRUME keyword in input weighting factor file is invalid.");
    if (qorfits::numRows(table) > pixels * resolutions)
        fail("Weighting factor file is invalid, number of rows in QMVFRAC extension is above 108");
}

// False for NaN too, since comparisons with it fail, so a NaN weight is refused like one above 1.
bool isWithin(double value, double lowest, double highest) {
    return value >= lowest && value <= highest;
}

}  // namespace

void Weightings::add(int pixel, int grade, double weight) {
    pixelList.push_back(pixel);
    gradeList.push_back(grade);
    weightList.push_back(weight);
}

std::string Weightings::pixelExpr() const {
    // The range may have gaps: pixels 7, 3 and 20 give 3:20.
    const auto [lowest, highest] = std::ranges::minmax(pixelList);
    return "PIXEL(" + std::to_string(lowest) + ":" + std::to_string(highest) + ")";
}

std::string Weightings::gradeExpr() const {
    unsigned found = 0;
    // Grades 0 and 2 set the bits 1 and 4, which selects entry 5; a repeated grade changes
    // nothing.
    for (const int grade : gradeList) found |= 1u << grade;
    // By the set of resolutions: H is 1, M is 2, L is 4.
    constexpr const char* types[] = {"", "0:0", "1:2", "0:2", "3:4", "0:0,3:4", "1:4", "0:5"};
    return std::string("ITYPE(") + types[found] + ")";
}

Weightings readWeightings(const std::string& file) {
    const qorfits::OpenFile table(file, "QMVFRAC");
    checkTable(table, file);
    int pixel = 0, grade = 0;
    double weight = 0;
    qorfits::Router row(table);
    // A null becomes -1, which the range check below refuses.
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "GRADE", grade, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "WEIGHT", weight);

    Weightings weightings;
    qorfits::forEachRow(table, [&] {
        if (!isWithin(pixel, 0, pixels - 1) || !isWithin(grade, 0, resolutions - 1) ||
            !isWithin(weight, 0, 1))
            fail("Invalid entry in rmf weighting table.");
        weightings.add(pixel, grade, weight);
    });
    const std::vector<double>& weights = weightings.weightList;
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    // The margin allows for rounding in weights meant to add up to 1.
    if (sum > 1.000001) fail("sum of weights in weighting file must be <= 1");
    // Weights can't be negative here, so they don't cancel out.
    if (sum == 0) fail("All weights in " + file + " are 0");
    return weightings;
}

}  // namespace qmvrmf
