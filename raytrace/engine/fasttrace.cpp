/*
 * Follows one photon through the telescope by its place in a grid of sectors and shells instead of
 * searching the objects. After one check of the obstructions, locate() turns the radius and
 * azimuth into a sector and a gap. Each step then lists the foils next to that gap, tries them in
 * list order without comparing distances, and lets meet() move the gap when the photon passes
 * through. A step that meets nothing switches from the precollimator to the primary mirrors, or
 * ends the trace if it is there already.
 */
#include <algorithm>
#include <cmath>

#include "model/utilities.h"
#include "photontrace.h"
#include "raytracer.h"

using model::PCOL, model::PRIMARY;

namespace engine {
namespace {

/// Looks for foils only in the cells of the telescope's grid around the photon's, and takes the
/// first one that it meets.
class FastTrace : public PhotonTrace {
public:
    FastTrace(const TraceSetup& setup, const Photon& photon, const SurfacesAtEnergy& surfaces,
              PhotonPath& path)
        : PhotonTrace(setup, photon, surfaces, path),
          layout_(telescope_.m_sectorsShells),
          housing_(setup.hasPrecollimator ? PCOL : PRIMARY) {
        // Rows without an event say so.
        std::fill(path_.pathCode.begin() + 1, path_.pathCode.end(),
                  PathCode{pathcode::givenUp, 99, 9});
        path_.pathVMQObjectID[0] = -1;
    }

    void run() {
        if (!enterTelescope() || hitsObstruction()) return;
        locate();
        while (hasRoom()) {
            const Step step = takeStep();
            if (step == Step::ended || (step == Step::metNothing && housing_ == PRIMARY)) return;
            // The photon stays where it is and the row doesn't advance; the next step only reads
            // the other housing's part of the grid.
            if (step == Step::metNothing) housing_ = PRIMARY;
        }
    }

private:
    enum class Step { ended, metNothing, goesOn };
    /// A foil that the photon may meet, and by how many gaps it is away then.
    struct Candidate {
        int object;
        int shellStep;
    };

    /// Only those above the primary mirrors count.
    bool hitsObstruction() {
        // A negative first index means that there are no such obstructions; the last index is
        // included.
        const int first = telescope_.m_obsIndexLow[0], last = telescope_.m_obsIndexHigh[0];
        for (int object = first; first >= 0 && object <= last; ++object) {
            const LocalPhoton local = inFrameOf(object);
            const ObjectImpact impact = getPhotonObjectImpactCoords(
                telescope_.m_objects[object], local.position, local.direction);
            if (impact.firstFace == NO_FACE) continue;
            record({pathcode::ended, pathcode::obstruction, 1},
                   model::pointAlong(position_, direction_, impact.tImpact));
            return true;
        }
        return false;
    }

    void locate() {
        int next = 0;
        const model::vector1Ddbl& radii = layout_.m_gapradialboundaries;
        // The radius is clamped to the outermost boundaries, so a photon just beyond them is put
        // into the first or last gap.
        model::bisectionLocate(radii, radii.size(),
                               std::clamp(photon_.radius, radii.front(), radii.back()), innerShell_,
                               next);
        // Shells count from 1. If the search leaves 4 in innerShell_, the photon is in gap 5,
        // between shell 4 on the inside and shell 5 on the outside.
        gap_ = shell_ = innerShell_ + 1;
        const model::vector1Ddbl& azimuths = layout_.m_sectorboundaries;
        model::bisectionLocate(azimuths, azimuths.size(), photon_.azimuth, sector_, next);
        // Sectors are numbered from m_zeroSector on and wrap around: with 12 sectors, place 3 and
        // a zero sector of 11 give 14 % 12 = 2.
        sector_ = (sector_ + layout_.m_zeroSector) % layout_.m_numApertureSectors;
    }

    /// The foil of a sector, counted from 0, and a shell, counted from 1; -1 where there is none.
    int foilAt(int sector, int shell) const {
        // Callers may ask for a shell past either end of the grid; add() and addNeighbour() drop
        // the -1.
        if (shell < 1 || shell > layout_.m_numShells) return -1;
        return layout_.m_objectGrid[housing_][sector][shell - 1];
    }

