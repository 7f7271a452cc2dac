/*
 * Draws uniform and normal random numbers from one shift register, which a linear-congruential
 * generator fills bit by bit at seeding. Single draws, arrays, skips and the normal numbers all
 * move the same register, so the order of calls decides what each caller gets. The count of
 * numbers used, skipped after the same seed, brings the uniform stream back to where it was.
 */
#include "norvrandom.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>

#include "arithmetic/angles.h"

namespace {

/// x[k] = x[k - 250] xor x[k - 103], on words of 62 bits.
class ShiftRegister {
public:
    bool isSeeded() const { return isSeeded_; }

    void seed() {
        isSeeded_ = true;
        // Each word is shifted 62 times, so without this two old bits would stay above the 62 new
        // ones.
        words_.fill(0);
        position_ = 0;
        std::array<int, length> drawn;
        for (int bit = 0; bit < bits; ++bit) {
            norv_irndlc(length, drawn.data());
            // The generator's low bits repeat too soon.
            for (int i = 0; i < length; ++i) words_[i] = words_[i] << 1 | (drawn[i] >> 19 & 1);
        }
    }

    double next() {
        const std::uint64_t word = step();
        // Next to 2^62 the conversion rounds up.
        return std::min(static_cast<double>(word) * 0x1p-62, belowOne);
    }

    void skip(std::uint64_t n) {
        for (; n > 0 && position_ != 0; --n) step();
        // Whole rounds need position 0. From position 240, 520 numbers take 10 steps, two rounds
        // and 10 steps more.
        for (; n >= length; n -= length) stepAround();
        for (; n > 0; --n) step();
    }

private:
    static constexpr int length = 250, lag = 103, bits = 62;
    static constexpr double belowOne = 1 - std::numeric_limits<double>::epsilon() / 2;

    std::uint64_t step() {
        const int tap = position_ < lag ? position_ + (length - lag) : position_ - lag;
        const std::uint64_t word = words_[position_] ^= words_[tap];
        position_ = position_ + 1 == length ? 0 : position_ + 1;
        return word;
    }

    /// 250 steps from position 0, in loops that are run for several words at once.
    void stepAround() {
        for (int i = 0; i < lag; ++i) words_[i] ^= words_[i + (length - lag)];
        // Has to follow the first loop: it reads words already renewed by that one or by itself,
        // as single steps would.
        for (int i = lag; i < length; ++i) words_[i] ^= words_[i - lag];
    }

    std::array<std::uint64_t, length> words_{};
    int position_ = 0;
    bool isSeeded_ = false;
};

std::int32_t linearState = 0;
ShiftRegister shiftRegister;
std::uint64_t generated = 0;

bool isCount(unsigned n) { return static_cast<int>(n) > 0; }

}  // namespace

// The state is made odd, and as the factor is odd too, it never becomes 0.
void norv_rndlcini(int seed) { linearState = seed | 1; }
int norv_rndseed() { return linearState; }

void norv_irndlc(int n, int* values) {
    constexpr std::uint32_t factor = 48828125;  // 5^11
    for (int i = 0; i < n; ++i) {
        linearState = static_cast<std::int32_t>(static_cast<std::uint32_t>(linearState) * factor &
                                                0x7fffffffU);
        values[i] = linearState;
    }
}

void norv_rndtsini(int seed) {
    norv_rndlcini(seed);
    shiftRegister.seed();
    generated = 0;
}

double norv_drndts() {
    ++generated;
    return shiftRegister.next();
}

void norv_drndtsn(unsigned n, double* values) {
    generated += n;
    if (isCount(n)) std::generate_n(values, n, [] { return shiftRegister.next(); });
}

void norv_drndtsn_skip(unsigned n) {
    generated += n;
    if (isCount(n)) shiftRegister.skip(n);
}

double norv_drndtsn_skipd(double count) {
    constexpr int most = std::numeric_limits<int>::max();
    while (count >= 1) {
        // Goes in pieces that fit an int, as isCount refuses larger ones: 3000000000.5 skips
        // 2147483647, then 852516353, and returns 0.5.
        const int n = count < most ? static_cast<int>(count) : most;
        norv_drndtsn_skip(n);
        count -= n;
    }
    return count;
}

double norv_drndtsn_gen() { return static_cast<double>(generated); }

double norv_drndtsg() {
    static bool hasSpare = false;
    static double spare = 0;
    // An unseeded register yields only zeros, and the loop below would never end.
    if (!shiftRegister.isSeeded()) return 0;
    hasSpare = !hasSpare;
    if (!hasSpare) return spare;
    std::array<double, 2> drawn;
    norv_drndtsn(drawn.size(), drawn.data());
    while (drawn[0] == 0) drawn[0] = norv_drndts();
    // The Box-Muller method: 0.5 and 0.25 give a radius of 1.177 and a right angle, so about 0 is
    // returned and 1.177 kept.
    const double radius = std::sqrt(-2 * std::log(drawn[0])), angle = angles::twoPi * drawn[1];
    spare = radius * std::sin(angle);
    return radius * std::cos(angle);
}
