/*
 * Builds small calibration tables for tests of the CCD tools, with values simple enough to work
 * out results by hand, and writes them as a set of files. Tables by segment share segmentTable,
 * which repeats the same values for every CCD and segment under a single TIME of 0, so one epoch
 * holds them all. The grades are computed from the hit pattern instead of being listed. Many
 * coefficients are 0, so that few terms have an effect.
 */
#include "ccdcalibration.h"

namespace {

using Numbers = std::vector<double>;

/// A table with a row for every segment of the four CCDs, which the value columns have in common.
FitsTable segmentTable(const std::string& extension, const std::vector<Column>& valueColumns,
                       const std::vector<std::vector<Cell>>& values) {
    std::vector<Column> columns{
        {"TIME", "1D", "s"}, {"CCD_ID", "1B"}, {"SEGMENT", "1B"}, {"READNODE", "1B"}};
    columns.insert(columns.end(), valueColumns.begin(), valueColumns.end());
    FitsTable table(extension, columns);
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "ZRP").key("PH_REF", 1000.0);
    for (int ccd = 0; ccd < 4; ++ccd)
        for (int segment = 0; segment < 2; ++segment)
            for (const std::vector<Cell>& row : values) {
                // The read node has the segment's number. With one row of values the table gets 4
                // x 2 = 8 rows, with two rows 16.
                std::vector<Cell> cells{0.0, ccd, segment, segment};
                cells.insert(cells.end(), row.begin(), row.end());
                table.row(cells);
            }
    return table;
}

// Takes the hit sides in ascending order, out of 2, 4, 5 and 7. Corners count only when no side is
// hit. Single sides 2, 4, 5 and 7 give grades 2, 3, 4 and 5.
int gradeOf(const std::vector<int>& hitSides, bool cornerHit) {
    if (hitSides.empty()) return cornerHit ? 1 : 0;
    if (hitSides.size() == 1) return hitSides[0] == 2 ? 2 : hitSides[0] == 7 ? 5 : hitSides[0] - 1;
    // The pairs 2 and 7, and 4 and 5, add up to 9. Sides 2 and 4 give 6, but 4 and 5 give 7, as do
    // three or more sides.
    const bool opposite = hitSides[0] + hitSides.back() == 9;
    return hitSides.size() == 2 && !opposite ? 6 : 7;
}

}  // namespace

FitsTable ccdHousekeeping() {
    FitsTable table("HK_ZRP", {{"TIME", "1D", "s"},
                               {"QXO1_VT_A_CAL", "1D"},
                               {"QXO1_VT_B_CAL", "1D"},
                               {"QXO2_VT_C_CAL", "1D"},
                               {"QXO2_VT_D_CAL", "1D"}});
    table.key("INSTRUME", "ZRP").key("TSTART", 1000.0).key("TSTOP", 2000.0);
    // 21 rows at a constant 25, so every time between TSTART and TSTOP has a value at most 25 s
    // away.
    for (int time = 1000; time <= 2000; time += 50) table.row({time, 25, 25, 25, 25});
    return table;
}

// The two rows of a segment differ in EVEN_ODD and GAIN_OFFSET alone, so a difference between even
// and odd columns comes from the arguments.
FitsTable ccdEvenOdd(double even, double odd) {
    return segmentTable("VT_EVEN_ODD",
                        {{"ADCAVE", "1J"},
                         {"EVEN_ODD", "1J"},
                         {"VT_GAIN_NORM", "1D"},
                         {"VT_GAIN_INDEX", "1D"},
                         {"VT_GAIN_OFFSET", "1D"},
                         {"GAIN_OFFSET", "1D"},
                         {"GAIN_LINR", "1D"},
                         {"GAIN_QUAD", "1D"}},
                        {{10, 0, -2, 1, 5, even, 1, 0}, {10, 1, -2, 1, 5, odd, 1, 0}})
        .key("VT_MIN", 0.0)
        .key("VT_MAX", 50.0)
        .key("VT_REF", 20.0);
}

// Everything but NORM_H is 0.
FitsTable ccdChargeTrail() {
    return segmentTable("CHARGE_TRAIL",
                        {{"NORM_H", "1D"},
                         {"NORM_V", "1D"},
                         {"INDEX_H", "1D"},
                         {"INDEX_V", "1D"},
                         {"OFFSET_H", "1D"},
                         {"OFFSET_V", "1D"},
                         {"PH_CUT", "1D"},
                         {"ESLOPE", "1D"},
                         {"EOFFSET", "1D"}},
                        {{1e-5, 0, 0, 0, 0, 0, 0, 0, 0}});
}

