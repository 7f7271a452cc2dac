/// Which rows of the two camera streams make an output row.
#pragma once

#include "libqormission/vonkio.h"
#include "offsetstable.h"

namespace vonk2det {

using qormission::vonkio::UnitDataRow;

/// Times that differ by no more count as equal; s.
inline constexpr double timeTolerance = 0.001;

/// False also for positions that no whole number can hold.
bool givesPosition(const UnitDataRow& camera);

struct Used {
    bool vonk1 = false, vonk2 = false;
};

/// Fills time, positions and qualities of a new output row from the cameras' next rows, or from the
/// earlier one alone if their times differ. A stream that has ended gives null; one must be there.
Used pairRows(const UnitDataRow* vonk1, const UnitDataRow* vonk2, VONKOffsetsDataRow& row);

/// Tells the steps between successive positions of each camera.
class Jumps {
public:
    void fill(VONKOffsetsDataRow& row);

private:
    int64_t x1_ = nullInteger, y1_ = nullInteger, x2_ = nullInteger, y2_ = nullInteger;
};

}  // namespace vonk2det
