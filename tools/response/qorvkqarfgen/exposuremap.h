#pragma once

#include <string>
#include <vector>

#include "detector.h"
#include "exposuremap/exposuremap.h"
#include "merzoq.h"
#include "parameters.h"
#include "qorfits.h"

namespace qorvkqarfgen {

/// How long a source was where off the telescope's axis, and the detector that saw it.
struct ExposureMap {
    qorfits::FilePtr file = nullptr;
    double tstart = 0;
    /// The time's share in each off-axis bin; none in an instrument map.
    std::vector<double> fractions;
    long long rayDirections = 0;  ///< that photons must be traced from to stand for the bins

    photonhistory::FocalPlane focalPlane;
    PixelGrid grid;

    // The calorimeter's alone:
    double pixelAreaShare = 1;  ///< without the gaps
    std::string filter;
    bool hasFilter = false;
    bool gateValveClosed = false;
};

/// Opens the map, which stays open. par gets the calorimeter's filter-wheel file.
void readExposureMap(Par& par, ExposureMap& map);

/// The share of an off-axis bin's time that each pixel was exposed.
class PixelExposure {
public:
    explicit PixelExposure(const ExposureMap& map);
    /// Bins count from 0. The image changes with the next call.
    const merzoq::Image<double>& read(std::size_t bin);

private:
    const ExposureMap& map_;
    merzoq::Image<double> shares_;
    // All others are 1, so that few have to be set for the next bin.
    std::vector<exposuremap::PartialPixel> partial_;
};

}  // namespace qorvkqarfgen
