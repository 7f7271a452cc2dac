/*
 * Builds the map of piecewise cubics from a calibration table. The table is chosen by name,
 * instrument and detector, and its units are checked before the first row is read. append() then
 * joins each row to the function of its key, so only the rows of one function need to be in order
 * among themselves.
 */
#include <stdexcept>

#include "calibrationtable.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/unittexts.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "spline.h"

namespace {
using qormission::spline::SplineSet;

/// False unless the interval goes on where the function ends so far.
bool append(SplineSet& function, double low, double high, const std::array<double, 4>& coef) {
    if (function.knots.empty()) function.knots.push_back(low);
    // The limits must match exactly, and the negated test refuses NaN as well as an empty
    // interval. Rows from 0 to 1 and from 1 to 3 make the knots 0, 1, 3 and two sets of
    // coefficients.
    if (function.knots.back() != low || !(low < high)) return false;
    function.knots.push_back(high);
    function.coefficients.push_back(coef);
    return true;
}

/// Coefficients can't be converted one by one. Limits may also be pulse heights.
void requireKeV(qorfits::FilePtr table) {
    for (const char* column : {"LOW", "HIGH", "COEF"})
        if (fitscalls::unitFactor(qorfits::columnUnits(table, column), "keV"))
            fitscalls::requireUnit(qorfits::cfitsioForKeywords(table), {column}, "keV");
}
}  // namespace

void qormission::spline::load(const std::string& fileName, const std::string& extension,
                              const std::string& keyColumn, const std::string& instrument,
                              const std::string& detector, SplineSetMap& functions) {
    const qorfits::OpenFile file(fileName);
    qormission::moveToTable(file, extension, {{"INSTRUME", instrument}, {"DETNAM", detector}});

    requireKeV(file);

    int key = 0;
    char keyIsNull = 0;
    double low = 0, high = 0;
    std::array<double, 4> coef{};
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, keyColumn, key, &keyIsNull);
    row.connectScalar(qorfits::readOnly, "LOW", low);
    row.connectScalar(qorfits::readOnly, "HIGH", high);
    // No null flags are asked for; get_coeff() and evaluate() tell a missing coefficient by its
    // NaN.
    row.connectFixedLengthArray(qorfits::readOnly, "COEF", coef.data(), nullptr, coef.size());
    // Cleared only now, so a file that can't be opened or lacks the table leaves the former
    // functions in place.
    functions.clear();
    qorfits::forEachRow(file, [&] {
        // A row without a key belongs to no function.
        if (keyIsNull) return;
        if (!append(functions[key], low, high, coef))
            throw std::runtime_error(fileName + ", " + extension + " row " +
                                     std::to_string(qorfits::currentRow(file)) +
                                     ": the interval doesn't continue the one before");
    });
}
