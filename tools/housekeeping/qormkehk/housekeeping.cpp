/*
 * Computes the values of a table row from its time. The attitude comes first and gives the Euler
 * angles and the pointing; the orbit position then gives the geography, the elevations, the
 * rigidities and the angles in the satellite's frame. Helpers pass results on through the row, so
 * the order of the calls in compute matters. The day-night transitions and the SAA records carry
 * knowledge from one row to the next, so rows have to be computed in the order in which RowTime
 * describes them.
 */
#include "housekeeping.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"
#include "toruvin.h"

using qorlog::fail;
using qorlog::logDebug;

namespace {

constexpr double degree = angles::degreesPerRadian;

void addAttitude(const QUAT& quaternion, const EULER& euler, EhkRow& row) {
    const double* element = quaternion.p;
    // Writes the four elements of quaternion.p to the columns in order, advancing both together.
    for (double* column : {&row.quat1, &row.quat2, &row.quat3, &row.quat4}) *column = *element++;
    row.euler1 = angles::wrapped(euler.phi * degree, 360);
    row.euler2 = angles::wrapped(euler.theta * degree, 360);
    row.euler3 = angles::wrapped(euler.psi * degree, 360);
}

/// The vertical cut-off rigidity by the field of the date, in GV.
double computedRigidity(const AtVect& position, double mjd) {
    // Subtracted in double before narrowing, which keeps more of the time of day: near 17000 a
    // float moves in steps of 1/512 day, near 57000 in steps of 1/256.
    const auto tjd = static_cast<float>(mjd - 40000);
    const float place[] = {static_cast<float>(position.x), static_cast<float>(position.y),
                           static_cast<float>(position.z)};
    float field, shell, rigidity, latitude, geographic[4];
    xyzmag_(&tjd, place, &field, &shell, &rigidity, &latitude, geographic);
    return toruvin::soundCutoff(shell, rigidity);
}

// Reads the pointing from row.ra and row.dec, so addPointing must have filled them. The
// sunElevation set here is in turn what the day-night search starts from.
void addSkyGeometry(const AtVect& position, double mjd, EhkRow& row) {
    AtVect sun, pointing;
    atSun(mjd, &sun);
    atPolDegToVect(1, row.ra, row.dec, &pointing);
    const AtVect minusZ = -pointing;
    int state = 0;
    // Each array receives the elevation, the day Earth's and the night Earth's, in this order. NaN
    // remains where the call sets nothing, so a missing value can't pass for an elevation of 0.
    double ahead[3] = {NAN, NAN, NAN}, behind[3] = {NAN, NAN, NAN};
    atEarthElev(&position, &pointing, &sun, &state, ahead);
    atEarthElev(&position, &minusZ, &sun, &state, behind);
    row.elevation = ahead[0] * degree;
    row.dayElevation = ahead[1] * degree;
    row.nightElevation = ahead[2] * degree;
    row.minusZElevation = behind[0] * degree;
    row.minusZDayElevation = behind[1] * degree;
    row.minusZNightElevation = behind[2] * degree;
    // The same function serves Flight::sunElevationAt, so the row's value and those the transition
    // search takes at other times agree.
    row.sunElevation = sunElevation(position, mjd);
}

void addGeographicPosition(const AtVect& position, double mjd, EhkRow& row) {
    double longitude = 0, latitude = 0;
    // The altitude goes straight into the row, while the two angles come in radians and are
    // converted below.
    atGeodcr(&position, &row.altitude, &longitude, &latitude, mjd);
    row.longitude = longitude * degree;
    row.latitude = latitude * degree;
}

/// A celestial vector's direction in the satellite's frame.
AtPolVect inSatelliteFrame(const ROTMATRIX& rotation, const AtVect& vector) {
    const AtVect satellite = rotation * vector;
    AtPolVect polar;
    atVectToPol(&satellite, &polar);
    return polar;
}

void addSatelliteFrameAngles(const EULER& euler, const AtVect& position,
                             const AtPolVect& earthFixed, double mjd, EhkRow& row) {
    const ROTMATRIX rotation = toMatrix(euler);
    AtVect field{NAN, NAN, NAN};
    // Has to come before atGeomag, which uses the field model as set here for the date.
    atGeomagSet(0, mjd);
    atGeomag(&earthFixed, &position, &field);
    const AtPolVect magnetic = inSatelliteFrame(rotation, field);
    row.fieldAngle = 90 + magnetic.lat * degree;
    row.fieldPhi = magnetic.lon * degree;
    // The position counts from the Earth's centre, so its negative points from the satellite to
    // that centre.
    const AtPolVect centre = inSatelliteFrame(rotation, -position);
    // A latitude of 30 degrees in the satellite's frame is 60 degrees from the z-axis.
    row.earthAngle = 90 - centre.lat * degree;
    row.earthPhi = centre.lon * degree;
}

}  // namespace

double angleDifference(double a, double b) {
    // The remainder is the one nearest to 0: for 350 and 10 the difference of 340 becomes -20.
    const double difference = std::remainder(a - b, 360);
    // A remainder can come out as either -180 or 180 for opposite angles; folding them together
    // gives such a pair one result.
    return difference == -180 ? 180 : difference;
}

