/// The correction for charge lost at every transfer on the way to the read-out, the charge-transfer
/// inefficiency (CTI).
#pragma once

#include <array>
#include <vector>

#include "event.h"
#include "keywords.h"
#include "parameters.h"
#include "transfers.h"

namespace vendasklib {

using vecDbl = std::vector<double>;

/// A row for each CCD's segment and read node.
struct CTIData {
    double m_keyPHRef = 0;
    std::vector<int> m_ccdid, m_segment, m_readnode;

    // The laws of the losses (losses.h) in each column, 320 values by RAWX.
    std::vector<vecDbl> m_para_f_norm, m_para_f_prob, m_para_f_scale, m_para_f_index;
    std::vector<vecDbl> m_para_s_norm, m_para_s_prob, m_para_s_scale, m_para_s_index;
    std::vector<vecDbl> m_para_a_norm, m_para_a_prob, m_para_a_scale, m_para_a_index;

    // Four values by class of grade: a factor on the losses, and the coefficients of the
    // polynomials in PHA that are added to the centre at low, medium and high PHA.
    std::vector<vecDbl> m_gFactor;
    std::vector<vecDbl> m_gOffsetAL0, m_gOffsetAL1, m_gOffsetAL2, m_gOffsetAL3;
    std::vector<vecDbl> m_gOffsetAM0, m_gOffsetAM1, m_gOffsetAM2, m_gOffsetAM3;
    std::vector<vecDbl> m_gOffsetAH0;
    vecDbl m_gOffsetEBL, m_gOffsetEBH;  ///< highest low and highest medium PHA

    vecDbl m_phCut;  ///< lowest pulse height that the laws are used with

    void clear() { *this = {}; }
};

/// The record's row for a segment and read node; throws when there is none.
int searchCTI(const CTIData& cti, int ccdId, int segment, int readNode);

/// Where transfer is anomalous: a stretch of rows for each CCD and column, at ACTX - 1. m_actx is 0
/// for columns that the calibration doesn't list.
struct AnomRegData {
    using Columns = std::array<int, ccdColumns>;
    std::array<Columns, 4> m_actx{}, m_anomalyMin{}, m_anomalyMax{};
};

/// actx must lie on the CCD.
RowRange searchAnomReg(const AnomRegData& anomalies, int ccdId, int actx);

enum class CTIResult {
    corrected = 0,
    nullRow = 1,  ///< the header doesn't say whether charge was injected
    badEvent = 2  ///< a pixel lies outside its segment
};

/// Restores what the pixels above 0 lost.
CTIResult correctCTI(Phas& phas, const Event& event, const Params& par, const Keywords& keywords,
                     const CTIData& cti, const AnomRegData& anomalies);

}  // namespace vendasklib
