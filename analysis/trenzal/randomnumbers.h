/// Random numbers between 0 and 1 from three published generators, whose sequences tools rely on.
/// Each has one state a process.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// --- ran2 ---

/// From the clock, for vmq_ran2.
void get_ran2seed(std::int64_t* seed);
/// The caller keeps the seed between the calls; 0 or less starts a new sequence.
float vmq_ran2(std::int64_t* idum);

// --- RANLUX, which tells on standard output how it is initialised ---

/// A seed of 0 means the clock. Returns the generator's seed.
int UniRndNumInit(int seed);
double UniRndNum();

// Arguments by address.

void ranlux_(float* rvec, const int* len);
/// lux is a luxury level, 0 to 4, or a number p of which 24 are delivered; ins the seed, 0 for the
/// default; k1 and k2 tell that k1 + 1e9 k2 numbers are skipped.
void rluxgo_(const int* lux, const int* ins, const int* k1, const int* k2);
/// What rluxgo_ needs to go on from here.
void rluxat_(int* lux, int* ins, int* k1, int* k2);
/// The same as 25 numbers for rluxin_, which is faster.
void rluxut_(int* isvec);
void rluxin_(const int* isvec);

// --- The generator of the numerical routines ---

/// 0: the next number; less: the last one again; more: the sequence starts from that seed.
double drand_(const double* r);
}
#pragma GCC visibility pop
