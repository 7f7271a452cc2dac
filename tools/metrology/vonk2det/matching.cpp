/*
 * Pairs the next rows of the two cameras by time and carries their positions, qualities and a
 * common time into an output row. pairRows reports which rows it used, so that the caller can keep
 * the other for a later pass. Jumps then needs the filled positions and remembers the last valid
 * ones from row to row.
 */
#include "matching.h"

#include <cmath>

namespace vonk2det {

namespace {

// Truncates as the later cast does, so 32767.4 is refused because it would turn into the null
// value. NaN fails the comparisons.
bool fitsColumn(double position) {
    const double whole = std::trunc(position);
    return whole >= std::numeric_limits<int>::min() && whole <= std::numeric_limits<int>::max() &&
           whole != nullInteger;
}

void copyUnitData(const UnitDataRow& camera, int64_t& x, int64_t& y, int64_t& quality) {
    quality = camera.QUALITY;
    // The quality is kept even without a position; the coordinates then stay null.
    if (!givesPosition(camera)) return;
    x = static_cast<int64_t>(camera.X);
    y = static_cast<int64_t>(camera.Y);
}

// Times 10.0000 and 10.0004 give 10.0002 if both cameras have positions; otherwise the camera with
// a position decides, and VONK1 if neither has one.
double commonTime(const UnitDataRow& vonk1, const UnitDataRow& vonk2) {
    if (!givesPosition(vonk2)) return vonk1.TIME;
    return givesPosition(vonk1) ? 0.5 * (vonk1.TIME + vonk2.TIME) : vonk2.TIME;
}

/// Replaces previous by a position that isn't null.
int64_t jump(int64_t position, int64_t& previous) {
    if (position == nullInteger) return nullInteger;
    // Nulls are bridged: positions 5, null, 8 give steps 0, null, 3.
    const int64_t step = previous == nullInteger ? 0 : position - previous;
    previous = position;
    return static_cast<int32_t>(step);  // the column's width
}

}  // namespace

bool givesPosition(const UnitDataRow& camera) {
    constexpr int none = qormission::vonkio::noPosition;
    return camera.X_RAW != none && camera.Y_RAW != none && fitsColumn(camera.X) &&
           fitsColumn(camera.Y);
}

Used pairRows(const UnitDataRow* vonk1, const UnitDataRow* vonk2, VONKOffsetsDataRow& row) {
    // At 10.000 and 10.002 the later row is dropped here and reported as unused.
    if (vonk1 && vonk2 && std::abs(vonk1->TIME - vonk2->TIME) > timeTolerance)
        (vonk1->TIME < vonk2->TIME ? vonk2 : vonk1) = nullptr;
    if (vonk1) copyUnitData(*vonk1, row.X1, row.Y1, row.QUALITY1);
    if (vonk2) copyUnitData(*vonk2, row.X2, row.Y2, row.QUALITY2);
    row.TIME = vonk1 && vonk2 ? commonTime(*vonk1, *vonk2) : (vonk1 ? vonk1 : vonk2)->TIME;
    return {vonk1 != nullptr, vonk2 != nullptr};
}

void Jumps::fill(VONKOffsetsDataRow& row) {
    row.JUMPX1 = jump(row.X1, x1_);
    row.JUMPY1 = jump(row.Y1, y1_);
    row.JUMPX2 = jump(row.X2, x2_);
    row.JUMPY2 = jump(row.Y2, y2_);
}

}  // namespace vonk2det
