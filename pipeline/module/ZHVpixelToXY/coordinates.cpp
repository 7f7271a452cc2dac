/*
 * Turns a pixel number into whole-pixel positions on the detector, in the focal plane and in the
 * image of the sky. placeOf follows the chain from detector to focal plane to right ascension and
 * declination and on to the image, while calibrationPlace copies fixed values from the definition.
 * Neither keeps anything between calls.
 */
#include "coordinates.h"

#include <cmath>
#include <limits>
#include <optional>

#include "modulework/modulework.h"

namespace {

/// Halves are rounded up. Nothing for what no int holds.
std::optional<int> wholePixel(double value) {
    // 2.5 becomes 3, and -2.5 becomes -2.
    const double rounded = std::floor(value + 0.5);
    // NaN fails this comparison too, so it never reaches the cast, which would be undefined for
    // it.
    if (std::abs(rounded) <= std::numeric_limits<int>::max()) return static_cast<int>(rounded);
    return std::nullopt;
}

}  // namespace

zhvcoordinates::EventPlace zhvcoordinates::calibrationPlace(const teldef_coord_record& teldef) {
    const teldef_coord_mission& known = *teldef.mission;
    return {known.cal_detx, known.cal_dety, known.cal_focx, known.cal_focy,
            known.cal_x,    known.cal_y,    known.cal_roll};
}

zhvcoordinates::EventPlace zhvcoordinates::placeOf(const teldef_coord_record& teldef, int pixel,
                                                   const AtEuler& attitude,
                                                   const double skyReference[3],
                                                   const Epoch* epoch) {
    double detx = 0, dety = 0, focx = 0, focy = 0, alpha = 0, delta = 0, x = 0, y = 0;
    if (zhv_pixel2det(&teldef, pixel, 0, &detx, &dety) != 0) throw modulework::ReportedFailure();
    norv_det2foc(&teldef, detx, dety, &focx, &focy);
    norv_foc2ecs(&teldef, &attitude, focx, focy, &alpha, &delta);
    // Aberration shifts the direction itself, so it has to be corrected before the direction is
    // projected onto the image.
    if (epoch) norv_inv_aberration(epoch->time, epoch->mjdrefi, epoch->mjdreff, &alpha, &delta);
    const bool isInView = norv_ecs2sky(&teldef, skyReference, alpha, delta, &x, &y) == 0;
    double pointing[3] = {};
    norv_euler2skyref(&teldef, &attitude, pointing);

    const std::optional<int> wholeX = wholePixel(x), wholeY = wholePixel(y);
    // X and Y are given or zeroed together, so one usable coordinate never stands beside a missing
    // one.
    const bool isShown = isInView && wholeX && wholeY;
    return {wholePixel(detx).value_or(0),
            wholePixel(dety).value_or(0),
            wholePixel(focx).value_or(0),
            wholePixel(focy).value_or(0),
            isShown ? *wholeX : 0,
            isShown ? *wholeY : 0,
            pointing[2]};
}
