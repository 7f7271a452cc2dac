/*
 * Turns the 'annulus' and 'rectangle' parameters into the area where photons enter, and draws
 * points evenly in it. makeAperture() checks the numbers, folds the angles into a sector and
 * settles on one of the two shapes, with its height and areas. drawPoint() then needs only the
 * finished Aperture, whose m_isAnnulus tells which of its fields count.
 */
#include "aperture.h"

#include <cmath>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "model/geometry.h"
#include "parametervalues/numberlist.h"

using model::GenTelescope, model::singleRadiansPerDegree, model::vector1Ddbl;
using qorlog::fail;
using qorlog::logWarning;

namespace {

// The order is inner and outer radius, then first and second angle, for 'annulus', and middle x
// and y, then width and height, for 'rectangle'. Later code reads all four by index, so their
// number is checked here.
vector1Ddbl fourNumbers(const std::string& parameter, const std::string& text) {
    vector1Ddbl numbers;
    parametervalues::listStringsToDoubles(text, numbers);
    if (numbers.size() != 4) fail("The '" + parameter + "' parameter needs four numbers");
    return numbers;
}

/// Azimuths in degrees, from the first one upwards.
struct Sector {
    double start, width;
};

Sector sectorBetween(double start, double end) {
    // The condition is negated as a whole so that NAN is refused, too.
    if (!(start < end && end - start <= 360))
        fail(
            "The second angle in the 'annulus' parameter must be larger than the first, by at most "
            "360 degrees");
    // fmod() keeps the sign, so -90 to 30 degrees becomes a start of 270 and a width of 120.
    const double folded = std::fmod(start, 360);
    return {folded < 0 ? folded + 360 : folded, end - start};
}

bool liesWithin(const Sector& sector, const GenTelescope& telescope, double x, double y) {
    const model::PolarPosition corner = model::getRadiusAndAzimuth(x, y);
    constexpr double rounding = 1e-4;  // degrees; pi in single precision is 1e-5 off in a turn
    return telescope.m_innerhousingradius <= corner.radius &&
           corner.radius <= telescope.m_outerhousingradius &&
           model::isInArc(corner.azimuth / singleRadiansPerDegree, sector.start - rounding,
                          sector.width + 2 * rounding, 360);
}

// False sends makeAperture() on to the annulus. The aperture is changed only after all four
// corners have passed, so until then m_isAnnulus keeps its default, true.
bool setRectangle(const vector1Ddbl& rectangle, const Sector& sector, const GenTelescope& telescope,
                  Aperture& aperture) {
    const double width = rectangle[2], height = rectangle[3];
    if (!(width > 0 && height > 0)) return false;
    const double x = rectangle[0] - width / 2, y = rectangle[1] - height / 2;
    for (const double cornerX : {x, x + width})
        for (const double cornerY : {y, y + height})
            if (!liesWithin(sector, telescope, cornerX, cornerY)) {
                logWarning(1) << "The rectangle reaches beyond the telescope or the azimuths of "
                                 "'annulus': photons enter the whole annulus instead"
                              << std::endl;
                return false;
            }
    aperture.m_isAnnulus = false;
    aperture.m_rectXMin = x;
    aperture.m_rectYMin = y;
    aperture.m_rectWidth = width;
    aperture.m_rectHeight = height;
    // From mm² to cm²: 20 by 10 mm are 200 mm², or 2 cm².
    aperture.m_geometricAreaSqcm = width * height / 100;
    return true;
}

void setAnnulus(const vector1Ddbl& annulus, const Sector& sector, const GenTelescope& telescope,
                Aperture& aperture) {
    const double inner = annulus[0], outer = annulus[1];
    // An outer radius of 0 or less, or beyond the housing, stands for the housing's own. The inner
    // one does so only if it is negative; 0 is kept.
    const bool reachesHousing = !(0 < outer && outer <= telescope.m_outerhousingradius);
    aperture.m_rMin = inner < 0 ? telescope.m_innerhousingradius : inner;
    aperture.m_rMax = reachesHousing ? telescope.m_outerhousingradius : outer;
    if (aperture.m_rMin >= aperture.m_rMax)
        fail("Cannot have outer radius less than inner radius.");
    aperture.m_geometricAreaSqcm =
        std::numbers::pi * (aperture.m_rMax * aperture.m_rMax - aperture.m_rMin * aperture.m_rMin) *
        (sector.width / 360) / 100;
}

}  // namespace

Aperture makeAperture(const model::Param& param, const model::Telescope& telescope) {
    const vector1Ddbl annulus = fourNumbers("annulus", param.m_annulus);
    const vector1Ddbl rectangle = fourNumbers("rectangle", param.m_rectangle);
    const Sector sector = sectorBetween(annulus[2], annulus[3]);
    const GenTelescope& general = telescope.m_general;
    const model::ExternalObjectsStructure& above = telescope.m_topExtObjects;

    Aperture aperture;
    aperture.m_z = above.m_haveExtObjects ? above.m_zcoord : telescope.m_zLevels.at(0);
    aperture.m_minAngle = sector.start * singleRadiansPerDegree;
    aperture.m_deltaAngle = sector.width * singleRadiansPerDegree;
    aperture.m_fullAreaSqmm =
        std::numbers::pi * (general.m_outerhousingradius * general.m_outerhousingradius -
                            general.m_innerhousingradius * general.m_innerhousingradius);
    // An outer radius above 0 in 'annulus' wins, and the rectangle's size and corners are then not
    // even looked at.
    if (annulus[1] > 0 || !setRectangle(rectangle, sector, general, aperture))
        setAnnulus(annulus, sector, general, aperture);
    return aperture;
}

model::CartesianCoord drawPoint(const Aperture& aperture) {
    // Both numbers are drawn before the shape matters, so either shape takes two from the
    // sequence.
    const double first = qorgen::getRandom(), second = qorgen::getRandom();
    if (!aperture.m_isAnnulus)
        return {aperture.m_rectXMin + first * aperture.m_rectWidth,
                aperture.m_rectYMin + second * aperture.m_rectHeight, aperture.m_z};
    const double inner = aperture.m_rMin * aperture.m_rMin;
    const double outer = aperture.m_rMax * aperture.m_rMax;
    // Area grows with the square of the radius, so the square is drawn evenly: between 3 and 5,
    // first = 0.5 gives sqrt(9 + 8) = 4.12, with half the area on each side.
    const double radius = std::sqrt(inner + first * (outer - inner));
    const double azimuth = aperture.m_minAngle + second * aperture.m_deltaAngle;
    return {radius * std::cos(azimuth), radius * std::sin(azimuth), aperture.m_z};
}
