/*
 * Combines lists of time intervals, by intersection or union, and measures how much of a span they
 * cover. The callers' arrays are first copied into lists, then combined, and only then written
 * back through Output, so the result may go into the arrays that held the input. gtimerge_,
 * gtimrg1_ and gticlean_ all end in combine, which turns failures into a status and a message.
 * gtiexp_ stands apart and reports its own error.
 */
#include "gtilib.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "cfaces/cfaces.h"
#include "libjyv/messages.h"

using intervals::Interval;

namespace {

using List = std::vector<Interval>;

// A count of 0 or less gives an empty list.
List listOf(const double* starts, const double* stops, int count) {
    List list;
    for (int i = 0; i < count; ++i) list.push_back({starts[i], stops[i]});
    return list;
}

List combined(const std::string& mode, List first, const List& second) {
    // Only the start of the mode is compared, with case, so ANDX counts as AND but and is refused
    // with status 20.
    if (mode.starts_with("AND")) return intervals::common(std::move(first), second);
    if (!mode.starts_with("OR"))
        throw cfaces::Failure(20, "gtimerge: ERROR, bad mode string: " + mode);
    first.insert(first.end(), second.begin(), second.end());
    return intervals::merged(std::move(first));
}

/// Where a caller wants his results.
struct Output {
    double *starts, *stops;
    int *count, capacity;

    void fill(const List& list) const {
        // Stores what fits before it complains: with room for 2 of 3 intervals, two are written,
        // count is 2 and status is 10. A negative capacity writes nothing and gives a count of 0.
        const int found = static_cast<int>(list.size()), used = std::min(found, capacity);
        for (int i = 0; i < used; ++i) {
            starts[i] = list[i].start;
            stops[i] = list[i].stop;
        }
        *count = std::max(used, 0);
        if (used < found)
            throw cfaces::Failure(10, "gtimerge: WARNING: Too many output GTIs, truncating.");
    }
};

void combine(const std::string& mode, List first, const List& second, const Output& output,
             int* status) {
    *status = *output.count = 0;
    // The count was set to 0 before this, so a bad mode leaves an empty result and not an old
    // count.
    cfaces::guarded(
        status, [&] { output.fill(combined(mode, std::move(first), second)); },
        [](const std::exception& error) { jyv::error(error.what()); });
}

/// The places of the times in rising order; those that aren't numbers come last.
std::vector<int> orderOf(const double* times, int count) {
    // A negative count would otherwise turn into a huge unsigned size.
    std::vector<int> order(std::max(count, 0));
    std::iota(order.begin(), order.end(), 0);
    // A plain < isn't a valid order once a NaN is among the times. Equal times keep the order they
    // came in. For 5, NaN, 3 the places are 2, 0, 1.
    std::ranges::stable_sort(order, [&](int a, int b) {
        return times[a] < times[b] || (std::isnan(times[b]) && !std::isnan(times[a]));
    });
    return order;
}

}  // namespace

void gtimerge_(const char* mode, double* starts, double* stops, int* count, const int* capacity,
               const double* starts1, const double* stops1, const int* count1,
               const double* starts2, const double* stops2, const int* count2, int* status,
               int modeLength) {
    combine(cfaces::fromPadded(mode, modeLength), listOf(starts1, stops1, *count1),
            listOf(starts2, stops2, *count2), {starts, stops, count, *capacity}, status);
}

void gtimrg1_(double* starts, double* stops, int* count, const int* capacity, const double* times,
              const short* kinds, int* order, const int* eventCount, const char* mode, int* status,
              int modeLength) {
    // The first start with the first stop, and so on, covers what the intervals themselves do.
    std::vector<double> ends[4];
    const std::vector<int> places = orderOf(times, *eventCount);
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The caller's places count from 1.
        order[i] = places[i] + 1;
        // The lowest two bits choose the list: 0 and 1 are starts and stops of the first one, 2
        // and 3 those of the second. The intervals 1 to 5 and 2 to 3 are thus paired as 1 to 3 and
        // 2 to 5, which cover the same time.
        ends[kinds[places[i]] & 3].push_back(times[places[i]]);
    }
    const auto list = [&](int kind) {
        // Starts or stops left without a partner at the end are dropped.
        const std::size_t pairs = std::min(ends[kind].size(), ends[kind + 1].size());
        return listOf(ends[kind].data(), ends[kind + 1].data(), static_cast<int>(pairs));
    };
    combine(cfaces::fromPadded(mode, modeLength), list(0), list(2),
            {starts, stops, count, *capacity}, status);
}

void gticlean_(double* starts, double* stops, int* count, const int* capacity,
               const double* oldStarts, const double* oldStops, const int* oldCount, int* status) {
    // A union with an empty list leaves just the merging of the old intervals.
    combine("OR", listOf(oldStarts, oldStops, *oldCount), {}, {starts, stops, count, *capacity},
            status);
}

double gtiexp_(const double* from, const double* to, const double* starts, const double* stops,
               const int* count, int* status) {
    *status = 0;
    // Written as a negation so that a NaN on either side is refused, too.
    if (!(*from < *to)) {
        jyv::error("gtiexp: ERROR, t1>=t2: " + std::to_string(*from) + " " + std::to_string(*to));
        *status = 30;
        return 0;
    }
    // No intervals means no restriction, so the whole span counts.
    if (*count <= 0) return *to - *from;
    // Merging first keeps shared time from counting twice: 0 to 5 and 3 to 8 cover 6 of the span 2
    // to 10, not 3 + 5.
    return intervals::overlap(intervals::merged(listOf(starts, stops, *count)), {*from, *to});
}
