/*
 * Finds events close enough in time to be related, without touching a file. findCrosstalk()
 * compares each event with the later ones inside the group window, then settles its energy match,
 * and ranks the electrical marks once a group is complete. The comparisons must come first, since
 * the later steps read the marks that they leave.
 */
#include "crosstalk.h"

#include <algorithm>
#include <functional>
#include <span>

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;

namespace qmvflagpix {
namespace {

constexpr int calibrationPixel = 12;
constexpr int mostRanked = 9;  // of which the multiplicity tells in one digit

bool isCalibration(const GroupEvent& event) { return event.pixel == calibrationPixel; }

bool areNeighbours(const GroupEvent& a, const GroupEvent& b, int distance) {
    return a.readoutGroup == b.readoutGroup &&
           std::abs(a.readoutPlace - b.readoutPlace) <= distance;
}

// Needs a to be no later than b. Of several recoil partners the pair compared last sets the delay.
void comparePair(const GroupEvent& a, const GroupEvent& b, const CrosstalkRules& rules,
                 Crosstalk& ofA, Crosstalk& ofB) {
    const double apart = b.time - a.time;
    if (rules.proximity && apart < rules.proximityWindow) ofA.proximate = ofB.proximate = true;
    if (rules.recoil && apart < rules.recoilWindow && isCalibration(a) != isCalibration(b)) {
        ofA.recoil = ofB.recoil = true;
        // Each delay is the event's own time less its partner's: with a at 5.0 and b at 5.2 they
        // are -0.2 and 0.2.
        ofA.recoilDelay = -apart;
        ofB.recoilDelay = apart;
    }
    if (rules.electrical && apart < rules.electricalWindow &&
        areNeighbours(a, b, rules.neighbourDistance))
        ofA.electrical = ofB.electrical = true;
}

void matchEnergy(const GroupEvent& event, const CrosstalkRules& rules, Crosstalk& found) {
    found.energyMatched = found.recoil && (event.epi <= rules.kalow ||
                                           (event.epi > rules.kahigh && event.epi < rules.kbeta));
    // The delay stays only in a matched event outside the calibration pixel; its partner there
    // loses it.
    if (!found.energyMatched || isCalibration(event)) found.recoilDelay = NAN;
}

void rankElectrical(std::span<const GroupEvent> group, std::span<Crosstalk> found) {
    std::vector<GroupEvent> marked;
    for (size_t i = 0; i < group.size(); ++i)
        if (found[i].electrical) marked.push_back(group[i]);
    if (marked.empty()) return;
    // Stable, so that the first of several greatest events stays the one that counts.
    std::ranges::stable_sort(marked, std::greater(), &GroupEvent::pha);
    const int count = marked.size();
    if (count > mostRanked && qorlog::get_debug())
        logDebug() << "*** Discovered electrical cross talk group too many members: " << count
                   << "; setting CTMULT=00" << std::endl;
    for (size_t i = 0; i < group.size(); ++i) {
        if (!found[i].electrical) continue;
        // Looks for the first equal pulse height, so equal ones share a rank. Heights 900, 900 and
        // 500 get ranks 0, 0 and 2, hence two prime events and multiplicities 30, 30 and 32.
        const int rank = std::ranges::find(marked, group[i].pha, &GroupEvent::pha) - marked.begin();
        found[i].prime = rank == 0;
        if (rank > 0) found[i].electricalDelay = group[i].time - marked[0].time;
        if (count <= mostRanked) found[i].multiplicity = 10 * count + rank;
    }
}

}  // namespace

double CrosstalkRules::groupWindow() const {
    return std::max({recoilWindow, electricalWindow, proximityWindow});
}

std::vector<Crosstalk> findCrosstalk(const std::vector<GroupEvent>& events,
                                     const CrosstalkRules& rules) {
    std::vector<Crosstalk> found(events.size());
    const auto isClose = [window = rules.groupWindow()](const GroupEvent& a, const GroupEvent& b) {
        return b.time - a.time < window;
    };
    size_t groupBegin = 0;
    for (size_t i = 0; i < events.size(); ++i) {
        // Stops at the first event that is too far away, which is right only because the times
        // ascend.
        for (size_t k = i + 1; k < events.size() && isClose(events[i], events[k]); ++k)
            comparePair(events[i], events[k], rules, found[i], found[k]);
        matchEnergy(events[i], rules, found[i]);
        // Groups are chains: with a window of 1, times 0, 0.6 and 1.2 form one group although the
        // ends are never compared.
        if (i + 1 < events.size() && isClose(events[i], events[i + 1])) continue;
        const size_t size = i + 1 - groupBegin;
        rankElectrical({&events[groupBegin], size}, {&found[groupBegin], size});
        groupBegin = i + 1;
    }
    return found;
}

}  // namespace qmvflagpix
