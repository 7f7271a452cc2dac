#pragma once

namespace vendasklib {

/// What the event file's header says about the read-out and about the columns' legal values. The
/// lists of eight hold a value for each CCD's two segments, at 2 * CCD_ID + SEGMENT.
struct Keywords {
    int m_huclegth[8] = {}, m_vucheght[8] = {}, m_imgheght[8] = {};
    int m_actvnode[8] = {};         ///< the active read node
    int m_eventThresholds[8] = {};  ///< lowest pulse height of the centre
    int m_winSt = 0, m_winSize = 0;
    /// Charge injection: off (0) or on (1), and which rows are injected.
    int m_ciStatus = 0, m_ciPeriod = 0, m_ciOffset = 0, m_ciFirst = 0;

    long long m_nullCcdid = 0, m_nullSegment = 0, m_nullReadnode = 0, m_nullRawx = 0,
              m_nullActy = 0, m_nullAdcave = 0;
    double m_nullStartcol = 0;  ///< NaN for a column of reals
    long long m_minCcdid = 0, m_maxCcdid = 0;
    long long m_minRawx = 0, m_maxRawx = 0;
    long long m_minActy = 0, m_maxActy = 0;
    long long m_minSegment = 0, m_maxSegment = 0;
    long long m_minReadnode = 0, m_maxReadnode = 0;
};

}  // namespace vendasklib
