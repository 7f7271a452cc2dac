/// Finds the hits in an occurrence's signals.
#pragma once

#include <vector>

#include "jvdwkzevtid.h"
#include "libqormission/spline.h"
#include "occurrenceresult.h"

namespace jvdevtidlib {

/// A signal that counts: neither null nor below the threshold of its channel.
struct GoodSignal {
    int position;  ///< strip, 1 to 128
    double energy;
};

struct SideSignals {
    std::vector<GoodSignal> good;
    int nulls = 0, belowThreshold = 0;
    int hitPosition = 0;  ///< 0 where there is no valid hit

    int count() const { return static_cast<int>(good.size()) + nulls + belowThreshold; }
    void clear();
};

/// The signals of one layer. Its bottom side measures RAWX, its top side RAWY.
struct LayerHits {
    SideSignals bottom, top;
    bool valid = true;  ///< the good signals of a side can be those of one photon
    double hitEnergy = 0;

    int count() const { return bottom.count() + top.count(); }
    void clear();
};
using Layers = PerLayer<LayerHits>;

/// Replaces what layers holds. Signals whose readout has no layer are left out.
void separateSignalsByLayer(const jvdwkzevtid::SFFRowData& row,
                            const jvdwkzevtid::remap::DataType& channels,
                            const jvdwkzevtid::badpix::ThresholdTable& thresholds, Layers& layers);

/// For each layer, the range of top-side energies that go with a bottom-side energy.
struct EnergyCuts {
    qormission::spline::SplineSetMap lower, upper;
};

/// Finds the hit of each layer, and fills the columns of result that have a value for each side or
/// layer. occurrence is for debug messages.
void checkLayerHits(long long occurrence, const EnergyCuts& cuts, Layers& layers,
                    OccurrenceResult& result);

}  // namespace jvdevtidlib
