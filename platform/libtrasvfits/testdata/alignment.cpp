/*
 * Writes a rotation, given as a tilt and a turn, into a header as the nine ALIGNM keywords.
 */
#include "alignment.h"

#include <cmath>
#include <numbers>

FitsTable& addAlignment(FitsTable& header, double tilt, double turn) {
    constexpr double degree = std::numbers::pi / 180;
    const double c = std::cos(turn * degree), s = std::sin(turn * degree);
    const double cosTilt = std::cos(tilt * degree), sinTilt = std::sin(tilt * degree);
    // The turn's matrix times the tilt's, so the tilt acts first. A tilt of 90 degrees alone gives
    // the rows (0, 0, -1), (0, 1, 0) and (1, 0, 0).
    const double matrix[3][3] = {
        {c * cosTilt, s, -c * sinTilt}, {-s * cosTilt, c, s * sinTilt}, {sinTilt, 0, cosTilt}};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            header.key("ALIGNM" + std::to_string(row + 1) + std::to_string(column + 1),
                       matrix[row][column]);
    return header;
}

FitsTable alignmentHeader(double tilt, double turn) {
    FitsTable header;
    return addAlignment(header, tilt, turn).key("CCNM0001", "ALIGNMENT");
}
