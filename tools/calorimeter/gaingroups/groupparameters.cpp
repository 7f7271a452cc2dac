/*
 * Reads and checks the parameters that decide how events are grouped and at which energies a line
 * is looked for. checkGroups belongs after readGroups, since it may lower the value of fewest that
 * was read.
 */
#include "groupparameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"

using qorlog::fail;
using qorlog::logInfo;

namespace gaingroups {

double SearchRange::low(const callines::CalLines& lines) const {
    // Only a negative start is replaced; 0 is taken as an energy of 0.
    return start < 0 ? callines::getMinEnergy(lines) - extra : start;
}

double SearchRange::high(const callines::CalLines& lines) const {
    return stop < 0 ? callines::getMaxEnergy(lines) + extra : stop;
}

void GroupParameters::readGroups() {
    groups.eventCount = qorapp::getParInt("numevent");
    groups.fewest = qorapp::getParInt("minevent");
    gtifile = qorapp::getParString("gtifile");
    groups.gap = qorapp::getParDouble("gapdt");
    groups.overlap = qorapp::getParDouble("grpoverlap");
    range.start = qorapp::getParDouble("startenergy");
    range.stop = qorapp::getParDouble("stopenergy");
    range.extra = qorapp::getParDouble("extraspread");
}

void GroupParameters::checkGroups(const std::string& mark) {
    if (groups.eventCount < 1) fail("numevent parameter must be greater than zero");
    if (groups.fewest < 0) fail("minevent parameter must not be negative");
    // Beyond this, fewest is lowered: 300 with an eventCount of 250 becomes 250, and a regular
    // group then waits for the 501st event.
    if (groups.fewest <= groups.eventCount) return;
    logInfo(2) << mark << "minevent should not be larger than numevent; setting minevent=numevent"
               << std::endl;
    groups.fewest = groups.eventCount;
}

}  // namespace gaingroups
