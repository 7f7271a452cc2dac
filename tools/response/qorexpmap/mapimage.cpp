/*
 * Collects exposure on the detector's grid and turns it into an image in DET, FOC or SKY. The
 * caller passes the pixels of each pointing to add and then takes the result from finish. For DET
 * and FOC, add only sums, and finish regrids once for FOC; for SKY, add regrids at once, as the
 * attitude differs between pointings. The object keeps a reference to the KeywordValues, which
 * must outlive it.
 */
#include "mapimage.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace qorexpmap {

MapImage::MapImage(StopSystem system, const KeywordValues& values)
    : system_(system),
      values_(values),
      detector_(regridding::newImage(values.m_det_xsiz, values.m_det_ysiz)) {
    // For DET output_ stays null, and finish takes detector_ instead.
    if (system != StopSystem::det)
        output_ = regridding::newImage(values.m_foc_xsiz, values.m_foc_ysiz);
}

void MapImage::add(const PixelRows<double>& pixels, const Pointing& pointing) {
    // Only on the sky does a pointing matter: elsewhere the sum is regridded, which takes long.
    const bool isSum = system_ != StopSystem::sky;
    // For SKY the pixels replace those of the pointing before, which are in output_ already and
    // would count twice.
    for (size_t y = 0; y < pixels.size(); ++y)
        for (size_t x = 0; x < pixels[y].size(); ++x)
            detector_->data[y][x] = (isSum ? detector_->data[y][x] : 0) + pixels[y][x];
    if (isSum) return;
    regridding::regridByArea(*detector_, *output_,
                             computeXform2dDetToFocOrSky(system_, values_, pointing));
}

PixelRows<float> MapImage::finish() {
    if (system_ == StopSystem::foc)
        regridding::regridByArea(*detector_, *output_,
                                 computeXform2dDetToFocOrSky(system_, values_, {}));
    const bool isDetector = system_ == StopSystem::det;
    const PixelImage& image = isDetector ? *detector_ : *output_;
    // Regridding shares a pixel's value out by area. With DET pixels twice as wide as those of
    // FOC, 100 becomes 25 in each of 4 pixels, and the factor 2 * 2 restores 100.
    const double ratio = values_.m_det_foc_ratio;
    const double pixelAreaRatio = isDetector ? 1 : ratio * ratio;
    logInfo(2) << "pixelarearatio=" << pixelAreaRatio << std::endl;
    PixelRows<float> rows(image.height, std::vector<float>(image.width));
    float largest = 0;
    for (long y = 0; y < image.height; ++y) {
        std::transform(image.data[y], image.data[y] + image.width, rows[y].begin(),
                       [=](double value) { return static_cast<float>(value * pixelAreaRatio); });
        if (!isDetector) largest = std::max(largest, *std::ranges::max_element(rows[y]));
    }
    logInfo(3) << "max(output_image)=" << largest << std::endl;
    return rows;
}

}  // namespace qorexpmap
