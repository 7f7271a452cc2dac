/*
 * Converts a row's camera spots from pixels into mm in the satellite's frame, derives the
 * detector's shift from them, and turns shift and twist into the offsets and rotation for its
 * pixels. calcVONKDisplacements notes which cameras are null, then takes the shift from both
 * cameras or scales it from the one that is left; correctPixels finishes either case. A row with
 * both cameras also renews the twist, which the caller keeps between calls. Rows must therefore
 * come in their output order, or a row with one camera would borrow the wrong twist.
 */
#include "displacements.h"

#include <cmath>

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;
using qorlog::logRow;
using qormission::teldef::VONKTelDef;
using namespace plane;

namespace vonk2det {

namespace {

/// How far a camera's spot has moved, in the satellite's frame.
Vector spotOffset(const VONKTelDef& camera, const Turn& rotation, int64_t x, int64_t y) {
    // With x_sign -1, pix_size 0.1 and x_cen 100, x = 103 gives -0.3 mm before the turn.
    return rotation({camera.x_sign * camera.pix_size * (x - camera.x_cen),
                     camera.y_sign * camera.pix_size * (y - camera.y_cen)});
}

/// The turn from one baseline to another. What rounding leaves of none or half a turn is taken
/// away and flagged.
Turn twistBetween(Vector reference, Vector measured, int64_t& quality) {
    const double cross = reference.x * measured.y - reference.y * measured.x;
    Turn twist;
    twist.cosine = (measured.x * reference.x + measured.y * reference.y) /
                   (std::hypot(reference.x, reference.y) * std::hypot(measured.x, measured.y));
    const double squaredSine = 1 - twist.cosine * twist.cosine;
    // A zero cross product means that the baselines are parallel, where the root below could still
    // leave a tiny sine. The negated comparison also holds for NaN, and squaredSine is negative
    // once rounding has taken the cosine beyond 1.
    if (cross == 0 || !(squaredSine >= 0)) {
        quality |= fixedTwist;
        twist.sine = 0;
        if (qorlog::get_debug())
            logDebug() << "sin_angle has been set to 0. e_QF_FIXED_SINE flagged." << std::endl;
    } else {
        // The root has lost the direction of the turn, so the cross product supplies the sign:
        // from (1, 0) to (0, 1) it is 1, which makes the sine +1.
        twist.sine = std::copysign(std::sqrt(squaredSine), cross);
    }
    if (std::abs(twist.cosine) > 1) {
        const bool isPositive = twist.cosine > 0;
        quality |= fixedTwist;
        twist = {isPositive ? 1.0 : -1.0, 0};
        if (qorlog::get_debug())
            logDebug() << "cos_angle has been set to " << twist.cosine << ". e_QF_FIXED_"
                       << (isPositive ? "POS" : "NEG") << "_COSINE flagged." << std::endl;
    }
    return twist;
}

/// The detector's shift as both cameras tell it; sets the distances and the twist.
Vector shiftFromBoth(VONKOffsetsDataRow& row, Turn& twist, const Bench& bench, Vector spot1,
                     Vector spot2) {
    // The names bind by position to Bench's members, so swapping two members of one type there
    // would go unnoticed here.
    const auto& [vonk1, vonk2, jvd, geometry, rawStart, rawScale, focScale] = bench;
    const Vector position1 = Vector{vonk1.x_pos, vonk1.y_pos} + spot1;
    const Vector position2 = Vector{vonk2.x_pos, vonk2.y_pos} + spot2;
    const Vector distance = position2 - position1;
    row.XDISTANCE = distance.x;
    row.YDISTANCE = distance.y;
    twist = twistBetween(geometry.r12, distance, row.CALC_QUALITY);

    const Vector detector = Vector{jvd.x_pos, jvd.y_pos} + geometry.offset_mm;
    // With both spots at zero and no twist this equals cam_jvd, so the shift comes out as zero.
    // Otherwise the resting vector is turned by the twist first, which keeps a pure rotation out
    // of the shift.
    const Vector fromDetector = 0.5 * (position1 + position2) - detector;
    const double height = jvd.z_pos / (0.5 * (vonk1.z_pos + vonk2.z_pos));
    return height * (fromDetector - twist(geometry.cam_jvd));
}

/// Fills what corrects the detector's pixels.
void correctPixels(VONKOffsetsDataRow& row, const Turn& twist, const Bench& bench, Vector spot1,
                   Vector spot2) {
    const Vector shift{row.DELTASATX, row.DELTASATY};
    // FOC is a mirror image of the satellite's frame: its y axis is reversed.
    const Vector mm = bench.raw_start ? bench.geometry.rot_jvd(shift) : Vector{shift.x, -shift.y};
    const Vector scale = bench.raw_start ? bench.raw_scale : bench.foc_scale;
    const Vector pixels{mm.x / scale.x, mm.y / scale.y};
    // The correction undoes the twist, hence the negative sine. In the mirrored FOC frame the same
    // turn runs the other way, so there the sign stays.
    const Turn correction{twist.cosine, bench.raw_start ? -twist.sine : twist.sine};
    const Vector delta = -1 * correction(pixels);
    row.COSANGLE = correction.cosine;
    row.SINANGLE = correction.sine;
    row.DELTARAWX = delta.x;
    row.DELTARAWY = delta.y;
    logRow() << "x1=" << spot1.x << " y1=" << spot1.y << " x2=" << spot2.x << " y2=" << spot2.y
             << " delta_x_sc=" << shift.x << " delta_y_sc=" << shift.y << " dx=" << pixels.x
             << " dy=" << pixels.y << " raw scale_x=" << bench.raw_scale.x
             << " raw scale_y=" << bench.raw_scale.y << " foc scale_x=" << bench.foc_scale.x
             << " foc scale_y=" << bench.foc_scale.y << " dx_mm=" << mm.x << " dy_mm=" << mm.y
             << '\n';
}

}  // namespace

void calcVONKDisplacements(VONKOffsetsDataRow& row, Turn& last, const Bench& bench) {
    const bool isNull1 = row.X1 == nullInteger || row.Y1 == nullInteger;
    const bool isNull2 = row.X2 == nullInteger || row.Y2 == nullInteger;
    row.BAD_UNITS = (isNull1 ? vonk1Null : 0) | (isNull2 ? vonk2Null : 0);
    // With only X2 null, BAD_UNITS is 2 and CALC_QUALITY 1; with both cameras null they become 3
    // and 5, and last stays as it was.
    row.CALC_QUALITY = isNull1 || isNull2 ? noTwist : 0;
    if (isNull1 && isNull2) {
        row.CALC_QUALITY |= noCalculation;
        return;
    }
    // A null camera's spot is computed from the null value too, but it gets no further than the
    // log row.
    const Vector spot1 = spotOffset(bench.vonk1, bench.geometry.rot_vonk1, row.X1, row.Y1);
    const Vector spot2 = spotOffset(bench.vonk2, bench.geometry.rot_vonk2, row.X2, row.Y2);
    Vector shift;
    // One camera can't tell a twist from a shift, so its spot is only scaled by the ratio of the
    // distances: with z_pos 5 for the detector and 10 for the camera, 0.4 mm becomes 0.2 mm.
    if (isNull1)
        shift = bench.jvd.z_pos / bench.vonk2.z_pos * spot2;
    else if (isNull2)
        shift = bench.jvd.z_pos / bench.vonk1.z_pos * spot1;
    else
        shift = shiftFromBoth(row, last, bench, spot1, spot2);
    row.DELTASATX = shift.x;
    row.DELTASATY = shift.y;
    correctPixels(row, last, bench, spot1, spot2);
}

}  // namespace vonk2det
