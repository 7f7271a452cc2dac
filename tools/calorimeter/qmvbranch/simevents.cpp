/*
 * Prepares simulated events for counting: joins those that reach a pixel too close together, adds
 * the cross-talk they cause in nearby pixels and grades the result. merge returns events in the
 * order in which their groups were closed, so sortSim restores the time order. addCrosstalk then
 * builds a longer list whose entries refer to their source event by its index, so the source list
 * mustn't be reordered after that. grade sorts the longer list itself and needs the intervals that
 * getdt has settled.
 */
#include "simevents.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "libqorlog_1.0/report.h"
#include "qorqmv.h"

using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logRow;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

/// Events that a pixel takes for one.
class Group {
public:
    // The group starts as a copy of its first event and keeps that event's time and pixel.
    explicit Group(const SimulatedEvent& first) : sum_(first), last_(first.m_time) {}

    /// Adds the event if it is close enough to the others.
    bool takes(const Par& par, const SimulatedEvent& event) {
        const double gap = event.m_time - last_;
        // The gap counts from the last event taken, the span from the first. With dtmerge 0.001
        // and dtmax 0.0015, events at 0, 0.0008 and 0.0014 s are joined. One at 0.0020 s has a gap
        // of just 0.0006 s, but would stretch the span to 0.0020 s, so it starts a new group.
        if (!(gap < par.dtmerge && gap + span_ < par.dtmax)) return false;
        sum_.m_x += event.m_x;
        sum_.m_y += event.m_y;
        sum_.m_pi += event.m_pi;
        sum_.m_pileup = 1;
        ++count_;
        last_ = event.m_time;
        span_ += gap;
        return true;
    }
    // Positions are averaged while the energy stays a sum: m_pi of 100 and 200 at m_x 4 and 6 give
    // 300 at 5.
    SimulatedEvent merged() const {
        SimulatedEvent event = sum_;
        event.m_x /= count_;
        event.m_y /= count_;
        return event;
    }

private:
    SimulatedEvent sum_;
    double last_, span_ = 0;
    int count_ = 1;
};

// The stable sort keeps events of equal time in their order, which leaves an original ahead of its
// cross-talk.
void sortByTime(auto& events, auto time) {
    if (!std::ranges::is_sorted(events, {}, time)) std::ranges::stable_sort(events, {}, time);
}

/// Events with an energy (eV) from limit on are left out.
simevents merge(const Par& par, const simevents& events, double limit) {
    logOut() << "Merge simulated events arriving in same pixel within dtmerge = " << par.dtmerge
             << " up to a maximum dtmax = " << par.dtmax
             << " discard event with energy above maxenergy = " << par.maxenergy << std::endl;
    simevents result;
    const auto close = [&](const std::optional<Group>& group) {
        if (!group) return;
        const SimulatedEvent event = group->merged();
        // The limit applies to the whole group: with a limit of 10000 eV, events of 6000 and 5000
        // eV that were joined are both lost, though each alone would pass.
        if (event.m_pi * par.debin < limit) result.push_back(event);
    };
    // Events of different pixels are interleaved, so each pixel has its own open group. The events
    // must come in time order, because a step back in time would count as a small gap.
    std::array<std::optional<Group>, pixelCount> open;
    for (const SimulatedEvent& event : events) {
        std::optional<Group>& group = open[event.m_pixel];
        // takes changes the group when it succeeds, so it must be called just once for an event.
        if (group && group->takes(par, event)) continue;
        close(group);
        group.emplace(event);
    }
    // The groups left open are closed in pixel order, which is one reason why the result isn't
    // sorted by time.
    std::ranges::for_each(open, close);
    return result;
}

void logMerging(const simevents& events, const simevents& merged) {
    const std::string line(36, '*');
    logDebug() << line << std::endl;
    logDebug() << "datIn.m_time = " << events.front().m_time << std::endl;
    // The energy limit may have removed everything.
    if (!merged.empty())
        logDebug() << "simevet.m_time.front() = " << merged.front().m_time << std::endl;
    logDebug() << line << std::endl;
    logDebug() << "final cnt = " << events.size() << std::endl;
    logDebug() << "final simevt.m_evtnum = " << merged.size() << std::endl;
    logDebug() << "simevt.m_time size = " << merged.size() << std::endl;
}

/// The cross-talk of an event in one of the pixels around it.
struct Crosstalk {
    double energyShare;
    int distance;  ///< in pixel numbers
    const char* message;
};

// A share of 0 turns this kind of cross-talk off. For a simulated file, 2000 eV with a share of
// 0.01 give 20 eV, which must exceed enrgthr. Other runs don't read that threshold, so there the
// energy isn't tested.
bool causes(const Par& par, double energy, const Crosstalk& crosstalk) {
    return crosstalk.energyShare > 0 &&
           (!par.isSimulated() || energy * crosstalk.energyShare > par.enrgthr);
}

// Goes by pixel numbers, not by the places in the readout chain that mkproxmat uses. The range is
// tested first, since other may lie outside the array.
bool isNeighbour(const PixelNumbers& quadrant, int pixel, int other) {
    return other >= 0 && other < pixelCount && quadrant[other] == quadrant[pixel];
}

}  // namespace

