/*
 * Writes each row at first as that of a lone event and corrects it later if it has company. Graded
 * events collect in a group until one comes too late to belong to it; finishGroup() then runs the
 * searches on the group, reads its rows back and writes them with the results. The last group has
 * no successor to close it, so the caller must do that. Up to two searches share this group, each
 * with its own rules and result columns.
 */
#include "crosstalkcheck.h"

#include <algorithm>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

constexpr size_t MAXGROUPSIZE = 1000;

}  // namespace

CrosstalkCheck::CrosstalkCheck(const Par& par, const Windows& windows,
                               const qmvpixelmap::DataType& map)
    : writeDelays_(par.dtflag), map_(map) {
    // The values go by position, so they must follow the order of the fields in CrosstalkRules;
    // swapping two windows there would still compile.
    CrosstalkRules rules{par.calcctrec,  par.calcctel,   par.calcprox, windows.ctrecdt,
                         windows.cteldt, windows.proxdt, par.ctelnear, par.kalow,
                         par.kahigh,     par.kbeta};
    if (par.calcctrec || par.calcctel || par.calcprox)
        searches_.push_back({rules, qorqmv::set_status_electrical, "CTMULT", "DTCTEL"});
    if (par.calcctel2) {
        // Only the switches go off. The windows for recoil and proximity stay in the rules and
        // still count in groupWindow().
        rules.recoil = rules.proximity = false;
        rules.electrical = true;
        rules.electricalWindow = windows.cteldt2;
        rules.neighbourDistance = par.ctelnear2;
        searches_.push_back({rules, qorqmv::set_status_electrical2, "CTMULT2", "DTCTEL2"});
    }
    // The widest window decides, so that no search has its groups cut in two; findCrosstalk()
    // divides the events again by the search's own window.
    for (const Search& search : searches_)
        groupWindow_ = std::max(groupWindow_, search.rules.groupWindow());
    if (!searches_.empty()) logInfo(2) << "Processing cross-talk" << std::endl;
}

void CrosstalkCheck::connect(qorfits::FilePtr events, qorfits::Router& columns, EventRow& event) {
    events_ = events;
    event_ = &event;
    if (searches_.empty()) return;
    event.connectType(columns);
    for (Search& search : searches_) {
        // The columns are bound to fields inside the elements of searches_, so the vector must not
        // grow or move after this.
        Crosstalk& found = search.found;
        if (search.rules.electrical) {
            columns.connectScalar(qorfits::readOnly, "PHA", pha_, qorfits::ifNull(missingPha));
            columns.connectScalar(qorfits::writeOnly, search.multiplicityColumn,
                                  found.multiplicity);
            if (writeDelays_)
                columns.connectScalar(qorfits::writeOnly, search.delayColumn,
                                      found.electricalDelay);
        }
        if (search.rules.recoil) {
            fitscalls::requireUnit(qorfits::cfitsioForKeywords(events), {"EPI"}, "eV");
            columns.connectScalar(qorfits::readOnly, "EPI", epi_);
            if (writeDelays_)
                columns.connectScalar(qorfits::writeOnly, "DTCTREC", found.recoilDelay);
        }
    }
}

void CrosstalkCheck::writeRow() {
    if (searches_.empty()) return qorfits::writeRow(events_);
    const bool isGraded = event_->isGraded();
    event_->markMissingPixel();
    for (Search& search : searches_) {
        // Clears what the row before left: multiplicity 0 and delays NaN. Rows that are not graded
        // get these values, too, but keep their status flags.
        search.found = {};
        if (isGraded) search.setStatus(event_->status);
    }
    qorfits::writeRow(events_);
    if (!isGraded) return;
    // Copied before finishGroup() may run, because that reads other rows into the same variables.
    // The places in the read-out stay 0 until a group needs them.
    const GroupEvent event{event_->time, event_->pixel, 0, 0, pha_, epi_};
    const long long row = qorfits::currentRow(events_);
    // A difference equal to the window closes the group, and through the negation so would a NaN.
    if (!(event.time - order_.latest() < groupWindow_)) finishGroup();
    // Must follow the comparison above, which needs the time of the graded event before this one.
    order_.check(event.time);
    if (group_.size() + 1 == MAXGROUPSIZE)
        fail<std::logic_error>("maximum group size (" + std::to_string(MAXGROUPSIZE) +
                               ") exceeded; increase MAXGROUPSIZE constant in source");
    ++checked_;
    group_.push_back(event);
    rows_.push_back(row);
}

void CrosstalkCheck::finishGroup() {
    // A lone event is already written in its final form, so its row is not read again.
    if (group_.size() > 1) {
        for (GroupEvent& event : group_) {
            event.readoutGroup = qmvpixelmap::getSPCQUAD(map_, event.pixel);
            event.readoutPlace = qmvpixelmap::getSPCPIXEL(map_, event.pixel);
        }
        std::vector<std::vector<Crosstalk>> found;
        for (const Search& search : searches_) found.push_back(findCrosstalk(group_, search.rules));
        for (size_t i = 0; i < group_.size(); ++i) {
            // Brings back the row as it was written, including the columns of other checks, so
            // that writing it again does not put values of another row there.
            qorfits::readRowAt(events_, rows_[i]);
            for (size_t k = 0; k < searches_.size(); ++k) {
                searches_[k].found = found[k][i];
                // Both searches work on the same status array, so the row is written only after
                // the last of them.
                searches_[k].setStatus(event_->status);
                searches_[k].count();
            }
            qorfits::writeRow(events_);
        }
    }
    group_.clear();
    rows_.clear();
}

void CrosstalkCheck::Search::setStatus(char* status) const {
    if (rules.proximity) qorqmv::set_status_prox(found.proximate, status);
    if (rules.recoil) qorqmv::set_status_recoil(found.recoil, found.energyMatched, status);
    if (rules.electrical) setElectrical(found.electrical, found.prime, status);
}

void CrosstalkCheck::Search::count() {
    recoil += found.recoil;
    electrical += found.electrical;
    prime += found.prime;
    proximate += found.proximate;
}

void CrosstalkCheck::logCounts() const {
    if (checked_ == 0) return;
    for (const Search& search : searches_) {
        // The function for the flags tells the second search from the first, which has the fuller
        // statistics.
        if (search.setElectrical == qorqmv::set_status_electrical2) {
            logInfo(2) << "Number of electrical2 flagged: " << search.electrical << std::endl;
            logInfo(2) << "Number of electrical2 prime:   " << search.prime << std::endl;
            continue;
        }
        logInfo(2) << std::endl;
        logInfo(2) << "Flag cross-talk statistics" << std::endl;
        logInfo(2) << "Number of events checked:     " << checked_ << std::endl;
        logInfo(2) << "Number of recoil flagged:     " << search.recoil << std::endl;
        logInfo(2) << "Number of electrical flagged: " << search.electrical << std::endl;
        logInfo(2) << "Number of electrical prime:   " << search.prime << std::endl;
        logInfo(2) << "Number of proximate events:   " << search.proximate << std::endl;
        logInfo(2) << std::endl;
    }
}

}  // namespace qmvflagpix
