/*
 * Interpolates images at a list of positions in two steps, so that one set of positions can serve
 * several images of one size. imageinterp_init stores the pixels and weights for each position and
 * lists the positions that lie inside; imageinterp_apply sums with them and gives the other
 * positions nullval. The state owns its arrays until imageinterp_free.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "tresvik.h"

namespace {

/// Fills the slots of one position; false when it lies outside the image.
bool place(long nx, long ny, double x, double y, int method, long* index, float* weight) {
    // Pixels count from 1 outside.
    const double fromLeft = x - 1, fromBelow = y - 1;
    const bool isNearest = method == 1;
    const double column = isNearest ? std::rint(fromLeft) : std::floor(fromLeft);
    const double row = isNearest ? std::rint(fromBelow) : std::floor(fromBelow);
    // The last column and row count as outside with both methods: with nx 4, an x of 4 gives
    // column 3 and is refused. The negated test refuses NaN as well.
    if (!(column >= 0 && column < nx - 1 && row >= 0 && row < ny - 1)) return false;
    index[0] = static_cast<long>(row) * nx + static_cast<long>(column);
    weight[0] = 1;
    if (isNearest) return true;
    // The weights add up to 1. For x 2.6 and y 1.2, dx is 0.6 and dy 0.2, which gives 0.32, 0.48,
    // 0.08 and 0.12.
    const double dx = fromLeft - column, dy = fromBelow - row;
    index[1] = index[0] + 1;
    index[2] = index[0] + nx;
    index[3] = index[2] + 1;
    weight[0] = (1 - dx) * (1 - dy);
    weight[1] = dx * (1 - dy);
    weight[2] = (1 - dx) * dy;
    weight[3] = dx * dy;
    return true;
}

}  // namespace

int imageinterp_init(long nx, long ny, const double* xy, long npts, int method, int, double,
                     imageinterp_state* state) {
    if (!state) return NULL_INPUT_PTR;
    *state = {};
    if (method != 1 && method != 2) return -1;
    // One block holds the pixel indices, slots to a position, and behind them the list of valid
    // positions. That list therefore goes when index is freed.
    const long slots = method == 1 ? 1 : 4, points = std::max(npts, 0L);
    // One more, so that no points are no failure.
    long* index = static_cast<long*>(std::calloc(points + 1, (slots + 1) * sizeof(long)));
    float* weight = static_cast<float*>(std::calloc(points + 1, slots * sizeof(float)));
    if (!index || !weight) {
        std::free(index);
        std::free(weight);
        return MEMORY_ALLOCATION;
    }
    *state = {points, method, slots, 0, index, index + points * slots, weight};
    for (long i = 0; i < points; ++i) {
        if (place(nx, ny, xy[2 * i], xy[2 * i + 1], method, index + i * slots, weight + i * slots))
            state->valid[state->nvalid++] = i;
        else
            index[i * slots] = -1;
    }
    return 0;
}

int imageinterp_apply(const float* image, float* out, const imageinterp_state* state,
                      float nullval) {
    if (!state || !state->index || !state->weight) return NULL_INPUT_PTR;
    std::fill_n(out, state->npts, nullval);
    for (long i = 0; i < state->nvalid; ++i) {
        const long point = state->valid[i], first = point * state->nslots;
        float sum = 0;
        bool isDefined = true;
        for (long slot = first; slot < first + state->nslots; ++slot) {
            const float value = image[state->index[slot]];
            // One undefined pixel spoils the point, whatever its weight. If nullval is NaN this
            // comparison is true for every value, but a NaN pixel then makes the sum NaN.
            isDefined &= value != nullval;
            sum += state->weight[slot] * value;
        }
        if (isDefined) out[point] = sum;
    }
    return 0;
}

int imageinterp_free(imageinterp_state* state) {
    if (!state) return 0;
    std::free(state->index);
    std::free(state->weight);
    *state = {};
    return 0;
}
