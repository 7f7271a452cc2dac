/// How badly a model fits: the sum of the squares of one term for each channel.
#pragma once

#include <string>
#include <vector>

namespace zirvo {

/// Numbers of counts.
struct ChannelCounts {
    double counts;
    double background;       ///< how many of them aren't the source's
    double backgroundScale;  ///< how many of them one of the background's spectrum stands for
    double error;            ///< the standard deviation of the source's
    double model;            ///< what the model predicts for the source

    double excessOfModel() const { return model + background - counts; }
};

using ChannelFunction = double (*)(const ChannelCounts&);

struct Statistic {
    const char* name;
    bool allowsCorrection;
    ChannelFunction term;
    /// The standard deviation of the source's counts where these follow the model.
    ChannelFunction deviation;
};

/// Null when there is none of that name.
const Statistic* findStatistic(const std::string& name);
std::vector<std::string> statisticNames();

}  // namespace zirvo
