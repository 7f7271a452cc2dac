/*
 * Finds trusted pairs of time and counter along a group of clock points, and cuts the group into
 * regions between them. The search takes a leading anchor, then steps through the group by the
 * wanted spacing and gets an anchor near each candidate point from the group itself, the packets
 * or the header values. A synchronized last point bounds the search. The regions are then cut by
 * the anchors' times, so that region r lies between anchors r and r + 1.
 */
#include "anchors.h"

#include <algorithm>
#include <optional>

#include "debugmessage.h"
#include "missiontimes/clocktable.h"

using clockfiles::Precise;
using qorlog::fail;

namespace qormktim {
namespace {

/// Where an anchor comes from.
enum class Source { groupPoint, packet, header };

// Holds references to the group's points and the packets, so both must outlive it. The group must
// have at least one point.
class AnchorSearch {
public:
    AnchorSearch(const PruvekGroup& group, const AnchorData& packets, double spacing,
                 long long gpsOffset)
        : points_(group.points),
          endsTable_(group.endsTable),
          packets_(packets),
          spacing_(spacing),
          gpsOffset_(gpsOffset) {
        const ClockPoint& last = points_.back();
        // Without a good synchronized last point synchronizedEnd_ stays empty, and find() takes
        // later anchors as they come.
        if (isIllegal(last.status) || !isSynchronized(last.mode)) return;
        synchronizedEnd_ = timed(last);
        debugMessage("Last point of Pruvek region is synchronized with GPS");
        debugMessage("  S_TIME, L32TI = ", last.time, ", ", last.counter);
        debugMessage("  calculated TIME = ", synchronizedEnd_->time);
    }

    // With points every 10 s, a spacing of 1000 s, indices 0 to 300 and anchors at the points
    // themselves, the candidates are 100, 201 and 300. A group of one point gets only its leading
    // anchor, and so no region.
    std::vector<Anchor> find() const {
        std::vector<Anchor> anchors{leadingAnchor()};
        debugMessage("Leading anchor point: S_TIME, L32TI = ", anchors[0].time, ", ",
                     anchors[0].counter);
        debugMessage("Determine remaining anchor points based on the prudrifttime parameter.");
        const size_t last = points_.size() - 1;
        for (size_t from = 0; from < last;) {
            const size_t candidate = nextCandidate(from);
            Anchor anchor = laterAnchor(candidate);
            // A packet or the header's stop can lie behind the group's end. The synchronized last
            // point is the closer reference then, so it takes that anchor's place and ends the
            // search.
            const bool isBeyondEnd = synchronizedEnd_ && anchor.time > synchronizedEnd_->time;
            if (isBeyondEnd) {
                debugMessage("  Changing last anchor from (TIME,L32TI) =  (", Precise{anchor.time},
                             ", ", Precise{anchor.counter}, ") to (",
                             Precise{synchronizedEnd_->time}, ", ",
                             Precise{synchronizedEnd_->counter}, ")");
                anchor.time = synchronizedEnd_->time;
                anchor.counter = synchronizedEnd_->counter;
            }
            debugMessage("Adding anchor point: TIME, L32TI, adjslope = ", Precise{anchor.time},
                         ", ", Precise{anchor.counter}, ", ", anchor.skipTrailing);
            anchors.push_back(anchor);
            if (isBeyondEnd) break;
            // Going on behind the candidate makes sure that the loop ends. An anchor from a packet
            // may lie several points further on, and those up to its time are passed over too:
            // with points every 10 s, a candidate at 1000 s and a packet at 1050 s, the next
            // search starts at 1060 s.
            from = candidate + 1;
            while (from < last && points_[from].time <= anchor.time) ++from;
        }
        debugMessage("Number of anchor points: ", anchors.size());
        return anchors;
    }

private:
    // The point's own time only picks the counter's round; the precise time comes from the
    // counter.
    Anchor timed(const ClockPoint& point) const {
        return {calcGPSTime(point.counter, gpsOffset_, point.time), point.counter};
    }

