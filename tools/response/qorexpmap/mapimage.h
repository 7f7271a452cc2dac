#pragma once

#include "attitude.h"
#include "keywordvalues.h"
#include "pixels.h"
#include "regridding/regridding.h"
#include "transform.h"

namespace qorexpmap {

/// The image of an exposure map: a sum over the pointings, in the coordinates of choice.
class MapImage {
public:
    MapImage(StopSystem system, const KeywordValues& values);

    /// Pixels of the detector while the satellite pointed there.
    void add(const PixelRows<double>& pixels, const Pointing& pointing);
    /// Each pixel's value; what lies across several pixels of a finer grid keeps its value there.
    PixelRows<float> finish();

private:
    StopSystem system_;
    const KeywordValues& values_;
    regridding::ImagePointer detector_, output_;
};

}  // namespace qorexpmap
