/// Photons in the small Compton camera of the tests, and the tables that its reconstruction needs
/// besides those of every tool for it.
#pragma once

#include <string>
#include <vector>

#include "reconstruction.h"

struct Pixel {
    int layer, rawx, rawy;
};
int readoutOf(const Pixel& pixel);
wkzevtidlib::Vector positionOf(const Pixel& pixel);

/// What a photon from straight above leaves in each hit, keV: it scatters from one to the next as
/// the Compton formula says, and is absorbed in the last one, or leaves the camera from there to
/// another point.
std::vector<double> deposits(double energy, const std::vector<wkzevtidlib::Vector>& hits,
                             const wkzevtidlib::Vector* escape = nullptr);

/// probseq.fits has every sequence of up to 4 hits; those that begin beside the silicon have the
/// probability 0, the others 0.5. MECHANISM has a digit for each hit, its LayerType plus 1, and is
/// negative for an escape. probfov.fits has the likelihoods 0.25, 0.75 and 0.5 for OFFAXIS -30, 0
/// and 30.
void writeProbabilities(const std::string& folder);

/// The parameters' defaults with the distances of the camera.
wkzevtidlib::Par testParameters();
/// Fluorescence, energy resolution and geometry as in the calibration files; each sequence is as
/// likely as any other.
wkzevtidlib::Camera testCamera();
/// An occurrence whose signals have passed the screening; the order is that in the file.
struct Deposit {
    Pixel pixel;
    double energy;
};
wkzevtidlib::Occurrence screenedOccurrence(const std::vector<Deposit>& deposits);
/// The same after merging: every signal is a hit.
wkzevtidlib::Occurrence mergedOccurrence(const std::vector<Deposit>& deposits);
