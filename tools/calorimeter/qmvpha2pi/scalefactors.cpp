/*
 * Reads scale factors by pixel from a table and picks the one for a pixel and grade. Whether the
 * table has a column M decides both which columns are read and how factorOf() chooses later.
 */
#include "scalefactors.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"

using qorlog::fail;

namespace qorqmv {

// The pixel is used as an index without a check, so callers must pass one from 0 to pixelCount -
// 1.
double EPIScaleFactors::factorOf(int pixel, int grade, const Par& par) const {
    if (!byGrade) {
        // The range is tested first because the bitset's [] doesn't check its index.
        const bool isScaled = grade >= 0 && grade < 8 && par.scaledGrades[grade];
        return isScaled ? high[pixel] : 1;
    }
    switch (grade) {
        case 0:
            return high[pixel];
        case 1:
        case 3:
            return medium[pixel];
        case 2:
        case 4:
            return low[pixel];
        default:
            return 1;
    }
}

EPIScaleFactors loadEPIScaleFactors(const std::string& file) {
    const qorfits::OpenFile table(file, "PIX12GAINCOR");
    qormission::checkEmptyTable(table, file);
    EPIScaleFactors factors;
    factors.byGrade = qorfits::haveColumn(table, "M");
    int pixel = 0;
    double high = 0, medium = 0, low = 0;
    qorfits::Router row(table);
    // A null pixel becomes -1, which the range check below refuses.
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "HP", high);
    if (factors.byGrade) {
        row.connectScalar(qorfits::readOnly, "M", medium);
        row.connectScalar(qorfits::readOnly, "L", low);
    }
    qorfits::forEachRow(table, [&] {
        if (pixel < 0 || pixel >= pixelCount)
            fail("Failed reading EPI scale factor file; invalid pixel number: " +
                 std::to_string(pixel));
        // If a pixel has several rows, the last one counts. Without M, medium and low just store
        // 0, which factorOf() then doesn't read.
        factors.high[pixel] = high;
        factors.medium[pixel] = medium;
        factors.low[pixel] = low;
    });
    return factors;
}

}  // namespace qorqmv
