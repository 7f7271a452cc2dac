#include "tick2ti.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <optional>

#include "arithmetic/day.h"
#include "cfaces/cfaces.h"
#include "tickentries.h"

using zhvticks::TickEntry;

const char zhv_tick2ti_version[] = "1.9";

namespace {

const char* const name = "zhv_tick2ti";
constexpr int tickShift = 12;
constexpr std::int32_t tickLength = 1 << tickShift;
constexpr int counterBits = 4;  ///< of the counter in events; only its ticks are followed

/// What the conversion of an event starts from.
struct Event {
    double time;  ///< of the packet, as ti
    std::uint32_t ti;
    double margin;

    double age(const TickEntry& entry) const { return time - entry.time; }
    std::int32_t distance(const TickEntry& entry) const {
        return static_cast<std::int32_t>(ti - entry.ti);
    }
    /// Whether the TI has counted on from the entry as long as the time has.
    bool agreesWith(const TickEntry& entry) const {
        const double seconds = age(entry), ticks = distance(entry) / tickLength;
        return seconds - margin <= ticks && ticks <= seconds + margin &&
               std::abs(seconds) <= day::seconds;
    }
};

struct Offset {
    std::int32_t value;
    int quality;
};

constexpr Offset noOffset{0, 8};

/// The last entry before the event, and the next one.
struct Neighbours {
    const TickEntry *before = nullptr, *after = nullptr;

    void take(const Event& event, const TickEntry& entry) {
        const bool isBefore =
            event.agreesWith(entry) ? event.distance(entry) >= 0 : event.age(entry) >= 0;
        const bool countsBackwards = entry.grade() == 4 || entry.grade() == 5;
        if (isBefore || (!before && countsBackwards))
            *this = {&entry, nullptr};
        else if (!after)
            after = &entry;
    }
};

/// An entry older than the event by more than the margin always lies before it, one newer by more
/// behind it, so the others decide. Only where nothing lies before it may any entry count.
Neighbours findNeighbours(const Event& event, const std::vector<TickEntry>& entries) {
    const double margin = std::max(event.margin, 0.0);
    auto first = std::ranges::partition_point(
        entries, [&](const TickEntry& entry) { return event.age(entry) > margin; });
    auto last = entries.end();
    if (first != entries.begin()) {
        last = std::partition_point(first, entries.end(), [&](const TickEntry& entry) {
            return -event.age(entry) <= margin;
        });
        if (last != entries.end()) ++last;
        --first;
    }
    Neighbours found;
    for (; first != last; ++first) found.take(event, *first);
    return found;
}

/// Between two entries of which the first is the last before the counter was set anew: the one that
/// agrees with the event.
std::optional<Offset> chooseAcrossReset(const Event& event, const Neighbours& neighbours) {
    if (!neighbours.after) {
        std::fprintf(stderr, "%s: ERROR: next entry for time_quality=6 not found\n", name);
        return std::nullopt;
    }
    const TickEntry &before = *neighbours.before, &after = *neighbours.after;
    const bool beforeAgrees = event.agreesWith(before), afterAgrees = event.agreesWith(after);
    if (beforeAgrees && afterAgrees)
        return Offset{-event.age(after) < event.age(before) ? after.offset : before.offset, 6};
    if (beforeAgrees) return Offset{before.offset, 6};
    if (afterAgrees) return Offset{after.offset, 7};
    return noOffset;
}

std::optional<Offset> findOffset(const Event& event, const std::vector<TickEntry>& entries) {
    const Neighbours neighbours = findNeighbours(event, entries);
    if (!neighbours.before) return noOffset;
    if (neighbours.before->grade() == 6) return chooseAcrossReset(event, neighbours);
    return Offset{neighbours.before->offset, neighbours.before->grade()};
}

/// The last event of a pixel whose TI was found from the table.
struct Memory {
    double time = -1e22;
    std::uint32_t packetTi = 0, ti = 0;
    int tick = 0;
    std::int32_t offset = 0;
};

/// Counts on from the pixel's last event, if this one follows it closely enough.
std::optional<std::uint32_t> countOn(const Event& event, int tick, std::int32_t offset,
                                     const Memory& last) {
    constexpr int mask = (1 << counterBits) - 1;
    constexpr double longestDelay = 4;
    constexpr int longestTiDelay = 16383, mostTicksBack = 20, mostTicksAhead = 2;
    const std::uint32_t ticks = (static_cast<std::uint32_t>(tick) - last.tick) & mask,
                        passed = ticks * tickLength;
    const std::uint32_t ti = last.ti + passed;
    const auto tiDelay = static_cast<std::int32_t>(event.ti - last.packetTi - passed);
    const int ahead = static_cast<int>(ti >> tickShift) - static_cast<int>(event.ti >> tickShift);
    if (!(std::abs(event.time - last.time - ticks) < longestDelay) ||
        std::abs(static_cast<std::int64_t>(tiDelay)) > longestTiDelay || ahead < -mostTicksBack ||
        ahead > mostTicksAhead)
        return std::nullopt;
    const std::uint32_t expected = ((ti >> tickShift) + last.offset) & mask;
    const bool isOffsetWrong = ((offset ^ last.offset) & mask) != 0;
    if (offset == last.offset || (isOffsetWrong && static_cast<std::uint32_t>(tick) == expected))
        return ti;
    return std::nullopt;
}

/// The last TI before the packet's at which the counter had that tick.
std::uint32_t countBack(const Event& event, int pixel, int tick, int bits, std::int32_t offset) {
    const std::uint32_t round = std::uint32_t{1} << bits, mask = round - 1;
    const std::uint32_t packetTick = event.ti >> tickShift;
    std::uint32_t ahead = (static_cast<std::uint32_t>(tick) + offset - packetTick) & mask;
    if (ahead >= 1) ahead -= round;
    const std::uint32_t counted = packetTick + ahead - offset;
    if (static_cast<std::uint32_t>(tick) != (counted & mask))
        std::fprintf(stderr,
                     "%s: ERROR: tick != (pkt_tick + delta_tick) & tick_mask\n"
                     "    at PIXEL=%d, pkt_tick+delta_tick=%xh, tick=%xh, bits=%d, mask=%x\n",
                     name, pixel, counted, tick, bits, mask);
    const std::uint32_t ti = (packetTick + ahead) << tickShift;
    const bool isLate = static_cast<std::int32_t>(event.ti - ti) < -(tickLength - 1);
    return isLate ? ti - tickLength * round : ti;
}

}  // namespace

