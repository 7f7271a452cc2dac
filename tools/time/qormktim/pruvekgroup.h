/// A span in which the clock wasn't synchronised with GPS ("Pruvek mode").
#pragma once

#include <vector>

#include "clockpoint.h"

namespace qormktim {

/// The span's points in table order, with the synchronised ones before and after it, if any.
struct PruvekGroup {
    std::vector<ClockPoint> points;
    bool endsTable = false;  ///< its last point is the table's last row
};

/// Lets the counters count on past 2^32 where they wrap. Those of illegal points can hold anything
/// and stay.
void continueCounters(std::vector<ClockPoint>& points);

/// Marks the first and last points if they aren't good synchronised ones.
void flagEnds(std::vector<ClockPoint>& points);

/// Marks each point before which the counter went further than gapTicks for each packet that was
/// sent.
void flagSkips(std::vector<ClockPoint>& points, double gapTicks);

/// Marks points from a fall of the counter, while time goes on, until it is past its value there
/// again; all but the first of them become illegal.
void flagDuplicates(std::vector<ClockPoint>& points);

}  // namespace qormktim
