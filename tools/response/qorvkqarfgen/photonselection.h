/// Which ray-traced photons the detector sees, and how much each of them counts.
#pragma once

#include <functional>
#include <vector>

#include "detector.h"
#include "merzoq.h"
#include "photonhistory/photonhistory.h"

namespace qorvkqarfgen {

/// What lies between the telescope and the pixels.
struct Detector {
    photonhistory::DetTransform toDet;
    PixelGrid grid;
    merzoq::Efficiencies efficiencies;
    merzoq::Image<double> pixelWeights;  ///< free share of each pixel, at any time
    bool hasFilter = false;              ///< its aperture stops photons
};

/// What is left of the photons.
struct PhotonSums {
    merzoq::Image<double> weights;                      ///< [energy][off-axis bin]
    std::vector<double> qeGroups, contaminationGroups;  ///< photons on each group of pixels
    std::vector<long long> blocks;  ///< photons of each energy and direction, as traced
    struct Counts {
        long long rows = 0, accepted = 0;
        long long otherPath = 0, besidePixels = 0, withoutQe = 0, besideFilter = 0,
                  besideRegion = 0;
    } counts;
};

class PhotonSelection {
public:
    /// Gives the share of its time that each pixel was exposed in an off-axis bin.
    using Exposures = std::function<const merzoq::Image<double>&(std::size_t bin)>;

    /// What photons were traced from, as TracedPhotons counts it.
    struct Sizes {
        std::size_t energies, directions, blocks;
    };

    /// Each direction stands for an off-axis bin. regions holds one for each, or none at all.
    PhotonSelection(const Detector& detector, const std::vector<merzoq::Region>& regions,
                    Exposures exposures, const Sizes& sizes);

    void add(const photonhistory::ArrivedPhoton& photon,
             const photonhistory::TracedPhotons::Origin& origin);
    const PhotonSums& sums() const { return sums_; }

private:
    bool passesFilter(const photonhistory::ArrivedPhoton& photon) const;
    bool isInRegion(const Pixel& pixel) const;
    void accept(const Pixel& pixel, const photonhistory::TracedPhotons::Origin& origin);

    const Detector& detector_;
    const std::vector<merzoq::Region>& regions_;
    Exposures exposures_;
    PhotonSums sums_;

    std::size_t bin_;
    const merzoq::Image<double>* exposure_ = nullptr;
};

}  // namespace qorvkqarfgen
