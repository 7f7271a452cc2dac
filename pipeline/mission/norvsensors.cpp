/*
 * Converts positions on the sensors between their own frames and DET, and for the hard X-ray
 * detector also between the sky and angles seen from one of its units. The QPW steps lead from PPU
 * through RAW and ACT to DET and back; ZHV pixels and JQT units have places in an internal frame
 * in mm, which internalToDet shifts, scales and flips. The numbers for this come from the caller's
 * definition, and nothing is kept between calls. The kind of sensor is checked before the mission
 * part of the definition is used.
 */
#include "norvsensors.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "definition.h"
#include "norvcoord.h"

using namespace pranzel;

namespace {

constexpr int notInvertible = -3, otherSensor = -4, outOfRange = -6, unknownSegment = -7,
              unknownWindow = -8;

/// Whether the definition is of that kind; tells of another one in the caller's name.
bool isKind(const teldef_coord_record* teldef, Sensor kind, const char* name, const char* caller) {
    if (sensorKind(teldef->sensor_id) == kind) return true;
    std::fprintf(stderr, "%s: TELDEF is not %s (%d)\n", caller, name, teldef->sensor_id);
    return false;
}

/// The status for a value that can't be used.
int refuse(int status, const char* caller, const char* fault, int value) {
    std::fprintf(stderr, "%s: %s -- %d\n", caller, fault, value);
    return status;
}

// The end is exclusive: a frame from 1 with size 1024 takes 1 to 1024.
bool isWithin(int value, int first, int size) { return value >= first && value < first + size; }
bool isInX(const teldef_coord_system& frame, int x) { return isWithin(x, frame.xpix1, frame.xsiz); }
bool isInY(const teldef_coord_system& frame, int y) { return isWithin(y, frame.ypix1, frame.ysiz); }

/// Lines in a window; 0 for an unknown option, and where none would be left.
int windowHeight(const teldef_coord_mission& m, int option) {
    // The heights go down by halves from a quarter: 1024 lines give 256, 128 and 64 for options 1,
    // 2 and 3.
    return option >= 1 && option <= 3 ? m.raw.ysiz >> (option + 1) : 0;
}

// --- From a sensor's internal frame, in mm, to DET ---

void internalToDet(const teldef_coord_mission& m, double x, double y, double* detx, double* dety) {
    *detx = m.det.xcen + m.detxflip * (x - m.int_xcen - m.det_xoff) / m.det_scal;
    *dety = m.det.ycen + m.detyflip * (y - m.int_ycen - m.det_yoff) / m.det_scal;
}

/// The corners run anticlockwise, so that the inside lies to the left of each edge.
bool contains(const teldef_zhv_pixel& pixel, double x, double y) {
    // The cross product of edge and point is positive to the left and 0 on the edge, which counts
    // as inside. The negated test also turns away NaN. The outline has to be convex.
    for (int k = 0; k < 4; ++k) {
        const int next = (k + 1) % 4;
        const double dx = pixel.xcorner[next] - pixel.xcorner[k];
        const double dy = pixel.ycorner[next] - pixel.ycorner[k];
        if (!(dx * (y - pixel.ycorner[k]) - dy * (x - pixel.xcorner[k]) >= 0)) return false;
    }
    return true;
}

// --- Units of the hard X-ray detector ---

using UnitToDet = int (*)(const teldef_coord_record*, int, double*, double*);

// The unit stands in for the optical axis: the direction's distance from it in DET becomes mm,
// with y turned round, and then angles. A unit at (10, 10), a direction at (14, 12) and 0.5 mm a
// pixel give 2 and -1 mm. Any status but 0 ends the work, so a direction from behind gets no
// angles.
int directionToUnit(UnitToDet unitToDet, const teldef_coord_record* teldef, const AtEuler* attitude,
                    int unit, double alpha, double delta, double* theta, double* phi) {
    double unitX = 0, unitY = 0, x = 0, y = 0;
    if (const int status = unitToDet(teldef, unit, &unitX, &unitY); status != 0) return status;
    if (const int status = norv_ecs2det(teldef, attitude, alpha, delta, &x, &y); status != 0)
        return status;
    const teldef_coord_system& det = teldef->mission->det;
    return norv_vmq_rec2pol(teldef, (x - unitX) * det.xscl, -(y - unitY) * det.yscl, theta, phi);
}

// The reverse of directionToUnit, with the same sign for y: 2 and -1 mm at 0.5 mm a pixel lead
// from (10, 10) back to (14, 12).
int unitToDirection(UnitToDet unitToDet, const teldef_coord_record* teldef, const AtEuler* attitude,
                    int unit, double theta, double phi, double* alpha, double* delta) {
    double detx = 0, dety = 0, x = 0, y = 0;
    if (const int status = unitToDet(teldef, unit, &detx, &dety); status != 0) return status;
    norv_vmq_pol2rec(teldef, theta, phi, &x, &y);
    const teldef_coord_system& det = teldef->mission->det;
    return norv_det2ecs(teldef, attitude, detx + x / det.xscl, dety - y / det.yscl, alpha, delta);
}

}  // namespace

