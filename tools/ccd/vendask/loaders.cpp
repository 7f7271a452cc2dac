/*
 * Fills the correction tables that event processing uses, one loader for each calibration file.
 * Each loader empties its target, opens a CalibrationTable from a TableKind constant, the file
 * name and the observation, and then reads what it needs from there. Five of them hand readEpoch a
 * list of column names with the members that receive them. The grade loader and the reader of
 * anomalous rows go through the rows with a Router instead, because they turn each row into
 * entries of arrays that are indexed by hit pattern or by CCD and column.
 */
#include "loaders.h"

#include <bitset>
#include <optional>

#include "ccdcalibrationtable/ccdcalibrationtable.h"
#include "debugvalues.h"
#include "eventrow.h"
#include "libqorfits_1.0/columnlength.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logWarning;

namespace vendasklib {
namespace {

using ccdcalibrationtable::CalibrationTable, ccdcalibrationtable::TableKind;

// A TableKind holds what differs between the files: the parameter that names the file, the codes
// that describe the table, the limit on its rows and the texts for messages. The parameter strings
// have to match the names that getPar asks for.
constexpr TableKind evenOddTable{.parameter = "vtevnoddfile",
                                 .title = "even/odd param file",
                                 .fileType = "even odd",
                                 .codeName = "VT_EVEN_ODD",
                                 .date = "-",
                                 .dependsOnDataMode = false,
                                 .noRows = "No rows in input Even Odd file",
                                 .mostRows = 96,
                                 .rowsRead = " rows were read from the even odd file "};
constexpr TableKind chargeTrailTable{.parameter = "chtrailfile",
                                     .title = "charge trail param file",
                                     .fileType = "charge trail",
                                     .codeName = "CHARGE_TRAIL",
                                     .date = "-",
                                     .dependsOnDataMode = true,
                                     .noRows = "No rows in ZRP charge trail QUIRN file",
                                     .mostRows = 16,
                                     .rowsRead = " rows were read for charge trail file"};
constexpr TableKind ctiTable{.parameter = "ctifile",
                             .title = "CTI param file",
                             .fileType = "CTI",
                             .codeName = "CTI",
                             .date = "-",
                             .dependsOnDataMode = true,
                             .noRows = "No rows in input CTI file",
                             .mostRows = 16,
                             .rowsRead = " rows were read from cti file"};
constexpr TableKind splitThresholdTable{
    .parameter = "spthfile",
    .title = "split threshold param file",
    .fileType = "split threshold",
    .codeName = "SPLIT_TH",
    .date = "-",
    .dependsOnDataMode = false,
    .noRows = "No rows in ZRP split threshold QUIRN file",
    .mostRows = 16,
    .rowsRead = " rows were read from the split threshold file"};
constexpr TableKind gainTable{.parameter = "gainfile",
                              .title = "gain param file",
                              .fileType = "gain",
                              .codeName = "GAIN",
                              .date = "now",
                              .dependsOnDataMode = true,
                              .noRows = "No rows in ZRP GAIN QUIRN file",
                              .mostRows = 16,
                              .rowsRead = " rows were read from the gain file"};
// Leaves out mostRows and rowsRead, which the other kinds give. loadGrade goes through the rows
// itself and doesn't call readEpoch.
constexpr TableKind gradeTable{.parameter = "patternfile",
                               .title = "grade hit pattern file",
                               .fileType = "grade hit pattern",
                               .codeName = "HIT_PATTERN",
                               .date = "now",
                               .dependsOnDataMode = false,
                               .noRows = "No rows in ZRP hit pattern QUIRN file"};

// Takes the number of rows from m_ccdid alone and uses it to index every other member, so each of
// them must have at least as many entries. Call it only after readEpoch has filled them.
void logEvenOdd(const EvenOddData& data) {
    logDebugValues({{"eodat.m_keyVtMin in load even odd = ", data.m_keyVtMin},
                    {"eodat.m_keyVtMax in load even odd = ", data.m_keyVtMax}});
    const auto log = [](const char* member, size_t row, double value) {
        logDebug() << "eodat." << member << "[" << row << "] = " << value << std::endl;
    };
    for (size_t row = 0; row < data.m_ccdid.size(); ++row) {
        log("m_ccdid", row, data.m_ccdid[row]);
        log("m_segment", row, data.m_segment[row]);
        log("m_readnode", row, data.m_readnode[row]);
        log("m_adcAve", row, data.m_adcAve[row]);
        log("m_evenOdd", row, data.m_evenOdd[row]);
        log("m_vtGainNorm", row, data.m_vtGainNorm[row]);
        log("m_vtGainIndex", row, data.m_vtGainIndex[row]);
        log("m_vtGainOffset", row, data.m_vtGainOffset[row]);
        log("m_gainOffset", row, data.m_gainOffset[row]);
        log("m_gainLinr", row, data.m_gainLinr[row]);
        log("m_gainQuad", row, data.m_gainQuad[row]);
    }
}

/// Of several rows for one column the first counts.
void loadAnomalies(qorfits::FilePtr file, AnomRegData& anomalies) {
    // The reset matters for the duplicate test below, which takes a nonzero m_actx entry as a
    // column that already has its row.
    anomalies = {};
    qorfits::move(file, "ANOMALY_REGION");
    int ccdId = 0, actx = 0, first = 0, last = 0;
    // -1 is outside the legal range of each of the four columns, so a null needs no test of its
    // own. A null CCD_ID fails, a null ACTX skips the row, and a null in either limit makes the
    // limits invalid.
    const qorfits::NullMark none = qorfits::ifNull(-1);
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "CCD_ID", ccdId, none);
    row.connectScalar(qorfits::readOnly, "ACTX", actx, none);
    row.connectScalar(qorfits::readOnly, "ANOMALY_MIN", first, none);
    row.connectScalar(qorfits::readOnly, "ANOMALY_MAX", last, none);

