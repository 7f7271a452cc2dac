/// The magnetic field as it is defined, to compare faster ways with.
#pragma once

#include <array>
#include <cmath>

/// The potential in Earth radii times Gauss from Schmidt semi-normalised coefficients in nT, which
/// g(n, m) and h(n, m) return.
template <class G, class H>
double potential(G g, H h, double r, double colatitude, double longitude) {
    double sum = 0;
    for (unsigned n = 1; n <= 10; ++n)
        for (unsigned m = 0; m <= n; ++m) {
            const double schmidt =
                m ? std::sqrt(2 * std::tgamma(n - m + 1) / std::tgamma(n + m + 1)) : 1;
            const double wave =
                g(n, m) * std::cos(m * longitude) + (m ? h(n, m) * std::sin(m * longitude) : 0);
            sum += std::pow(r, -1. - n) * schmidt * wave *
                   std::assoc_legendre(n, m, std::cos(colatitude));
        }
    return sum / 1e5;
}

/// The field along r, colatitude and longitude, from differences of the potential.
template <class G, class H>
std::array<double, 3> gradient(G g, H h, double r, double theta, double phi) {
    const double step = 1e-4;
    const auto slope = [&](double dr, double dtheta, double dphi) {
        return (potential(g, h, r - dr, theta - dtheta, phi - dphi) -
                potential(g, h, r + dr, theta + dtheta, phi + dphi)) /
               (2 * step);
    };
    return {slope(step, 0, 0), slope(0, step, 0) / r, slope(0, 0, step) / (r * std::sin(theta))};
}
