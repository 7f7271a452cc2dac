/*
 * Converts positions between neighbouring coordinate systems, upwards through a step's transforms
 * and downwards through their inverses. The index is 0 for BASIC, counted from the first segment
 * for RAWTODET, and found by property values for MULTISEG. Sky steps go through the projection
 * kept in the step instead: conversions with an attitude replace it, and the repeating ones use
 * what the last such call left. Conversions return 0, or 1 without writing the converted position.
 */
#include <algorithm>

#include "teldef.h"

namespace {

/// Through one of a step's linear transforms.
int convert(const std::vector<XFORM2D>& xforms, long long number, double* xOut, double* yOut,
            double x, double y) {
    // Also catches the -1 of findMultisegRow and segments below the first, so callers needn't
    // check their index.
    if (number < 0 || number >= std::ssize(xforms)) return 1;
    applyXform2dToContinuousCoords(&xforms[number], xOut, yOut, x, y);
    return 0;
}

long long segmentNumber(const TELDEF2* teldef, int system, long long segment) {
    // With a first segment of 5, segment 7 has index 2. The range is left for convert to check.
    return segment - teldef->systems[system].first_segment;
}

/// The projection of a step with this attitude and aberration, which stays for repetitions.
const PROJECTION& project(TELDEF2* teldef, int system, const QUAT* q, const double* direction,
                          double speed) {
    TRSKYATT& step = teldef->steps[system].skyatt;
    // The attitude is combined with the alignment here, so callers pass q without it. The
    // reference returned is to the step's own projection, which the next call for this step
    // overwrites.
    const QUAT plane = q->then(step.align.quat);
    setProjection(&step.last, &plane, &step.nominal, direction, speed);
    return step.last;
}

}  // namespace

int convertToHigherCoordBasic(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                              double x, double y) {
    return convert(teldef->steps[system].xforms, 0, xOut, yOut, x, y);
}

int convertToLowerCoordBasic(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                             double x, double y) {
    return convert(teldef->steps[system].inverses, 0, xOut, yOut, x, y);
}

int convertToHigherCoordRawtodet(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                 long long segment, double x, double y) {
    return convert(teldef->steps[system].xforms, segmentNumber(teldef, system, segment), xOut, yOut,
                   x, y);
}

int convertToLowerCoordRawtodet(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                long long segment, double x, double y) {
    return convert(teldef->steps[system].inverses, segmentNumber(teldef, system, segment), xOut,
                   yOut, x, y);
}

// properties must hold one value for each property column, in the table's order. The result is an
// index into rows and transforms, not a place in the sorted list, or -1 where no row matches.
int findMultisegRow(const TELDEF2* teldef, int system, const int* properties) {
    const TRMULTISEG& step = teldef->steps[system].multiseg;
    const int* end = properties + step.properties.size();
    const auto found = std::lower_bound(
        step.sorted.begin(), step.sorted.end(), properties, [&](int row, const int* values) {
            const std::vector<int>& candidate = step.rows[row];
            return std::lexicographical_compare(candidate.begin(), candidate.end(), values, end);
        });
    if (found == step.sorted.end()) return -1;
    // The search stops at the first row that isn't smaller, which may be a larger one: with rows
    // (1, 3) and (2, 0), asking for (1, 5) stops at (2, 0), and the result is -1.
    return std::equal(properties, end, step.rows[*found].begin()) ? *found : -1;
}

int convertToHigherCoordMultiseg(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                 const int* properties, long long xWindowOffset, double x, double y,
                                 long long yWindowOffset) {
    // The transforms apply to positions in the whole system, so the window's offset is added
    // first: x = 20 in a window at 100 is converted as 120.
    return convert(teldef->steps[system].xforms, findMultisegRow(teldef, system, properties), xOut,
                   yOut, x + xWindowOffset, y + yWindowOffset);
}