    // Rows met so far for each CCD_ID, whether or not they were stored.
    std::array<size_t, 4> rows{};
    qorfits::forEachRow(file, [&] {
        // Has to come first, as ccdId indexes both m_actx and rows in the next steps.
        if (ccdId < 0 || ccdId > 3)
            fail("CCDID in ANOMALY_REGION extension of CTI QUIRN file is not recognized");
        auto& columns = anomalies.m_actx[ccdId];
        // Counts the row before its ACTX is looked at, so rows that are skipped below as
        // duplicates or for their ACTX use up the allowance too.
        if (++rows[ccdId] > columns.size())
            fail("ANOMALY_REGION extension of CTI file has more than " +
                 std::to_string(columns.size()) + " rows for CCD_ID " + std::to_string(ccdId));
        // Skips the row before its limits are checked, so a row without a usable ACTX may have
        // null limits as well.
        if (actx < 1 || actx > ccdColumns) return;
        // ACTX counts from 1 and the arrays from 0: ACTX 1 goes to index 0, and ACTX ccdColumns to
        // the last index used.
        const int column = actx - 1;
        if (columns[column] != 0) return;
        // Both limits are inclusive: 10 to 10 is accepted as a single row, while 12 to 10 fails. A
        // first row of 0 and a last row equal to ccdRows are accepted too. Later rows for a column
        // that is already filled never get here, so their limits aren't checked.
        if (first < 0 || last < first || last > ccdRows)
            fail("ANOMALY_REGION extension of CTI file has no valid rows for CCD_ID " +
                 std::to_string(ccdId) + ", ACTX " + std::to_string(actx) + ": " +
                 std::to_string(first) + " to " + std::to_string(last));
        // Stores ACTX itself and not the index. ACTX 1 thus leaves a 1 at index 0, and a filled
        // entry is never 0, which the duplicate test relies on.
        columns[column] = actx;
        anomalies.m_anomalyMin[ccdId][column] = first;
        anomalies.m_anomalyMax[ccdId][column] = last;
    });
}

/// The calibration gives each pixel as 1 (reaches the threshold) or 2; no event has other values.
std::optional<HitPattern> hitPatternOf(const std::array<int, 9>& pixels) {
    // Bit i stands for pixel i, so nine pixels give values from 0 to 511. For example
    // 1,2,2,2,1,2,2,2,2 sets bits 0 and 4 and gives 1 + 16 = 17. One pixel with another value
    // makes the whole pattern unusable, and the result is empty.
    HitPattern hits = 0;
    for (size_t i = 0; i < pixels.size(); ++i) {
        if (pixels[i] != 1 && pixels[i] != 2) return {};
        if (pixels[i] == 1) hits |= 1u << i;
    }
    return hits;
}

}  // namespace

