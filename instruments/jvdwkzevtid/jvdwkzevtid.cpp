/*
 * Turns one occurrence, energy, mode name or layer number into a code, without keeping state.
 * getOccurrenceMode reads a row whose flags and signal count must already be filled, while the
 * layer predicates rest on WKZLayerType.
 */
#include "jvdwkzevtid.h"

#include <algorithm>
#include <stdexcept>

int jvdwkzevtid::getOccurrenceMode(const std::string&, const SFFRowData& row, int fullReadout,
                                   bool*) {
    const auto anySet = [](const Bits& flags) {
        return std::ranges::any_of(flags, [](char flag) { return flag != 0; });
    };
    if (anySet(row.m_flag_calmode)) return calibrationMode;
    if (!anySet(row.m_flag_trigpat)) return pseudo;
    // Must precede the comparison: with a fullReadout of 0 even a row without signals would count
    // as readAll.
    if (fullReadout <= 0) return notSure;
    return row.signalCount() >= fullReadout ? readAll : ordinary;
}

void jvdwkzevtid::convertEPIToPI(const std::string& family, double energy, int& pi, char& null) {
    constexpr int channels = 2048;
    const double channel = energy * (family == "WKZ" ? 2 : 10);
    // Negated so that NaN, which fails both comparisons, becomes null; the cast then sees only 0
    // to 2047.
    null = !(channel >= 0 && channel < channels);
    pi = null ? -999 : static_cast<int>(channel);
}

std::string jvdwkzevtid::getColumnFormat(int count, const std::string& type) {
    return std::to_string(count) + type;
}

std::string jvdwkzevtid::dataModeSuffix(const std::string& dataMode) {
    const std::size_t underscore = dataMode.rfind('_');
    if (underscore == std::string::npos)
        throw std::runtime_error(
            "expecting underscore character in input DATAMODE, e.g. CAMERA_NORMAL1");
    return dataMode.substr(underscore + 1);
}

// The range is checked before dividing because -1 / 100 is 0, which would pass for silicon.
int jvdwkzevtid::WKZLayerType(int layer) { return layer >= 0 && layer < 300 ? layer / 100 : -1; }

bool jvdwkzevtid::WKZLayerIsSi(int layer) { return WKZLayerType(layer) == silicon; }

bool jvdwkzevtid::WKZLayerIsCdTe(int layer) {
    return WKZLayerType(layer) == cdteBottom || WKZLayerType(layer) == cdteSide;
}
