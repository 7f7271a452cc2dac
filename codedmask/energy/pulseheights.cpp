/*
 * Converts one detector's pulse heights to energies by the chosen method, and energies back to
 * pulse heights by the linear flight calibration alone. Both functions work value by value on the
 * caller's arrays.
 */
#include <cmath>

#include "jorvask.h"

int znq_pha_to_energy(const float* pha, float* energy, int n, int method, int flag, int* status,
                      float g, float o, float a, float b, float c, float d, float p, float r0,
                      float r1, float r2, float r3, float l0, float l1) {
    if (!status) return NULL_INPUT_PTR;
    if (*status) return *status;
    if (!pha || !energy) return *status = NULL_INPUT_PTR;
    if (method == ZNQ_FLIGHT_ONLY) {
        for (int i = 0; i < n; ++i) energy[i] = (o - pha[i]) * g;
        return 0;
    }
    // The linear fit is taken out of the polynomial, whose argument goes through l0 and l1 below.
    // If r0 or r1 is exactly 0, neither is reduced: with l0 = 1 and l1 = 0.5, (5, 2) becomes (4,
    // 1.5), but (0, 2) stays.
    if (method == ZNQ_FIXEDDAC && r1 != 0 && r0 != 0) {
        r0 -= l0;
        r1 -= l1;
    }
    // Pulse heights fall with the energy: first to that of the reference level, then to the zero.
    const float gain = g / a, reference = o - (p - b) / gain, scale = c * gain;
    const float zero = reference + (p - d) / gain, residualScale = flag ? a : c;
    const auto residual = [=](float y) { return ((r3 * y + r2) * y + r1) * y + r0; };
    for (int i = 0; i < n; ++i) {
        const float x = pha[i], linear = (zero - x) * scale;
        if (method == ZNQ_DIRECTCUBIC)
            energy[i] = (residual(x) - d) * c;
        else if (method == ZNQ_FIXEDDAC)
            energy[i] = linear + residual((p - (x - reference) * gain - l0) / l1) * residualScale;
        else
            energy[i] = linear + residual(x) * residualScale;
    }
    return 0;
}

int znq_flight_energy_to_pha(const float* energy, float* pha, int n, int flag, float g, float o) {
    for (int i = 0; i < n; ++i) {
        const float height = o - energy[i] / g;
        // Height 7.7 becomes trunc(8.7) - 0.5 = 7.5, the centre of the channel from 7 to 8.
        pha[i] = flag ? std::trunc(height + 1) - 0.5 : height;
    }
    return 0;
}