    // The order matters, since takeStep() stops at the first foil met: the photon's own sector
    // comes before its neighbours, and farther shells come last.
    std::vector<Candidate> findCandidates() const {
        std::vector<Candidate> found;
        const auto add = [&](int object, int shellStep) {
            if (object >= 0 && object != leftObject_) found.push_back({object, shellStep});
        };
        // Before the first event the cell comes from the photon's radius and azimuth alone, so
        // with misaligned foils the true neighbours may be one cell away.
        const bool isFirst = currentRow() == 1 && telescope_.m_transforms.m_doTransforms;
        // The sign of m_angles[1] is a mark and not part of the angle, which isInSector() reads
        // with fabs.
        const auto addNeighbour = [&](int object) {
            // Misaligned foils may reach into the photon's sector; later it may cross an open side.
            if (object >= 0 &&
                (isFirst ||
                 (currentRow() > 1 && std::signbit(telescope_.m_objects[object].m_angles[1]))))
                add(object, 0);
        };
        const bool hasOuter = gap_ != layout_.m_outerGapIndex;
        // Among the primary mirrors the foil on the inner side isn't looked up, as meet() gives up
        // at their back faces.
        const bool hasInner = housing_ == PCOL && gap_ != 1;
        if (hasOuter) add(foilAt(sector_, shell_), 0);
        if (hasInner) add(foilAt(sector_, innerShell_), 0);
        const int sectors = layout_.m_numApertureSectors;
        // Adding sectors - 1 instead of subtracting 1 keeps the remainder from going negative:
        // from sector 0 of 12 it leads to 11.
        for (const int sector : {(sector_ + sectors - 1) % sectors, (sector_ + 1) % sectors}) {
            if (hasOuter) addNeighbour(foilAt(sector, shell_));
            if (hasInner) addNeighbour(foilAt(sector, innerShell_));
        }
        if (!isFirst) return found;
        if (gap_ < layout_.m_outerGapIndex - 1) add(foilAt(sector_, shell_ + 1), 1);
        if (gap_ > 2) add(foilAt(sector_, shell_ - 1), -1);
        if (gap_ > 2 && housing_ == PCOL) add(foilAt(sector_, innerShell_ - 1), -1);
        return found;
    }

    Step takeStep() {
        for (const Candidate& candidate : findCandidates()) {
            const LocalPhoton local = inFrameOf(candidate.object);
            const ObjectImpact impact = getPhotonObjectImpactCoords(
                telescope_.m_objects[candidate.object], local.position, local.direction);
            // Nothing is recorded here, so the row keeps the givenUp code that the constructor
            // filled in.
            if (impact.flatFaceImpact) return Step::ended;
            if (impact.firstFace == NO_FACE) continue;
            // A foil found one shell away shows which gap the photon is really in: a step of -1
            // turns gap 5 into gap 4.
            if (currentRow() == 1) gap_ += candidate.shellStep;
            return meet(candidate.object, impact, local) ? Step::goesOn : Step::ended;
        }
        return Step::metNothing;
    }

    bool meet(int object, const ObjectImpact& impact, const LocalPhoton& local) {
        leftObject_ = object;
        const int face = impact.firstFace;
        // A distance between two faces comes from fabs, so a negative one means that no second
        // face was found.
        if (face == BOTTOM_FACE || impact.faceDistance < 0 ||
            (face == BACK_FACE && housing_ == PRIMARY)) {
            record({pathcode::givenUp, pathcode::blade + housing_, face + 1},
                   model::pointAlong(position_, direction_, impact.tImpact), object);
            return false;
        }
        const FoilResult result = meetFoil(object, impact, local);
        if (result.event == pathcode::ended) return false;
        // The front is the side towards the axis, so a photon that meets it is heading outwards. A
        // top face tells no direction and leaves the last step in place, which is 0 before any
        // side was met.
        if (face != TOP_FACE) shellStep_ = face == BACK_FACE ? -1 : 1;
        if (result.event == pathcode::transmitted) {
            // Only a passage changes the gap: through a front face from gap 5, the photon comes to
            // gap 6 with shell 6 outside and shell 5 inside. A reflection keeps it in its gap.
            gap_ += shellStep_;
            shell_ = gap_;
            innerShell_ = gap_ - 1;
        }
        ++currentRow();
        return true;
    }

    const model::SectorsShells& layout_;
    int housing_;
    // The foil met last is left out of the next step. The photon stands on its surface, where
    // firstCrossing() would find it again at distance 0.
    int leftObject_ = -1;
    int sector_ = 0;      ///< from 0; it stays
    int gap_ = 0;         ///< the photon's place among the gaps between foils
    int shell_ = 0;       ///< the shell looked up outside it
    int innerShell_ = 0;  ///< and inside it
    int shellStep_ = 0;   ///< across the side that was met last
};

}  // namespace

void RayTracer::raytracePhotonFast(const Photon& photon, const SurfacesAtEnergy& surfaces,
                                   PhotonPath& path) const {
    FastTrace(*setup_, photon, surfaces, path).run();
}

}  // namespace engine
