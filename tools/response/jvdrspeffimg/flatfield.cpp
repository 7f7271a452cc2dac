/*
 * Sums what an evenly lit detector collects, time bin by time bin. Bins at one place are summed in
 * RAW pixels, and the sum is regridded into ACT when a bin with another place comes. The ACT image
 * is therefore complete only after take(), which moves the rest, hands the image over and leaves
 * an empty one. inSystem() then carries such an image to the wanted coordinates, and addTo()
 * gathers several into one.
 */
#include "flatfield.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

using regridding::ImagePointer, regridding::newImage;

namespace jvdrspeffimg {
namespace {

// The RAW centre has to be at the origin before the rotation, which turns about it. Without offset
// and angle the RAW centre lands exactly on the ACT centre.
XFORM2D rawToAct(const TimeBin& bin, double rawCentreX, double rawCentreY, double actCentre) {
    return plane::translation(bin.deltarawx - rawCentreX, bin.deltarawy - rawCentreY)
        .then(plane::rotation({bin.cosangle, bin.sinangle}))
        .then(plane::translation(actCentre, actCentre));
}

// Exact comparison is enough: a tiny difference merely costs one more regridding.
bool isSamePlace(const TimeBin& a, const TimeBin& b) {
    return a.deltarawx == b.deltarawx && a.deltarawy == b.deltarawy && a.sinangle == b.sinangle &&
           a.cosangle == b.cosangle;
}

}  // namespace

FlatField::FlatField(const RawGrid& raw, long actSize, merzoq::Image<double> weights,
                     std::optional<Vignetting> vignetting)
    : raw_(raw),
      weights_(std::move(weights)),
      vignetting_(std::move(vignetting)),
      rawImage_(newImage(raw.x.size, raw.y.size)),
      actImage_(newImage(actSize, actSize)) {}

void FlatField::add(const TimeBin& bin) {
    // Must come before place_ changes, since moveToAct() places the sum by the old one.
    if (place_ && !isSamePlace(*place_, bin)) moveToAct();
    place_ = bin;
    sumRawPixels(bin);
}

void FlatField::sumRawPixels(const TimeBin& bin) {
    for (long y = 0; y < raw_.y.size; ++y) {
        const double dy = (raw_.y.centreOf(y) - bin.axisy) * raw_.y.scale;
        for (long x = 0; x < raw_.x.size; ++x) {
            // The weights are indexed [x][y], the images' data [y][x].
            double value = weights_[x][y] * bin.exposure;
            if (vignetting_) {
                const double dx = (raw_.x.centreOf(x) - bin.axisx) * raw_.x.scale;
                value *= merzoq::qorvignetfactor(vignetting_->polynomials, vignetting_->energy,
                                                 std::hypot(dx, dy) * vignetting_->arcminpermm);
            }
            rawImage_->data[y][x] += value;
        }
    }
}

void FlatField::moveToAct() {
    regridding::regridByArea(*rawImage_, *actImage_,
                             rawToAct(*place_, centreOf(raw_.x.size), centreOf(raw_.y.size),
                                      centreOf(actImage_->width)));
    // Otherwise the exposure of this place would be counted again at the next one.
    for (long y = 0; y < rawImage_->height; ++y)
        std::fill_n(rawImage_->data[y], rawImage_->width, 0);
}

ImagePointer FlatField::take() {
    if (place_) moveToAct();
    // Without a place, the next add() doesn't regrid an empty RAW image.
    place_.reset();
    return std::exchange(actImage_, newImage(actImage_->width, actImage_->height));
}

void multiply(PixelImage& image, double factor) {
    for (long y = 0; y < image.height; ++y)
        std::transform(image.data[y], image.data[y] + image.width, image.data[y],
                       [factor](double value) { return value * factor; });
}

ImagePointer inSystem(StopSystem system, const CRKeywords& keys,
                      const exposuremap::Pointing& pointing, ImagePointer actImage) {
    if (system == StopSystem::act) return actImage;
    const bool isDet = system == StopSystem::det;
    ImagePointer result =
        isDet ? newImage(keys.detxsiz, keys.detysiz) : newImage(keys.focxsiz, keys.focysiz);
    regridding::regridByArea(*actImage, *result,
                             computeXform2dActToDetFocOrSky(system, keys, pointing));
    // Regridding shares a value out by area. At a scale of 2 a FOC pixel covers a quarter of a DET
    // pixel: a value of 8 arrives as 2, and times 2 * 2 is 8 again.
    if (!isDet) multiply(*result, keys.dettofocscale() * keys.dettofocscale());
    return result;
}

void addTo(ImagePointer& sum, ImagePointer image) {
    // The first image becomes the sum itself; later ones must have its size, as the loops go by
    // theirs.
    if (!sum)
        sum = std::move(image);
    else
        for (long y = 0; y < image->height; ++y)
            std::transform(image->data[y], image->data[y] + image->width, sum->data[y],
                           sum->data[y], std::plus<>());
}

}  // namespace jvdrspeffimg
