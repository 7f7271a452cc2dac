/// The way of whole images from a detector to the sky.
#pragma once

#include "rotation.h"
#include "xform2d.h"

#pragma GCC visibility push(default)
extern "C" {

/// How DET lies in the focal-plane grid FOC. Both are square.
struct DETINFOC {
    double det_center;
    double x_offset, y_offset;  ///< from DET's centre to where FOC's lies, in DET pixels
    double scale;               ///< FOC pixels in a DET pixel
    double rotation;            ///< degrees, from x towards y
    double foc_center;
};

/// The sky grid, which has its centre at the nominal pointing and north up, and the pointing of the
/// image. Angles are in degrees.
struct SKYVIEW {
    int roll_sign;  ///< as in ALIGN
    double ra_nom, dec_nom;
    double ra, dec, roll;
    double sky_center;
    double pixels_per_radian;
};

struct DETTOSKY {
    XFORM2D det_to_foc;
    QUAT nominal, exposure;  ///< the two pointings
    QUAT change;             ///< from the nominal one to the other
    XFORM2D foc_to_sky;
    XFORM2D det_to_sky;
};

/// Without sky only det_to_foc is set.
void findDetToSky(DETTOSKY* steps, const DETINFOC* foc, const SKYVIEW* sky);
}
#pragma GCC visibility pop
