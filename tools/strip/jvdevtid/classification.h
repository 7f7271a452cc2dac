#pragma once

#include "layerhits.h"

namespace jvdevtidlib {

/// Makes an event of the hits that checkLayerHits found, or says in EVTCAT why there is none. One
/// hit is an event. So are two, in silicon and in CdTe, when the first may be fluorescence that
/// left the CdTe. occurrence is for debug messages.
void classifyEvent(long long occurrence, const Layers& layers,
                   const jvdwkzevtid::fluor::DataType& lines, OccurrenceResult& result);

}  // namespace jvdevtidlib
