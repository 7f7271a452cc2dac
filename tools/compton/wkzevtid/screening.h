/// What keeps an occurrence, or a signal of it, from being reconstructed.
#pragma once

#include "occurrenceloop.h"

namespace wkzevtidlib {

/// Records the occurrence's mode. Decides the occurrence when it can't or needn't be reconstructed.
void screenOccurrence(const Par& par, const jvdwkzevtid::SFFRowData& row, int fullReadout,
                      Occurrence& occurrence);

/// Places the signals in the camera and tells the good ones. Decides the occurrence when fewer than
/// two are good.
void screenSignals(const Par& par, const jvdwkzevtid::SFFRowData& row,
                   const Calibration& calibration, Occurrence& occurrence);

}  // namespace wkzevtidlib
