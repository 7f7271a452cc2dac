/// Random numbers: one generator for the process.
#pragma once

struct ZWmt_state;

#pragma GCC visibility push(default)
namespace qorgen {

/// Seed 0 stands for one taken from the clock.
void seedRandom(unsigned long seed);
void freeRandom();
/// The generator's place, null before seedRandom.
ZWmt_state** getRandSeedState();

/// Uniform in [0, 1).
double getRandom();
/// Uniform among the whole numbers from min to max, both included.
int getRandomInt(int min, int max);

}  // namespace qorgen
#pragma GCC visibility pop
