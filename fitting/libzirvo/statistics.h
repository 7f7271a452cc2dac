/// How badly a model fits: the sum of the squares of one term for each channel.
#pragma once

#include <string>
#include <valarray>
#include <vector>

namespace zirvo {

/// Of a channel's counts, their standard deviation, and the counts that the model predicts.
using ChannelFunction = double (*)(double counts, double error, double model);

struct Statistic {
    const char* name;
    bool allowsBackground;
    ChannelFunction term;
    /// The standard deviation of counts that follow the model.
    ChannelFunction deviation;
};

/// Null when there is none of that name.
const Statistic* findStatistic(const std::string& name);
std::vector<std::string> statisticNames();

}  // namespace zirvo
