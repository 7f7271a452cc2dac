#pragma once

#include <limits>

#include "qorfits.h"
#include "qormission.h"
#include "qorqmv.h"

namespace qmvflagpix {

/// Below all others; for a PHA that is null.
constexpr int missingPha = std::numeric_limits<int>::min();

/// What the passes have in common of an event's row.
struct EventRow {
    double time = 0;
    int pixel = 0, riseTime = 0, type = 0;
    char timeNull = 0, pixelNull = 0;
    char status[qorqmv::statusBits] = {};
    qormission::ProcStatus procStatus;

    /// Without a check of the rise time all are taken to be short.
    void connect(qorfits::Router& columns, bool checkRiseTime);
    void connectType(qorfits::Router& columns);

    bool isUsable() const;
    /// Usable, with a pixel and a grade: an X-ray that can coincide with others.
    bool isGraded() const;
    /// Marks a row without a pixel in its processing status; returns whether it has none.
    bool markMissingPixel();
};

/// A check that judges each event by itself. The events come in the order of their rows.
class EventCheck {
public:
    virtual ~EventCheck() = default;
    /// Binds columns that the check needs besides the common ones.
    virtual void connect(qorfits::Router&, EventRow&) {}
    virtual void flag(EventRow& event) = 0;
    virtual void logCounts() const = 0;
};

}  // namespace qmvflagpix
