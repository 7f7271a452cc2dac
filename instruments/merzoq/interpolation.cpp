/*
 * Searches the grid once and then blends each function's value between the two rows found, so all
 * share the same weights.
 */
#include "arithmetic/gridplace.h"
#include "merzoq.h"

std::vector<double> merzoq::Curves::at(double x) const {
    const gridplace::Place place = gridplace::placeIn(grid, x);
    std::vector<double> result = values[place.low];
    for (std::size_t i = 0; i < result.size(); ++i)
        result[i] = place.between(result[i], values[place.high][i]);
    return result;
}
