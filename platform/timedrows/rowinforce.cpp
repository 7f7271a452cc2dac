/*
 * Keeps the best row so far in a single pass; >= lets a later row of equal time replace it, and
 * NaN fails the first comparison.
 */
#include "rowinforce.h"

std::optional<std::size_t> timedrows::rowInForce(const std::vector<double>& times, double time) {
    std::optional<std::size_t> latest;
    for (std::size_t row = 0; row < times.size(); ++row)
        if (times[row] <= time && (!latest || times[row] >= times[*latest])) latest = row;
    return latest;
}
