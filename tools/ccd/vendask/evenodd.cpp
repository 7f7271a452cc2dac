#include "evenodd.h"

#include <cmath>

#include "debugvalues.h"
#include "report.h"

namespace vendasklib {
namespace {

/// How the pixels of one column are corrected.
struct ColumnGain {
    double vtGainNorm = 0, vtGainIndex = 0, vtGainOffset = 0;
    double gainOffset = 0, gainLinr = 0, gainQuad = 0;
    double factor = 1;  ///< by which the temperature changes the gain

    double correct(double ph) const {
        const double scaled = ph / factor;
        return gainOffset + gainLinr * scaled + gainQuad * (scaled * scaled);
    }
};

ColumnGain findEvenOddRow(const EvenOddData& data, const Event& event, int segment, int readNode,
                          int evenOdd) {
    for (size_t row = 0; row < data.m_ccdid.size(); ++row)
        if (data.m_ccdid[row] == event.ccdId && data.m_segment[row] == segment &&
            data.m_readnode[row] == readNode && data.m_adcAve[row] == event.adcAve &&
            data.m_evenOdd[row] == evenOdd)
            return {data.m_vtGainNorm[row], data.m_vtGainIndex[row], data.m_vtGainOffset[row],
                    data.m_gainOffset[row], data.m_gainLinr[row],    data.m_gainQuad[row]};
    return {};
}

double temperatureFactor(const ColumnGain& gain, double vt, const EvenOddData& data) {
    const auto change = [&](double temperature) {
        return gain.vtGainNorm * std::pow(temperature - gain.vtGainOffset, gain.vtGainIndex) /
               data.m_keyPHRefEvenOdd;
    };
    return 1 + change(vt) - change(data.m_keyVtRef);
}

double oneIfOutside0To1(double factor) { return factor < 0 || factor > 1 ? 1 : factor; }

void logGains(const ColumnGain& own, const ColumnGain& side, double vt, const EvenOddData& data) {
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
    const auto find = [&](int segment, int readNode, int evenOdd) {
        return findEvenOddRow(calibration, event, segment, readNode, evenOdd);
    };
    ColumnGain own = find(event.segment, event.readNode, event.rawx % 2);
    ColumnGain side = find(event.segment, event.readNode, (event.rawx + 1) % 2);
    ColumnGain other;
    if (event.atSegmentBoundary()) {
        const int segment = event.segmentAcrossBoundary();
        const int readNode = keywords.m_actvnode[2 * event.ccdId + segment];
        // For a column across the boundary the read node's number stands in both places.
        other = find(segment, readNode, readNode);
    }

    if (temperature.status == VTStatus::good) {
        own.factor = oneIfOutside0To1(temperatureFactor(own, temperature.vt, calibration));
        side.factor = oneIfOutside0To1(temperatureFactor(side, temperature.vt, calibration));
        if (event.atSegmentBoundary())
            other.factor = temperatureFactor(other, temperature.vt, calibration);
    } else {
        flags.set(temperature.status == VTStatus::outOfRange ? ccdstatus::videoTemperatureOutOfRange
                                                             : ccdstatus::videoTemperatureMissing);
    }
    if (qorlog::get_debug()) logGains(own, side, temperature.vt, calibration);

    // At the boundary one neighbouring column lies on the other segment: which, the read node says.
    const bool lowerAcross = event.atSegmentBoundary() && event.readNode != 0;
    const bool upperAcross = event.atSegmentBoundary() && event.readNode != 1;
    const ColumnGain& lower = lowerAcross ? other : side;
    const ColumnGain& upper = upperAcross ? other : side;
    const ColumnGain* gains[] = {&own, &lower, &own, &upper, &lower, &upper, &lower, &own, &upper};
    for (size_t i = 0; i < phas.size(); ++i)
        if (phas[i] > 0) phas[i] = gains[i]->correct(phas[i]);
}

}  // namespace vendasklib