    /// An anchor from outside the group, its counter continued from there.
    Anchor fromOutside(double time, double counter) const {
        const ClockPoint& start = points_.front();
        // The counter expected at that time if the clock had made exactly 64 ticks a second. From
        // a start at 500 s with counter 64, a packet at 490 s is expected at 64 - 640 = -576, so a
        // counter read just before a wrap becomes a small negative number that is continuous with
        // the group's.
        const double expected = start.counter + (time - start.time) * ticksPerSecond;
        return {time, missiontimes::bringNear(counter, expected)};
    }
    Anchor fromPacket(size_t row) const {
        return fromOutside(packets_.sTimes[row], packets_.l32tis[row]);
    }

    /// The first packet not before the time.
    size_t packetFrom(double time) const {
        // Gives the number of packets when all are earlier, so callers must check before they use
        // it as a row. As it takes the first match in table order, the rows should ascend in time.
        const auto& times = packets_.sTimes;
        return std::ranges::find_if(times, [&](double t) { return t >= time; }) - times.begin();
    }

    // The order of the tests counts: without packets the group has to serve, even if its first
    // point is illegal, and leadingAnchor() then looks for a better one.
    Source leadingSource() const {
        if (packets_.sTimes.empty()) {
            debugMessage("No rows in TIME_PACKETS HDU; use first point as leading anchor point");
            return Source::groupPoint;
        }
        if (isIllegal(points_.front().status)) {
            debugMessage(
                "First point has an illegal status; get leading anchor point from TIME_PACKETS "
                "table");
            return Source::packet;
        }
        if (isSynchronized(points_.front().mode)) {
            debugMessage(
                "First point has GPS synchronized; use first group point as leading anchor");
            return Source::groupPoint;
        }
        debugMessage(
            "First point is not GPS synchronized; get leading anchor point from TIME_PACKETS "
            "table");
        return Source::packet;
    }

    Anchor leadingAnchor() const {
        if (leadingSource() == Source::groupPoint) {
            const auto first = std::ranges::find_if(
                points_, [](const ClockPoint& point) { return !isIllegal(point.status); });
            // The anchor needs at least one more point behind it. This also catches a group
            // without any legal point, before first is dereferenced.
            if (points_.end() - first < 2) fail("could not find valid starting point for region");
            // An unsynchronized point gets here only when there are no packets. Its rough time is
            // then taken as it is.
            return isSynchronized(first->mode) ? timed(*first)
                                               : Anchor{first->time, first->counter};
        }
        // The packet before the first one not earlier than the group is the last one strictly
        // before it. With packets at 100, 200 and 300 s and a start at 250 s, next is 2 and row 1
        // is taken. If all packets are earlier, it is the last row.
        if (const size_t next = packetFrom(points_.front().time); next > 0)
            return fromPacket(next - 1);
        debugMessage(
            "No TIME_PACKETS rows before start of Pruvek-mode group; use TSTART/TSTOP from TIM "
            "header instead");
        return fromOutside(packets_.tstart, packets_.ltistart);
    }

    /// The point near which the next anchor should lie.
    size_t nextCandidate(size_t from) const {
        // Needs from to be before the last index. With points every 10 s and a spacing of 1000 s,
        // the search from 0 stops at 100; if the last index is 104, only 4 points would be left
        // over, and the candidate becomes 104.
        const size_t last = points_.size() - 1;
        size_t candidate = from + 1;
        while (candidate < last && points_[candidate].time - points_[from].time < spacing_)
            ++candidate;
        // A few points aren't worth a region of their own.
        if (last - candidate < 10) candidate = last;
        debugMessage("  Look for anchor point near iseq, S_TIME[iseq]: ", candidate, ", ",
                     points_[candidate].time);
        return candidate;
    }

    bool endsTable(size_t candidate) const { return endsTable_ && candidate == points_.size() - 1; }