int qpw_ppu2raw(const teldef_coord_record* teldef, int ppux, int ppuy, int* rawx, int* rawy) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    if (!isInX(m.ppu, ppux)) return refuse(outOfRange, __func__, "illegal PPUX value", ppux);
    if (!isInY(m.ppu, ppuy)) return refuse(outOfRange, __func__, "illegal PPUY value", ppuy);
    *rawx = ppux - m.raw_xoff;
    *rawy = ppuy - m.raw_yoff;
    return 0;
}

int qpw_raw2ppu(const teldef_coord_record* teldef, int rawx, int rawy, int* ppux, int* ppuy) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    // RAW is shifted to PPU and tested there, so both directions accept the same pixels.
    if (!isInX(m.ppu, rawx + m.raw_xoff))
        return refuse(outOfRange, __func__, "illegal RAWX value", rawx);
    if (!isInY(m.ppu, rawy + m.raw_yoff))
        return refuse(outOfRange, __func__, "illegal RAWY value", rawy);
    *ppux = rawx + m.raw_xoff;
    *ppuy = rawy + m.raw_yoff;
    return 0;
}

int qpw_raw2act(const teldef_coord_record* teldef, int segment, int rawx, int rawy, int winopt,
                int winst, int* actx, int* acty) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    if (segment < 0 || segment >= m.seg_num)
        return refuse(unknownSegment, __func__, "unknown segment ID", segment);
    if (!isInX(m.ppu, rawx + m.raw_xoff))
        return refuse(outOfRange, __func__, "illegal RAWX value", rawx);
    if (!isInY(m.ppu, rawy + m.raw_yoff))
        return refuse(outOfRange, __func__, "illegal RAWY value", rawy);
    // Each segment has its own straight line from RAWX to ACTX, and a negative slope turns it
    // round: coefficients 511 and -1 put RAWX 10 at 501.
    const double x = std::trunc(rawx * m.coe_x[segment][1] + m.coe_x[segment][0]);
    // Tested as a double, since converting NaN or a value beyond int would be undefined.
    if (!(x >= m.act.xpix1 && x < m.act.xpix1 + m.act.xsiz)) {
        std::fprintf(stderr, "%s: illegal SEG_ID/RAWX value -- %d/%d\n", __func__, segment, rawx);
        return outOfRange;
    }
    // In a window RAWY wraps at the height and starts at winst: with 256 lines and winst 384, RAWY
    // 266 gives 384 + 10 = 394. A height of 0 has to be refused before that remainder is taken.
    const int height = windowHeight(m, winopt);
    if (winopt != 0 && height == 0)
        return refuse(unknownWindow, __func__, "unknown window option", winopt);
    *actx = static_cast<int>(x);
    *acty = winopt == 0 ? rawy : winst + rawy % height;
    return 0;
}

int qpw_act2raw(const teldef_coord_record* teldef, int actx, int acty, int winopt, int winst,
                int* segment, int* rawx, int* rawy) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    if (!isInX(m.act, actx)) return refuse(outOfRange, __func__, "illegal ACTX value", actx);
    if (!isInY(m.act, acty)) return refuse(outOfRange, __func__, "illegal ACTY value", acty);
    // Columns left over where the width isn't four times that of a segment are the last one's.
    const int place = (actx - m.act.xpix1) / std::max(m.act.xsiz / 4, 1);
    // A segment has a quarter of the ACT width: with 1024 columns from 0, ACTX 600 is in segment
    // 2. The range check above keeps the place from being negative.
    const int found = std::min(place, m.seg_num - 1);
    // A slope of 0 has no inverse and would be a divisor below.
    if (m.coe_x[found][1] == 0) return refuse(outOfRange, __func__, "illegal ACTX value", actx);
    int line = acty;
    if (winopt != 0) {
        const int height = windowHeight(m, winopt);
        if (height == 0) return refuse(unknownWindow, __func__, "unknown window option", winopt);
        if (!isWithin(acty - winst, m.raw.ypix1, height))
            return refuse(outOfRange, __func__, "ACTY out of range", acty);
        // The remainder in qpw_raw2act merges lines, so one has to be picked: ACTY 394 with winst
        // 384 and 256 lines gives 10 + 256 = 266, which leads to 394 again.
        line = acty - winst + height;
    }
    *segment = found;
    *rawx = static_cast<int>((actx - m.coe_x[found][0]) / m.coe_x[found][1]);
    *rawy = line;
    return 0;
}

int qpw_act2det(const teldef_coord_record* teldef, int actx, int acty, int* detx, int* dety) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_act2det& t = teldef->mission->act2det;
    *detx = t.detx0 + t.detx_actx * actx + t.detx_acty * acty;
    *dety = t.dety0 + t.dety_actx * actx + t.dety_acty * acty;
    return 0;
}

