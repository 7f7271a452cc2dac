/*
 * Loads gain polynomials from a FITS table and turns pulse heights into energies with them.
 * loadGain reads each row into one shared buffer and copies that to the board of the row's
 * processor; at the end it refuses a gain in which a board has no coefficients or a NaN among
 * them.
 */
#include "anticogain.h"

#include <algorithm>
#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace {

constexpr long long mostColumns = 999;  // of a FITS table

std::vector<double> makeRow(qorfits::FilePtr table, const std::string& file) {
    // The limits are checked before the vector is made, as a negative count would turn into a huge
    // size.
    const long long count = qorfits::getKeyValLLong(table, "NCOEFF");
    if (count < 0 || count > mostColumns)
        fail(file + ": invalid number of coefficients: NCOEFF = " + std::to_string(count));
    return std::vector<double>(count);
}

/// Without them each event would get a valid channel that means nothing.
void requireCoefficients(const std::vector<double>& coefficients, const char* board,
                         const std::string& file) {
    const auto isMissing = [](double coefficient) { return std::isnan(coefficient); };
    if (coefficients.empty() || std::ranges::any_of(coefficients, isMissing))
        fail(file + " lacks gain coefficients of the processor board " + board);
}

}  // namespace

double qmvanticopi::AnticoGain::energyOf(double pha, int processor) const {
    // Numbers from 2 up, unknown ones such as 5 included, use board B, and negative ones board A.
    const std::vector<double>& coefficients = processor <= 1 ? boardA : boardB;
    double energy = 0;
    // Works from the highest power down: for 2, 0.01 and 1e-5 at a height of 900 the energy goes
    // 1e-5, 0.019, 19.1. The test looks at power before the decrement, as a size_t can't go below
    // 0.
    for (size_t power = coefficients.size(); power-- > 0;)
        energy = energy * pha + coefficients[power];
    return energy;
}

qmvanticopi::AnticoGain qmvanticopi::loadGain(const std::string& file) {
    const qorfits::OpenFile table(file, "GAIN");
    std::vector<double> coefficients = makeRow(table, file);
    int processor = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "ZJP_ID", processor, qorfits::ifNull(-1));
    // Rows are read into these very elements, so the vector must not change its size from here on.
    for (size_t i = 0; i < coefficients.size(); ++i)
        row.connectScalar(qorfits::readOnly, "COEF" + std::to_string(i), coefficients[i]);
    AnticoGain gain;
    qorfits::forEachRow(table, [&] {
        // A later row for the same board replaces an earlier one; other processor numbers, and
        // null as -1, change nothing.
        if (processor == 0 || processor == 1) gain.boardA = coefficients;
        if (processor == 2 || processor == 3) gain.boardB = coefficients;
    });
    requireCoefficients(gain.boardA, "ZJP-A", file);
    requireCoefficients(gain.boardB, "ZJP-B", file);
    return gain;
}
