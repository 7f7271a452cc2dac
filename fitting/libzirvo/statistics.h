/// How badly a model fits: the sum of the squares of one term for each channel.
#pragma once

#include <string>
#include <valarray>
#include <vector>

namespace zirvo {

struct Statistic {
    const char* name;
    bool allowsBackground;
    /// From counts, their standard deviations, and the counts that the model predicts.
    double (*term)(double counts, double error, double model);
};

/// Null when there is none of that name.
const Statistic* findStatistic(const std::string& name);
std::vector<std::string> statisticNames();

}  // namespace zirvo
