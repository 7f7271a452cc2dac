/*
 * Converts positions between the pixels of the det, foc and sky frames, millimetres, and
 * directions given as alpha and delta in degrees, and converts such directions for aberration.
 * Longer ways are chains of shorter ones: det to sky runs through foc and a direction. A pixel
 * becomes a direction by means of the focal length, rotations turn it, and project brings it back
 * onto a plane. project is also where statuses other than 0 arise, and the functions that build on
 * it hand them on. Frames, offsets and matrices come from the caller's teldef record, which is
 * only read.
 */
#include "norvcoord.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "atsolarsystem.h"
#include "definition.h"
#include "norvtime.h"

using namespace pranzel;
using angles::degrees, angles::radians;

namespace {

constexpr double quarter = angles::pi / 2;

// alongPlane leaves the coordinates unset, while fromBehind comes with those of the point mirrored
// through the origin.
constexpr int alongPlane = -1, fromBehind = -12;

// --- Pixels of a frame ---

void toMillimetres(const teldef_coord_system& frame, double x, double y, double* xmm, double* ymm) {
    *xmm = (x - frame.xcen) * frame.xscl;
    *ymm = (y - frame.ycen) * frame.yscl;
}

void toPixels(const teldef_coord_system& frame, double xmm, double ymm, double* x, double* y) {
    *x = frame.xcen + xmm / frame.xscl;
    *y = frame.ycen + ymm / frame.yscl;
}

// --- A frame behind the focal length, as a camera sees it: x points against its pixels ---

/// What a pixel looks at.
AtVect directionOf(const teldef_coord_system& frame, double focalLength, double x, double y) {
    double xmm = 0, ymm = 0;
    toMillimetres(frame, x, y, &xmm, &ymm);
    // The length isn't 1, which doesn't matter to toAngles and project. With xscl 0.1, a pixel 10
    // to the right of xcen gets an x of -1.
    return {-xmm, ymm, focalLength};
}

int project(const teldef_coord_system& frame, double focalLength, const AtVect& direction,
            double* x, double* y) {
    if (direction.z == 0) return alongPlane;
    // Stretches the direction until its z is the focal length. For a focal length of 1000 and the
    // direction (-0.001, 0.002, 0.5) the scale is 2000, which gives 2 mm in x and 4 mm in y.
    const double scale = focalLength / direction.z;
    toPixels(frame, -direction.x * scale, direction.y * scale, x, y);
    return direction.z < 0 ? fromBehind : 0;
}

// --- Attitudes ---

AtRotMat matrixOf(const AtEuler& attitude) {
    AtRotMat matrix;
    atEulerToRM(&attitude, &matrix);
    return matrix;
}

// A skyref of 30, 20 and 10 degrees becomes the Euler angles 30, 70 and 80 degrees.
// norv_euler2skyref has to undo just this.
AtRotMat matrixOf(const double skyref[3]) {
    return matrixOf(
        AtEuler{radians(skyref[0]), quarter - radians(skyref[1]), quarter - radians(skyref[2])});
}

AtVect unitVector(double alpha, double delta) {
    AtVect vector;
    atPolDegToVect(1, alpha, delta, &vector);
    return vector;
}

void toAngles(const AtVect& vector, double* alpha, double* delta) {
    double length = 0;
    atVectToPolDeg(&vector, &length, alpha, delta);
}

// Serves both aberration functions, and convert decides the direction. The angles are replaced in
// place. mjdrefi and mjdreff are the whole and the fractional part of the day from which time
// counts.
int convertAberration(int (*convert)(double, const AtVect*, AtVect*), double time, int mjdrefi,
                      double mjdreff, double* alpha, double* delta) {
    AtVect direction = unitVector(*alpha, *delta);
    convert(norv2mjdtt(time, mjdrefi, mjdreff), &direction, &direction);
    toAngles(direction, alpha, delta);
    return 0;
}

}  // namespace

// The six functions from here on differ only in frame and direction. The pixel at xcen and ycen is
// at 0 mm.
int norv_det_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm,
                   double* ymm) {
    toMillimetres(teldef->mission->det, x, y, xmm, ymm);
    return 0;
}
int norv_foc_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm,
                   double* ymm) {
    toMillimetres(teldef->mission->foc, x, y, xmm, ymm);
    return 0;
}
int norv_sky_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm,
                   double* ymm) {
    toMillimetres(teldef->mission->sky, x, y, xmm, ymm);
    return 0;
}
int norv_det_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x,
                   double* y) {
    toPixels(teldef->mission->det, xmm, ymm, x, y);
    return 0;
}
int norv_foc_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x,
                   double* y) {
    toPixels(teldef->mission->foc, xmm, ymm, x, y);
    return 0;
}
int norv_sky_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x,
                   double* y) {
    toPixels(teldef->mission->sky, xmm, ymm, x, y);
    return 0;
}