void loadEvenOdd(std::string& fileName, const Observation& observation, EvenOddData& data) {
    // Comes before the file is opened, so a load that fails leaves no rows of an earlier one
    // behind.
    data.clear();
    const CalibrationTable table(evenOddTable, fileName, observation);
    data.m_keyVtMin = qorfits::getKeyValDbl(table, "VT_MIN");
    data.m_keyVtMax = qorfits::getKeyValDbl(table, "VT_MAX");
    data.m_keyVtRef = qorfits::getKeyValDbl(table, "VT_REF");
    data.m_keyPHRefEvenOdd = qorfits::getKeyValDbl(table, "PH_REF");
    // The members are filled side by side: the same index in each of them belongs to the same row
    // of the table. Code that finds a row by CCD_ID, SEGMENT and READNODE can therefore use that
    // index for the coefficients.
    table.readEpoch({{"CCD_ID", &data.m_ccdid},
                     {"SEGMENT", &data.m_segment},
                     {"READNODE", &data.m_readnode},
                     {"ADCAVE", &data.m_adcAve},
                     {"EVEN_ODD", &data.m_evenOdd},
                     {"VT_GAIN_NORM", &data.m_vtGainNorm},
                     {"VT_GAIN_INDEX", &data.m_vtGainIndex},
                     {"VT_GAIN_OFFSET", &data.m_vtGainOffset},
                     {"GAIN_OFFSET", &data.m_gainOffset},
                     {"GAIN_LINR", &data.m_gainLinr},
                     {"GAIN_QUAD", &data.m_gainQuad}});
    // Asks for debug mode first, since the dump writes eleven lines for each row.
    if (qorlog::get_debug()) logEvenOdd(data);
}

// Reads one reference pulse height from the header, which holds for the whole table, and the
// coefficients row by row.
void loadChargeTrail(std::string& fileName, const Observation& observation, ChargeTrailData& data) {
    data.clear();
    const CalibrationTable table(chargeTrailTable, fileName, observation);
    data.m_keyPHRef = qorfits::getKeyValDbl(table, "PH_REF");
    table.readEpoch({{"CCD_ID", &data.m_ccdid},
                     {"SEGMENT", &data.m_segment},
                     {"READNODE", &data.m_readnode},
                     {"NORM_H", &data.m_normH},
                     {"NORM_V", &data.m_normV},
                     {"INDEX_H", &data.m_indexH},
                     {"INDEX_V", &data.m_indexV},
                     {"OFFSET_H", &data.m_offsetH},
                     {"OFFSET_V", &data.m_offsetV},
                     {"PH_CUT", &data.m_phCut},
                     {"ESLOPE", &data.m_eSlope},
                     {"EOFFSET", &data.m_eOffset}});
}

// Fills two targets from one file: data from the table that CalibrationTable opens, and anomalies
// from a further extension. data is emptied at once, but anomalies only when loadAnomalies starts,
// so a failure before that leaves its former content.
void loadCTI(std::string& fileName, const Observation& observation, CTIData& data,
             AnomRegData& anomalies) {
    data.clear();
    const CalibrationTable table(ctiTable, fileName, observation);
    data.m_keyPHRef = qorfits::getKeyValDbl(table, "PH_REF");
    // A third number marks a column that holds an array in each row: 320 values for the PARA
    // columns, 4 for GFACTOR and most GOFFSET columns. The entries without one are single values.
    // A changed length in the file has to be changed here too.
    table.readEpoch({{"CCD_ID", &data.m_ccdid},
                     {"SEGMENT", &data.m_segment},
                     {"READNODE", &data.m_readnode},
                     {"PARA_F_NORM", &data.m_para_f_norm, 320},
                     {"PARA_F_PROB", &data.m_para_f_prob, 320},
                     {"PARA_F_SCALE", &data.m_para_f_scale, 320},
                     {"PARA_F_INDEX", &data.m_para_f_index, 320},
                     {"PARA_S_NORM", &data.m_para_s_norm, 320},
                     {"PARA_S_PROB", &data.m_para_s_prob, 320},
                     {"PARA_S_SCALE", &data.m_para_s_scale, 320},
                     {"PARA_S_INDEX", &data.m_para_s_index, 320},
                     {"PARA_A_NORM", &data.m_para_a_norm, 320},
                     {"PARA_A_PROB", &data.m_para_a_prob, 320},
                     {"PARA_A_SCALE", &data.m_para_a_scale, 320},
                     {"PARA_A_INDEX", &data.m_para_a_index, 320},
                     {"GFACTOR", &data.m_gFactor, 4},
                     {"GOFFSET_AL0", &data.m_gOffsetAL0, 4},
                     {"GOFFSET_AL1", &data.m_gOffsetAL1, 4},
                     {"GOFFSET_AL2", &data.m_gOffsetAL2, 4},
                     {"GOFFSET_AL3", &data.m_gOffsetAL3, 4},
                     {"GOFFSET_AM0", &data.m_gOffsetAM0, 4},
                     {"GOFFSET_AM1", &data.m_gOffsetAM1, 4},
                     {"GOFFSET_AM2", &data.m_gOffsetAM2, 4},
                     {"GOFFSET_AM3", &data.m_gOffsetAM3, 4},
                     {"GOFFSET_AH0", &data.m_gOffsetAH0, 4},
                     {"GOFFSET_EBL", &data.m_gOffsetEBL},
                     {"GOFFSET_EBH", &data.m_gOffsetEBH},
                     {"PH_CUT", &data.m_phCut}});
    // Has to stay last, as it moves the open file on to the ANOMALY_REGION extension, while the
    // keyword and the columns above are read from the CTI table.
    loadAnomalies(table, anomalies);
}

