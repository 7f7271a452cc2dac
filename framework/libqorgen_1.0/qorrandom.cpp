#include "qorrandom.h"

#include <cstdint>
#include <random>
#include <utility>

#include "libqorlog_1.0/report.h"
#include "zwutils.h"

using qorlog::fail;

namespace qorgen {
namespace {

thread_local struct Generator {
    ZWmt_state* state = nullptr;
    ~Generator() { ZWmt_destroy_state(state); }
} generator;

std::uint64_t drawSeed() {
    std::random_device device;
    return std::uint64_t{device()} << 32 | device();
}

}  // namespace

void seedRandom(unsigned long seed) {
    freeRandom();
    generator.state = ZWmt_srand(seed == 0 ? drawSeed() : seed);
}

void freeRandom() { ZWmt_destroy_state(std::exchange(generator.state, nullptr)); }

ZWmt_state** getRandSeedState() { return &generator.state; }

double getRandom() {
    ZWmt_state* const state = generator.state;
    if (!state) fail<std::logic_error>("random numbers have not been seeded");
    return ZWmt_drand(state);
}

int getRandomInt(int min, int max) {
    if (max < min) fail<std::logic_error>("minimum value cannot exceed maximum value");
    if (min == max) return min;
    const double count = static_cast<double>(max) - min + 1;
    return static_cast<int>(min + static_cast<std::int64_t>(getRandom() * count));
}

}  // namespace qorgen
