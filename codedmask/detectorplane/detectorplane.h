/// The layout of the coded-mask telescope's detector plane. Its image holds one pixel a detector,
/// row after row, and gaps between the modules of 16 by 8 detectors.
#pragma once

namespace detectorplane {

inline constexpr int columns = 286, rows = 173;
inline constexpr int detectors = 256 * 128;

constexpr bool isGapColumn(int column) { return column % 18 >= 16; }
constexpr bool isGapRow(int row) { return row % 11 >= 8; }
constexpr bool isGap(int column, int row) { return isGapColumn(column) || isGapRow(row); }

}  // namespace detectorplane
