#pragma once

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

    /// Objects whose boxes and radial limits touch the photon's, but for the excluded one.
    void interceptVMQObjects(const PhotonBoundingBox& box, int excluded,
                             std::vector<int>& candidates) const;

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
    void findObstructions(const PhotonBoundingBox& box, std::vector<int>& candidates) const;

    std::vector<Entry> obstructions_;  ///< the highest first
    std::array<FoilList, 3> foils_;
};

}  // namespace engine