int norv_det2foc(const teldef_coord_record* teldef, double detx, double dety, double* focx,
                 double* focy) {
    const teldef_coord_mission& m = *teldef->mission;
    // First shifts to the centre, then rotates, all in pixels. With a cosine of 0 and a sine of 1,
    // a = 3 and b = 0 end up 3 pixels above ycen in focy.
    const double a = detx - m.det.xcen - m.foc_xoff, b = dety - m.det.ycen - m.foc_yoff;
    *focx = m.foc.xcen + m.cos_foc_rotd * a - m.sin_foc_rotd * b;
    *focy = m.foc.ycen + m.sin_foc_rotd * a + m.cos_foc_rotd * b;
    return 0;
}

int norv_foc2det(const teldef_coord_record* teldef, double focx, double focy, double* detx,
                 double* dety) {
    const teldef_coord_mission& m = *teldef->mission;
    // Undoes norv_det2foc, so the rotation comes first, with the signs of the sines swapped, and
    // the offsets are added last. In the example there, a = 0 and b = 3 lead back to 3 pixels in
    // detx.
    const double a = focx - m.foc.xcen, b = focy - m.foc.ycen;
    *detx = m.det.xcen + m.foc_xoff + m.cos_foc_rotd * a + m.sin_foc_rotd * b;
    *dety = m.det.ycen + m.foc_yoff - m.sin_foc_rotd * a + m.cos_foc_rotd * b;
    return 0;
}

int norv_foc2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, double focx,
                 double focy, double* alpha, double* delta) {
    const teldef_coord_mission& m = *teldef->mission;
    const AtVect seen = directionOf(m.foc, m.focallen, focx, focy);
    // Attitude and alignment lead from the sky to the sensor, so their inverses are applied in the
    // opposite order, the alignment's first.
    toAngles(matrixOf(*attitude).inverse() * (m.inverse_alignment * seen), alpha, delta);
    return 0;
}

int norv_ecs2foc(const teldef_coord_record* teldef, const AtEuler* attitude, double alpha,
                 double delta, double* focx, double* focy) {
    const teldef_coord_mission& m = *teldef->mission;
    // The attitude is applied first, then the alignment; rotations don't commute, so the order
    // matters.
    const AtVect seen = m.alignment * (matrixOf(*attitude) * unitVector(alpha, delta));
    return project(m.foc, m.focallen, seen, focx, focy);
}

int norv_ecs2sky(const teldef_coord_record* teldef, const double skyref[3], double alpha,
                 double delta, double* x, double* y) {
    const teldef_coord_mission& m = *teldef->mission;
    // No alignment is applied here, since skyref already includes it, as norv_euler2skyref shows.
    return project(m.sky, m.focallen, matrixOf(skyref) * unitVector(alpha, delta), x, y);
}

int norv_sky2ecs(const teldef_coord_record* teldef, const double skyref[3], double x, double y,
                 double* alpha, double* delta) {
    const teldef_coord_mission& m = *teldef->mission;
    toAngles(matrixOf(skyref).inverse() * directionOf(m.sky, m.focallen, x, y), alpha, delta);
    return 0;
}

int norv_euler2skyref(const teldef_coord_record* teldef, const AtEuler* attitude,
                      double skyref[3]) {
    const AtRotMat telescope = matrixOf(*attitude);
    AtRotMat sensor;
    AtEuler euler;
    atRMProd(&telescope, &teldef->mission->alignment, &sensor);
    atRMToEuler(&sensor, &euler);
    // Inverts the angles of matrixOf: a psi of 120 degrees gives a roll of -30, which a full turn
    // lifts to 330.
    const double roll = degrees(quarter - euler.psi);
    skyref[0] = degrees(euler.phi);
    skyref[1] = degrees(quarter - euler.theta);
    skyref[2] = roll < 0 ? roll + 360 : roll;
    return 0;
}

int norv_skyref2euler(const teldef_coord_record* teldef, const double skyref[3],
                      AtEuler* attitude) {
    const AtRotMat sensor = matrixOf(skyref);
    AtRotMat telescope;
    // Takes out the alignment that norv_euler2skyref put in.
    atRMProd(&sensor, &teldef->mission->inverse_alignment, &telescope);
    atRMToEuler(&telescope, attitude);
    return 0;
}

int norv_foc2sky(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double focx, double focy, double* x, double* y) {
    double alpha = 0, delta = 0;
    // The status can be dropped, as norv_foc2ecs returns 0 in every case. The one that counts
    // comes from the projection below.
    norv_foc2ecs(teldef, attitude, focx, focy, &alpha, &delta);
    return norv_ecs2sky(teldef, skyref, alpha, delta, x, y);
}

