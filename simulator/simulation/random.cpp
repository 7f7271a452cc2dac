/*
 * Draws normal deviates from a Random's uniform numbers and makes a seed from the system clock.
 */
#include "random.h"

#include <chrono>
#include <cmath>
#include <cstdint>

// Marsaglia's polar method.
double simulation::Random::gaussian() {
    for (;;) {
        const double x = 2 * uniform() - 1, y = 2 * uniform() - 1;
        const double square = x * x + y * y;
        // Points outside the unit circle are drawn again, and 0 has no logarithm. How many uniform
        // numbers a deviate uses therefore varies.
        if (square > 0 && square < 1) return y * std::sqrt(-2 * std::log(square) / square);
    }
}

unsigned long simulation::seed_from_clock() {
    using namespace std::chrono;
    const auto now = system_clock::now().time_since_epoch();
    const auto whole = duration_cast<seconds>(now);
    return static_cast<std::uint32_t>(whole.count() +
                                      duration_cast<microseconds>(now - whole).count());
}
