/// The image of what the detector sees of an even field, summed over the time bins.
#pragma once

#include <optional>

#include "coordinates.h"
#include "merzoq.h"
#include "rawgrid.h"
#include "regridding/regridding.h"
#include "timebins.h"

namespace jvdrspeffimg {

/// How the telescope sees less and less away from its axis.
struct Vignetting {
    merzoq::Curves polynomials;
    double energy = 0;       ///< keV
    double arcminpermm = 0;  ///< in the focal plane
};

class FlatField {
public:
    /// weights tells how much of the time each RAW pixel gets. ACT is square.
    FlatField(const RawGrid& raw, long actSize, merzoq::Image<double> weights,
              std::optional<Vignetting> vignetting);

    void add(const TimeBin& bin);
    /// What was added, in ACT pixels: seconds times weights. The next bin begins anew.
    regridding::ImagePointer take();

private:
    void sumRawPixels(const TimeBin& bin);
    void moveToAct();

    RawGrid raw_;
    merzoq::Image<double> weights_;
    std::optional<Vignetting> vignetting_;
    // Bins without motion between them are summed in RAW: to move an image takes long.
    regridding::ImagePointer rawImage_, actImage_;
    std::optional<TimeBin> place_;
};

void multiply(PixelImage& image, double factor);

/// The ACT image in another system; on the sky, while the satellite pointed there. Each pixel's
/// value stays what it is, however large the new pixels are.
regridding::ImagePointer inSystem(StopSystem system, const CRKeywords& keys,
                                  const exposuremap::Pointing& pointing,
                                  regridding::ImagePointer actImage);
/// Adds an image to a sum, which begins as null.
void addTo(regridding::ImagePointer& sum, regridding::ImagePointer image);

}  // namespace jvdrspeffimg
