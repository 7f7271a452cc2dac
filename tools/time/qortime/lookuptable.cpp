#include "lookuptable.h"

#include <cmath>

#include "libqorlog_1.0/report.h"
#include "missiontimes/clocktable.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace qortimelib {

void LookupTable::append(double counter, double local) {
    if (!empty()) counter = missiontimes::bringNear(counter, l32ti.back());
    if (!empty() && counter == l32ti.back() && local == localTime.back()) return;
    l32ti.push_back(counter);
    localTime.push_back(local);
}

std::optional<double> calcFineTI_Lookup(long long irow, double coarseTI, double rowLocalTime,
                                        LookupTable& table, int interp) {
    const double local = std::fmod(rowLocalTime, table.localTimeMax);
    bool extrapolated = false;
    try {
        if (table.l32ti.size() < 2) fail("the lookup table has fewer than two rows");
        const double middle = (table.l32ti.front() + table.l32ti.back()) / 2;
        table.lastIndex =
            qormath::search_sawY2X(missiontimes::bringNear(coarseTI, middle), local,
                                   table.localTimeMax, table.l32ti.data(), table.localTime.data(),
                                   table.l32ti.size(), 0.5, extrapolated, table.lastIndex);
    } catch (const std::exception& error) {
        logInfo(2) << "FineTI search failed for row " << irow
                   << " (setting TIME=NULL): " << error.what() << '\n';
        return std::nullopt;
    }
    if (qorlog::get_debug())
        logDebug() << "  Lookup table: search position: " << table.lastIndex << std::endl;
    if (extrapolated)
        logInfo(2) << " *** Extrapolating to get Fine TI from lookup table for row " << irow
                   << '\n';
    return qormath::interpolate_sawY2X(local, table.l32ti.data(), table.localTime.data(),
                                       table.l32ti.size(), interp, table.lastIndex);
}

unsigned convertTIToL32TI(long long ti) {
    return static_cast<unsigned>(static_cast<unsigned long long>(ti) << 6);
}

}  // namespace qortimelib
