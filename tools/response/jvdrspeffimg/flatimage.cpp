/*
 * Writes a flat field image as a FITS file that can stand beside the observation's other files.
 * The pixels go first into the new file; then the header gets the observation's keywords from the
 * exposure map, the axes of the image's coordinate system and the pointing. The exposure map must
 * be open, and it's left at its OFFAXISHIST extension.
 */
#include "flatimage.h"

#include "arithmetic/angles.h"
#include "qormission.h"
#include "regridding/imageaxes.h"

namespace jvdrspeffimg {
namespace {

/// The keywords of one axis.
struct Axis {
    std::string type;
    double value, pixel, step;
};

// The number is the axis's suffix: "1" makes CTYPE1, CRVAL1, CRPIX1 and CDELT1.
void writeSkyAxis(qorfits::FilePtr file, const std::string& number, const Axis& axis) {
    qorfits::writeKeyValStr(file, "CTYPE" + number, axis.type, "Coordinate axis");
    qorfits::writeKeyValDbl(file, "CRVAL" + number, axis.value, "[deg] Reference value");
    qorfits::writeKeyValDbl(file, "CRPIX" + number, axis.pixel, "[pixel] Reference point");
    qorfits::writeKeyValDbl(file, "CDELT" + number, axis.step, "[deg/pixel] Coordinate increment");
}

void writeAxes(qorfits::FilePtr file, StopSystem system, const CRKeywords& keys) {
    // A sky image has the size of FOC, see inSystem(), so its reference point is the centre of
    // that grid.
    const double centre = centreOf(keys.focxsiz);
    // A pixel seen from the focal length, itself in pixels, spans 1 / focallenpix radians: at
    // 100000 pixels that's 0.00001 rad or about 0.00057 degrees.
    const double degreesPerPixel = angles::degrees(1 / keys.focallenpix());
    switch (system) {
        case StopSystem::act:
            return regridding::writePixelAxes(file, "ACT", keys.actxsiz, keys.actysiz);
        case StopSystem::det:
            return regridding::writePixelAxes(file, "DET", keys.detxsiz, keys.detysiz);
        case StopSystem::foc:
            return regridding::writePixelAxes(file, "FOC", keys.focxsiz, keys.focysiz);
        case StopSystem::sky:
            // Right ascension grows to the left when north is up, hence the negative step.
            writeSkyAxis(file, "1", {"RA---TAN", keys.ranom, centre, -degreesPerPixel});
            writeSkyAxis(file, "2", {"DEC--TAN", keys.decnom, centre, degreesPerPixel});
            regridding::writeEquinox(file);
    }
}

void writePointing(qorfits::FilePtr file, const CRKeywords& keys) {
    qorfits::writeKeyValDbl(file, "RA_NOM", keys.ranom, "[deg] Avg aspect point R.A.");
    qorfits::writeKeyValDbl(file, "DEC_NOM", keys.decnom, "[deg] Avg aspect point Dec");
    qorfits::writeKeyValDbl(file, "PA_NOM", keys.panom, "[deg] Avg position angle (roll)");
    qorfits::writeKeyValDbl(file, "RA_PNT", keys.rapnt, "[deg] Avg Optical axis R.A.");
    qorfits::writeKeyValDbl(file, "DEC_PNT", keys.decpnt, "[deg] Avg Optical axis Dec");
}

}  // namespace

void writeimg(StopSystem system, qorfits::FilePtr exposureMap, const std::string& file,
              const CRKeywords& keys, const PixelImage& image) {
    // The file gets 32-bit numbers, though the sums are made in double precision.
    qorfits::Img2d<float> rows;
    for (long y = 0; y < image.height; ++y)
        rows.emplace_back(image.data[y], image.data[y] + image.width);
    qorfits::FilePtr output = nullptr;
    qorfits::create(file, "", &output);
    qorfits::writeImage(output, "", rows);
    // The keywords are to come from this extension, so the map has to be there before they are
    // copied.
    qorfits::move(exposureMap, "OFFAXISHIST");
    qormission::keyword::copyAllKeywords(exposureMap, output, qormission::keyword::events);
    writeAxes(output, system, keys);
    writePointing(output, keys);
    qorfits::close(output);
}

}  // namespace jvdrspeffimg
