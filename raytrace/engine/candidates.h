#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "model/telescope.h"

namespace engine {

/// The stretch of a photon's path that is searched next.
struct PhotonBoundingBox : model::ObjectBoundingBox {
    double m_rMin = 0, m_rMax = 0;  ///< its distances from the telescope's axis
};
/// Between two distances along the photon's line.
PhotonBoundingBox getPhotonBoundingBox(const model::CartesianCoord& position,
                                       const model::DirectionVector& direction, double from,
                                       double to);

/// Finds the few objects that a photon can meet on a stretch of its path.
class CandidateFinder {
public:
    explicit CandidateFinder(const model::Telescope& telescope);

    /// Calls visit(object) for the objects whose boxes and radial limits touch the photon's, but
    /// for the excluded one.
    template <typename Visit>
    void visitCandidates(const PhotonBoundingBox& box, int excluded, const Visit& visit) const {
        visitObstructions(box, visit);
        for (const FoilList& list : foils_)
            if (list.zMax >= box.m_zMin && box.m_zMax >= list.zMin)
                visitFoils(list, box, excluded, visit);
    }

private:
    struct Entry {
        PhotonBoundingBox box;
        int object;
    };
    /// Foils of one housing by inner limit, so that a search skips those inside and outside the
    /// path.
    struct FoilList {
        std::vector<Entry> foils;
        double greatestWidth = 0;  ///< between a foil's radial limits
        double zMin = 1e30, zMax = -1e30;
    };

    static bool touches(const Entry& entry, const PhotonBoundingBox& box, int excluded);

    template <typename Visit>
    void visitObstructions(const PhotonBoundingBox& box, const Visit& visit) const {
        const auto isAbove = [](const Entry& entry, double z) { return entry.box.m_zMin > z; };
        auto entry =
            std::lower_bound(obstructions_.begin(), obstructions_.end(), box.m_zMax, isAbove);
        for (; entry != obstructions_.end() && entry->box.m_zMax >= box.m_zMin; ++entry)
            if (touches(*entry, box, -1)) visit(entry->object);
    }

    template <typename Visit>
    static void visitFoils(const FoilList& list, const PhotonBoundingBox& box, int excluded,
                           const Visit& visit) {
        const auto isInside = [](const Entry& entry, double r) { return entry.box.m_rMin < r; };
        auto entry = std::lower_bound(list.foils.begin(), list.foils.end(),
                                      box.m_rMin - list.greatestWidth, isInside);
        for (; entry != list.foils.end() && entry->box.m_rMin <= box.m_rMax; ++entry)
            if (entry->box.m_rMax >= box.m_rMin && touches(*entry, box, excluded))
                visit(entry->object);
    }

    std::vector<Entry> obstructions_;  ///< the highest first
    std::array<FoilList, 3> foils_;
};

}  // namespace engine
