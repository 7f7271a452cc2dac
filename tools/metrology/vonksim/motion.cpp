/*
 * Computes the bench's shift and twist at one moment as the sum of two oscillations, keeping no
 * state between calls.
 */
#include "motion.h"

#include <cmath>

vonksim::Motion vonksim::EOBmotion(const MotionModel& model, double time) {
    const auto& [type, first, second] = model;
    if (type < 1 || type > 3) return {};
    const double phase1 = first.omega * time, phase2 = second.omega * time;
    const double cosine1 = std::cos(phase1), sine2 = std::sin(phase2);

    Motion motion;
    motion.twist = (first.twistAmplitude * cosine1 + second.twistAmplitude * sine2) / 1000;
    // Type 3 pairs cosine with cosine in x and sine with sine in y, so that each term alone runs
    // along an ellipse. The other types mix the first term's cosine with the second's sine on both
    // axes.
    if (type == 3) {
        const double sine1 = std::sin(phase1), cosine2 = std::cos(phase2);
        motion.shift = {first.amplitude.x * cosine1 + second.amplitude.x * cosine2,
                        first.amplitude.y * sine1 + second.amplitude.y * sine2};
    } else {
        motion.shift = cosine1 * first.amplitude + sine2 * second.amplitude;
        if (type == 2) motion.shift.x = -motion.shift.x;
    }
    return motion;
}
