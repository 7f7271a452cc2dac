#pragma once

#include <vector>

#include "testing/testevents.h"

/// A signal of an occurrence: the readout and its energy, keV; NaN is null.
struct Signal {
    int readout;
    double energy;
};

/// The EVENTS table of the Compton camera's unit WKZ1, detector QK1, or of the strip imager JVD1,
/// in the data mode NORMAL1. An ordinary occurrence was triggered, is good and has no signals; its
/// OCCURRENCE_ID has to be given where it matters.
FitsTable comptonOccurrences(const std::vector<EventValues>& occurrences);
FitsTable imagerOccurrences(const std::vector<EventValues>& occurrences);

/// An occurrence with these signals, and other values that differ from the ordinary ones.
EventValues withSignals(const std::vector<Signal>& signals, EventValues others = {});
