#include "pulseheight.h"

#include <cmath>
#include <cstdio>

#include "modulework/modulework.h"
#include "pranzel.h"

void zhvgain::Spread::start(const char* module) const {
    if (seed == 0) {
        std::printf("%s: rand_seed=0, no random number generation\n", module);
    } else if (norv_rndseed() != 0) {
        std::printf("%s: random number already initialized, skip initialization\n", module);
    } else {
        // More would take minutes; what former runs have drawn is a number for each event.
        constexpr double most = 1e10;
        if (!(skipped >= 0 && skipped <= most && skipped == std::floor(skipped)))
            modulework::fail("rand_skip must be a whole number from 0 to %.0f, not %g", most,
                             skipped);
        norv_rndtsini(seed);
        norv_drndtsn_skipd(skipped);
    }
}

double zhvgain::Spread::operator()(int pulseHeight) const {
    return pulseHeight + (seed == 0 ? 0.5 : norv_drndts());
}

double zhvgain::evaluate(const zhv_gain& gain, double pulseHeight) {
    double sum = 0;
    for (int i = gain.np; i >= 0; --i) sum += sum * pulseHeight + gain.p[i];
    if (!std::isfinite(sum))
        modulework::fail("the gain file lacks a coefficient for PIXEL=%d", gain.pixel);
    return sum;
}
