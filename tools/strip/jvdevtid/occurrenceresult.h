#pragma once

#include <array>

namespace jvdevtidlib {

constexpr int layerCount = 5, cdteLayer = 4;  ///< the layers above it are silicon

template <typename T>
using PerLayer = std::array<T, layerCount>;
/// The top sides of the layers, then their bottom sides.
template <typename T>
using PerSide = std::array<T, 2 * layerCount>;

constexpr int topSide(int layer) { return layer; }
constexpr int bottomSide(int layer) { return layerCount + layer; }

/// EVTCAT
enum EventCategory {
    oneHit = 1,
    firstTwoHits = 2,  ///< in silicon layer 0 and in CdTe; up to 5 for layer 3
    lastTwoHits = 5,
    energyTestFailed = 6,
    bothInSilicon = 7,
    invalidHit = 8,
    noHits = 9,
    tooManyHits = 10,
    screenedOut = 11,
    categoryCount
};

/// GOODBAD
enum SideQuality { goodSide = 0, allBelowThreshold = 1, allNull = 2, emptySide = 3, allBad = 4 };

/// EPICUT
enum EnergyCut { cutPassed = 0, aboveCut = 1, belowCut = 2, emptyLayer = 3, noGoodSide = 4 };

/// VALIDHITS
enum HitValidity { noSignals = 0, validHit = 1, noValidHit = 2 };

/// What an occurrence gives in the event table. Most members are named after their column.
struct OccurrenceResult {
    int evtcat = 0;
    int side = 0;     ///< only in the calibration table, which has a row for each
    char isNull = 0;  ///< without an event
    int layer = 0, rawx = 0, rawy = 0;
    double eneTotal = 0;  ///< keV
    int pi = 0;
    char piNull = 0;
    int laterCoordinate = 0;  ///< ACTX to Y, which the coordinate tools fill in
    std::array<char, 16> recoStatus = {};

    PerSide<int> goodbad = {}, signal = {}, sigpos = {};
    PerSide<double> sigepi = {};
    PerLayer<double> epitop = {}, epibot = {};
    PerLayer<int> epicut = {};
    PerLayer<char> epicutNull = {1, 1, 1, 1, 1};
    PerLayer<int> validhits = {};

    void setEpicut(int layerNumber, EnergyCut cut) {
        epicut[layerNumber] = cut;
        epicutNull[layerNumber] = 0;
    }
};

/// Makes it that of a new occurrence.
inline void initOccurrenceResult(OccurrenceResult& result) { result = {}; }
/// Makes the values null that only an event has.
inline void setResultNull(OccurrenceResult& result) { result.isNull = result.piNull = 1; }

}  // namespace jvdevtidlib
