#pragma once

#include <array>

namespace trenzal {

/// Subtraction with borrow, of whose numbers the more are thrown away the higher the luxury.
class Ranlux {
public:
    static constexpr int defaultSeed = 314159265, defaultLevel = 3, highestLevel = 4;
    /// What is thrown away after each 24 numbers.
    static constexpr std::array skipOfLevel{0, 24, 73, 199, 365};
    static constexpr int cycle = 24, billion = 1'000'000'000;
    using State = std::array<int, 25>;

    /// Levels above 4 are numbers p, of which 24 are delivered.
    void setLuxury(int level);
    void seed(int value);
    /// Goes on behind count + 1e9 billions numbers. False where the luxury level can't have
    /// stopped.
    bool skip(int count, int billions);
    float next();
    /// Counts the numbers that next has delivered.
    void countDelivered(int count);

    State state() const;
    void restore(const State& state);

    bool isInitialized = false;
    int luxury = defaultLevel, skipped = skipOfLevel[defaultLevel];
    int initialSeed = 0, count = 0, billions = 0;

private:
    float step();

    std::array<float, cycle> seeds_{};
    int i_ = cycle - 1, j_ = 9;
    float carry_ = 0;
    int delivered_ = 0;
};

}  // namespace trenzal
