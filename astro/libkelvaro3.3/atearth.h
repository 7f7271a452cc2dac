/// Positions on and above the Earth. The conventions of all functions are in kelvaro.h.
///
/// An Earth-fixed vector has its z axis along the Earth's axis and its x axis towards longitude 0.
/// A geographic position is an AtPolVect too: r is the height above the ellipsoid, lat the geodetic
/// latitude. The ellipsoid is that of GRS 80.
#pragma once

#include "atrotation.h"
#include "atvector.h"

#pragma GCC visibility push(default)
extern "C" {

// Between the frame of the stars and the Earth-fixed one, by sidereal time alone: precession,
// nutation and the motion of the poles don't enter.
int atSetGeoRM(AtRotMat* rm, double mjd);
int atGeodetic(const AtVect* celestial, AtVect* earthFixed, double mjd);
int atInvGeodetic(const AtVect* earthFixed, AtVect* celestial, double mjd);

int atGeographic(const AtPolVect* geographic, AtVect* earthFixed);
// The same under two further names.
int atGeodesic(const AtPolVect* geographic, AtVect* earthFixed);
int atGeographicToGeodetic(const AtPolVect* geographic, AtVect* earthFixed);

/// The geodetic latitude and height of an Earth-fixed point in polar form. -1 in the Earth's
/// centre, with latitude 0.
int atEllipsoid(const AtPolVect* earthFixed, double* latitude, double* height);
/// The status of atEllipsoid.
int atGeodeticToGeographic(const AtVect* earthFixed, AtPolVect* geographic);
/// The geographic position below a satellite's celestial one. Always 0.
int atGeodcr(const AtVect* satellite, double* height, double* longitude, double* latitude,
             double mjd);

/// The frame whose z axis points from the Earth's centre to the station and whose x axis leans to
/// the north. -1 on the Earth's axis.
int atGroundCoord(const AtVect* station, AtRotMat* rm);
/// The station's Earth-fixed position and its horizon: z to the zenith, x north, y west. Always 0.
int atAzElSet(const AtPolVect* geographic, AtVect* station, AtRotMat* rm);
/// Distance, azimuth (lon, from north through east, in (0, 2 pi]) and elevation (lat) of an
/// Earth-fixed target. -1 when it is where the station is.
int atAzEl(const AtVect* target, const AtVect* station, const AtRotMat* rm, AtPolVect* azEl);
}
#pragma GCC visibility pop
