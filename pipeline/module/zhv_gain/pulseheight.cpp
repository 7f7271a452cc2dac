/*
 * Spreads whole pulse heights over their unit, reads gains with their times shifted to the events'
 * epoch, and evaluates an entry's polynomial. The random numbers are shared by the process, so
 * start() must come before the first draw.
 */
#include "pulseheight.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ranges>
#include <span>

#include "eventbank/eventbank.h"
#include "fitscalls/times.h"
#include "libzwutils_2.7/inputfile.h"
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
        // Written as a negated test so that NaN, which fails each comparison, is refused as well.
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

zhvgain::Gains zhvgain::readGains(const std::string& file) {
    Gains gains(zhv_gain_file_read(file.c_str(), nullptr), std::free);
    if (!gains) throw modulework::ReportedFailure();
    const std::span entries(gains->gains, gains->n);
    // Most hold at any time, whatever date the file tells.
    const auto isLimited = [](const zhv_gain& gain) { return gain.start != 0 || gain.stop != 0; };
    // Text files leave here, as their entries have no limits; the epochs are needed only for
    // limited ones.
    if (std::ranges::none_of(entries, isLimited)) return gains;
    zwutils::InputFile table(file);
    int hdu = 0;
    if (fits_get_hdu_num(table.handle, &hdu) == 1)
        fits_movabs_hdu(table.handle, 2, nullptr, &table.status);
    const double shift = fitscalls::secondsBetween(fitscalls::readEpoch(eventbank::inputFile()),
                                                   fitscalls::readEpoch(table.handle));
    // Entries with 0 for both limits must not be shifted, or they would lose their mark of lasting
    // validity.
    for (zhv_gain& gain : entries | std::views::filter(isLimited)) {
        gain.start += shift;
        gain.stop += shift;
    }
    return gains;
}

double zhvgain::evaluate(const zhv_gain& gain, double pulseHeight) {
    double sum = 0;
    // Adding to sum makes each step sum * (pulseHeight + 1) + p[i]. With p = {1, 2, 3}, np 2 and
    // height 9, sum goes 3, 32, 321, which is 1 + 2*10 + 3*100.
    for (int i = gain.np; i >= 0; --i) sum += sum * pulseHeight + gain.p[i];
    if (!std::isfinite(sum))
        modulework::fail("the gain file lacks a coefficient for PIXEL=%d", gain.pixel);
    return sum;
}
