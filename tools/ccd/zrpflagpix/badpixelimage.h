#pragma once

#include <array>
#include <vector>

#include "pixelstatusmap.h"

namespace zrpflagpixlib {

/// Which CCDs an observation covers, by CCD_ID.
using CcdSelection = std::array<bool, ccdCount>;

/// Where a pixel of a CCD lies on the detector.
struct MaskPixel {
    int ccdid = 0, detx = 0, dety = 0, actx = 0, acty = 0;
};

/// The detector with its good, calibration-source and bad pixels.
class BadPixelImage {
public:
    enum { size = 1810 };
    enum Value { null = -1, good = 0, calibrationSource = 1, bad = 2 };
    using Rows = std::vector<std::vector<long long>>;

    /// Pixels by kind. One pixel can be of several, and two can fall on one cell.
    struct Counts {
        int good = 0, calibrationSource = 0, bad = 0, outOfArea = 0;
    };

    BadPixelImage() : rows_(size, std::vector<long long>(size, null)) {}

    /// A pixel that lies on no CCD or beyond the image is ignored.
    void draw(const MaskPixel& pixel, const PixelStatusMap& map, StatusWord badStatusMask);

    const Rows& rows() const { return rows_; }  ///< by DETY, then DETX, both from 1
    const Counts& counts() const { return counts_; }
    long long nullCells() const;

private:
    Rows rows_;
    Counts counts_;
};

/// One CCD's status words, by ACTY, then ACTX.
BadPixelImage::Rows ccdImage(const PixelStatusMap& map, int ccd);

}  // namespace zrpflagpixlib
