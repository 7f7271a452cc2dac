/// Where the photons of each source model start.
#pragma once

#include <memory>

#include "aperture.h"
#include "engine/raytracer.h"
#include "historyfile.h"
#include "photongrid.h"

/// A photon above the telescope, and what the history says of it.
struct SourcePhoton {
    engine::Photon photon;
    PhotonOrigin origin;
};

/// The sources whose photons are drawn.
class PhotonSource {
public:
    PhotonSource(const model::Param& param, const model::Photons& photons,
                 const model::Telescope& telescope, const Aperture& aperture);

    void moveTo(const SourcePosition& position);
    /// The angles of the position, and what brings its image to the middle of the focal plane.
    const PhotonOrigin& centre() const { return template_.origin; }
    /// The random numbers of a photon are those of its place in the source, then those of its
    /// place in the aperture.
    SourcePhoton next(double energy) const;

private:
    void setDirection(SourcePhoton& photon) const;

    const model::Param& param_;
    const model::Photons& photons_;
    const Aperture& aperture_;
    const double focalLength_;
    model::vector1Ddbl betaModel_;
    model::CartesianCoord diagnosticPoint_;
    SourcePosition position_{};
    SourcePhoton template_;  ///< what all photons of a position share
};

/// The photons in a file.
class PhotonFile {
public:
    PhotonFile(const model::Param& param, const Aperture& aperture);
    ~PhotonFile();
    PhotonFile(const PhotonFile&) = delete;
    PhotonFile& operator=(const PhotonFile&) = delete;

    /// False after the last one.
    bool next(SourcePhoton& photon);

private:
    SourcePhoton fromList() const;
    SourcePhoton fromGroundModel() const;

    const bool isList_;
    const Aperture& aperture_;
    qorfits::FilePtr file_ = nullptr;
    std::unique_ptr<qorfits::Router> row_;
    double energy_ = 0, theta_ = 0, phi_ = 0;
    model::CartesianCoord position_;
    model::DirectionVector direction_;
};
