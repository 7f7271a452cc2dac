/// An occurrence on its way from the signals of the read-out channels to the hits of a photon.
#pragma once

#include <array>
#include <span>

#include "arithmetic/vector3.h"

namespace wkzevtidlib {

constexpr int maxSignals = 100, maxHits = 4;

using vector3::Vector;  ///< x, y and z in the camera, mm

struct Signal {
    int readout = 0, rawx = 0, rawy = 0, sensorId = 0;
    int layer = 0, layerType = -1;  ///< layerType is a jvdwkzevtid::LayerType
    Vector position = {};
    double epi = 0;  ///< keV
    bool good = false;
    bool hit = false;  ///< good, and not merged into another signal
    /// The signal into which this one has been merged, its own index until then; -1 for a bad one.
    /// The number stays when that signal is merged in its turn.
    int mergedInto = -1;
    double energy = 0, variance = 0;  ///< with what has been merged into it; keV and keV^2
};

/// The signals of an occurrence in their order there.
class RowSignals {
public:
    void clear() { count_ = 0; }
    /// A new signal at the end; there is room for maxSignals.
    Signal& add() { return signals_.at(count_++) = {}; }

    int size() const { return count_; }
    Signal& operator[](int signal) { return signals_[signal]; }
    const Signal& operator[](int signal) const { return signals_[signal]; }
    std::span<Signal> all() { return {signals_.data(), static_cast<std::size_t>(count_)}; }
    std::span<const Signal> all() const {
        return {signals_.data(), static_cast<std::size_t>(count_)};
    }

private:
    std::array<Signal, maxSignals> signals_;
    int count_ = 0;
};

int countHits(const RowSignals& signals);
/// Distance in mm.
double signalDistance(const Signal& a, const Signal& b);

/// What is left after merging.
struct Hits {
    struct Hit {
        int signal = -1;
        double energy = 0, error = 0;  ///< keV
    };
    int count = 0;
    std::array<Hit, maxHits> hits = {};  ///< in the order of their signals
    int best = -1;                       ///< the chosen order of the hits, -1 while there is none
};

}  // namespace wkzevtidlib
