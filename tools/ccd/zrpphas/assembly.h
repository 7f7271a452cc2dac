/// How an event's pulse heights, telemetered as the inner 3x3 pixels and the ring of 16 around
/// them, become its PHAS and PHASALL.
#pragma once

#include "ccdstatus.h"

namespace zrpphaslib {

enum { innerPixels = 9, ringPixels = 16, allPixels = innerPixels + ringPixels };

/// Pulse heights with a null flag each, as the row router carries them.
template <int count>
struct PulseHeights {
    short values[count] = {};
    char nulls[count] = {};
};

struct Event {
    PulseHeights<innerPixels> inner;
    PulseHeights<ringPixels> ring;
    ccdstatus::CcdStatusFlags status;

    PulseHeights<innerPixels> phas;
    PulseHeights<allPixels> phasall;
};

enum class Outcome { complete, innerOnly, missing, rejected };
inline constexpr int outcomes = 4;

/// Fills phas and phasall and flags what is missing; nulls get the value tnull. An event that may
/// not be processed gets nulls and no flag.
Outcome assemble(Event& event, bool processable, short tnull);

}  // namespace zrpphaslib
