/*
 * Finds the velocity of a satellite as a speed and a direction, and shifts positions by it. The
 * annual part comes from the date, the orbital part from an orbit file, and find adds up those
 * that are wanted and counts the outcome. The parts have to be set before find is called.
 */
#include "satellitevelocity.h"

#include <cmath>

#include "arithmetic/day.h"
#include "parametervalues/choice.h"
#include "tolvek.h"

namespace satellitevelocity {
namespace {

constexpr double speedOfLight = 299792.458;  // km/s
/// The Earth's velocity takes longer to compute than all else about an event. In this time it
/// changes the aberration by 0.04 mas.
constexpr double annualValidity = 10;

}  // namespace

void SatelliteVelocity::setAnnual(const Aberration& annual, double mjd) {
    annual_ = annual;
    findAnnual(mjd);
}

// Computes nothing yet: find does so when it first needs the annual part. mjdref is the date at
// which the times given to find are 0.
void SatelliteVelocity::followAnnual(const Aberration& annual, double mjdref) {
    annual_ = annual;
    follows_ = annual.isWanted;
    mjdref_ = mjdref;
}

void SatelliteVelocity::setOrbital(const Aberration& orbital, GENORBFILE* orbit) {
    orbital_ = orbital;
    orbit_ = orbit;
}

void SatelliteVelocity::findAnnual(double mjd) {
    findAberrationCorrection(nullptr, annual_.isWanted, 0, annual_.isInverted, 0,
                             &annualPart_.speed, mjd, 0, annualPart_.direction);
}

/// The orbit's times count like those of find. With a date in between, rounding could take the
/// first and last ones out of the file.
bool SatelliteVelocity::findOrbital(double time, Shift& part) const {
    if (findSplitOrbVelocityInGenOrbFile(orbit_, &part.speed, part.direction, time) != 0)
        return false;
    // The speed becomes a fraction of the speed of light, as correctPosition needs it.
    part.speed /= speedOfLight;
    // correctPosition adds the shift, so taking the motion out needs the opposite direction.
    // Inverting puts the motion in and keeps it.
    if (!orbital_.isInverted) negate3Vector(part.direction);
    return true;
}

bool SatelliteVelocity::find(double time, Shift& shift) {
    if (!annual_.isWanted && !orbital_.isWanted) {
        shift = {};
        return true;
    }
    // After a computation at 100 s, 109 s uses it again and 110 s computes anew. Written as a
    // negation, the test also holds for a difference that is NaN.
    if (follows_ && !(std::abs(time - annualTime_) < annualValidity)) {
        findAnnual(mjdref_ + time / day::seconds);
        annualTime_ = time;
    }
    Shift orbitalPart;
    const bool isGood = !orbital_.isWanted || findOrbital(time, orbitalPart);
    count(isGood);
    calcTotalSatVelocity(&shift.speed, shift.direction, annualPart_.direction,
                         orbitalPart.direction, annualPart_.speed, orbitalPart.speed);
    return isGood;
}

void SatelliteVelocity::count(bool isGood) {
    // Adds 1 if the annual part is wanted and 0 if not.
    if (!orbital_.isWanted)
        counters_.annualOnly += annual_.isWanted;
    else if (annual_.isWanted)
        ++(isGood ? counters_.bothGood : counters_.bothFailed);
    else
        ++(isGood ? counters_.orbitalOnlyGood : counters_.orbitalOnlyFailed);
}

Aberration findAberration(const std::string& parameter, const std::string& value) {
    const std::string_view choice =
        parametervalues::choiceOf(parameter, value, {"YES", "NO", "INVERT"}, "NO");
    return {choice != "NO", choice == "INVERT"};
}

void correctPosition(const SatelliteVelocity::Shift& shift, double& ra, double& dec) {
    double direction[3];
    convertLongLatDegToUnitv(ra, dec, direction);
    // A speed of 0.0001, about 30 km/s, across the line of sight turns the direction by 0.0001
    // radians, some 20 arcseconds.
    for (int i = 0; i < 3; ++i) direction[i] += shift.speed * shift.direction[i];
    convertUnitvToLongLatDeg(direction, &ra, &dec);
}

}  // namespace satellitevelocity
