/*
 * Draws numbers between 0 and 1 from three generators that share no state with one another.
 * Everything about RANLUX works on the one object ranlux: rluxgo_ and rluxin_ set it, ranlux_
 * draws from it, rluxat_ and rluxut_ read its place. UniRndNum hands out single numbers from a
 * buffer that ranlux_ fills 100 at a time, so direct calls of ranlux_ and those of UniRndNum take
 * turns on the same sequence, and rluxat_ may be ahead of what UniRndNum has returned.
 */
#include "randomnumbers.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "arithmetic/ran2.h"
#include "ranlux.h"
#include "reports/messages.h"
#include "vmqmisc/ran2seed.h"

using trenzal::Ranlux;

namespace {

Ranlux ranlux;
constexpr int bufferSize = 100;
int bufferPlace = bufferSize;

void startByDefault() {
    std::printf(" RANLUX DEFAULT INITIALIZATION: %12d\n", Ranlux::defaultSeed);
    std::printf(" RANLUX DEFAULT LUXURY LEVEL =  %2d      p =%4d\n", Ranlux::defaultLevel,
                Ranlux::skipOfLevel[Ranlux::defaultLevel] + Ranlux::cycle);
    ranlux.setLuxury(Ranlux::defaultLevel);
    ranlux.seed(Ranlux::defaultSeed);
}

/// The level that a caller's number stands for.
int levelOf(int lux) {
    constexpr int highest = 2000;
    if (lux < 0) return Ranlux::defaultLevel;
    if (lux <= Ranlux::highestLevel) return lux;
    // 5 to 23 fit neither a level nor a p, which has to cover the 24 delivered numbers.
    if (lux < Ranlux::cycle || lux > highest) {
        std::printf(" RANLUX ILLEGAL LUXURY RLUXGO: %7d\n", lux);
        return Ranlux::highestLevel;
    }
    const auto& skips = Ranlux::skipOfLevel;
    // A p that equals a level's total becomes that level: 223 - 24 = 199 is found at index 3. 100
    // leaves 76, which is no level's, and stays 100.
    const auto* named = std::ranges::find(skips, lux - Ranlux::cycle);
    return named == skips.end() ? lux : int(named - skips.begin());
}

int seedOf(int ins, int k1, int k2) {
    if (ins < 0) std::printf(" Illegal initialization by RLUXGO, negative input seed\n");
    if (ins > 0) {
        std::printf(" RANLUX INITIALIZED BY RLUXGO FROM SEEDS%12d%12d%12d\n", ins, k1, k2);
        return ins;
    }
    std::printf(" RANLUX INITIALIZED BY RLUXGO FROM DEFAULT SEED\n");
    return Ranlux::defaultSeed;
}

}  // namespace

void get_ran2seed(std::int64_t* seed) {
    *seed = vmqmisc::ran2SeedFromClock();
    Info(4, "vmq_ran2 v.%s: Init vmq_ran2 seed to %ld\n", "0.1.0", long(*seed));
}

float vmq_ran2(std::int64_t* idum) {
    static ran2::Generator generator;
    return generator.uniform(*idum);
}

int UniRndNumInit(int seed) {
    // The seed goes through the C library's std::rand, and the number drawn there seeds RANLUX, so
    // the sequence for a given seed depends on that library.
    std::srand(seed ? unsigned(seed) : unsigned(std::time(nullptr)));
    const int drawn = std::rand(), level = 2, none = 0;
    rluxgo_(&level, &drawn, &none, &none);
    // Numbers of the former sequence may still wait in the buffer; without this they would come
    // first.
    bufferPlace = bufferSize;
    return drawn;
}

double UniRndNum() {
    static float buffer[bufferSize];
    if (bufferPlace == bufferSize) {
        ranlux_(buffer, &bufferSize);
        bufferPlace = 0;
    }
    return buffer[bufferPlace++];
}

