/*
 * Tells how deep the satellite is in a region and, outside it, how long ago it left and how soon
 * it enters again. updateRegion does this once per row and carries what it found over to the next,
 * so the rows of a region must come in sequence. It searches only when the carried times no longer
 * hold: find_saa_time strides by minutes to a passage, and leave narrows its edge down to a
 * second.
 */
#include "saa.h"

#include <algorithm>

#include "arithmetic/angles.h"

namespace {

// The library's tests take radians and set a flag. The regions are nested, so the deepest is tried
// first: a point in all three is at 3, one in the outermost alone at 1.
int builtinLevel(const SAAData& region, const AtPolVect& position) {
    const auto isIn = [&](auto outline) {
        int inside = 0;
        outline(&inside, position.lon, position.lat);
        return inside != 0;
    };
    if (region.name == "JQT") return isIn(atJQTBrazil);
    return isIn(atSTTBrazil) ? 3 : isIn(atWQJBrazil) ? 2 : isIn(atBrazil) ? 1 : 0;
}

/// What a search that strides over minutes looks for: of nested regions the outermost.
bool isInOuterRegion(const SAAData& region, const AtPolVect& position) {
    if (region.name != "PRUVEK") return saaLevel(region, position) != 0;
    int inside = 0;
    atBrazil(&inside, position.lon, position.lat);
    return inside != 0;
}

/// The first time outside, by seconds from a time inside to one outside.
double leave(const SAAData& region, double inside, double outside, const GroundTrack& track) {
    // The span ends at both times, so a walk that meets no edge arrives exactly at outside, and
    // the comparison stops it there. The walk may go either way: forwards it finds the last exit,
    // backwards the moment before the next entry.
    const TimeSpan span{std::min(inside, outside), std::max(inside, outside)};
    const double step = inside < outside ? 1 : -1;
    double time = span.advance(inside, step);
    while (time != outside && saaLevel(region, track(time)) != 0) time = span.advance(time, step);
    return time;
}

}  // namespace

int saaLevel(const SAAData& region, const AtPolVect& position) {
    if (region.builtin) return builtinLevel(region, position);
    // The polygons use degrees from -180 to 180, so a longitude of 310 becomes -50.
    const double longitude = position.lon * angles::degreesPerRadian;
    return qormath::isPointInsidePolygon(position.lat * angles::degreesPerRadian,
                                         longitude > 180 ? longitude - 360 : longitude,
                                         region.polygon);
}

double find_saa_time(SaaSearch search, const SAAData& region, double time, const TimeSpan& span,
                     const GroundTrack& track) {
    const double step = search == SaaSearch::lastExit ? -60 : 60;
    double reached = time;
    do {
        const double next = span.advance(reached, step);
        // No progress means that the end of the span is reached without a passage; that end then
        // stands for the exit or entry.
        if (next == reached) return reached;
        reached = next;
    } while (!isInOuterRegion(region, track(reached)));
    return leave(region, reached, time, track);
}

void updateRegion(SAAData& region, const RowTime& row, const AtPolVect& position,
                  const TimeSpan& span, const GroundTrack& track) {
    region.saa = saaLevel(region, position);
    const bool wasInside = region.prevSaa != 0;
    region.prevSaa = region.saa;
    // Inside, both are 0, and the exit and entry times go stale until the next row outside renews
    // them.
    region.tSaa = region.tnSaa = 0;
    if (region.saa != 0) return;

    // Behind entryTime, a whole passage lay between two rows.
    const bool knowsExit = !row.restarts && (wasInside || row.time <= region.entryTime);
    // Three cases: with nothing known, search backwards; just out of the region, walk on from the
    // row before; otherwise keep the exit. With an exit at 1000 s and an entry at 6000 s, a row at
    // 1060 s gets 60 and 4940 without any search.
    if (!knowsExit)
        region.exitTime = find_saa_time(SaaSearch::lastExit, region, row.time, span, track);
    else if (wasInside)
        region.exitTime = leave(region, row.previous, row.time, track);
    if (!knowsExit || wasInside)
        region.entryTime = find_saa_time(SaaSearch::nextEntry, region, row.time, span, track);
    region.tSaa = row.time - region.exitTime;
    region.tnSaa = region.entryTime - row.time;
}
