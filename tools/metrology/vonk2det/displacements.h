#pragma once

#include "geometry.h"
#include "offsetstable.h"

namespace vonk2det {

/// The telescope definitions, as far as a row's offsets depend on them.
struct Bench {
    qormission::teldef::VONKTelDef vonk1, vonk2;
    qormission::teldef::JVDTelDef jvd;
    VONKJVDGeometry geometry;
    bool raw_start = true;        ///< offsets for RAW, not FOC
    Vector raw_scale, foc_scale;  ///< mm in a pixel
};

/// Turns the row's camera positions X1 to Y2 into the detector's shift and twist and into the
/// correction of its pixels. last is the twist of the last row that had both cameras; a row with
/// one camera takes it from there. Without any camera the row keeps its nulls.
void calcVONKDisplacements(VONKOffsetsDataRow& row, Turn& last, const Bench& bench);

}  // namespace vonk2det
