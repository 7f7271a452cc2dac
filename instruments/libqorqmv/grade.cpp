/*
 * Grades a pulse by the gaps to its neighbours: after a long enough gap it's primary and the gap
 * behind it sets the resolution, otherwise the shorter gap does.
 */
#include <algorithm>

#include "qorqmv.h"

int qorqmv::calcGrade(double previousTime, double time, double nextTime, double primary,
                      double lowMid, double midHigh) {
    const double before = time - previousTime, after = nextTime - time;
    if (before >= primary)
        return after >= midHigh ? highPrimary : after >= lowMid ? midPrimary : lowPrimary;
    return std::min(before, after) >= lowMid ? midSecondary : lowSecondary;
}
