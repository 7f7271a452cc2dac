#include "qorrandom.h"

#include <sys/time.h>

#include <cstdint>

#include "libqorlog_1.0/report.h"
#include "zwutils.h"

using qorlog::fail;

namespace qorgen {
namespace {

ZWmt_state* state = nullptr;

std::uint32_t clockSeed() {
    timeval now{};
    gettimeofday(&now, nullptr);
    return static_cast<std::uint32_t>(now.tv_sec + now.tv_usec);
}

}  // namespace

void seedRandom(unsigned long seed) {
    freeRandom();
    state = ZWmt_srand(seed == 0 ? clockSeed() : seed);
}

void freeRandom() {
    if (state) ZWmt_destroy_state(state);
    state = nullptr;
}

ZWmt_state** getRandSeedState() { return &state; }

double getRandom() {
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
