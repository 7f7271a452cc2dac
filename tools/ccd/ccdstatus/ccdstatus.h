/// The quality flags of CCD events, which every CCD tool reads and adds to in the STATUS column.
#pragma once

namespace ccdstatus {

/// The flags by the numbers that messages, parameters and file headers give them. Rows trail or
/// precede a charge-injection row at higher or lower ACTY.
enum Flag {
    selectedBadStatus = 1,  ///< the pixel has a flag that the user declared bad
    calibrationSource,

    outOfCcd,
    outOfWindow,
    outOfArea,  ///< outside the areas selected on board

    chargeInjectionRow,
    badPixel,
    badColumn,
    hotPixel,
    flickeringPixel,

    ccdBoundary,
    windowBoundary,
    segmentBoundary,
    areaBoundary,
    badSurroundingPixel,  ///< one of the eight pixels around is bad

    chargeInjectionTrailing,
    chargeInjectionPreceding,
    restOfBadColumn,  ///< the pixels of the column below and above its bad part
    nearBadPixel,     ///< near a bad or hot pixel or a bad column
    nearFlickeringPixel,
    nearRestOfBadColumn,
    nearOuterBoundary,  ///< near the edge of the CCD or of the window
    nearSegmentBoundary,

    outerRingMissing,   ///< the 3x3 pulse heights are there, the ring around them isn't
    innerBlockMissing,  ///< the 3x3 pulse heights are missing

    belowEventThreshold,
    videoTemperatureOutOfRange,
    videoTemperatureMissing,  ///< no housekeeping value close to the event's time
    negativeCorrection,
    nullCorrection,

    firstTrailingRow,
    firstPrecedingRow,
    secondTrailingRow,
    secondPrecedingRow,
    thirdTrailingRow,
    thirdPrecedingRow,

    flagCount = 48  ///< width of the column; flags 37 to 48 are reserved
};

/// One event's flags, as the row router carries a bit column: one byte a flag, 0 or 1.
struct CcdStatusFlags {
    char bits[flagCount] = {};

    bool has(Flag flag) const { return bits[flag - 1] != 0; }
    void set(Flag flag) { bits[flag - 1] = 1; }
};

}  // namespace ccdstatus
