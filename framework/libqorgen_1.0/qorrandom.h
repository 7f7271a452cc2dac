/// Random numbers. Each thread has a generator of its own, which it must seed.
#pragma once

struct ZWmt_state;

#pragma GCC visibility push(default)
namespace qorgen {

/// Seed 0 stands for one that no other run or thread has.
void seedRandom(unsigned long seed);
void freeRandom();
/// The place of the thread's generator, null before seedRandom.
ZWmt_state** getRandSeedState();

/// Uniform in [0, 1).
double getRandom();
/// Uniform among the whole numbers from min to max, both included.
int getRandomInt(int min, int max);

}  // namespace qorgen
#pragma GCC visibility pop
