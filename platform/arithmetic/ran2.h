/// The published generator ran2: two multiplicative congruential generators combined, their output
/// shuffled. For libraries whose callers rely on its sequence; new code takes its random numbers
/// from qorgen.h.
#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>
#include <cstdlib>

namespace ran2 {

class Generator {
public:
    static constexpr std::int64_t modulus = 2147483563;

    /// The next whole number, from 1 to modulus - 1. The seed is the first generator's state, which
    /// the caller keeps between the calls. 0 or less starts a new sequence, as does the first seed.
    template <std::signed_integral Seed>
    std::int64_t next(Seed& seed) {
        std::int64_t state = seed % modulus;  // 64 bits may hold more than the generator's range
        if (state <= 0 || !isStarted_) state = restart(std::abs(state));
        const std::int64_t number = draw(state);
        seed = static_cast<Seed>(state);
        return number;
    }

    /// The next number between 0 and 1, neither of which it takes.
    template <std::signed_integral Seed>
    float uniform(Seed& seed) {
        constexpr float largest = 0.99999988F;
        return std::min(static_cast<float>(static_cast<double>(next(seed)) / modulus), largest);
    }

private:
    struct Congruential {
        std::int64_t multiplier, modulus;
        std::int64_t after(std::int64_t state) const { return state * multiplier % modulus; }
    };
    static constexpr Congruential first_{40014, modulus}, second_{40692, 2147483399};

    std::int64_t restart(std::int64_t state) {
        isStarted_ = true;
        secondState_ = state = std::max<std::int64_t>(state, 1);
        constexpr int warmUp = 8;
        for (int i = 0; i < warmUp; ++i) state = first_.after(state);
        for (auto place = shuffled_.rbegin(); place != shuffled_.rend(); ++place)
            *place = state = first_.after(state);
        output_ = shuffled_.front();
        return state;
    }

    std::int64_t draw(std::int64_t& state) {
        state = first_.after(state);
        secondState_ = second_.after(secondState_);
        constexpr std::int64_t perPlace = 1 + (modulus - 1) / 32;
        std::int64_t& place = shuffled_[output_ / perPlace];
        output_ = place - secondState_;
        place = state;
        if (output_ < 1) output_ += modulus - 1;
        return output_;
    }

    bool isStarted_ = false;
    std::int64_t secondState_ = 0, output_ = 0;
    std::array<std::int64_t, 32> shuffled_{};
};

}  // namespace ran2