struct zhv_tick2ti_state {
    zhvticks::TickTable table;
    std::array<Memory, zhvticks::pixels> memories;
    bool isEmpty() const {
        return std::ranges::all_of(table, [](const auto& entries) { return entries.empty(); });
    }
};

int zhv_tick2ti_init(zhv_tick2ti_state** state, const char* filename) {
    *state = nullptr;
    int status = 0;
    cfaces::guarded(
        &status, [&] { *state = new zhv_tick2ti_state{zhvticks::readTicks(filename), {}}; },
        [](const std::exception& error) { std::fprintf(stderr, "%s: %s\n", name, error.what()); });
    return status;
}

int zhv_tick2ti(zhv_tick2ti_state* state, std::uint32_t packetTi, int pixel, int tick, int bits,
                std::uint32_t* ti, double time, double margin, int* quality) {
    if (!state || state->isEmpty()) return -1;
    const Event event{time, packetTi, margin};
    const bool isKnown = pixel >= 0 && pixel < zhvticks::pixels;
    const std::optional<Offset> offset =
        isKnown ? findOffset(event, state->table[pixel]) : noOffset;
    if (!offset) return -1;
    *quality = offset->quality;
    Memory* const last = bits == counterBits && isKnown ? &state->memories[pixel] : nullptr;
    if (last) {
        if (const auto found = countOn(event, tick, offset->value, *last)) {
            *ti = *found;
            return 0;
        }
    }
    *ti = countBack(event, pixel, tick, bits, offset->value);
    if (last) *last = {time, packetTi, *ti, tick, offset->value};
    return 0;
}

int zhv_tick2ti_free(zhv_tick2ti_state* state) {
    if (!state) return -1;
    delete state;
    return 0;
}
