/*
 * Places events from the detector in the sky image, and sums up how far the telescope's pointing
 * strayed from the nominal one. With a fixed aspect a single roll from the constructor serves for
 * place, and nothing is summed. Otherwise place moves a pair of attitude records forward to the
 * event's time, follow interpolates between them, corrects for aberration and boresight, and hands
 * the pointing to count. The reader never goes back, so events need to come in order of time.
 * After the events, statistics turns the sums into means, which storeMeanPointing and meanSkyPlace
 * use.
 */
#include "skyprojection.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "attitude.h"
#include "telescopeframe.h"
#include "unitfile.h"

using angles::degrees;
using angles::radians;

namespace morquet {
namespace {

// Read from aspect_ at each call, while a SkyProjection keeps the value from its construction. The
// two agree as long as the reference pixel isn't changed in between.
Pixel referencePixel() { return {aspect_.sky_x_ref_pix, aspect_.sky_y_ref_pix}; }

/// Between two records. A quaternion and its negative are the same attitude.
AttitudeRecord interpolated(const AttitudeRecord& a, const AttitudeRecord& b, double time) {
    // 0 at a and 1 at b. The times must differ, which follow checks before it calls.
    const double share = (time - a.time) / (b.time - a.time);
    const int four = 4;
    // Without the sign, the middle between q and -q would be a quaternion of zeros, which is no
    // attitude. With it, the result there is q.
    const double sign = dot_prod_(a.quaternion, b.quaternion, &four) < 0 ? -1 : 1;
    AttitudeRecord between{time};
    for (int i = 0; i < 4; ++i)
        between.quaternion[i] =
            a.quaternion[i] + share * (sign * b.quaternion[i] - a.quaternion[i]);
    return between;
}

/// Turns offsets on the detector into the sky.
plane::Turn turnToSky(double roll) { return plane::turnByRadians(roll).reversed(); }

// For the values 1 and 3, sum is 4 and squares 10, so that the root of (10 - 16 / 2) / 1 gives
// 1.41. Rounding can take the difference just below 0, hence the absolute value. count must be
// above 1.
double sampleDeviation(double sum, double squares, int count) {
    return std::sqrt(std::abs(squares - sum * sum / count) / (count - 1));
}

}  // namespace

plane::Turn PointingStatistics::turn() const { return turnToSky(radians(meanRoll)); }

SkyProjection::SkyProjection(int attitudeUnit, bool isFixed, Pixel boresight, const char* failure)
    : isFixed_(isFixed), boresight_(boresight), reference_(referencePixel()) {
    if (!isFixed) {
        reader_.start(attitudeUnit, 1);
        return;
    }
    float roll = 0;
    int flag = 0;
    const float* const euler = aspect_.fixed_euler;
    // The right ascension and declination go straight into aspect_, so the fixed pointing becomes
    // the sky's reference. The roll comes in degrees and is kept in radians.
    euler2vmq_(&misalignment_.align[0][0], &euler[0], &euler[1], &euler[2], &aspect_.sky_ref_ra,
               &aspect_.sky_ref_dec, &roll, &flag);
    if (flag) throw Failure(1, failure);
    roll_ = radians(roll);
    aspect_.att_rows = operation_mode_.event_rows;
}

/// False, with the record as it was, where no other one follows.
bool SkyProjection::readNext(int* status) {
    AttitudeRecord record;
    while (reader_.next(record, status)) {
        if (record.time == 0) continue;  // a row that was never filled
        current_ = record;
        return true;
    }
    return false;
}

/// Reads on until the current record is later than the event. Before the first record and behind
/// the last one, both records are the same.
void SkyProjection::advance(double time, int* status) {
    // Nothing has been read while the reader is at row 1. The first record then stands for both,
    // which leaves follow without an interval.
    if (reader_.row() == 1) {
        hasMore_ = readNext(status);
        previous_ = current_;
    }
    // With records at 0, 60 and 120 s, an event at 60 s moves on to the pair 60 and 120 and gets a
    // share of 0.
    while (hasMore_ && *status == 0 && current_.time <= time) {
        previous_ = current_;
        hasMore_ = readNext(status);
    }
}

std::optional<Pixel> SkyProjection::place(double time, Pixel detector, int* status) {
    const Pixel offset = detector - reference_;
    if (isFixed_) return reference_ + turnToSky(roll_)(offset);
    // A comparison with NaN is false, so advance would stay where it is and the interpolation
    // would yield NaN.
    if (std::isnan(time)) return std::nullopt;
    advance(time, status);
    if (*status) return std::nullopt;
    return follow(time, offset);
}

/// With the attitude of that time.
std::optional<Pixel> SkyProjection::follow(double time, Pixel offset) {
    const bool hasInterval = previous_.time < current_.time;
    const TelescopeFrame frame(
        (hasInterval ? interpolated(previous_, current_, time) : current_).quaternion);
    // Kept beyond this event, as statistics reports the latest roll.
    roll_ = frame.roll;

    float shiftRa = 0, shiftDec = 0;
    const float nominalRa = static_cast<float>(radians(aspect_.nom_ra)),
                nominalDec = static_cast<float>(radians(aspect_.nom_dec));
    // Also leaves the Sun's longitude in aspect_.sun_lon. The shifts are small angles in radians,
    // added below to nominal angles in double precision.
    aberration_(&time, &nominalRa, &nominalDec, &shiftRa, &shiftDec, &aspect_.sun_lon);
    const double ra = radians(aspect_.nom_ra) + shiftRa, dec = radians(aspect_.nom_dec) + shiftDec;
    const plane::Turn turn = turnToSky(roll_);
    const Pixel shift = turn(boresight_);
    // A step along a parallel covers more right ascension the nearer it is to a pole: at a
    // declination of 60 degrees, twice as much.
    const auto nominal = frame.polarAngles({ra + shift.x / std::cos(dec), dec - shift.y});
    // The angle from the axis becomes a flat offset along phi. With theta 0.02 degrees, phi 0 and
    // a scale of 0.004 degrees a pixel, it is 5 pixels in x.
    const Pixel pointing{degrees(nominal.theta * std::cos(nominal.phi)) / aspect_.sky_x_scale,
                         degrees(nominal.theta * std::sin(nominal.phi)) / aspect_.sky_y_scale};
    // Records without an attitude have a quaternion of zeros.
    if (std::isnan(pointing.x)) return std::nullopt;
    count(pointing, roll_);
    // Light from the nominal pointing has offset equal to pointing, and so lands on the reference
    // pixel however the telescope moved.
    return reference_ + turn(offset - pointing);
}

void SkyProjection::count(Pixel offset, double roll) {
    if (sums_.count++ == 0) firstRoll_ = roll;
    // Rolls on both sides of half a turn are neighbours.
    roll = firstRoll_ + angles::centred(roll - firstRoll_);
    sums_.x += offset.x;
    sums_.y += offset.y;
    sums_.roll += roll;
    sums_.xx += offset.x * offset.x;
    sums_.yy += offset.y * offset.y;
    sums_.xy += offset.x * offset.y;
    sums_.rollRoll += roll * roll;
}

PointingStatistics SkyProjection::statistics() const {
    PointingStatistics found;
    // The names bind by position, so they must keep the order of the members of Sums.
    const auto& [n, x, y, roll, xx, yy, xy, rollRoll] = sums_;
    found.meanRoll = found.lastRoll = degrees(roll_);
    // The deviations divide by n - 1, so one event isn't enough. If no mean is formed, the last
    // roll stands in for the mean roll.
    if (n > 1 && x != 0 && y != 0 && roll != 0) {
        found.isFormed = true;
        found.mean = {x / n, y / n};
        found.sigma = {sampleDeviation(x, xx, n), sampleDeviation(y, yy, n)};
        found.covariance = (xy - x * y / n) / (n - 1);
        found.meanRoll = degrees(roll / n);
        found.rollSigma = degrees(sampleDeviation(roll, rollRoll, n));
    }
    // Mean rolls end up above 0 and up to 360: -120 becomes 240, and 0 becomes 360. lastRoll stays
    // as it was.
    found.meanRoll = angles::wrapped(found.meanRoll, 360);
    if (found.meanRoll == 0) found.meanRoll = 360;
    return found;
}

void storeMeanPointing(const PointingStatistics& statistics) {
    AspectBlock& aspect = aspect_;
    const Pixel mean = statistics.turn()(statistics.mean);
    const double dec = aspect.sky_ref_dec - mean.y * aspect.sky_y_scale;
    const double cosDec = std::cos(radians(dec));
    constexpr double nearPole = 1e-4F;
    // Near a pole this quotient has no useful value, and 0 is stored instead.
    const double ra = aspect.sky_ref_ra - mean.x * aspect.sky_x_scale / cosDec;
    aspect.bin_mean_dec = static_cast<float>(dec);
    aspect.bin_mean_ra =
        std::abs(cosDec) > nearPole ? static_cast<float>(angles::wrapped(ra, 360)) : 0;
    aspect.bin_mean_roll = static_cast<float>(statistics.meanRoll);
    aspect.roll_sigma = static_cast<float>(statistics.rollSigma);

    // The deviation of a sum of two offsets takes what these have in common.
    const auto deviation = [&](Pixel share, double scale) {
        // Shares of 0.6 and 0.8 with sigmas 1 and 2 and a covariance of 0.5 give 0.36 + 2.56 +
        // 0.48 = 3.4. Rounding below 0 is cut off before the root.
        const double variance = std::pow(share.x * statistics.sigma.x, 2) +
                                std::pow(share.y * statistics.sigma.y, 2) +
                                2 * share.x * share.y * statistics.covariance;
        return static_cast<float>(std::sqrt(std::max(variance, 0.)) * std::abs(scale));
    };
    // The turned unit vectors tell how much of the detector's x and y goes into each direction of
    // the sky.
    const Pixel turnedX = statistics.turn()({1, 0}), turnedY = statistics.turn()({0, 1});
    aspect.ra_sigma = deviation({turnedX.x, turnedY.x}, aspect.sky_x_scale);
    aspect.dec_sigma = deviation({turnedX.y, turnedY.y}, aspect.sky_y_scale);
}

// The last step of follow, with the mean pointing and mean roll in place of one event's.
Pixel meanSkyPlace(const PointingStatistics& statistics, Pixel detector) {
    const Pixel reference = referencePixel();
    return reference + statistics.turn()(detector - reference - statistics.mean);
}

}  // namespace morquet
