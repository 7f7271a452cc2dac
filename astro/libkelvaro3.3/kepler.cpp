#include <cmath>

#include "atorbit.h"

int atKepler(double meanAnomaly, double eccentricity, double* eccentricAnomaly) {
    double& e = *eccentricAnomaly = meanAnomaly;
    if (meanAnomaly == 0) return 0;
    // What a step of Newton's method leaves over is at most its square times
    // eccentricity / 2 (1 - eccentricity); once that is lost in rounding, no further step is
    // needed.
    const double negligible = 2e-16 * (1 - eccentricity);
    for (int step = 0; step < 50; ++step) {
        const double change =
            (meanAnomaly - e + eccentricity * std::sin(e)) / (1 - eccentricity * std::cos(e));
        e += change;
        if (std::fabs(change / e) < 1e-15 ||
            eccentricity * change * change < negligible * std::fabs(e))
            return 0;
    }
    return 10;
}
