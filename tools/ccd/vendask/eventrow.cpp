/*
 * Maps the name of a start column to its stage and a stage to the values in the row, and puts null
 * values into a row's outputs. The null functions only change the row in memory. They use the
 * constants that writeLimits declares in the header, so both have to change together.
 */
#include "eventrow.h"

#include <limits>

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace vendasklib {

Stage stageOf(const std::string& column) {
    if (column == "PHAS") return Stage::phas;
    if (column == "PHAS_EVENODD") return Stage::evenOdd;
    if (column == "PHAS_TRAILCORR") return Stage::trailCorr;
    if (column == "PHAS_CTICORR") return Stage::ctiCorr;
    if (column == "PHA") return Stage::pha;
    fail(
        "Invalid starting column. Must be PHAS, PHAS_EVENODD, PHAS_TRAILCORR, PHAS_CTICORR, or "
        "PHA");
}

// The result points into row. Nine values may be read from it, but only one for Stage::pha.
const double* valuesOf(const EventRow& row, Stage stage) {
    switch (stage) {
        case Stage::phas:
            return row.phas.data();
        case Stage::evenOdd:
            return row.phasEvenOdd.data();
        case Stage::trailCorr:
            return row.phasTrailCorr.data();
        case Stage::ctiCorr:
            return row.phasCtiCorr.data();
        case Stage::pha:
            break;
    }
    return &row.event.pha;
}

void renewNulls(EventRow& row) {
    if (row.phaIsNull) row.pha = nullPha;
    if (row.gradeIsNull) row.grade = nullGrade;
    // Cleared last, since the lines above depend on the flags. Calling this again changes nothing.
    row.phaIsNull = row.gradeIsNull = 0;
}

void nullOutputs(EventRow& row) {
    row.pha = row.pi = nullPha;
    row.grade = nullGrade;
}

void nullFirstGrading(EventRow& row) {
    row.phaSpth = nullPha;
    row.gradeSpth = nullGrade;
}

void nullDebugColumns(EventRow& row) {
    // NaN serves as null in these floating-point columns, while the first grading has whole-number
    // columns and needs nullPha and nullGrade.
    row.phasEvenOdd.fill(std::numeric_limits<double>::quiet_NaN());
    row.phasTrailCorr = row.phasCtiCorr = row.phasEvenOdd;
    nullFirstGrading(row);
}

}  // namespace vendasklib
