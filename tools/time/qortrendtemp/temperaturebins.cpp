#include "temperaturebins.h"

namespace qortrendtemp {

std::vector<Bin> averageInBins(const std::vector<Point>& points, double width) {
    std::vector<Bin> bins;
    for (size_t i = 0; i < points.size();) {
        Bin bin{i, 0, {}};
        for (; i < points.size() &&
               (i == bin.first || points[i].temperature - points[bin.first].temperature < width);
             ++i) {
            bin.mean.temperature += points[i].temperature;
            bin.mean.frequency += points[i].frequency;
        }
        bin.count = i - bin.first;
        bin.mean.temperature /= static_cast<double>(bin.count);
        bin.mean.frequency /= static_cast<double>(bin.count);
        bins.push_back(bin);
    }
    return bins;
}

}  // namespace qortrendtemp
