/// The random numbers of a run. All come from one state, so that a seed repeats the run.
#pragma once

#include <memory>

#include "arithmetic/poisson.h"
#include "libzwutils_2.7/zwutils.h"

namespace simulation {

class Random {
public:
    explicit Random(unsigned long seed) : state_(ZWmt_srand(seed)) {}

    /// In [0, 1).
    double uniform() { return ZWmt_drand(state_.get()); }
    /// A number of a normal distribution with mean 0 and standard deviation 1.
    double gaussian();
    /// A whole number.
    double poisson(double mean) {
        return poisson_.draw(mean, [this] { return uniform(); });
    }

private:
    struct Destroy {
        void operator()(ZWmt_state* state) const { ZWmt_destroy_state(state); }
    };
    std::unique_ptr<ZWmt_state, Destroy> state_;
    poisson::Deviates poisson_;
};

/// A seed from the time of day.
unsigned long seed_from_clock();

}  // namespace simulation
