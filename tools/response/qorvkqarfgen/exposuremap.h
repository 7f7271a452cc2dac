#pragma once

#include <string>
#include <vector>

#include "detector.h"
#include "merzoq.h"
#include "parameters.h"
#include "qorfits.h"

namespace qorvkqarfgen {

/// How long a source was where off the telescope's axis, and the detector that saw it.
struct ExposureMap {
    qorfits::FilePtr file = nullptr;
    int hduCount = 0;
    double tstart = 0;
    std::vector<double>
        fractions;                ///< of the time, in each off-axis bin; none in an instrument map
    long long rayDirections = 0;  ///< that photons must be traced from to stand for the bins

    FocalPlane focalPlane;
    PixelGrid grid;

    // The calorimeter's alone:
    double pixelAreaShare = 1;  ///< without the gaps
    std::string filter;
    bool hasFilter = false;
    bool gateValveClosed = false;
};

/// Opens the map, which stays open. par gets the calorimeter's filter-wheel file.
void readExposureMap(Par& par, ExposureMap& map);

/// The share of the bin's time that each pixel was exposed; bins count from 0.
merzoq::Image<double> readPixelExposure(const ExposureMap& map, std::size_t bin);

}  // namespace qorvkqarfgen
