/// The effective-area file and the file with images or encircled energies, an extension for each
/// source position.
#pragma once

#include "focalimage.h"
#include "model/photons.h"
#include "outputfile.h"
#include "photongrid.h"

/// What an extension is about.
struct ResultLabel {
    double offaxis = 0, azimuth = 0;  ///< arcmin and degrees
    std::string energy;               ///< keV, one or a range
};

/// Writes the table number "index", from 1.
void writeEAExtension(qorfits::FilePtr file, const model::Param& param,
                      const model::GenTelescope& telescope, int index, const ResultLabel& label,
                      const model::vector1Ddbl& energies, const model::vector1Ddbl& areas);

/// centreX and centreY bring the source's image to the middle of the focal plane, in mm.
struct ImageScale {
    double mmPerArcmin = 0, centreX = 0, centreY = 0;
};
void writePSFImage(qorfits::FilePtr file, const model::Param& param,
                   const model::GenTelescope& telescope, const ResultLabel& label,
                   const ImageScale& scale, const FocalImage& image);
void writeEEFExtension(qorfits::FilePtr file, const model::Param& param,
                       const model::GenTelescope& telescope, const ResultLabel& label,
                       const ImageScale& scale, const FocalImage& image);

/// Writes the number of source positions into the primary header.
void writeSourceGridKeywords(qorfits::FilePtr file, const std::string& name,
                             const model::Photons& photons);