int convertToLowerCoordMultiseg(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                const int* properties, long long xWindowOffset, double x, double y,
                                long long yWindowOffset) {
    // The local x and y take the result, so that the offset can be subtracted afterwards and a
    // failure leaves the caller's variables alone.
    if (convert(teldef->steps[system].inverses, findMultisegRow(teldef, system, properties), &x, &y,
                x, y))
        return 1;
    *xOut = x - xWindowOffset;
    *yOut = y - yWindowOffset;
    return 0;
}

int repeatConvertToHigherCoordSkyAtt(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                     double x, double y) {
    const TRSKYATT& step = teldef->steps[system].skyatt;
    const COORDDEF &low = teldef->systems[system], &high = teldef->systems[system + 1];
    // Distances from the centre become fractions of the focal length, and the projected ones
    // become pixels again. With x_low = 0.00001 and x_high = 0.00002, 10 pixels become 0.0001,
    // which is 5 pixels above if the projection changes nothing. The arguments are computed before
    // x and y are overwritten.
    if (projectForward(&step.last, &x, &y, (x - low.x_center) * step.x_low,
                       (y - low.y_center) * step.y_low))
        return 1;
    *xOut = high.x_center + x / step.x_high;
    *yOut = high.y_center + y / step.y_high;
    return 0;
}

int repeatConvertToLowerCoordSkyAtt(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                    double x, double y) {
    const TRSKYATT& step = teldef->steps[system].skyatt;
    const COORDDEF &low = teldef->systems[system], &high = teldef->systems[system + 1];
    // The mirror image of the upward conversion: in by the higher system's centre and scales, out
    // by the lower one's.
    if (projectBackward(&step.last, &x, &y, (x - high.x_center) * step.x_high,
                        (y - high.y_center) * step.y_high))
        return 1;
    *xOut = low.x_center + x / step.x_low;
    *yOut = low.y_center + y / step.y_low;
    return 0;
}

int convertToHigherCoordSkyAtt(TELDEF2* teldef, double* xOut, double* yOut, int system,
                               const QUAT* q, const double* direction, double x, double y,
                               double speed) {
    // Must come before the conversion, which reads the projection stored here. This is why teldef
    // isn't const.
    project(teldef, system, q, direction, speed);
    return repeatConvertToHigherCoordSkyAtt(teldef, xOut, yOut, system, x, y);
}

int convertToLowerCoordSkyAtt(TELDEF2* teldef, double* xOut, double* yOut, int system,
                              const QUAT* q, const double* direction, double x, double y,
                              double speed) {
    project(teldef, system, q, direction, speed);
    return repeatConvertToLowerCoordSkyAtt(teldef, xOut, yOut, system, x, y);
}

int convertDetectorToSkyUsingTeldef(TELDEF* teldef, double* xSky, double* ySky, const QUAT* q,
                                    const double* direction, double x, double y, double speed) {
    // The step used is the one that leads into the sky system, so there must be a system below it.
    if (teldef->sky_coordsys < 1) return 1;
    const int system = teldef->sky_coordsys - 1;
    const TRSKYATT& step = teldef->steps[system].skyatt;
    const COORDDEF &low = teldef->systems[system], &high = teldef->systems[system + 1];
    const PROJECTION& projection = project(teldef, system, q, direction, speed);

    // From pixels to the plane and on to pixels.
    const XFORM2D fromPixels{
        {{step.x_low, 0}, {0, step.y_low}}, -low.x_center * step.x_low, -low.y_center * step.y_low};
    // The inverse of scaling about the centre: a plane position of 0 lands on the centre of the
    // higher system.
    const XFORM2D toPixels{
        {{1 / step.x_high, 0}, {0, 1 / step.y_high}}, high.x_center, high.y_center};
    XFORM2D middle;
    convertProjectionToXform2d(&middle, &projection);
    // Keeps the whole way as one linear transform for this attitude. The position returned below
    // comes from the projection itself, not from this transform.
    teldef->det_to_sky = fromPixels.then(middle).then(toPixels);
    return repeatConvertToHigherCoordSkyAtt(teldef, xSky, ySky, system, x, y);
}
