/// Passages through the South Atlantic Anomaly, as each instrument sees its outline.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kelvaro.h"
#include "qormath.h"
#include "timespan.h"

/// A region, and where the satellite is on its way through or past it.
struct SAAData {
    bool builtin = false;  ///< its outline is a test of the attitude library, not the polygon
    std::string name;
    qormath::Polygon polygon;    ///< x is the latitude, y the longitude from -180 to 180; degrees
    int saa = 0;                 ///< 0 outside; the region PRUVEK has three depths
    double tSaa = 0, tnSaa = 0;  ///< s since the last exit and to the next entry; 0 inside
    int prevSaa = 0;             ///< saa in the row before
    double exitTime = 0, entryTime = 0;
};

constexpr size_t saaRegionCount = 8;
using SAADataVec = std::vector<SAAData>;

/// Names the regions and reads the outlines of those that aren't built in.
void load_saa_data(const std::string& fileName, SAADataVec& regions);

/// The satellite's Earth-fixed position at a time.
using GroundTrack = std::function<AtPolVect(double)>;

int saaLevel(const SAAData& region, const AtPolVect& position);

enum class SaaSearch { lastExit, nextEntry };
/// The time, to a second, at which the satellite is outside just after its last exit or before its
/// next entry, seen from a time outside. Where the span has none, its end on that side.
double find_saa_time(SaaSearch search, const SAAData& region, double time, const TimeSpan& span,
                     const GroundTrack& track);

/// A row's time and how it follows the one before.
struct RowTime {
    double time = 0, previous = 0;
    bool restarts = false;  ///< what the row before knew doesn't help
};

/// Moves a region's record on to a row.
void updateRegion(SAAData& region, const RowTime& row, const AtPolVect& position,
                  const TimeSpan& span, const GroundTrack& track);
