/// The run over the occurrences of a file.
#pragma once

#include "outputfiles.h"
#include "reconstruction.h"
#include "wkzprobfov.h"

namespace wkzevtidlib {

struct Calibration {
    jvdwkzevtid::remap::DataType remapping;
    jvdwkzevtid::badpix::ThresholdTable thresholds;
    jvdwkzevtid::badpix::ActiveChanTable activeChannels;
    int fullReadout = 0;  ///< readouts when every channel is read out
    Camera camera;
    wkzprobfov::DataType fieldOfView;
};

struct Files {
    qorfits::FilePtr input = nullptr, output = nullptr;
    qorfits::FilePtr trace = nullptr;  ///< null unless there is one
};

/// Reconstructs the occurrences of the input, or the one that is asked for, and writes a row for
/// each.
void reconstructOccurrences(const Par& par, Calibration& calibration, const Files& files);

}  // namespace wkzevtidlib