int norv_sky2foc(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double x, double y, double* focx, double* focy) {
    double alpha = 0, delta = 0;
    norv_sky2ecs(teldef, skyref, x, y, &alpha, &delta);
    return norv_ecs2foc(teldef, attitude, alpha, delta, focx, focy);
}

int norv_det2sky(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double detx, double dety, double* x, double* y) {
    double focx = 0, focy = 0;
    norv_det2foc(teldef, detx, dety, &focx, &focy);
    return norv_foc2sky(teldef, attitude, skyref, focx, focy, x, y);
}

int norv_sky2det(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double x, double y, double* detx, double* dety) {
    double alpha = 0, delta = 0;
    norv_sky2ecs(teldef, skyref, x, y, &alpha, &delta);
    // Goes through norv_ecs2det, so a direction that can't be projected from the front gives no
    // pixel.
    return norv_ecs2det(teldef, attitude, alpha, delta, detx, dety);
}

int norv_det2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, double detx,
                 double dety, double* alpha, double* delta) {
    double focx = 0, focy = 0;
    norv_det2foc(teldef, detx, dety, &focx, &focy);
    return norv_foc2ecs(teldef, attitude, focx, focy, alpha, delta);
}

int norv_ecs2det(const teldef_coord_record* teldef, const AtEuler* attitude, double alpha,
                 double delta, double* detx, double* dety) {
    double focx = 0, focy = 0;
    // Stops for fromBehind as well, although focx and focy are set then, so detx and dety stay
    // untouched whenever the status isn't 0.
    if (const int status = norv_ecs2foc(teldef, attitude, alpha, delta, &focx, &focy); status != 0)
        return status;
    return norv_foc2det(teldef, focx, focy, detx, dety);
}

int norv_det2det(const teldef_coord_record* from, const teldef_coord_record* to, double detx,
                 double dety, double* otherDetx, double* otherDety) {
    // For the same sensor the way through foc would only add rounding errors.
    if (from->sensor_id == to->sensor_id) {
        *otherDetx = detx;
        *otherDety = dety;
        return 0;
    }
    double focx = 0, focy = 0;
    norv_det2foc(from, detx, dety, &focx, &focy);
    // Relies on foc pixels meaning the same in both records.
    return norv_foc2det(to, focx, focy, otherDetx, otherDety);
}

int norv_vmq_pol2rec(const teldef_coord_record* teldef, double theta, double phi, double* x,
                     double* y) {
    // theta is in arcminutes and phi in degrees. For a focal length of 1000, a theta of 60 is 1
    // degree and gives a radius of about 17.46.
    const double radius = teldef->mission->focallen * std::tan(theta * angles::radiansPerArcmin);
    *x = radius * std::cos(radians(phi));
    *y = radius * std::sin(radians(phi));
    return 0;
}

int norv_vmq_rec2pol(const teldef_coord_record* teldef, double x, double y, double* theta,
                     double* phi) {
    *theta = std::atan2(std::hypot(x, y), teldef->mission->focallen) / angles::radiansPerArcmin;
    // Added to a negative zero, 0 makes it a positive one: the axis has phi 0.
    *phi = degrees(std::atan2(y + 0.0, x + 0.0));
    return 0;
}

int norv_vmq2det(const teldef_coord_record* teldef, double x, double y, double* detx,
                 double* dety) {
    // y runs against dety: with a yscl of 0.1, y = 2 lies 20 pixels below optaxisy. Dividing by
    // the scale turns lengths into pixels.
    const teldef_coord_mission& m = *teldef->mission;
    *detx = m.optaxisx + x / m.det.xscl;
    *dety = m.optaxisy - y / m.det.yscl;
    return 0;
}

int norv_det2vmq(const teldef_coord_record* teldef, double detx, double dety, double* x,
                 double* y) {
    // Inverse of norv_vmq2det, so the minus sign for y must stay the same in both.
    const teldef_coord_mission& m = *teldef->mission;
    *x = m.det.xscl * (detx - m.optaxisx);
    *y = -m.det.yscl * (dety - m.optaxisy);
    return 0;
}

int norv_cor_aberration(double time, int mjdrefi, double mjdreff, double* alpha, double* delta) {
    return convertAberration(atAberration, time, mjdrefi, mjdreff, alpha, delta);
}

int norv_inv_aberration(double time, int mjdrefi, double mjdreff, double* alpha, double* delta) {
    return convertAberration(atInvAberration, time, mjdrefi, mjdreff, alpha, delta);
}
