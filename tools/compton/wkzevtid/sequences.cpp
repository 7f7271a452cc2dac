/*
 * Supplies the orders of two to four hits and turns a chosen one into a sequence string or a log
 * table. The orders are computed at compile time and handed out as views, so an index names the
 * same order wherever it is used. An order maps a place on the photon's path to an index in
 * hits.hits, and the entry there leads to the signal; fillSeqInfo and prSeq both follow this
 * chain.
 */
#include "sequences.h"

#include <algorithm>

#include "field.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace wkzevtidlib {
namespace {

// count has to be the factorial of hits, or orders would be missing or repeated. Only the first
// hits entries change places: for three hits the list runs {0,1,2,3}, {0,2,1,3}, {1,0,2,3} and so
// on to {2,1,0,3}.
template <std::size_t count>
constexpr std::array<Permutation, count> ordersOf(int hits) {
    std::array<Permutation, count> orders{};
    Permutation order{0, 1, 2, 3};
    for (Permutation& entry : orders) {
        entry = order;
        std::next_permutation(order.begin(), order.begin() + hits);
    }
    return orders;
}
constexpr auto ordersOfTwo = ordersOf<2>(2);
constexpr auto ordersOfThree = ordersOf<6>(3);
constexpr auto ordersOfFour = ordersOf<24>(4);

}  // namespace

// A single hit has no table either, so m = 1 throws.
std::span<const Permutation> selectPermArray(int m) {
    if (m == 2) return ordersOfTwo;
    if (m == 3) return ordersOfThree;
    if (m == 4) return ordersOfFour;
    fail<std::logic_error>("Number of hits (m) > 4 or < 2");
}

void fillSeqInfo(const RowSignals& signals, const Hits& hits, const Permutation& order, bool escape,
                 SeqInfo& sequence) {
    // The letters are appended below, and places beyond the last hit must read -1, so old contents
    // have to go first.
    sequence = {};
    for (int i = 0; i < hits.count; ++i) {
        // Integer division: layer 101 gives 1, layer 4 gives 0. Three hits give "CCP", or "CCPE"
        // with an escape.
        sequence.layerClass[i] = signals[hits.hits[order[i]].signal].layer / 100;
        sequence.sequence += i < hits.count - 1 ? 'C' : 'P';
    }
    if (escape) sequence.sequence += 'E';
}

Hits singleHit(const RowSignals& signals) {
    if (countHits(signals) > 1) fail<std::logic_error>("invoked for multiple hits");
    const auto all = signals.all();
    const auto found = std::ranges::find_if(all, &Signal::hit);
    Hits hits;
    hits.count = 1;
    // Without any hit the result refers to signal 0. Energy, error and best keep their defaults in
    // either case.
    hits.hits[0].signal = found == all.end() ? 0 : static_cast<int>(found - all.begin());
    return hits;
}

void prSeq(const RowSignals& signals, const Hits& hits) {
    const int chosen = std::max(hits.best, 0);
    if (hits.best < 0)
        logInfo(2) << "No best_k value (set negative); permutation 0 printed" << std::endl;
    else
        logInfo(2) << "best_k (favored premutation) = " << hits.best << std::endl;
    logInfo(2) << "Hit sequence for permutation " << chosen << ":" << std::endl;
    logInfo(2)
        << "#  RIM    SENSOR    EPI     CAMERAX     CAMERAY     CAMERAZ          DX          "
           "DY          DZ"
        << std::endl;
    const Permutation& order = selectPermArray(hits.count)[chosen];
    for (int i = 0; i < hits.count; ++i) {
        const Hits::Hit& hit = hits.hits[order[i]];
        // The last hit is its own successor, so its DX, DY and DZ come out as 0.
        const Hits::Hit& next = hits.hits[order[std::min(i + 1, hits.count - 1)]];
        const Signal& signal = signals[hit.signal];
        qorlog::OStream& line = logInfo(2);
        line << Field{signal.readout, 7} << Field{signal.sensorId, 8} << Field{hit.energy, 8};
        for (const Vector& place :
             {signal.position, signals[next.signal].position - signal.position})
            line << Field{place.x, 12} << Field{place.y, 12} << Field{place.z, 12};
        line << std::endl;
    }
}

}  // namespace wkzevtidlib
