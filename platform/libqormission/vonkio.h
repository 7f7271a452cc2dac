/// The streams of the metrology cameras: where each sees its laser spot.
#pragma once

#include "qorfits.h"
#include "qormission.h"

#pragma GCC visibility push(default)
namespace qormission::vonkio {

/// Stands in X_RAW and Y_RAW for a missing position; it is the columns' null value.
inline constexpr int noPosition = 32767;

/// A row of one camera, each member named after its column.
struct UnitDataRow {
    double TIME = 0;  ///< s; NaN is null
    int X_RAW = noPosition, Y_RAW = noPosition;
    double X = 0, Y = 0;                          ///< pixels
    int QUALITY = 0;                              ///< 0 is good
    char PROC_STATUS[procstatus::bitCount] = {};  ///< one byte a bit

    /// Binds the members to the file's current table; mode is a qorfits::RWModeEnum. The caller
    /// deletes the result, before this row goes.
    qorfits::Router* connectColumns(qorfits::FilePtr& file, int mode);
};

}  // namespace qormission::vonkio
#pragma GCC visibility pop
