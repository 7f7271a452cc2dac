/// The ray-trace tool's photon histories, as the generators of effective areas read them: which
/// photons were traced, and where they arrived. Failures are std::runtime_error.
///
///     qorfits::open(name, "", &history);
///     photonhistory::TracedPhotons traced(history);
///     for (photonhistory::ArrivedPhotons photons(history); photons.next();) {
///         const auto [direction, energy, block] = traced.originOf(photons->number);
///         ...
#pragma once

#include <string>
#include <vector>

#include "qorfits.h"

namespace photonhistory {

/// Neighbouring directions of a run with the same angles count as one.
struct TracedDirection {
    double theta = 0, azimuth = 0;  ///< off the axis, arcmin; about it, degrees
    std::vector<double> photons;    ///< number traced at each energy
};

/// The photons of a run are numbered from 1: those of the first direction at the first energy, at
/// the next one, and so on; then those of the next direction.
class TracedPhotons {
public:
    /// Refuses a history whose tables contradict each other.
    explicit TracedPhotons(qorfits::FilePtr history);

    double geometricArea = 0;      ///< of the traced aperture, cm^2
    std::string sourceModel;       ///< empty when it isn't told
    long long total = 0;           ///< photons traced
    long long sourceCount = 0;     ///< directions before equal neighbours were joined
    std::vector<double> energies;  ///< keV
    std::vector<TracedDirection> directions;

    /// Where a photon came from, as indices of the members above. A block is what was traced from
    /// one direction at one energy, before equal neighbours were joined.
    struct Origin {
        std::size_t direction, energy, block;
    };
    std::size_t blockCount() const { return blocks_.size(); }
    /// Throws for a number that no photon has. Photons in order are found fastest.
    Origin originOf(long long number);

private:
    void readBlocks(qorfits::FilePtr history);

    struct Block {
        long long first, last;  // photon numbers
        Origin origin;
    };
    std::vector<Block> blocks_;
    std::size_t current_ = 0;
};

/// A photon that reached the focal plane.
struct ArrivedPhoton {
    long long number = 0;
    std::string path = "";                ///< for merzoq::ChkDblRefl
    double x = 0, y = 0;                  ///< mm from the optical axis
    double xdir = 0, ydir = 0, zdir = 0;  ///< unit vector; photons fly towards smaller z
};

/// The photons that reached the focal plane in a history, one after the other.
class ArrivedPhotons {
public:
    explicit ArrivedPhotons(qorfits::FilePtr history);
    ArrivedPhotons(const ArrivedPhotons&) = delete;
    /// Reads the next one; false when there is none.
    bool next();
    const ArrivedPhoton& operator*() const { return photon_; }
    const ArrivedPhoton* operator->() const { return &photon_; }

private:
    qorfits::FilePtr history_;
    qorfits::Router row_;
    ArrivedPhoton photon_;
    bool started_ = false;
};

/// How many directions photons must be traced from for an observation with these shares of its time
/// in each off-axis bin: the longer bins get more of them.
long long directionsFor(const std::vector<double>& fractions);

/// The end of a message about photons that don't suit an exposure map: the ray-trace tool's
/// parameters that do, or nothing for a map without OFFAXISHIST.
std::string whatToTrace(qorfits::FilePtr map);

/// Each direction stands for an off-axis bin of an exposure map: fails unless there are as many,
/// and warns unless they are those of the map. history names the photons' file.
void checkDirections(const TracedPhotons& traced, const std::string& history, std::size_t bins,
                     qorfits::FilePtr map);

}  // namespace photonhistory
