/*
 * Writes the table of velocities to the log, a header and then a line for each call of
 * logVelocity. The widths and order of the columns in both functions have to agree.
 */
#include "velocitytable.h"

#include <cmath>

#include "qorlog.h"
#include "tolvek.h"

namespace molvaret {

void logVelocityHeader() {
    qorlog_out("doWork", "%s%s\n",
               "        TIME           VTOT       VTOTX      VTOTY      VTOTZ     ",
               " VEARTH     VEARTHX    VEARTHY    VEARTHZ    ERADVEL");
}

void logVelocity(double time, double mjd, const satellitevelocity::SatelliteVelocity::Shift& shift,
                 double ra, double dec) {
    // The velocities come as fractions of the speed of light, and this factor makes them km/s.
    constexpr double speedOfLight = 299792.458;  // km/s
    const double speed = shift.speed * speedOfLight;
    double earth[3], pointing[3];
    earthVelcAtMJD(mjd, earth);
    convertLongLatDegToUnitv(ra, dec, pointing);
    double radial = 0;
    for (int i = 0; i < 3; ++i) {
        earth[i] *= speedOfLight;
        // The part of the Earth's velocity along the pointing, positive when the Earth moves
        // towards it. The component has to be in km/s before it is added.
        radial += pointing[i] * earth[i];
    }
    qorlog_out("doWork", " %17.6f %10.5f %10.5f %10.5f %10.5f %10.5f %10.5f %10.5f %10.5f %10.5f\n",
               time, speed, shift.direction[0] * speed, shift.direction[1] * speed,
               shift.direction[2] * speed, std::hypot(earth[0], earth[1], earth[2]), earth[0],
               earth[1], earth[2], radial);
}

}  // namespace molvaret
