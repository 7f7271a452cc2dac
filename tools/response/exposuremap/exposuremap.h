/// The tables of an exposure map, as they are written and read:
///
///     OFFAXISHIST     a row for each off-axis bin that the target was in
///     GTIEXPnnn       when that was, for row nnn
///     PARTIALEXPnnn   the pixels that weren't exposed all of that time; none for the strip imager
///
/// Efficiency maps lack the tables for each row. Failures are std::runtime_error.
#pragma once

#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "keywordcheck/keywordcheck.h"
#include "qorfits.h"

namespace exposuremap {

/// Where the target was as seen from the telescope's axis, on average.
struct OffAxisPlace {
    double theta = 0, azimuth = 0;  ///< arcmin, degrees
    double fraction = 0;            ///< of the time
};

/// A row of OFFAXISHIST.
struct OffAxisBin {
    OffAxisPlace place;
    double thetaLow = 0, thetaHigh = 0;      ///< arcmin
    double azimuthLow = 0, azimuthHigh = 0;  ///< degrees
    double seconds = 0;
    // Mean pointing, degrees
    double ra = 0, dec = 0, roll = 0;
    double axisRa = 0, axisDec = 0;  ///< of the telescope's axis
};

/// A pixel that was exposed for a share of its bin's time.
struct PartialPixel {
    int x = 0, y = 0;  ///< DET, from 1
    double fraction = 0;
};

// Off-axis bins count from 0 in these names.
std::string intervalsName(std::size_t bin);
std::string partialPixelsName(std::size_t bin);

// Each fills the current table, which has no columns yet.
void writeBins(qorfits::FilePtr table, const std::vector<OffAxisBin>& bins);
void writeIntervals(qorfits::FilePtr table, const std::vector<intervals::Interval>& list);
void writePartialPixels(qorfits::FilePtr table, const std::vector<PartialPixel>& pixels);

// These go to their table.

/// To the table that tells from which date the map's times count: OFFAXISHIST, or its good times.
/// Other maps stay where they are.
void moveToDate(qorfits::FilePtr map);
/// From when the times of the map count; an instrument map has none.
keywordcheck::Epoch readEpoch(qorfits::FilePtr map);
/// The rows of OFFAXISHIST; none in a map without it.
std::vector<OffAxisPlace> readPlaces(qorfits::FilePtr map);
/// The fractions of the places alone.
std::vector<double> readFractions(qorfits::FilePtr map);
/// Where the satellite pointed on average, degrees.
struct Pointing {
    double ra = 0, dec = 0, roll = 0;
};
/// The mean pointing in each off-axis bin; none in a map that doesn't tell.
std::vector<Pointing> readPointings(qorfits::FilePtr map);
/// Throws where an interval is none.
std::vector<intervals::Interval> readIntervals(qorfits::FilePtr map, std::size_t bin);
/// None in a map without the table. Throws for a pixel beside the detector or without a fraction.
std::vector<PartialPixel> readPartialPixels(qorfits::FilePtr map, std::size_t bin,
                                            std::size_t detectorWidth, std::size_t detectorHeight);

}  // namespace exposuremap