    Source laterSource(size_t candidate) const {
        const ClockPoint& point = points_[candidate];
        if (packets_.sTimes.empty()) {
            debugMessage(
                "  No rows in TIME_PACKETS HDU; use last point in group as trailing anchor point");
            return Source::groupPoint;
        }
        // This comes before the tests of the point itself, so it holds for a synchronized last
        // point too. find() then pulls the anchor back to that point if the header's stop lies
        // behind it.
        if (endsTable(candidate)) {
            debugMessage(
                "  Last point in group is the last point in HK GPS; use TSTART/TSTOP in TIM header "
                "as leading anchor point");
            return Source::header;
        }
        if (isIllegal(point.status)) {
            debugMessage(
                "  Last point in group has an illegal value; get trailing anchor point from "
                "TIME_PACKETS table");
            return Source::packet;
        }
        if (isSynchronized(point.mode)) {
            debugMessage(
                "  Last point in group is synchronized; use last point as trailing anchor point");
            return Source::groupPoint;
        }
        debugMessage(
            "  Last point in group is unsynchronized; get trailing anchor point from TIME_PACKETS "
            "table");
        return Source::packet;
    }

    Anchor laterAnchor(size_t candidate) const {
        const Source source = laterSource(candidate);
        if (source == Source::groupPoint) return fromGroup(candidate);
        if (source == Source::packet) {
            const size_t row = packetFrom(points_[candidate].time);
            // No packet may follow the candidate; the header's stop then serves, as for the end of
            // the table.
            if (row < packets_.sTimes.size()) return fromPacket(row);
            debugMessage(
                "  No TIME_PACKETS rows after start of Pruvek-mode group; use TSTART/TSTOP from "
                "TIM header instead");
        }
        return fromOutside(packets_.tstop, packets_.ltistop);
    }

    Anchor fromGroup(size_t candidate) const {
        debugMessage("  Assign trailing anchor point using last valid Pruvek-mode point");
        // The counter of an illegal point can hold anything.
        size_t valid = candidate;
        while (valid > 0 && isIllegal(points_[valid].status)) --valid;
        const ClockPoint& point = points_[valid];
        // Only without packets can the point be unsynchronized here, since laterSource() otherwise
        // picks the group only for a synchronized candidate.
        if (isSynchronized(point.mode)) {
            const Anchor anchor = timed(point);
            debugMessage("  Trailing point is GPS-synchronized; perform GPS time calculation");
            debugMessage("  S_TIME, L32TI, TIME: ", point.time, ", ", point.counter, ", ",
                         anchor.time);
            return anchor;
        }
        // An unsynchronized last point has nothing behind it to be checked against, so it must not
        // bend the slope. Anchors inside the table keep their pull.
        const bool skipTrailing = endsTable(candidate);
        if (skipTrailing)
            debugMessage(
                "  Last row in HK GPS is in Pruvek-mode; only adjust slope of Pruvek-mode points "
                "to leading anchor point (not trailing anchor)");
        return {point.time, point.counter, skipTrailing};
    }

    const std::vector<ClockPoint>& points_;
    const bool endsTable_;
    const AnchorData& packets_;
    const double spacing_;
    const long long gpsOffset_;
    // Set once by the constructor, when the last point is legal and synchronized.
    std::optional<Anchor> synchronizedEnd_;
};

}  // namespace

std::vector<Anchor> findAnchors(const PruvekGroup& group, const AnchorData& packets, double spacing,
                                long long gpsOffset) {
    return AnchorSearch(group, packets, spacing, gpsOffset).find();
}

std::vector<Region> cutAtAnchors(const std::vector<ClockPoint>& points,
                                 const std::vector<Anchor>& anchors) {
    std::vector<Region> regions;
    size_t begin = 0;
    for (size_t a = 1; a < anchors.size(); ++a) {
        // Starting at begin + 1 gives a region at least one point while there are any left; after
        // that regions are empty. A point at an anchor's own time goes to the next region: points
        // at 0, 10, 20, 30 and 40 s with anchors at 0, 20 and 40 s give [0, 2) and [2, 4).
        size_t end = std::min(begin + 1, points.size());
        while (end < points.size() && points[end].time < anchors[a].time) ++end;
        regions.push_back({begin, end});
        begin = end;
    }
    // The comparison above leaves out points at or behind the last anchor. In the example this
    // makes the last region [2, 5).
    if (!regions.empty()) regions.back().end = points.size();
    for (const Region& region : regions)
        debugMessage("Sub-region: ifirst, ilast, size = ", region.begin, ", ",
                     static_cast<long long>(region.end) - 1, ", ", region.end - region.begin);
    return regions;
}

}  // namespace qormktim
