/*
 * Sorts traced photons into the counters of StatResults. For each path, accumulatePathStatistics
 * has followPath walk the interactions, which counts absorptions and edge hits at once and sums up
 * the rest in a Course. The reflection counters are then raised only for photons that reach the
 * results plane without an error flag. buildPathCodeText turns the same path codes into text.
 */
#include "pathstatistics.h"

#include <algorithm>

using engine::PhotonPath;
namespace pathcode = engine::pathcode;

namespace {

bool isMirror(int object) { return object == pathcode::primary || object == pathcode::secondary; }
// Relies on the order of the side codes: those above frontSide are edges.
bool isEdge(int side) { return side > pathcode::frontSide; }

// The total rises for every call, also when the object has no counter of its own. For mirrors, a
// side that is neither edge nor front counts as back.
void countAbsorption(int object, int side, StatResults& statistics) {
    ++statistics.m_ntotabsd;
    if (object == pathcode::obstruction) ++statistics.m_nabobstr;
    if (object == pathcode::sideWall) ++statistics.m_nabsdwll;
    if (object == pathcode::innerHousing) ++statistics.m_ninrhsng;
    if (object == pathcode::outerHousing) ++statistics.m_nouthsng;
    if (object == pathcode::blade) ++(isEdge(side) ? statistics.m_nabedgec : statistics.m_nabpcoll);
    if (isMirror(object))
        ++(isEdge(side)                  ? statistics.m_nabedgem
           : side == pathcode::frontSide ? statistics.m_nabfrntm
                                         : statistics.m_nabbackm);
}

// Counts hits, not photons: a path that touches two blade edges adds 2.
void countEdge(int object, int side, StatResults& statistics) {
    if (!isEdge(side)) return;
    if (object == pathcode::blade) ++statistics.m_ncedge;
    if (isMirror(object)) ++statistics.m_nmedge;
}

/// What a photon went through and where it was reflected.
struct Course {
    int onBlades = 0, primaryFronts = 0, secondaryFronts = 0, backs = 0;
    bool isScattered = false, isTransmitted = false, throughMirror = false, throughBlade = false;

    int reflections() const { return onBlades + primaryFronts + secondaryFronts + backs; }
};

// A blade counts whichever side was hit. A mirror counts only for its back or front, so a
// reflection off a mirror edge enters no tally.
void addReflection(int object, int side, Course& course) {
    if (object == pathcode::blade) ++course.onBlades;
    if (!isMirror(object)) return;
    if (side == pathcode::backSide) ++course.backs;
    if (side != pathcode::frontSide) return;
    ++(object == pathcode::primary ? course.primaryFronts : course.secondaryFronts);
}

// Interactions are numbered from 1. Reaching the results plane also ends a path, but isn't an
// absorption. A scattered photon counts as reflected too, so both kinds go to addReflection.
Course followPath(const PhotonPath& path, StatResults& statistics) {
    Course course;
    for (int i = 1; i <= path.numInteractions; ++i) {
        const auto& [kind, object, side] = path.pathCode[i];
        if (kind == pathcode::ended) {
            if (object != pathcode::resultsPlane) countAbsorption(object, side, statistics);
        } else if (kind == pathcode::transmitted) {
            course.isTransmitted = true;
            course.throughBlade |= object == pathcode::blade;
            course.throughMirror |= isMirror(object);
        } else {
            countEdge(object, side, statistics);
        }
        if (kind == pathcode::reflected || kind == pathcode::scattered)
            addReflection(object, side, course);
        course.isScattered |= kind == pathcode::scattered;
    }
    return course;
}

// The conditions add 0 or 1, and one photon can raise several counters. With one primary front,
// one secondary front and one blade reflection, m_ndblrefl and m_ncrefl2m rise, but m_n1p1sfrl
// doesn't, as it allows no blade.
void countReflections(const Course& course, StatResults& statistics) {
    const int fronts = course.primaryFronts + course.secondaryFronts;
    const bool isSingle = course.reflections() == 1;
    const bool isDouble = course.primaryFronts == 1 && course.secondaryFronts == 1;
    statistics.m_nzfmrefl += course.primaryFronts == 0;
    statistics.m_nmfgt2 += course.primaryFronts > 2;
    statistics.m_n1pfonly += isSingle && course.primaryFronts == 1;
    statistics.m_n1sfonly += isSingle && course.secondaryFronts == 1;
    statistics.m_ndblrefl += isDouble;
    statistics.m_n1p1sfrl += isDouble && course.onBlades == 0;
    statistics.m_n1mbrefl += course.backs == 1;
    statistics.m_nmgt2brf += course.backs > 1;
    if (course.onBlades > 0) {
        statistics.m_ncreflzm += fronts + course.backs == 0;
        statistics.m_ncrefl1m += fronts == 1;
        statistics.m_ncrefl2m += fronts == 2;
        statistics.m_ncrfgt2m += fronts > 2;
    }
    statistics.m_nscatter += course.isScattered;
    statistics.m_nfrntsct += course.isScattered && fronts > 0;
}

}  // namespace

// Returns true only for a photon that reaches the results plane without errors after exactly one
// front reflection on the primary and one on the secondary; blade or back reflections may come on
// top. The transmission counters exist twice: first for all photons, then for the error-free
// arrivals. Arrivals split into m_nperror and m_nnzrspln.
bool accumulatePathStatistics(const PhotonPath& path, StatResults& statistics) {
    const Course course = followPath(path, statistics);
    statistics.outsideSurfaceTable +=
        path.pathErrorFlag[path.numInteractions] == engine::outsideSurfaceTable;
    statistics.m_nge1tran += course.isTransmitted;
    statistics.m_ncoltran += course.throughBlade;
    statistics.m_nmirtran += course.throughMirror;
    if (!path.resultsPlaneImpact) return false;
    ++statistics.m_nrespln;
    if (errorSum(path) != 0) {
        ++statistics.m_nperror;
        return false;
    }
    ++statistics.m_nnzrspln;
    countReflections(course, statistics);
    statistics.m_nrpge1tr += course.isTransmitted;
    statistics.m_ncrptran += course.throughBlade;
    statistics.m_nmrptran += course.throughMirror;
    return course.primaryFronts == 1 && course.secondaryFronts == 1;
}

int errorSum(const PhotonPath& path) {
    int sum = 0;
    for (int i = 1; i <= path.numInteractions; ++i) sum += path.pathErrorFlag[i];
    return sum;
}

// Writes four digits per interaction: kind, two for the object, side. Kind 1, object 12 and side 0
// give "1120". Only the first 7 interactions are written, so the text has at most 28 characters.
// Kind and side must stay below 10 and object below 100 to give digits.
void buildPathCodeText(const PhotonPath& path, std::string& text) {
    text.clear();
    for (int i = 1; i <= std::min(path.numInteractions, 7); ++i) {
        const auto& [kind, object, side] = path.pathCode[i];
        text +=
            {char('0' + kind), char('0' + object / 10), char('0' + object % 10), char('0' + side)};
    }
}