void ranlux_(float* rvec, const int* len) {
    if (!ranlux.isInitialized) startByDefault();
    std::generate_n(rvec, std::max(*len, 0), [] { return ranlux.next(); });
    // next has counted just the numbers it threw away, so the delivered ones are added here.
    ranlux.countDelivered(*len);
}

// The order matters: skip finds its place in the block from the luxury, and seed sets the counts
// to 0 and refills the table from which skip steps on.
void rluxgo_(const int* lux, const int* ins, const int* k1, const int* k2) {
    ranlux.setLuxury(levelOf(*lux));
    if (ranlux.luxury <= Ranlux::highestLevel)
        std::printf(" RANLUX LUXURY LEVEL SET BY RLUXGO :%2d     P=%4d\n", ranlux.luxury,
                    ranlux.skipped + Ranlux::cycle);
    else
        std::printf(" RANLUX P-VALUE SET BY RLUXGO TO:%5d\n", ranlux.luxury);
    ranlux.seed(seedOf(*ins, *k1, *k2));
    if (!ranlux.skip(*k1, *k2))
        std::printf(
            "  Error in RESTARTING with RLUXGO:\n  The values%11d%11d%11d cannot occur at "
            "luxury level%5d\n",
            *ins, *k1, *k2, ranlux.luxury);
}

void rluxat_(int* lux, int* ins, int* k1, int* k2) {
    *lux = ranlux.luxury;
    *ins = ranlux.initialSeed;
    *k1 = ranlux.count;
    *k2 = ranlux.billions;
}

void rluxut_(int* isvec) { std::ranges::copy(ranlux.state(), isvec); }

void rluxin_(const int* isvec) {
    if (!ranlux.isInitialized)
        std::printf(
            " PROPER RESULTS ONLY WITH INITIALISATION FROM 25 INTEGERS OBTAINED WITH RLUXUT\n");
    std::printf(" FULL INITIALIZATION OF RANLUX WITH 25 INTEGERS:\n");
    Ranlux::State state;
    std::copy_n(isvec, state.size(), state.begin());
    for (std::size_t i = 0; i < state.size(); ++i)
        std::printf("%s%12d%s", i % 5 == 0 ? "     " : "", state[i], i % 5 == 4 ? "\n" : "");
    ranlux.restore(state);
    // restore takes over the luxury but leaves skipped alone, so it is derived here: luxury 100
    // gives 76, level 2 gives 73.
    if (ranlux.luxury <= Ranlux::highestLevel) {
        std::printf(" RANLUX LUXURY LEVEL SET BY RLUXIN TO: %2d\n", ranlux.luxury);
        ranlux.skipped = Ranlux::skipOfLevel[ranlux.luxury];
    } else if (ranlux.luxury >= Ranlux::cycle) {
        std::printf(" RANLUX P-VALUE SET BY RLUXIN TO:%5d\n", ranlux.luxury);
        ranlux.skipped = ranlux.luxury - Ranlux::cycle;
    } else {
        std::printf(" RANLUX ILLEGAL LUXURY RLUXIN: %5d\n", ranlux.luxury);
        ranlux.luxury = Ranlux::highestLevel;
        ranlux.skipped = Ranlux::skipOfLevel[Ranlux::highestLevel];
    }
}

double drand_(const double* r) {
    constexpr std::uint32_t multiplier = 3146757, increment = 1731, modulus = 1 << 22;
    static std::uint32_t state = 0;
    // A seed just below 1 rounds up to it. It is returned so, and goes on like 0.
    if (*r == 0)
        state =
            static_cast<std::uint32_t>((std::uint64_t{multiplier} * state + increment) % modulus);
    // The whole part is dropped and the rest rounded to a multiple of 2^-22: 3.25 gives 1048576
    // and returns 0.25. A negative r changes nothing.
    if (*r > 0) state = static_cast<std::uint32_t>(std::fmod(*r, 1) * modulus + 0.5);
    return double(state) / modulus;
}