void Housekeeping::compute(const RowTime& rowTime, EhkRow& row) {
    const double time = row.time = rowTime.time;
    const CalendarTime calendar = flight_.missionTimeToMJD(time);
    const double mjd = calendar.mjd;
    row.yyyymmdd = static_cast<double>(calendar.utc.getDateAsInt());
    row.hhmmss = static_cast<double>(calendar.utc.getTimeAsInt());

    const QUAT quaternion = attitudeAt(inputs_.attitude.get(), time);
    const EULER euler = toEulerAngles(quaternion);
    addAttitude(quaternion, euler, row);
    // Sets row.ra and row.dec, on which addOpticalAxes and addSkyGeometry depend.
    addPointing(quaternion, row);
    addOpticalAxes(quaternion, row);

    const AtVect position = flight_.position(time);
    addGeographicPosition(position, mjd, row);
    addSkyGeometry(position, mjd, row);
    // Shared by the day-night and the SAA searches. Within it the orbit can be asked without
    // ending the run.
    const TimeSpan span = flight_.searchSpan(time);
    // The elevation is that of addSkyGeometry above; for other times the search goes back to the
    // orbit through the function passed here.
    dayNight_.update(time, row.sunElevation, rowTime.restarts, span,
                     [&](double t) { return flight_.sunElevationAt(t); });
    row.sinceDayNight = time - dayNight_.last();
    row.toDayNight = dayNight_.next() - time;

    const AtPolVect earthFixed = toEarthFixed(position, mjd);
    addRigidities(position, earthFixed, mjd, row);
    // By reference, as updateRegion changes the records and connectRow has bound these very
    // elements to the output.
    for (SAAData& region : inputs_.saa)
        updateRegion(region, rowTime, earthFixed, span,
                     [&](double t) { return flight_.earthFixedPosition(t); });
    addSatelliteFrameAngles(euler, position, earthFixed, mjd, row);
}

void Housekeeping::addPointing(const QUAT& quaternion, EhkRow& row) {
    const POINTING pointing = trasv::toPointing(quaternion, alignment(*inputs_.teldef));
    row.ra = pointing.ra;
    row.dec = pointing.dec;
    row.roll = pointing.roll;

    const POINTING& mean = inputs_.meanPointing;
    // For 0.1 and a mean of 359.9 the difference is 0.2 degrees, so 12 arcmin. It is a plain
    // difference in R.A., not scaled by the declination; distance below is the true separation on
    // the sky.
    row.deltaRa = 60 * angleDifference(row.ra, mean.ra);
    // Declination doesn't wrap around, so no angleDifference is needed.
    row.deltaDec = 60 * (row.dec - mean.dec);
    row.deltaRoll = angleDifference(row.roll, mean.roll);
    AtVect direction, meanDirection;
    atPolDegToVect(1, row.ra, row.dec, &direction);
    atPolDegToVect(1, mean.ra, mean.dec, &meanDirection);
    double distance = 0;
    atAngDistance(&direction, &meanDirection, &distance);
    row.distance = 60 * distance * degree;
    if (qorlog::get_debug()) {
        logDebug() << "unit_vec " << direction.x << " " << direction.y << " " << direction.z
                   << std::endl;
        logDebug() << "unit_vec_mz " << -direction.x << " " << -direction.y << " " << -direction.z
                   << std::endl;
    }
}

void Housekeeping::addOpticalAxes(const QUAT& quaternion, EhkRow& row) {
    TELDEF2& teldef = *inputs_.teldef;
    const COORDDEF& sky = teldef.systems.back();
    // A plane image of the sky shows only what is less than 90 degrees from its centre, and the
    // satellite may turn further from the mean pointing: so the centre follows it, north up.
    setSkyCoordCenterInTelDef2(&teldef, row.ra, row.dec, -alignment(teldef).roll_offset);
    const double restFrame[3] = {};
    char projection[] = "-TAN";
    // Shared by all four axes: a CFITSIO call that finds an error already set returns at once, so
    // the one check at the end covers them all.
    int status = 0;
    const auto add = [&](const FocPoint& axis, double& ra, double& dec) {
        double x = 0, y = 0;
        // The conversion leads from this system one step up into SKY; alignment takes its step by
        // the same index.
        const int low = teldef.sky_coordsys - 1;
        if (convertToHigherCoordSkyAtt(&teldef, &x, &y, low, &quaternion, restFrame, axis.x, axis.y,
                                       0) != 0)
            fail("Error calculating optical axis coordinates");
        // Turns the SKY pixel into R.A. and DEC. The reference point is the centre set above, so
        // row.ra and row.dec belong to the pixel x_center, y_center, and the rotation is 0 because
        // north is up.
        ffwldp(x, y, row.ra, row.dec, sky.x_center, sky.y_center, -sky.x_scale, sky.y_scale, 0,
               projection, &ra, &dec, &status);
        ra = angles::wrapped(ra, 360);
    };
    add(par_.jvd1, row.jvd1Ra, row.jvd1Dec);
    add(par_.jvd2, row.jvd2Ra, row.jvd2Dec);
    add(par_.qmv, row.qmvRa, row.qmvDec);
    add(par_.zrp, row.zrpRa, row.zrpDec);
    if (status != 0) fail("Error calculating optical axis coordinates");
}

void Housekeeping::addRigidities(const AtVect& position, const AtPolVect& earthFixed, double mjd,
                                 EhkRow& row) {
    atRigidityD(&earthFixed, &row.cor);
    atRigidity2(inputs_.cor2.get(), &earthFixed, &row.cor2);
    atRigidity2(inputs_.cor3.get(), &earthFixed, &row.cor3);
    // Unlike the three table values above, this one takes the celestial position and the date.
    row.cortime = computedRigidity(position, mjd);
    if (!qorlog::get_debug()) return;
    for (const auto& [label, value] : {std::pair{"  COR     :", row.cor},
                                       {"  COR2    :", row.cor2},
                                       {"  COR3    :", row.cor3},
                                       {"  CORTIME :", row.cortime}})
        logDebug() << label << value << std::endl;
}
