#include <cmath>

#include "atorbit.h"

int atKepler(double meanAnomaly, double eccentricity, double* eccentricAnomaly) {
    double& e = *eccentricAnomaly = meanAnomaly;
    if (meanAnomaly == 0) return 0;
    for (int step = 0; step < 50; ++step) {
        const double change =
            (meanAnomaly - e + eccentricity * std::sin(e)) / (1 - eccentricity * std::cos(e));
        e += change;
        if (std::fabs(change / e) < 1e-15) return 0;
    }
    return 10;
}
