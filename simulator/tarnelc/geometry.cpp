/*
 * Converts positions between the sky, the focal plane, the detector and the event list's image,
 * and tells whether a place is seen. A photon's direction goes through skyOffset and
 * focalPosition; from that focal position the other methods derive the off-axis angle, the
 * detector pixel and the image pixel. insidePixel leads back from a detector pixel to the focal
 * plane. Conversions to whole pixels give none where no int holds the result, so callers must
 * check.
 */
#include "geometry.h"

#include <cmath>
#include <limits>

#include "simulation/numerics.h"

using plane::Vector;
using simulation::radiansPerDegree;

namespace tarnelc {
namespace {

/// In focal-plane pixels along the detector's sides.
Vector onDetector(const s_mdb& mdb, Vector focal) {
    const plane::Turn turn{mdb.FOC_ROTD_cos, -mdb.FOC_ROTD_sin};
    return turn(focal - Vector{mdb.crpxx_foc, mdb.crpxy_foc}) +
           Vector{mdb.resampx * mdb.FOC_XOFF + mdb.crpxx_det,
                  mdb.resampy * mdb.FOC_YOFF + mdb.crpxy_det};
}

/// What onDetector made that position from.
Vector fromDetector(const s_mdb& mdb, Vector position) {
    const plane::Turn turn{mdb.FOC_ROTD_cos, mdb.FOC_ROTD_sin};
    // Undoes onDetector's steps in reverse order: the shift goes before the turn, which has the
    // opposite sign of sine. A change to one function needs its counterpart in the other.
    return turn(position - Vector{mdb.resampx * mdb.FOC_XOFF + mdb.crpxx_det,
                                  mdb.resampy * mdb.FOC_YOFF + mdb.crpxy_det}) +
           Vector{mdb.crpxx_foc, mdb.crpxy_foc};
}

std::optional<Pixel> wholePixel(double x, double y) {
    const auto column = wholeNumber(x), row = wholeNumber(y);
    if (!column || !row) return std::nullopt;
    return Pixel{*column, *row};
}

bool isWithin(double position, double first, double last) {
    // Pixel n reaches from n - 0.5 up to n + 0.5, so 10.4 belongs to pixel 10 and 10.5 to pixel
    // 11. Both limits count as inside.
    const double pixel = std::trunc(position + 0.5);
    return first <= pixel && pixel <= last;
}

}  // namespace

std::optional<int> wholeNumber(double number) {
    using Limits = std::numeric_limits<int>;
    const double whole = std::trunc(number);
    // Written as a negation so that NaN, which fails both comparisons, gives none too. Casting a
    // number beyond int's range would be undefined.
    if (!(whole >= Limits::min() && whole <= Limits::max())) return std::nullopt;
    return static_cast<int>(whole);
}

Vector sky_to_offset_pixels(const SkyDirection& direction, const SkyGrid& grid) {
    const double longitude = (direction.ra - grid.reference.ra) * radiansPerDegree;
    const double dec = direction.dec * radiansPerDegree;
    const double dec0 = grid.reference.dec * radiansPerDegree;
    const double cosine =
        std::sin(dec0) * std::sin(dec) + std::cos(dec) * std::cos(dec0) * std::cos(longitude);
    // The arc over its sine, in degrees. Near the reference rounding would spoil it.
    double stretch = 1 / radiansPerDegree;
    // Rounding can also lift the cosine just above 1, where acos would return NaN; this test keeps
    // such values away from it.
    if (std::abs(cosine - 1) > 1e-15) {
        const double angle = std::acos(cosine);
        stretch *= angle / std::sin(angle);
    }
    // Its length is the sine of the distance, which the stretch turns into degrees. At 90 degrees
    // the length is 1 and the stretch 57.3 * 1.571 = 90.
    const Vector offset{
        std::sin(longitude) * std::cos(dec),
        std::sin(dec) * std::cos(dec0) - std::cos(longitude) * std::sin(dec0) * std::cos(dec)};
    return grid.referencePixel +
           Vector{stretch * offset.x / grid.pixelSize.x, stretch * offset.y / grid.pixelSize.y};
}

Vector rotate_scaled(Vector pixel, plane::Turn turn, double ratio) {
    // Heights are first expressed in pixel widths, as a turn keeps lengths only where both axes
    // have the same unit. Without this step, pixels that aren't square would distort the picture.
    const Vector turned = turn({pixel.x, ratio * pixel.y});
    return {turned.x, turned.y / ratio};
}

// Keeps a reference to the mission database, which must outlive the object. The reference pixel is
// 0, so skyOffset counts from the pointing.
Frames::Frames(const s_mdb& mdb, const SkyDirection& pointing, double roll)
    : mdb_(mdb),
      sky_{pointing, {0, 0}, {mdb.cdltx, mdb.cdlty}},
      roll_(plane::turnByRadians(roll * radiansPerDegree)) {}

Vector Frames::skyOffset(const SkyDirection& direction) const {
    return sky_to_offset_pixels(direction, sky_);
}

Vector Frames::focalPosition(Vector skyOffset) const {
    const Vector turned = rotate_scaled(skyOffset, roll_, mdb_.cdlty / mdb_.cdltx);
    // The ratio of pixel sizes converts sky pixels to focal ones: where the former are twice as
    // large, 10 become 20. The pointing itself lands on AIM_FOCX and AIM_FOCY.
    return {mdb_.AIM_FOCX + mdb_.cdltx / mdb_.cdltx_foc * turned.x,
            mdb_.AIM_FOCY + mdb_.cdlty / mdb_.cdlty_foc * turned.y};
}

Vector Frames::offAxis(Vector focal) const {
    return {-60 * mdb_.cdltx_foc * (focal.x - mdb_.OPTAXIS_FOCX),
            60 * mdb_.cdlty_foc * (focal.y - mdb_.OPTAXIS_FOCY)};
}

std::optional<Pixel> Frames::detectorPixel(Vector focal) const {
    const Vector position = onDetector(mdb_, focal);
    // With resampx 4, pixel 1 covers 0.5 to 4.5: a position of 6.5 gives 6 / 4 = 1.5, cut to 1,
    // hence pixel 2. insidePixel returns to 6.5 for pixel 2 and a share of 0.5.
    return wholePixel(std::trunc((position.x - 0.5) / mdb_.resampx) + 1,
                      std::trunc((position.y - 0.5) / mdb_.resampy) + 1);
}

Vector Frames::insidePixel(const Pixel& pixel, Vector shares) const {
    return fromDetector(mdb_, {0.5 + mdb_.resampx * (pixel.x - 1 + shares.x),
                               0.5 + mdb_.resampy * (pixel.y - 1 + shares.y)});
}

std::optional<Pixel> Frames::skyPixel(Vector focal) const {
    const Vector offset{(focal.x - mdb_.AIM_FOCX) * (mdb_.cdltx_foc / mdb_.cdltx),
                        (focal.y - mdb_.AIM_FOCY) * (mdb_.cdlty_foc / mdb_.cdlty)};
    // Reverses focalPosition, so it takes the same ratio with the opposite turn. The 0.5 added
    // below makes the cut in wholePixel round to the nearest pixel.
    const Vector turned = rotate_scaled(offset, roll_.reversed(), mdb_.cdlty / mdb_.cdltx);
    return wholePixel(mdb_.crpxx_sky + mdb_.cdltx / mdb_.cdltx_sky * turned.x + 0.5,
                      mdb_.crpxy_sky + mdb_.cdlty / mdb_.cdlty_sky * turned.y + 0.5);
}

bool in_field_of_view(const s_mdb& mdb, Vector focal) {
    const Vector position = onDetector(mdb, focal);
    const double radius = std::hypot((position.x - mdb.crpxx_det) * mdb.cdltx_foc,
                                     (position.y - mdb.crpxy_det) * mdb.cdlty_foc);
    // The radius is in degrees and FOV_RADIUS in arcmin, hence the 60. A limit of 0 or less
    // switches this test off.
    if (mdb.FOV_RADIUS > 0 && mdb.FOV_RADIUS < 60 * radius) return false;
    return isWithin(position.x, mdb.xmin_det, mdb.xmax_det) &&
           isWithin(position.y, mdb.ymin_det, mdb.ymax_det);
}

bool in_instrument_map(const s_mdb& mdb, Vector focal) {
    const auto pixel = wholePixel(focal.x + 0.5, focal.y + 0.5);
    // The map lies row by row and pixels count from 1: with nx_imap 100, pixel (3, 2) has index
    // 102. The bounds must be tested before the index is used.
    return pixel && 1 <= pixel->x && pixel->x <= mdb.nx_imap && 1 <= pixel->y &&
           pixel->y <= mdb.ny_imap && mdb.instmap[(pixel->y - 1) * mdb.nx_imap + pixel->x - 1];
}

bool isSeen(const s_mdb& mdb, Vector focal) {
    // With a map, neither the field's radius nor the detector's limits are consulted.
    return mdb.instmap_flag ? in_instrument_map(mdb, focal) : in_field_of_view(mdb, focal);
}

}  // namespace tarnelc