int qpw_det2act(const teldef_coord_record* teldef, int detx, int dety, int* actx, int* acty) {
    if (!isKind(teldef, Sensor::qpw, "QPW", __func__)) return otherSensor;
    const teldef_act2det& t = teldef->mission->act2det;
    // Each axis is solved alone: here ACT runs along DET, in the second case the axes are
    // exchanged. This inverts qpw_act2det where the two coefficients left out are 0. With detx0
    // 1025 and detx_actx -1, ACTX 25 becomes DETX 1000, and (1000 - 1025) / -1 is 25 again.
    if (t.detx_actx != 0 && t.dety_acty != 0) {
        *actx = (detx - t.detx0) / t.detx_actx;
        *acty = (dety - t.dety0) / t.dety_acty;
    } else if (t.detx_acty != 0 && t.dety_actx != 0) {
        *actx = (dety - t.dety0) / t.dety_actx;
        *acty = (detx - t.detx0) / t.detx_acty;
    } else {
        return notInvertible;
    }
    return 0;
}

int zhv_pixel2det(const teldef_coord_record* teldef, int pixel, int corner, double* detx,
                  double* dety) {
    if (!isKind(teldef, Sensor::zhv, "ZHV", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    if (pixel < 0 || pixel >= m.seg_num) {
        std::fprintf(stderr, "%s: invalid pixel number of PIXEL=%d\n", __func__, pixel);
        return outOfRange;
    }
    const teldef_zhv_pixel& place = m.pixel[pixel];
    // A corner outside 1 to 4 isn't an error but asks for the pixel's own place.
    if (corner >= 1 && corner <= 4)
        internalToDet(m, place.xcorner[corner - 1], place.ycorner[corner - 1], detx, dety);
    else
        internalToDet(m, place.x, place.y, detx, dety);
    return 0;
}

int zhv_det2pixel(const teldef_coord_record* teldef, double detx, double dety, int* pixel) {
    if (!isKind(teldef, Sensor::zhv, "ZHV", __func__)) return otherSensor;
    const teldef_coord_mission& m = *teldef->mission;
    // This is internalToDet solved for x and y; multiplying by the flip undoes it because 1 and -1
    // are their own inverses.
    const double x = m.int_xcen + m.det_xoff + m.detxflip * m.det_scal * (detx - m.det.xcen);
    const double y = m.int_ycen + m.det_yoff + m.detyflip * m.det_scal * (dety - m.det.ycen);
    const auto* end = m.pixel + m.seg_num;
    // On an edge shared by two pixels the lower number wins. Outside all of them pixel is -1 while
    // the status is still 0, so callers have to look at both.
    const auto* found =
        std::find_if(m.pixel, end, [&](const auto& place) { return contains(place, x, y); });
    *pixel = found == end ? -1 : static_cast<int>(found - m.pixel);
    return 0;
}

int jqt_pin2det(const teldef_coord_record* teldef, int unit, double* detx, double* dety) {
    if (!isKind(teldef, Sensor::jqt, "JQT", __func__)) return otherSensor;
    // Tested before the unit serves as an index; units count from 0 to 63.
    if (unit < 0 || unit >= 64) {
        std::fprintf(stderr, "%s: invalid PIN ID of %d\n", __func__, unit);
        return outOfRange;
    }
    const teldef_coord_mission& m = *teldef->mission;
    internalToDet(m, m.pin[unit].intx, m.pin[unit].inty, detx, dety);
    return 0;
}

int jqt_gso2det(const teldef_coord_record* teldef, int unit, double* detx, double* dety) {
    if (!isKind(teldef, Sensor::jqt, "JQT", __func__)) return otherSensor;
    if (unit < 0 || unit >= 16) {
        std::fprintf(stderr, "%s: invalid GSO ID of %d\n", __func__, unit);
        return outOfRange;
    }
    const teldef_coord_mission& m = *teldef->mission;
    internalToDet(m, m.gso[unit].intx, m.gso[unit].inty, detx, dety);
    return 0;
}

// The lookup handed over checks the sensor and the unit and runs first, so its refusal leaves
// theta and phi as they were.
int jqt_pin_ecs2pol(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double alpha, double delta, double* theta, double* phi) {
    return directionToUnit(jqt_pin2det, teldef, attitude, unit, alpha, delta, theta, phi);
}
int jqt_gso_ecs2pol(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double alpha, double delta, double* theta, double* phi) {
    return directionToUnit(jqt_gso2det, teldef, attitude, unit, alpha, delta, theta, phi);
}
int jqt_pin_pol2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double theta, double phi, double* alpha, double* delta) {
    return unitToDirection(jqt_pin2det, teldef, attitude, unit, theta, phi, alpha, delta);
}
int jqt_gso_pol2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double theta, double phi, double* alpha, double* delta) {
    return unitToDirection(jqt_gso2det, teldef, attitude, unit, theta, phi, alpha, delta);
}
