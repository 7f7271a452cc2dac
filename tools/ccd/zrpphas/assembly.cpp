/*
 * Sorts an event into one of four outcomes by its null flags and fills its output arrays to match.
 * Both arrays are written in full whatever the outcome, because the caller reuses one event for
 * all rows and old values would otherwise reach the next row.
 */
#include "assembly.h"

#include <algorithm>

namespace zrpphaslib {
namespace {

template <int count>
bool allNull(const PulseHeights<count>& pulses) {
    return std::ranges::all_of(pulses.nulls, [](char null) { return null != 0; });
}

template <int count>
void setNull(PulseHeights<count>& pulses, short tnull) {
    std::ranges::fill(pulses.values, tnull);
    std::ranges::fill(pulses.nulls, 1);
}

/// Copies source to target from the given element on. A null takes the target's null value, which
/// may differ from the source's.
template <int sourceCount, int targetCount>
void copy(const PulseHeights<sourceCount>& source, PulseHeights<targetCount>& target, int first,
          short tnull) {
    for (int i = 0; i < sourceCount; ++i) {
        target.values[first + i] = source.nulls[i] ? tnull : source.values[i];
        target.nulls[first + i] = source.nulls[i];
    }
}

Outcome outcomeOf(const Event& event, bool processable) {
    // Comes first, so that a rejected event gets no flag even if its pulses are missing too.
    if (!processable) return Outcome::rejected;
    if (allNull(event.inner)) return Outcome::missing;
    // One pulse that isn't null is enough for a block to count as present.
    return allNull(event.ring) ? Outcome::innerOnly : Outcome::complete;
}

}  // namespace

Outcome assemble(Event& event, bool processable, short tnull) {
    const Outcome outcome = outcomeOf(event, processable);
    if (outcome == Outcome::complete || outcome == Outcome::innerOnly) {
        copy(event.inner, event.phas, 0, tnull);
        copy(event.inner, event.phasall, 0, tnull);
        // The ring follows the inner pixels, in the elements 9 to 24.
        copy(event.ring, event.phasall, innerPixels, tnull);
    } else {
        setNull(event.phas, tnull);
        setNull(event.phasall, tnull);
    }
    if (outcome == Outcome::innerOnly) event.status.set(ccdstatus::outerRingMissing);
    if (outcome == Outcome::missing) event.status.set(ccdstatus::innerBlockMissing);
    return outcome;
}

}  // namespace zrpphaslib
