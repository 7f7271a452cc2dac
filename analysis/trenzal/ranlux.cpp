/*
 * Subtracts with borrow on a ring of 24 fractions. seed or restore fills the ring, step advances
 * it by one number, and next delivers a step's number and after each block of 24 steps over
 * skipped more. setLuxury must come before skip, which needs skipped to find its place in the
 * block. count and billions tell how many steps lie behind, thrown away or delivered.
 */
#include "ranlux.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float twoToMinus24 = 0x1p-24F, twoToMinus12 = 0x1p-12F;

int before(int place) { return (place + trenzal::Ranlux::cycle - 1) % trenzal::Ranlux::cycle; }

}  // namespace

void trenzal::Ranlux::setLuxury(int level) {
    luxury = level;
    skipped = level <= highestLevel ? skipOfLevel[level] : level - cycle;
    delivered_ = 0;
}

void trenzal::Ranlux::seed(int value) {
    initialSeed = value;
    isInitialized = true;
    count = billions = 0;
    long long number = value;
    for (float& each : seeds_) {
        constexpr long long multiplier = 40014, modulus = 2147483563;
        number = number * multiplier % modulus;
        each = static_cast<float>(number % (1 << 24)) * twoToMinus24;
    }
    // The two places start 14 apart and step back together, so the distance around the ring stays.
    i_ = cycle - 1;
    j_ = 9;
    carry_ = seeds_.back() == 0 ? twoToMinus24 : 0;
}

float trenzal::Ranlux::step() {
    // 0.25 - 0.5 gives -0.25, which becomes 0.75 and leaves the next step a borrow of 2^-24.
    float number = seeds_[j_] - seeds_[i_] - carry_;
    carry_ = number < 0 ? twoToMinus24 : 0;
    if (number < 0) number += 1;
    seeds_[i_] = number;
    i_ = before(i_);
    j_ = before(j_);
    return number;
}

float trenzal::Ranlux::next() {
    float number = step();
    // Small numbers get more digits, and none is 0.
    if (number < twoToMinus12) number += twoToMinus24 * seeds_[j_];
    if (number == 0) number = twoToMinus24 * twoToMinus24;
    if (++delivered_ == cycle) {
        delivered_ = 0;
        count += skipped;
        for (int i = 0; i < skipped; ++i) step();
    }
    return number;
}

void trenzal::Ranlux::countDelivered(int added) {
    count += added;
    if (count < billion) return;
    ++billions;
    count -= billion;
}

bool trenzal::Ranlux::skip(int rest, int wholeBillions) {
    count = rest;
    billions = wholeBillions;
    for (int i = 0; i < wholeBillions; ++i)
        for (int j = 0; j < billion; ++j) step();
    for (int i = 0; i < rest; ++i) step();
    const long long period = skipped + cycle;
    // At level 3 the period is 223: a rest of 230 leaves 7 delivered, while 250 leaves 27, which
    // lies among the numbers thrown away and gives false.
    delivered_ = int((wholeBillions * (billion % period) + rest) % period);
    if (delivered_ < cycle) return true;
    delivered_ = 0;
    return false;
}

trenzal::Ranlux::State trenzal::Ranlux::state() const {
    State state;
    std::ranges::transform(seeds_, state.begin(),
                           [](float seed) { return int(seed / twoToMinus24); });
    // Places 23 and 9, 5 delivered and level 3 give 24 + 1000 + 50000 + 3000000 = 3051024; the
    // sign carries the borrow.
    state.back() = (i_ + 1) + 100 * (j_ + 1) + 10000 * delivered_ + 1000000 * luxury;
    if (carry_ > 0) state.back() = -state.back();
    return state;
}

void trenzal::Ranlux::restore(const State& state) {
    std::transform(state.begin(), state.end() - 1, seeds_.begin(),
                   [](int number) { return static_cast<float>(number) * twoToMinus24; });
    carry_ = state.back() < 0 ? twoToMinus24 : 0;
    const int places = std::abs(state.back());
    // Places that don't exist would lie outside the table.
    i_ = std::clamp(places % 100, 1, cycle) - 1;
    j_ = std::clamp(places / 100 % 100, 1, cycle) - 1;
    // next waits for exactly 24, so a higher start would never end the block.
    delivered_ = std::min(places / 10000 % 100, cycle - 1);
    luxury = places / 1000000;
    initialSeed = -1;
    isInitialized = true;
}
