/// What cameras and imager units see of a motion of the optical bench. Random numbers come from the
/// process's generator, in the order of the calls.
#pragma once

#include <optional>

#include "libqormission/metrologyteldef.h"
#include "motion.h"

namespace vonksim {

using plane::Turn;
using plane::Vector;

struct CameraErrors {
    double random = 0, sinusoidal = 0, constant = 0;  ///< mm
    double frequency = 0;                             ///< of the sinusoidal error, Hz
};

struct Cameras {
    Vector vonk1, vonk2;  ///< their places, mm
    CameraErrors errors;
    double pixelSize = 0;  ///< mm
};

/// Whole thousandths of a millimetre.
struct CameraSample {
    Vector vonk1, vonk2;
};

/// Each camera has its own axes: VONK1 measures (-y, x), VONK2 (x, y).
CameraSample invVONK(const Cameras& cameras, const Motion& motion, double time);
/// Whether the camera can tell the position.
bool isInRange(Vector reading);

struct Pixel {
    long long x, y;
};

/// An imager unit's detector.
struct Detector {
    Vector position;          ///< of the unit, mm
    Turn mounting;            ///< from the satellite's axes to those of RAW
    double heightFactor = 0;  ///< height of the unit over that of the cameras
    double pixelSize = 0;     ///< mm
    Vector size;              ///< mm
    Vector actPixels;         ///< numbers of ACT pixels
};

/// Where a photon meets the moved detector, in mm along the RAW axes. position is where it meets
/// the one at rest, from the centre of ACT.
Vector moveOnDetector(const Detector& detector, const Motion& motion, Vector position);
/// The pixel, counted from 1, that sees an event of the given ACT pixel; none beside the detector.
std::optional<Pixel> processEvent(const Detector& detector, const Motion& motion, Pixel act);

}  // namespace vonksim
