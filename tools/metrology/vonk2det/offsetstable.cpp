/*
 * Describes the output table in one list that ties each column's name, type, text and unit to a
 * member of the row. Both the creation of the columns and the connection of a row to them walk
 * through this list, so the two can't drift apart. The table must have its columns before a row is
 * connected for writing.
 */
#include "offsetstable.h"

#include <variant>

#include "outputcolumns/outputcolumns.h"

using outputcolumns::addColumn;
using outputcolumns::OutputColumn;

namespace vonk2det {

namespace {

using Row = VONKOffsetsDataRow;

// One column of the table, with a pointer to the member that holds its value.
struct OffsetsColumn {
    const char* name;
    std::variant<double Row::*, int64_t Row::*> member;
    const char* description;
    const char* unit = "";

    // Index 0 is the variant's first alternative, double; changing the order of the alternatives
    // would swap the column types.
    bool isReal() const { return member.index() == 0; }
};

// The order here is the order in which the columns are added. A new member of the row reaches the
// file only through a line in this list, and its type picks the column's type by itself.
const OffsetsColumn columns[] = {
    {"TIME", &Row::TIME, "Seconds from 01 Jan 2014 00:00:00", "s"},
    {"DELTARAWX", &Row::DELTARAWX, "X Offset to correct JVD RAW data", "px"},
    {"DELTARAWY", &Row::DELTARAWY, "Y Offset to correct JVD RAW data", "px"},
    {"COSANGLE", &Row::COSANGLE, "Cosine rot ang to correct JVd RAW data"},
    {"SINANGLE", &Row::SINANGLE, "Sine rot angle to correct JVd RAW data"},
    {"X1", &Row::X1, "X direction motion in VONK1 system"},
    {"Y1", &Row::Y1, "Y direction motion in VONK1 system"},
    {"X2", &Row::X2, "X direction motion in VONK2 system"},
    {"Y2", &Row::Y2, "Y direction motion in VONK2 system"},
    {"JUMPX1", &Row::JUMPX1, "Diff between successive values of X1"},
    {"JUMPY1", &Row::JUMPY1, "Diff between successive values of Y1"},
    {"JUMPX2", &Row::JUMPX2, "Diff between successive values of X2"},
    {"JUMPY2", &Row::JUMPY2, "Diff between successive values of Y2"},
    {"QUALITY1", &Row::QUALITY1, "Quality from telemetry for VONK1"},
    {"QUALITY2", &Row::QUALITY2, "Quality from telemetry for VONK2"},
    {"XDISTANCE", &Row::XDISTANCE, "X distance between VONK units (X2-X1)", "mm"},
    {"YDISTANCE", &Row::YDISTANCE, "Y distance between VONK units (Y2-Y1)", "mm"},
    {"DELTASATX", &Row::DELTASATX, "X Offset in SAT coordinate system", "mm"},
    {"DELTASATY", &Row::DELTASATY, "Y Offset in SAT coordinate system", "mm"},
    {"BAD_UNITS", &Row::BAD_UNITS, "Which VONK unit has bad data for row"},
    {"CALC_QUALITY", &Row::CALC_QUALITY, "Calculation quality bit flags"},
};

}  // namespace

void defineOutputColumns(qorfits::FilePtr output) {
    for (const OffsetsColumn& column : columns) {
        // 1D is a double and 1J a 32-bit integer in FITS, so the int64_t members have to stay
        // within 32 bits; fitsColumn and the cast in jump see to that for positions and steps.
        OutputColumn added{column.name, column.isReal() ? "1D" : "1J", column.description,
                           column.unit};
        // Integers need a declared null value, the same one that new rows start with. Real columns
        // go without, as their nulls are NaN.
        if (!column.isReal()) added.null = nullInteger;
        addColumn(output, added);
    }
}

// Members are handed over one by one from this very row object. OffsetsWriter connects once and
// then refills the same row, so the row must live as long as the router uses it.
void connectOffsetsRow(Row& row, qorfits::Router& router, int mode) {
    for (const OffsetsColumn& column : columns)
        std::visit([&](auto member) { router.connectScalar(mode, column.name, row.*member); },
                   column.member);
}

// These texts repeat the values of BadUnits and CalcQuality by hand and must change with them.
// Bits add up: a row without any camera has BAD_UNITS 0x3 and CALC_QUALITY 0x1 + 0x4 = 0x5.
void writeLegends(qorfits::FilePtr output) {
    qorfits::writeKeyComment(output,
                             "BAD_UNITS Bit Flags: \n"
                             "  0x0 = Non-null data from both VONK1 and VONK2\n"
                             "  0x1 = Null data from VONK1\n"
                             "  0x2 = Null data from VONK2\n");
    qorfits::writeKeyComment(output,
                             "CALC_QUALITY Bit Flags: \n"
                             "  0x0 = Successful calculation of offsets and twist angle\n"
                             "  0x1 = Twist angle not calculated\n"
                             "  0x2 = Tiny twist angle fixed to cos(twist) = +-1, sin(twist) = 0\n"
                             "  0x4 = No calculation of offsets and twist angle");
}

}  // namespace vonk2det