FitsTable ccdTransferLoss() {
    std::vector<Column> columns;
    std::vector<Cell> cells;
    // Adds a column and its cell together, which keeps the two lists in step.
    const auto add = [&](const std::string& name, const std::string& format, Cell cell) {
        columns.push_back({name, format});
        cells.push_back(std::move(cell));
    };
    for (const std::string kind : {"F", "S", "A"}) {
        // Of the three kinds, S alone has a norm other than 0.
        add("PARA_" + kind + "_NORM", "320D", Numbers(320, kind == "S" ? 2e-5 : 0));
        add("PARA_" + kind + "_PROB", "320D", Numbers(320, 0));
        add("PARA_" + kind + "_SCALE", "320D", Numbers(320, 1));
        add("PARA_" + kind + "_INDEX", "320D", Numbers(320, 0.5));
    }
    add("GFACTOR", "4D", Numbers{1, 1, 1, 1});
    // The third of the four values is the one that isn't 0, and it is the same in all three
    // ranges.
    for (const char* range : {"AL0", "AM0", "AH0"})
        add(std::string("GOFFSET_") + range, "4D", Numbers{0, 0, 50, 0});
    for (const char* term : {"AL1", "AL2", "AL3", "AM1", "AM2", "AM3"})
        add(std::string("GOFFSET_") + term, "4D", Numbers(4, 0));
    add("GOFFSET_EBL", "1D", 500);
    add("GOFFSET_EBH", "1D", 1500);
    add("PH_CUT", "1D", 0);
    return segmentTable("CTI", columns, {cells});
}

FitsTable ccdAnomalies() {
    return FitsTable(
               "ANOMALY_REGION",
               {{"CCD_ID", "1J"}, {"ACTX", "1J"}, {"ANOMALY_MIN", "1J"}, {"ANOMALY_MAX", "1J"}})
        .row({0, 100, 100, 150});
}

FitsTable ccdSplitThreshold() {
    return segmentTable("SPLIT_TH", {{"SPTH_OFFSET", "1D"}, {"SPTH_LINR", "1D"}}, {{15, 0.01}});
}

FitsTable ccdGain() {
    // The ranges meet at their bounds: taken as offset plus linear term, 2 x 500 and 500 + 500 are
    // both 1000 at 500, and 500 + 1500 equals the constant 2000 at 1500.
    return segmentTable("GAIN",
                        {{"OFFSET_LOW", "1D"},
                         {"LINR_LOW", "1D"},
                         {"QUAD_LOW", "1D"},
                         {"OFFSET_MED", "1D"},
                         {"LINR_MED", "1D"},
                         {"QUAD_MED", "1D"},
                         {"OFFSET_HI", "1D"},
                         {"LINR_HI", "1D"},
                         {"QUAD_HI", "1D"},
                         {"BOUND_LM", "1D"},
                         {"BOUND_MH", "1D"}},
                        {{0, 2, 0, 500, 1, 0, 2000, 0, 0, 500, 1500}});
}

FitsTable ccdGrades() {
    FitsTable table("HIT_PATTERN", {{"GRADE", "1J"}, {"PATTERN", "9J"}});
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "ZRP");
    // Bit n stands for pixel n, and odd numbers have bit 0, the centre, set: 256 patterns. For
    // hits = 5, pixels 0 and 2 are hit, the pattern is 1, 2, 1 and then 2s, and the grade is 2.
    for (unsigned hits = 1; hits < 512; hits += 2) {  // the centre is always hit
        Numbers pattern;
        for (int pixel = 0; pixel < 9; ++pixel) pattern.push_back(hits >> pixel & 1 ? 1 : 2);
        std::vector<int> sides;
        for (const int side : {2, 4, 5, 7})
            if (pattern[side] == 1) sides.push_back(side);
        // A pixel is 1 when hit and 2 when not, so four corners without a hit add up to 8.
        const bool cornerHit = pattern[1] + pattern[3] + pattern[6] + pattern[8] < 8;
        table.row({gradeOf(sides, cornerHit), pattern});
    }
    return table;
}

// The order of tables within a file matters: where calibration depends on the data mode, WINDOW1
// reads the first table behind the primary HDU and WINDOW2 the second. Both are alike here, so
// results don't depend on the mode. The anomalies must stay behind the two CTI tables.
void writeCcdCalibration(const std::string& folder) {
    writeFits(folder + "/hk.fits", {ccdHousekeeping()});
    writeFits(folder + "/evenodd.fits", {ccdEvenOdd()});
    writeFits(folder + "/chargetrail.fits", {ccdChargeTrail(), ccdChargeTrail()});
    writeFits(folder + "/cti.fits", {ccdTransferLoss(), ccdTransferLoss(), ccdAnomalies()});
    writeFits(folder + "/spth.fits", {ccdSplitThreshold()});
    writeFits(folder + "/gain.fits", {ccdGain(), ccdGain()});
    writeFits(folder + "/grades.fits", {ccdGrades()});
}
