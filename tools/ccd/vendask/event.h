/// What the correction steps know of one event.
#pragma once

#include <array>

namespace vendasklib {

/// Columns 1 to 320 of a CCD are its segment 0, the others segment 1.
inline constexpr int segmentColumns = 320, ccdColumns = 640, ccdRows = 640;

/// Pulse heights of the 3x3 pixels around an event. Element 0 is the centre; RAWX grows to the
/// right, ACTY downwards:
///     1 2 3
///     4 0 5
///     6 7 8
using Phas = std::array<double, 9>;

struct Event {
    double time = 0;
    int ccdId = 0, segment = 0, readNode = 0;
    int rawx = 0, actx = 0, acty = 0;  ///< of the centre pixel
    int adcAve = 0;
    int grade = 0;   ///< as read, whatever this run makes of it
    double pha = 0;  ///< likewise

    /// Place of the CCD's segment in the lists of eight that headers hold.
    int segmentIndex() const { return 2 * ccdId + segment; }
    /// In the last column of segment 0 or the first of segment 1.
    bool atSegmentBoundary() const { return actx == segmentColumns || actx == segmentColumns + 1; }
    int segmentAcrossBoundary() const { return actx == segmentColumns ? 1 : 0; }
};

/// The first row of a calibration record for a CCD's segment and read node; -1 when it has none.
template <typename Record>
int findRow(const Record& record, int ccdId, int segment, int readNode) {
    const int rows = static_cast<int>(record.m_ccdid.size());
    for (int row = 0; row < rows; ++row)
        if (record.m_ccdid[row] == ccdId && record.m_segment[row] == segment &&
            record.m_readnode[row] == readNode)
            return row;
    return -1;
}

}  // namespace vendasklib
