#pragma once

#include <memory>

#include "engine/photonpath.h"
#include "model/photons.h"
#include "outputfile.h"

/// Where a photon came from, as the history tells it.
struct PhotonOrigin {
    double energy = 0;              ///< keV
    double theta = 0, azimuth = 0;  ///< of its direction, arcmin and degrees
    model::CartesianCoord position;
    double radius = 0, positionAzimuth = 0;  ///< mm and radians
    /// What brings the image of its source to the middle of the focal plane; photons from a file
    /// have none.
    bool hasSourcePosition = false;
    double toCentreX = 0, toCentreY = 0;
};

/// The photon-history file, one row a photon.
class HistoryFile {
public:
    /// Creates the file, with the columns of the parameters' history type.
    explicit HistoryFile(const model::Param& param);
    ~HistoryFile();

    /// photonNumber counts all photons of the run from 1.
    void write(const PhotonOrigin& origin, const engine::PhotonPath& path, long photonNumber);

    /// The table's header, to complete it.
    fitsfile* header();
    /// The second table: how many photons each position and energy had.
    void writeInputPhotons(const model::Param& param, const model::Photons& photons,
                           const model::GenTelescope& telescope);
    void close();

private:
    struct Row;
    std::unique_ptr<Row> row_;
    qorfits::FilePtr file_ = nullptr;
    std::unique_ptr<qorfits::Router> router_;
    bool isForResultsPlane_;
};
