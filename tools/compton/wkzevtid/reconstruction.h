/// What the steps of the reconstruction share.
#pragma once

#include <vector>

#include "jvdwkzevtid/channeltables.h"
#include "jvdwkzevtid/linetable.h"
#include "parameters.h"
#include "rows.h"
#include "sequences.h"
#include "wkzprobseq.h"

namespace wkzevtidlib {

/// One order of the hits, and how it fares in the tests. The arrays go by the position in it.
struct Trial {
    template <typename T>
    using PerHit = std::array<T, maxHits>;

    PerHit<int> layerTypes = {-1, -1, -1, -1};
    PerHit<Vector> positions = {}, positionErrors = {};
    /// What the photon has before each hit, keV: the energies of this hit and all later ones.
    PerHit<double> energy = {}, variance = {}, error = {};
    double escapeEnergy = 0;  ///< what left the camera after the last hit, keV

    PerHit<double> f = {}, fError = {};
    PerHit<bool> passesF = {true, true, true, true};
    PerHit<double> cosThetaG = {}, cosThetaGError = {};  ///< by the positions
    PerHit<double> cosThetaK = {}, cosThetaKError = {};  ///< by the energies
    PerHit<double> g = {}, gError = {};
    PerHit<bool> passesG = {true, true, true, true};
    double probability = 0;
    bool goodF = false, goodG = false, goodProbability = false;
};

/// The occurrence that is being reconstructed. A step that decides it sets complete.
struct Occurrence {
    RowSignals signals;
    Hits hits;
    std::vector<Trial> trials;  ///< by the index of the order
    bool escape = false;        ///< the photon is taken to have left the camera after its last hit
    SeqInfo sequence;
    OutputRowData output;
    ExtraOutputRowData trace;
    bool complete = false;
    RecoCounts counts = {};  ///< of the run

    /// Makes it ready for the next occurrence.
    void reset(bool withTrace);
};

/// What the reconstruction needs to know of the camera.
struct Camera {
    jvdwkzevtid::fluor::DataType lines;
    jvdwkzevtid::remap::GeomKeywords geometry;
    wkzprobseq::DataType sequences;
};

/// What the photon has when it comes to a position in the order, keV and keV^2.
struct EnergySum {
    double energy, variance;
};
EnergySum energyFrom(int position, const Hits& hits, const Permutation& order, double escapeEnergy);

void setRecoStatusBit(Occurrence& occurrence, RecoStatus bit);

/// Makes every value null that an event would have.
void setOutputRowNull(OutputRowData& row);

/// Sets NUMHITS.
void setNumHits(const Hits& hits, double escapeEnergy, OutputRowData& row);

/// Fills the row from the chosen order of the hits: energy, PI, kind of event and first hit.
void buildOutputRowFirstHit(const RowSignals& signals, const Hits& hits, const Permutation& order,
                            double escapeEnergy, OutputRowData& row);

// Ends of a reconstruction

void finishWithoutEvent(Occurrence& occurrence, RecoStatus reason);
/// The event of the only signal that is still a hit.
void finishWithOneHit(Occurrence& occurrence, RecoStatus reason);
/// The event whose hits come in the order of that index.
void finishWithSequence(Occurrence& occurrence, int best, RecoStatus reason);

}  // namespace wkzevtidlib
