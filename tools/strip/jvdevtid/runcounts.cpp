/*
 * Tallies the occurrences by their finished columns and logs the totals. add must come after
 * screening and classification, since it reads the category, layer and EPICUT that they leave in
 * the result. It does not touch the four screening counters, which are only reported here.
 */
#include "runcounts.h"

#include <numeric>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace jvdevtidlib {

void RunCounts::add(const OccurrenceResult& result) {
    ++processed;
    // evtcat is used as an index and must be from 0 to 11.
    ++categories[result.evtcat];
    if (!result.isNull) ++layers[result.layer];
    // Each layer adds one to exactly one counter, so three occurrences make 15 in all. The code is
    // used as an index only where it is not null.
    for (int layer = 0; layer < layerCount; ++layer)
        ++(result.epicutNull[layer] ? epicutNull : epicut[result.epicut[layer]]);
}

void reportRunCounts(const RunCounts& counts) {
    const auto report = [](std::string label, long long count) {
        // Pads the labels so that the counts line up; a label of more than 43 characters would be
        // cut.
        label.resize(43, ' ');
        logInfo(2) << label << count << std::endl;
    };
    const auto& categories = counts.categories;
    // The end pointer is one past lastTwoHits, so categories 2 to 5 are summed. 0LL keeps the sum
    // in long long.
    const long long twoHits =
        std::accumulate(&categories[firstTwoHits], &categories[lastTwoHits] + 1, 0LL);
    logInfo(2) << "OCCURRENCE COUNTS: " << std::endl;
    report("  TOTAL PROCESSED (ROWS):", counts.processed);
    report("  BAD STATUS:", counts.badStatus);
    report("  NO SIGNALS:", counts.noSignals);
    report("  REJECT BGO:", counts.shieldHit);
    report("  SKIP RECONSTRUCTION:", counts.skipped);
    report("  NO HITS FOUND (EVTCAT 9):", categories[noHits]);
    report("  INVALID HIT(S) (EVTCAT 8):", categories[invalidHit]);
    report("  TOO MANY HITS (EVTCAT 10):", categories[tooManyHits]);
    report("  ONE HIT, GOOD (EVTCAT 1):", categories[oneHit]);
    report("  TWO HITS, GOOD (EVTCAT 2-5):", twoHits);
    report("  TWO HITS, ENERGY TEST FAILED (EVTCAT 6):", categories[energyTestFailed]);
    report("  TWO HITS, BOTH SI LAYER (EVTCAT 7):", categories[bothInSilicon]);
    logInfo(2) << std::endl;
    logInfo(2) << "EPICUT COUNTS (TOTAL = 5 x ROWS): " << std::endl;
    report("  NULL:", counts.epicutNull);
    report("  0 = OKAY:", counts.epicut[cutPassed]);
    report("  1 = TOP SIDE TOO HIGH:", counts.epicut[aboveCut]);
    report("  2 = TOP SIDE TOO LOW:", counts.epicut[belowCut]);
    report("  3 = NO SIGNALS IN LAYER:", counts.epicut[emptyLayer]);
    report("  4 = OTHER PROBLEM:", counts.epicut[noGoodSide]);
    logInfo(2) << std::endl;
    occurrencefiles::logLayerCounts(counts.layers);
}

}  // namespace jvdevtidlib
