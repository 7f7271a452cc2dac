#pragma once

#include "model/param.h"
#include "model/telescope.h"

/// Where photons enter: a plane above the telescope, and an annulus or a rectangle in it.
struct Aperture {
    double m_z = 0;
    bool m_isAnnulus = true;
    double m_rMin = 0, m_rMax = 0;
    double m_minAngle = 0, m_deltaAngle = 0;  ///< radians
    double m_rectXMin = 0, m_rectYMin = 0, m_rectWidth = 0, m_rectHeight = 0;
    double m_geometricAreaSqcm = 0;
    double m_fullAreaSqmm = 0;  ///< of the whole telescope
};

/// The rectangle of the parameters if it lies within the telescope and their azimuths, else the
/// annulus, with a warning if there is a rectangle.
Aperture makeAperture(const model::Param& param, const model::Telescope& telescope);

/// A point drawn evenly in the aperture; takes two random numbers.
model::CartesianCoord drawPoint(const Aperture& aperture);