// Needs no header keyword, unlike the loaders above: offset and slope of each row are all that is
// read.
void loadSpTh(std::string& fileName, const Observation& observation, SpThData& data) {
    data.clear();
    const CalibrationTable table(splitThresholdTable, fileName, observation);
    table.readEpoch({{"CCD_ID", &data.m_ccdid},
                     {"SEGMENT", &data.m_segment},
                     {"READNODE", &data.m_readnode},
                     {"SPTH_OFFSET", &data.m_spthOffset},
                     {"SPTH_LINR", &data.m_spthLinr}});
}

// Each row carries three sets of offset, linear and quadratic coefficients, together with the two
// bounds BOUND_LM and BOUND_MH.
void loadGain(std::string& fileName, const Observation& observation, GainData& data) {
    data.clear();
    const CalibrationTable table(gainTable, fileName, observation);
    table.readEpoch({{"CCD_ID", &data.m_ccdid},
                     {"SEGMENT", &data.m_segment},
                     {"READNODE", &data.m_readnode},
                     {"OFFSET_LOW", &data.m_offsetLow},
                     {"LINR_LOW", &data.m_linrLow},
                     {"QUAD_LOW", &data.m_quadLow},
                     {"OFFSET_MED", &data.m_offsetMed},
                     {"LINR_MED", &data.m_linrMed},
                     {"QUAD_MED", &data.m_quadMed},
                     {"OFFSET_HI", &data.m_offsetHi},
                     {"LINR_HI", &data.m_linrHi},
                     {"QUAD_HI", &data.m_quadHi},
                     {"BOUND_LM", &data.m_boundLM},
                     {"BOUND_MH", &data.m_boundMH}});
}

// Turns the table round: the file lists a grade with its pattern, and m_grade is indexed by the
// pattern's bits, so that an event's grade takes one look-up. Patterns that the file doesn't list
// keep what clear() gives them.
void loadGrade(std::string& fileName, const Observation& observation, GradeData& data) {
    data.clear();
    const CalibrationTable table(gradeTable, fileName, observation);
    // The Router writes each row's PATTERN into a buffer of exactly nine integers, so the column's
    // length has to be checked before it is connected.
    qorfits::checkLength(table, "PATTERN", 9);
    int grade = 0;
    std::array<int, 9> pattern{};
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "GRADE", grade, qorfits::ifNull(nullGrade));
    // A null pixel becomes 0, which is neither 1 nor 2, so hitPatternOf rejects the row and it is
    // counted as unfit.
    row.connectFixedLengthArray(qorfits::readOnly, "PATTERN", pattern.data(), qorfits::ifNull(0),
                                pattern.size());
    // Of several rows for one pattern the first counts.
    std::bitset<hitPatterns> found;
    int unfit = 0;
    qorfits::forEachRow(table, [&] {
        const std::optional<HitPattern> hits = hitPatternOf(pattern);
        if (!hits) ++unfit;
        // found tells whether a pattern is taken, not the stored grade: a first row with a null
        // GRADE stores nullGrade and still keeps later rows out. The index isn't checked here, so
        // hitPatterns must be greater than 511, the highest value of nine bits.
        if (!hits || found[*hits]) return;
        found.set(*hits);
        data.m_grade[*hits] = grade;
    });
    // Unfit rows don't stop the tool. They are reported once, with their number, after the whole
    // table has been read.
    if (unfit > 0)
        logWarning(1) << unfit << " rows of " << qorfits::fileName(table)
                      << " fit no event: PATTERN should have 1 for a hit and 2 for none"
                      << std::endl;
}

}  // namespace vendasklib
