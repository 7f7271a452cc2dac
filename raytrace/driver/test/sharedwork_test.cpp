/*
 * Checks that work shared among threads hands each result over exactly once and stops at an
 * exception, with one thread and with four.
 */
#include "sharedwork.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>

TEST(SharedWork, UsesEachResultOnce) {
    std::vector<long> all(1050);
    std::iota(all.begin(), all.end(), 0);
    for (const long threads : {1, 4}) {
        // Atomic, since several threads may make results at once; the plain vector below relies on
        // results being used one at a time.
        std::atomic<long> made = 0;
        std::vector<long> used;
        shareWork<long>(
            all.size(), threads, [&made](long& result) { result = made++; },
            [&used](long result) { used.push_back(result); });
        // Threads may finish in any order.
        std::sort(used.begin(), used.end());
        EXPECT_EQ(used, all) << threads;
    }
}

TEST(SharedWork, EndsWithTheFirstFailure) {
    constexpr long endless = 1L << 60;
    long used = 0;
    const auto useSome = [&used](long) {
        if (++used == 1000) throw std::runtime_error("disk full");
    };
    for (const long threads : {1, 4}) {
        // Without the reset the count would start at 1000, never equal it again, and the second
        // run wouldn't end.
        used = 0;
        EXPECT_THROW(shareWork<long>(endless, threads, [](long&) {}, useSome), std::runtime_error);
    }
}
