#include "crosstalk.h"

#include <algorithm>
#include <functional>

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

void comparePair(const GroupEvent& a, const GroupEvent& b, const CrosstalkRules& rules,
                 Crosstalk& ofA, Crosstalk& ofB) {
    const double apart = b.time - a.time;
    if (rules.proximity && apart < rules.proximityWindow) ofA.proximate = ofB.proximate = true;
    if (rules.recoil && apart < rules.recoilWindow && isCalibration(a) != isCalibration(b)) {
        ofA.recoil = ofB.recoil = true;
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
    if (!found.energyMatched || isCalibration(event)) found.recoilDelay = NAN;
}

void rankElectrical(const std::vector<GroupEvent>& group, std::vector<Crosstalk>& found) {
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

std::vector<Crosstalk> findCrosstalk(const std::vector<GroupEvent>& group,
                                     const CrosstalkRules& rules) {
    std::vector<Crosstalk> found(group.size());
    if (group.size() < 2) return found;
    const double window = rules.groupWindow();
    for (size_t i = 0; i < group.size(); ++i)
        for (size_t k = i + 1; k < group.size() && group[k].time - group[i].time < window; ++k)
            comparePair(group[i], group[k], rules, found[i], found[k]);
    for (size_t i = 0; i < group.size(); ++i) matchEnergy(group[i], rules, found[i]);
    rankElectrical(group, found);
    return found;
}

}  // namespace qmvflagpix
