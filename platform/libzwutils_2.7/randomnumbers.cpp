#include <random>

#include "zwutils.h"

struct ZWmt_state {
    std::mt19937_64 generator;
};

ZWmt_state* ZWmt_srand(unsigned long seed) { return new ZWmt_state{std::mt19937_64(seed)}; }

// The standard library's own distributions may differ from one implementation to the next.
double ZWmt_drand(ZWmt_state* state) {
    return static_cast<double>(state->generator() >> 11) * 0x1p-53;
}

void ZWmt_destroy_state(ZWmt_state* state) { delete state; }

double get_random() {
    static ZWmt_state state;
    return ZWmt_drand(&state) - 0.5;
}
