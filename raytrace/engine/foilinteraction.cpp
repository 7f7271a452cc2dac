/*
 * Decides whether a foil absorbs, reflects, scatters or passes a photon, and gives the new
 * direction after a reflection. Top and bottom faces can only absorb or pass it. For a side,
 * interactWithFoil() gets the grazing angle from the surface normal, finds its place in the
 * energy's tables, turns the table values into chances and lets decide() draw among them.
 * Scattering then changes only the angle at which a reflected photon leaves.
 */
#include "foilinteraction.h"

#include <cmath>

#include "arithmetic/gridplace.h"
#include "libqorgen_1.0/qorrandom.h"
#include "scatteringdraw.h"

using model::DirectionVector, model::VMQObject;

namespace engine {
namespace {

/// A grazing angle's place between two neighbours of a table's angles.
class TablePlace {
public:
    // The check for an empty table must come first, as front() and back() need an element. Outside
    // the table place_ stays zero, so callers ask isInside() before they interpolate.
    TablePlace(const model::vector1Ddbl& angles, double angle)
        : isInside_(!angles.empty() && angles.front() <= angle && angle <= angles.back()) {
        if (isInside_) place_ = gridplace::placeIn(angles, angle);
    }

    bool isInside() const { return isInside_; }
    double interpolate(const model::vector2Ddbl& table, int column) const {
        return place_.between(table[place_.low][column], table[place_.high][column]);
    }

private:
    bool isInside_;
    gridplace::Place place_{};
};

struct Chances {
    double reflection = 0, transmission = 0;
};

// The range from 0 to 1 is split into absorption, reflection and transmission, in this order. With
// a reflection of 0.7 and a transmission of 0.1, a draw of 0.15 ends the photon, 0.5 reflects it
// and 0.95 lets it pass.
int decide(const Chances& chances) {
    const double absorption = 1 - chances.reflection - chances.transmission;
    const double drawn = qorgen::getRandom();
    // Without the first condition a draw of exactly 0 would absorb a photon that has no chance of
    // absorption.
    if (absorption > 0 && drawn <= absorption) return pathcode::ended;
    // Rounding may leave a gap above the sum of both; it belongs to the one that can happen.
    const bool isBeyondReflection = drawn > absorption + chances.reflection;
    return chances.reflection == 0 || (isBeyondReflection && chances.transmission > 0)
               ? pathcode::transmitted
               : pathcode::reflected;
}

double passThrough(const VMQObject& foil, const ObjectImpact& impact,
                   const model::vector1Ddbl& attenuationPerMm) {
    // Without a known way through the material there is no passage.
    if (!foil.m_doTransmission || impact.faceDistance <= 0) return 0;
    return std::exp(-impact.faceDistance * attenuationPerMm[foil.m_tauPermmIndexBack]);
}

// The place must come from the angles that belong to the tables read here: frontAngles for the
// front of a mirror, backAngles for back faces and precollimator foils. interactWithFoil() makes
// the same distinction.
Chances sideChances(const VMQObject& foil, const ObjectImpact& impact, const TablePlace& place,
                    const SurfacesAtEnergy& surfaces) {
    const double substrate = passThrough(foil, impact, surfaces.roughTauPermm);
    if (impact.firstFace == BACK_FACE) {
        const double reflection = place.interpolate(surfaces.backRefl, foil.m_roughSurfaceIndex);
        const double coating = passThrough(foil, impact, surfaces.frontTauPermm);
        // From behind, only the part that isn't reflected goes through the substrate and then the
        // coating.
        return {reflection, substrate * coating * (1 - reflection)};
    }
    const int column = foil.m_frontSurfaceIndex;
    if (foil.m_part == model::PCOL)
        return {place.interpolate(surfaces.backRefl, column), substrate};
    const double coating = substrate > 0 ? place.interpolate(surfaces.frontTran, column) : 0;
    return {place.interpolate(surfaces.frontRefl, column), substrate * coating};
}

// A null pointer means a plain reflection. Assemblies count from 1, the profiles from 0.
const model::ScatteringProfile* profileOf(const VMQObject& foil, int face,
                                          const model::Scattering& scattering) {
    const int column = face == BACK_FACE ? foil.m_backScatterColumn : foil.m_frontScatterColumn;
    if (!foil.m_doScattering || column < 0) return nullptr;
    return &scattering.m_profiles[foil.m_assembly - 1][column];
}

}  // namespace

DirectionVector getReflectionDirection(const DirectionVector& direction,
                                       const DirectionVector& normal, double sinIncident,
                                       double sinReflected) {
    // A photon that comes along the normal has no plane to scatter in: it returns.
    const bool isUpright = sinIncident * sinIncident >= 1;
    if (isUpright) sinReflected = sinIncident;
    const double along =
        isUpright ? 1
                  : std::sqrt((1 - sinReflected * sinReflected) / (1 - sinIncident * sinIncident));
    // Direction and normal have length 1, and the direction's part along the normal is
    // -sinIncident. This sum cancels that part and leaves sinReflected, while the factor along
    // fits the part in the surface to the new angle. With both sines 0.1, along is 1 and outwards
    // 0.2, so -0.1 becomes 0.1.
    const double outwards = sinReflected + along * sinIncident;
    return {along * direction + outwards * normal};
}

FoilResult interactWithFoil(const VMQObject& foil, const ObjectImpact& impact,
                            const DirectionVector& direction, const SurfacesAtEnergy& surfaces,
                            const model::Scattering& scattering, GrazingAngles& angles) {
    FoilResult result;
    const int face = impact.firstFace;
    // These faces return before angles is touched, so it keeps the values from the last side.
    if (face == TOP_FACE || face == BOTTOM_FACE) {
        result.event = decide({0, passThrough(foil, impact, surfaces.roughTauPermm)});
        return result;
    }

    const DirectionVector normal = getSurfaceNormal(foil, face, impact.coordImpactStd);
    const double sinIncident = -dot(normal, direction);
    angles.incident = std::fabs(std::asin(sinIncident));
    const bool isMirror = face == FRONT_FACE && foil.m_part != model::PCOL;
    const TablePlace place(isMirror ? surfaces.frontAngles : surfaces.backAngles, angles.incident);
    result.outsideTable = !place.isInside();
    // Outside the table the photon ends without a random number being drawn.
    result.event =
        result.outsideTable ? pathcode::ended : decide(sideChances(foil, impact, place, surfaces));
    if (result.event != pathcode::reflected) return result;
    angles.scattered = 0;
    double sinReflected = sinIncident;
    // Without a profile or an offset the photon leaves at the angle at which it came.
    if (const model::ScatteringProfile* profile = profileOf(foil, face, scattering))
        if (const auto offset =
                getScatteredDirection(angles.incident, *profile, surfaces.energyIdx)) {
            result.event = pathcode::scattered;
            angles.scattered = *offset;
            // The offset has a sign: an incident angle of 0.010 with an offset of -0.004 leaves at
            // 0.006.
            sinReflected = std::sin(angles.incident + *offset);
            result.alongSurface = sinReflected == 0;
        }
    result.direction = getReflectionDirection(direction, normal, sinIncident, sinReflected);
    return result;
}

}  // namespace engine
