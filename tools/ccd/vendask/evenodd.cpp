/*
 * Evens out the gains of neighbouring columns with a quadratic in the pulse height. An event needs
 * up to three sets of coefficients: for the centre's column, for the columns beside it, which have
 * the other parity, and at a segment boundary for the column across. findGains() collects them, a
 * good video temperature then adjusts their factors, and at the end each pixel above 0 goes
 * through the set of its column. Without a good temperature the factors stay 1 and a flag records
 * the reason.
 */
#include "evenodd.h"

#include <cmath>

#include "debugvalues.h"
#include "libqorlog_1.0/report.h"
#include "missingcalibration.h"

namespace vendasklib {
namespace {

/// How the pixels of one column are corrected.
struct ColumnGain {
    double vtGainNorm = 0, vtGainIndex = 0, vtGainOffset = 0;
    double gainOffset = 0, gainLinr = 0, gainQuad = 0;
    double factor = 1;  ///< by which the temperature changes the gain

    // With a factor of 0.99, an offset of 20, a linear gain of 1 and no quadratic term, 990 is
    // scaled to 1000 and becomes 1020.
    double correct(double ph) const {
        const double scaled = ph / factor;
        return gainOffset + gainLinr * scaled + gainQuad * (scaled * scaled);
    }
};

struct EventGains {
    ColumnGain own;    ///< of the centre's column
    ColumnGain side;   ///< of the columns beside it
    ColumnGain other;  ///< of one that lies across the segment boundary
};

std::string columnsOfChip(int ccdId, int segment, int readNode, int adcAve, int evenOdd) {
    return partOfChip(ccdId, segment, readNode) +
           text::formatted(", ADCAVE %d, EVEN_ODD %d", adcAve, evenOdd);
}

ColumnGain findEvenOddRow(const EvenOddData& data, const Event& event, int segment, int readNode,
                          int evenOdd) {
    // The first matching row counts, and ADCAVE has to match exactly.
    for (size_t row = 0; row < data.m_ccdid.size(); ++row)
        if (data.m_ccdid[row] == event.ccdId && data.m_segment[row] == segment &&
            data.m_readnode[row] == readNode && data.m_adcAve[row] == event.adcAve &&
            data.m_evenOdd[row] == evenOdd)
            return {data.m_vtGainNorm[row], data.m_vtGainIndex[row], data.m_vtGainOffset[row],
                    data.m_gainOffset[row], data.m_gainLinr[row],    data.m_gainQuad[row]};
    warnOfMissingRow("Even/odd", columnsOfChip, event.ccdId, segment, readNode, event.adcAve,
                     evenOdd);
    // All coefficients are 0 here, so correct() turns any pulse height of that column into 0.
    return {};
}

double temperatureFactor(const ColumnGain& gain, double vt, const EvenOddData& data) {
    const auto change = [&](double temperature) {
        return gain.vtGainNorm * std::pow(temperature - gain.vtGainOffset, gain.vtGainIndex) /
               data.m_keyPHRefEvenOdd;
    };
    // At the reference temperature the two changes cancel and the factor is 1. With norm -2, index
    // 1, offset 0, a pulse height reference of 1000 and a temperature reference of 20, a
    // temperature of 25 gives 1 - 0.05 + 0.04 = 0.99.
    return 1 + change(vt) - change(data.m_keyVtRef);
}

EventGains findGains(const EvenOddData& data, const Event& event, const Keywords& keywords) {
    const auto find = [&](int segment, int readNode, int evenOdd) {
        return findEvenOddRow(data, event, segment, readNode, evenOdd);
    };
    // For RAWX 99 the centre takes the odd row, 99 % 2 = 1, and the neighbouring columns the even
    // one.
    EventGains gains{find(event.segment, event.readNode, event.rawx % 2),
                     find(event.segment, event.readNode, (event.rawx + 1) % 2),
                     {}};
    if (event.atSegmentBoundary()) {
        const int segment = event.segmentAcrossBoundary();
        const int readNode = keywords.m_actvnode[2 * event.ccdId + segment];
        // For a column across the boundary the read node's number stands in both places.
        gains.other = find(segment, readNode, readNode);
    }
    return gains;
}

void applyTemperature(EventGains& gains, double vt, const EvenOddData& data) {
    for (ColumnGain* gain : {&gains.own, &gains.side}) {
        const double factor = temperatureFactor(*gain, vt, data);
        // A factor outside 0 to 1 is discarded: 1.02 becomes 1, 0.99 stays.
        gain->factor = factor < 0 || factor > 1 ? 1 : factor;
    }
    gains.other.factor = temperatureFactor(gains.other, vt, data);
}

void logGains(const EventGains& gains, double vt, const EvenOddData& data) {
    const auto& [own, side, other] = gains;
    logDebugValues({{"eodat.m_keyVtMin in even odd Correction = ", data.m_keyVtMin},
                    {"eodat.m_keyVtMax in even odd Correction = ", data.m_keyVtMax},
                    {"vtGainNorm = ", own.vtGainNorm},
                    {"vt = ", vt},
                    {"vtGainOffset = ", own.vtGainOffset},
                    {"vtGainIndex = ", own.vtGainIndex},
                    {"eodat.m_keyPHRefEvenOdd = ", data.m_keyPHRefEvenOdd},
                    {"vtGainNormSide = ", side.vtGainNorm},
                    {"eodat.m_keyVtRef = ", data.m_keyVtRef},
                    {"vtGainOffsetSide = ", side.vtGainOffset},
                    {"vtGainIndexSide = ", side.vtGainIndex},
                    {"gfact = ", own.factor},
                    {"gainOffset = ", own.gainOffset},
                    {"gainLinr = ", own.gainLinr},
                    {"gainQuad = ", own.gainQuad},
                    {"gfactSide = ", side.factor},
                    {"gainOffsetSide =", side.gainOffset},
                    {"gainLinrSide = ", side.gainLinr},
                    {"gainQuadSide = ", side.gainQuad}});
}

}  // namespace

void correctEvenOdd(Phas& phas, const Event& event, const VideoTemperature& temperature,
                    const Keywords& keywords, const EvenOddData& calibration,
                    ccdstatus::CcdStatusFlags& flags) {
    EventGains gains = findGains(calibration, event, keywords);
    if (temperature.status == VTStatus::good)
        applyTemperature(gains, temperature.vt, calibration);
    else
        flags.set(temperature.status == VTStatus::outOfRange ? ccdstatus::videoTemperatureOutOfRange
                                                             : ccdstatus::videoTemperatureMissing);
    if (qorlog::get_debug()) logGains(gains, temperature.vt, calibration);

    // At the boundary one neighbouring column lies on the other segment: which, the read node says.
    const bool lowerAcross = event.atSegmentBoundary() && event.readNode != 0;
    // Read node 0 puts pixels 3, 5 and 8 across the boundary, read node 1 pixels 1, 4 and 6.
    const bool upperAcross = event.atSegmentBoundary() && event.readNode != 1;
    const ColumnGain& lower = lowerAcross ? gains.other : gains.side;
    const ColumnGain& upper = upperAcross ? gains.other : gains.side;
    // Follows the pixel order of phas: 0, 2 and 7 are in the centre's column, 1, 4 and 6 in the
    // one with the lower RAWX, 3, 5 and 8 in the one with the higher.
    const ColumnGain* columns[] = {&gains.own, &lower, &gains.own, &upper, &lower,
                                   &upper,     &lower, &gains.own, &upper};
    // Pixels at or below 0 are left out, as the gain's offset would otherwise turn an empty pixel
    // into signal.
    for (size_t i = 0; i < phas.size(); ++i)
        if (phas[i] > 0) phas[i] = columns[i]->correct(phas[i]);
}

}  // namespace vendasklib
