/// The table of offsets that correct the positions of an imager unit, and the camera quantities
/// that they come from.
#pragma once

#include <cstdint>
#include <limits>

#include "qorfits.h"

namespace vonk2det {

inline constexpr int nullInteger = 32767;
inline constexpr double nullReal = std::numeric_limits<double>::quiet_NaN();

enum BadUnits { vonk1Null = 1, vonk2Null = 2 };
enum CalcQuality { noTwist = 1, fixedTwist = 2, noCalculation = 4 };

/// One row, each member named after its column; new ones are null.
struct VONKOffsetsDataRow {
    double TIME = nullReal;
    double DELTARAWX = nullReal, DELTARAWY = nullReal;
    double COSANGLE = nullReal, SINANGLE = nullReal;
    int64_t X1 = nullInteger, Y1 = nullInteger, X2 = nullInteger, Y2 = nullInteger;
    int64_t JUMPX1 = nullInteger, JUMPY1 = nullInteger;
    int64_t JUMPX2 = nullInteger, JUMPY2 = nullInteger;
    int64_t QUALITY1 = nullInteger, QUALITY2 = nullInteger;
    double XDISTANCE = nullReal, YDISTANCE = nullReal;
    double DELTASATX = nullReal, DELTASATY = nullReal;
    int64_t BAD_UNITS = 0;     ///< bits of BadUnits
    int64_t CALC_QUALITY = 0;  ///< bits of CalcQuality
};

/// Adds the columns to an empty table.
void defineOutputColumns(qorfits::FilePtr output);
void connectOffsetsRow(VONKOffsetsDataRow& row, qorfits::Router& router, int mode);
/// Explains the bits in the header.
void writeLegends(qorfits::FilePtr output);

}  // namespace vonk2det
