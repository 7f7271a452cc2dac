#include "coincidences.h"

#include <algorithm>

using zhvcoincidence::EventKind;
using zhvcoincidence::Limits;

namespace {

/// The events that are examined, with the marks that make clusters of them.
class Clusters {
public:
    Clusters(const std::vector<double>& times, const std::vector<EventKind>& kinds,
             const Limits& limits)
        : times_(times), kinds_(kinds), limits_(limits) {
        for (std::size_t event = 0; event < kinds.size(); ++event)
            if (kinds[event] != EventKind::notExamined) events_.push_back(event);
        marks_.assign(events_.size(), Mark::none);
    }

    void write(std::vector<std::int8_t>& codes) {
        markNeighbours();
        widen();
        for (std::size_t begin = 0; begin < events_.size();) {
            const std::size_t end = std::max(endOfRun(begin, isMarked), begin + 1);
            const int code = codeOf(begin, end);
            for (; begin < end; ++begin) codes[events_[begin]] = code;
        }
    }

private:
    enum class Mark : std::uint8_t { none, neighbour, widened };
    static bool isNeighbour(Mark mark) { return mark == Mark::neighbour; }
    static bool isMarked(Mark mark) { return mark != Mark::none; }

    double time(std::size_t i) const { return times_[events_[i]]; }
    std::size_t endOfRun(std::size_t begin, bool (*belongs)(Mark)) const {
        return std::find_if_not(marks_.begin() + begin, marks_.end(), belongs) - marks_.begin();
    }

    void markNeighbours() {
        for (std::size_t i = 1; i < events_.size(); ++i)
            if (time(i) <= time(i - 1) + limits_.interval)
                marks_[i - 1] = marks_[i] = Mark::neighbour;
    }

    /// Events shortly before and behind the neighbours join them.
    void widen() {
        for (std::size_t begin = 0; begin < events_.size(); ++begin) {
            const std::size_t end = endOfRun(begin, isNeighbour);
            if (end == begin) continue;
            const double first = time(begin), last = time(end - 1);
            for (std::size_t i = end; i < events_.size(); ++i) {
                if (time(i) > first + limits_.duration && time(i) > last + limits_.after) break;
                mark(i);
            }
            for (std::size_t i = begin; i-- > 0;) {
                if (time(i) + limits_.duration < last && time(i) + limits_.before < first) break;
                mark(i);
            }
            begin = end - 1;
        }
    }
    void mark(std::size_t i) {
        if (marks_[i] == Mark::none) marks_[i] = Mark::widened;
    }

    int codeOf(std::size_t begin, std::size_t end) const {
        const int count = std::min<std::size_t>(end - begin, zhvcoincidence::largestCluster);
        return count == 2 ? codeOfPair(begin) : count;
    }
    int codeOfPair(std::size_t begin) const {
        if (time(begin + 1) - time(begin) > limits_.pairInterval) return zhvcoincidence::alone;
        const EventKind a = kinds_[events_[begin]], b = kinds_[events_[begin + 1]];
        if (a == EventKind::calibrationOther || b == EventKind::calibrationOther)
            return zhvcoincidence::otherPair;
        if (a == EventKind::calibrationLine || b == EventKind::calibrationLine)
            return zhvcoincidence::linePair;
        return zhvcoincidence::ordinaryPair;
    }

    const std::vector<double>& times_;
    const std::vector<EventKind>& kinds_;
    const Limits& limits_;
    std::vector<std::uint32_t> events_;
    std::vector<Mark> marks_;
};

}  // namespace

std::vector<std::int8_t> zhvcoincidence::findCoincidences(const std::vector<double>& times,
                                                          const std::vector<EventKind>& kinds,
                                                          const Limits& limits) {
    std::vector<std::int8_t> codes(times.size(), notExamined);
    Clusters(times, kinds, limits).write(codes);
    return codes;
}
