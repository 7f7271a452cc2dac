/*
 * Works out what cameras and detectors record when the bench has moved. invVONK turns a motion
 * into the displacement at each camera's place, adds the errors and rounds to pixels. processEvent
 * spreads an event over its ACT pixel, lets moveOnDetector find where it lands and turns that into
 * a RAW pixel. Apart from the random generator, which both draw from, no state is kept.
 */
#include "simulation.h"

#include <cmath>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"

using namespace plane;

namespace vonksim {

namespace {

/// Towards zero, but a number that rounding left barely below a whole one becomes that.
double truncated(double value) { return std::trunc(value + std::copysign(1e-6, value)); }

/// The middle of the camera's pixel, in whole thousandths of a millimetre.
double reading(double position, double pixelSize) {
    // A position of exactly 0 reads 0; the formula below would put it half a pixel to one side.
    if (position == 0) return 0;
    // 0.0123 mm with pixels of 0.01 mm is 1.23 pixels, which becomes 1.5 and then 15; -0.0123
    // gives -15.
    const double pixels = truncated(position / pixelSize) + std::copysign(0.5, position);
    return truncated(pixels * pixelSize * 1000);
}

double error(const CameraErrors& errors, double sine) {
    // Draws a number even if errors.random is 0, so a sample takes four draws whatever the errors
    // are.
    return qorgen::getRandom() * errors.random + sine * errors.sinusoidal + errors.constant;
}

}  // namespace

CameraSample invVONK(const Cameras& cameras, const Motion& motion, double time) {
    const Turn twist = turnByRadians(motion.twist);
    // Without twist the place cancels out and just the shift is left.
    const auto displacement = [&](Vector place) { return motion.shift - place + twist(place); };
    const Vector moved1 = displacement(cameras.vonk1), moved2 = displacement(cameras.vonk2);
    const double sine = std::sin(2 * std::numbers::pi * cameras.errors.frequency * time);
    const auto measure = [&](double position) {
        return reading(position + error(cameras.errors, sine), cameras.pixelSize);
    };
    // The braces keep the order of the random numbers.
    return {{measure(-moved1.y), measure(moved1.x)}, {measure(moved2.x), measure(moved2.y)}};
}

bool isInRange(Vector reading) {
    // NaN fails both comparisons and so counts as out of range.
    const auto isInside = [](double value) { return value >= -16384 && value <= 16383; };
    return isInside(reading.x) && isInside(reading.y);
}

Vector moveOnDetector(const Detector& detector, const Motion& motion, Vector position) {
    const Turn untwist = turnByRadians(-motion.twist);
    // The bench turns and the photon doesn't, hence the opposite angle. Without motion this is
    // zero, whatever the mounting and the height are.
    const Vector shift = untwist(detector.position - motion.shift) - detector.position;
    return detector.heightFactor * detector.mounting(shift) + untwist(position) +
           0.5 * detector.size;
}

std::optional<Pixel> processEvent(const Detector& detector, const Motion& motion, Pixel act) {
    const double pixel = detector.pixelSize;
    const auto spread = [&](long long number, double pixels) {
        // Measured from the centre. Pixel 1 of 128 with a draw of 0.25 gives -63.25 pixels; at
        // rest, adding half the size makes 0.75, which is RAW pixel 1 again.
        return (number - 0.5 * pixels + qorgen::getRandom() - 0.5) * pixel;
    };
    // The braces keep the order of the random numbers.
    const Vector position{spread(act.x, detector.actPixels.x), spread(act.y, detector.actPixels.y)};
    const Vector raw = moveOnDetector(detector, motion, position);
    const auto isInside = [&](double value, double size) {
        // Pixel centres lie at whole multiples of the pixel size. For 32 mm and 0.25 mm the range
        // is 0.125 to 32.125 mm, pixels 1 to 128. NaN is outside, so the casts below never see it.
        return value > 0.5 * pixel && value < size + 0.5 * pixel;
    };
    if (!isInside(raw.x, detector.size.x) || !isInside(raw.y, detector.size.y)) return {};
    return Pixel{static_cast<long long>(raw.x / pixel + 0.5),
                 static_cast<long long>(raw.y / pixel + 0.5)};
}

}  // namespace vonksim
