/// The process's stream of random numbers: a shift register, which a run can resume where an
/// earlier one stopped by skipping as many numbers. Without a seed all numbers are 0.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Starts the stream anew; the same seed repeats it.
void norv_rndtsini(int seed);
/// 0 before the first seed.
int norv_rndseed();

/// The next number, from 0 up to but not including 1.
double norv_drndts();
void norv_drndtsn(unsigned n, double* values);
/// The next of a normal distribution around 0 with standard deviation 1. They are made in pairs:
/// the second of one is kept even when the stream is started anew.
double norv_drndtsg();

void norv_drndtsn_skip(unsigned n);
/// Skips the whole part of count and returns the rest.
double norv_drndtsn_skipd(double count);
/// How many numbers were drawn or skipped since the seed.
double norv_drndtsn_gen();

// The linear-congruential generator behind the seed.
void norv_rndlcini(int seed);
void norv_irndlc(int n, int* values);
}
#pragma GCC visibility pop