// Joins events by dtmerge and dtmax as mergeSim does, but drops none for a high energy. It doesn't
// sort, so the events must already be in time order.
simevents mergeNone(const Par& par, const simevents& events) {
    return merge(par, events, std::numeric_limits<double>::infinity());
}

simevents mergeSim(const Par& par, simevents events) {
    constexpr double evPerKev = 1000;
    sortByTime(events, &SimulatedEvent::m_time);
    // The limit is in eV like the energies in merge, so 10 keV become 10000. maxenergy must have
    // been read: with flagmerge off it is 0, and a limit of 0 removes every event of zero or
    // positive energy.
    simevents merged = merge(par, events, evPerKev * par.maxenergy);
    if (qorlog::get_debug()) logMerging(events, merged);
    return merged;
}

void sortSim(simevents& events) {
    logInfo(2) << "Sorting " << events.size() << " in time after merging" << std::endl;
    sortByTime(events, &SimulatedEvent::m_time);
}

std::vector<PixelEvent> addCrosstalk(const Par& par, const PixelNumbers& quadrant,
                                     const simevents& events) {
    const Crosstalk kinds[] = {{par.ctphafrac1, 1, "ADDING CROSSTALK EVENT TO NEXT PIXEL"},
                               {par.ctphafrac1, -1, "ADDING CROSSTALK EVENT TO PREVIOUS PIXEL"},
                               {par.ctphafrac2, 2, "ADDING CROSSTALK EVENT TO CURRENT PIXEL+2"},
                               {par.ctphafrac2, -2, "ADDING CROSSTALK EVENT TO CURRENT PIXEL-2"}};
    std::vector<PixelEvent> all;
    // The logged event number is the index that the event is about to get, so the line has to be
    // written before push_back. The energy is that of the source event, for cross-talk too.
    const auto add = [&](const char* message, const PixelEvent& event, double energy) {
        logRow() << message << ": row = " << event.original + 1 << ", event number = " << all.size()
                 << ", time = " << event.time << ", pixel = " << event.pixel
                 << ", energy = " << energy << '\n';
        all.push_back(event);
    };
    if (par.ctphafrac1 != 0 || par.ctphafrac2 != 0) logOut() << "Add crosstalk events" << std::endl;
    const int count = events.size();
    for (int i = 0; i < count; ++i) {
        if (i % 1000 == 0) logOut() << "Processed " << i << " events out of " << count << std::endl;
        const SimulatedEvent& event = events[i];
        const double energy = event.m_pi * par.debin;
        add("ORIGINAL EVENT", {event.m_time, i, event.m_pixel, false}, energy);
        // An event in pixel 5 is tried on pixels 6, 4, 7 and 3, in that order, and reaches those
        // in its own quadrant. The cross-talk keeps the time and the index of its source.
        for (const Crosstalk& crosstalk : kinds)
            if (const int pixel = event.m_pixel + crosstalk.distance;
                causes(par, energy, crosstalk) && isNeighbour(quadrant, event.m_pixel, pixel))
                add(crosstalk.message, {event.m_time, i, pixel, true}, energy);
    }
    logOut() << "Event totals: " << all.size() << " (all), " << count << " (original), "
             << all.size() - count << " (crosstalk)" << std::endl;
    return all;
}

void grade(const Par& par, std::vector<PixelEvent>& events) {
    logOut() << "Assign grades to all events based on time intervals between events in each pixel, "
                "using dtprimary = "
             << par.dtprimarySec << ", dtmidhigh = " << par.dtmidhighSec
             << " dtlowmid = " << par.dtlowmidSec << std::endl;
    // Sorting must be finished before the loop, which keeps pointers into the vector; moving
    // events later would make them point to others.
    sortByTime(events, &PixelEvent::time);
    // A grade depends on the next event too, so each pixel's latest event waits here until its
    // successor is known.
    struct Pending {
        PixelEvent* event = nullptr;
        double previousTime = 0;
    };
    const auto finish = [&](const Pending& pending, double nextTime) {
        // The intervals are all of type double, so a mix-up would go unnoticed by the compiler:
        // low-mid comes before mid-high.
        pending.event->itype =
            qorqmv::calcGrade(pending.previousTime, pending.event->time, nextTime, par.dtprimarySec,
                              par.dtlowmidSec, par.dtmidhighSec);
    };
    std::array<Pending, pixelCount> pixels;
    for (PixelEvent& event : events) {
        Pending& pending = pixels[event.pixel];
        // For events at 1, 2 and 5 s in a pixel, the one at 1 is graded when 2 arrives and the one
        // at 2 when 5 arrives, with 1 and 5 as its neighbours. This must happen before pending is
        // replaced.
        if (pending.event) finish(pending, event.time);
        // A pixel's first event has had quiet time before it, as its last one has after it.
        pending = {&event, pending.event ? pending.event->time : event.time - 2 * par.dtprimarySec};
    }
    // The last event of each pixel is still waiting; pixels without events have a null pointer and
    // are skipped.
    for (const Pending& pending : pixels)
        if (pending.event) finish(pending, pending.event->time + 2 * par.dtmidhighSec);
}

}  // namespace branchlib
