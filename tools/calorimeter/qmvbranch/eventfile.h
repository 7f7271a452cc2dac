#pragma once

#include <optional>

#include "parameters.h"
#include "qorfits.h"
#include "qorqmv.h"

namespace branchlib {

/// A row of the input's EVENTS table, and what its header says.
struct infileData {
    double m_time = 0;
    char m_timeNull = 0;
    // Real events
    int m_pixel = 0, m_itype = 0, m_elLostCnt = 0;
    char m_pixelNull = 0, m_elLostCntNull = 0;
    char m_quickDouble = 0, m_slopeDiffer = 0;
    double m_riseTime = 0, m_derivMax = 0;
    char m_status[qorqmv::statusBits] = {};
    // Simulated events
    long long m_x = 0, m_y = 0, m_pi = 0;
    int m_pileup = 0;                            ///< 0 in files that don't tell it
    double m_paNom = 0, m_refX = 0, m_refY = 0;  ///< roll angle, place of the optical axis

    long long m_nrows = 0;
    double m_exposure = 0;
    std::optional<qorfits::Router> m_router;
};

/// Refuses tables of other missions and instruments.
void checkInstrument(qorfits::FilePtr table);

/// Opens par.infile at its events and binds their columns to the row.
void open_evtfile(const Par& par, qorfits::FilePtr& events, infileData& input);

}  // namespace branchlib
