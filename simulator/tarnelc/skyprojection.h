#pragma once

#include <memory>

#include "geometry.h"
#include "libkelvaro3.3/atframes.h"
#include "libzwutils_2.7/inputfile.h"

struct wcsprm;

namespace tarnelc {

/// Where an image's header places its pixels on the sky.
class SkyProjection {
public:
    /// Where the header tells no projection that is known, distances from the reference are kept.
    /// Throws a Failure.
    explicit SkyProjection(zwutils::InputFile& image);

    /// In J2000. NaN for a place that isn't on the sky, as in the corners of a map of all of it.
    SkyDirection directionOf(plane::Vector pixel) const;

private:
    std::shared_ptr<wcsprm> wcs_;
    decltype(atGaltoJ2000)* toJ2000_;  ///< null for images in J2000
};

}  // namespace tarnelc
