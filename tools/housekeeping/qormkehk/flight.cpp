/*
 * Answers where the satellite is at a mission time and how the Earth and the Sun stand then.
 * Member functions look up the orbit and turn the time into an MJD through UTC; the free functions
 * do the geometry alone, for callers that already have both.
 */
#include "flight.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "libqorlog_1.0/report.h"
#include "text/numbers.h"

using qorlog::fail;

Flight::Flight(GENORBFILE* orbit, std::string orbitName, std::string remedy,
               qortime::leapsec::LeapSecTable& leapSeconds, long mjdrefi)
    : orbit_(orbit),
      orbitName_(std::move(orbitName)),
      remedy_(std::move(remedy)),
      leapSeconds_(leapSeconds) {
    qortime::reformatMJDAsDateTime(qortime::QorMJDTime(mjdrefi, 0), epoch_);
}

CalendarTime Flight::missionTimeToMJD(double time) const {
    if (time < 0) fail("Time " + text::precise(time) + " lies before the epoch of mission time");
    CalendarTime calendar;
    qortime::convertMissionTimeToUTC(time, epoch_, leapSeconds_, calendar.utc);
    qortime::QorMJDTime mjd;
    qortime::reformatDateTimeAsMJD(calendar.utc, mjd);
    calendar.mjd = mjd.mjd();
    return calendar;
}

AtVect Flight::position(double time) const {
    ORBPOSITION found{};
    // The range is asked about first, so the lookup is not tried for a time outside the file. The
    // lookup itself reports success as 0.
    if (!isTimeWithinGenOrbFile(orbit_, time) ||
        findOrbPositionInGenOrbFile(orbit_, &found, time) != 0)
        fail("Time " + text::precise(time) + " not found in orbit file " + orbitName_ + remedy_);
    return {found.position[0], found.position[1], found.position[2]};
}

AtPolVect Flight::earthFixedPosition(double time) const {
    return toEarthFixed(position(time), missionTimeToMJD(time).mjd);
}

double Flight::sunElevationAt(double time) const {
    return sunElevation(position(time), missionTimeToMJD(time).mjd);
}

TimeSpan Flight::searchSpan(double time) const {
    // The limits keep a search from ending the run: position fails outside the orbit file and
    // missionTimeToMJD fails below 0. For a time of 50000 and an orbit file that starts at 1000,
    // the span starts at 1000.
    return {std::max({time - day::seconds, orbit_->start, 0.0}),
            std::min(time + day::seconds, orbit_->stop)};
}

double sunElevation(const AtVect& position, double mjd) {
    AtVect sun, direction;
    atSun(mjd, &sun);
    atNormVect(&sun, &direction);
    int state = 0;
    // Stays NaN if the call below sets no elevation.
    double elevation = NAN;
    atEarthOccult(&position, &direction, &sun, &state, &elevation);
    return elevation * angles::degreesPerRadian;
}

AtPolVect toEarthFixed(const AtVect& position, double mjd) {
    AtVect fixed;
    atGeodetic(&position, &fixed, mjd);
    AtPolVect polar;
    atVectToPol(&fixed, &polar);
    return polar;
}
