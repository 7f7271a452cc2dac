#include "metropolis.h"

#include <cmath>

#include "random.h"

namespace zirvo {
namespace {

std::vector<double> proposed(std::vector<double> values, const Matrix& factor) {
    // The width that explores a normal distribution the quickest.
    const double width = 2.38 / std::sqrt(static_cast<double>(values.size()));
    for (std::size_t k = 0; k < values.size(); ++k) {
        const double deviate = width * normalDeviate();
        for (std::size_t i = k; i < values.size(); ++i) values[i] += factor[i][k] * deviate;
    }
    return values;
}

}  // namespace

void walk(std::vector<double> values, const Matrix& factor, int steps,
          const StatisticOf& statisticOf, const Visit& visit) {
    double last = statisticOf(values);
    for (int step = 0; step < steps; ++step) {
        const std::vector<double> next = proposed(values, factor);
        const double statistic = statisticOf(next);
        if (uniformDeviate() < std::exp((last - statistic) / 2)) {
            values = next;
            last = statistic;
        }
        visit(values, last);
    }
}

}  // namespace zirvo
