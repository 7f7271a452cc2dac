/*
 * Reads the outlines of the regions that aren't built in, from a table in which every row holds
 * one vertex for each of them. load_saa_data spreads each row over the polygons, and addVertex
 * checks every vertex as it arrives. What needs the whole outline, its vertex count and its
 * closing edge, is checked after the last row. Any mismatch ends the run with a message that names
 * the file or the region.
 */
#include <array>
#include <sstream>

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "saa.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace {

/// A region with an outline in the file. Its name also begins the keyword that counts the vertices.
struct Outline {
    const char *column, *region, *rangeMessage;
};
// The position in this list decides the position in the vector of regions: entry i fills the
// region builtinCount + i.
constexpr std::array<Outline, 6> outlines{{
    {"JVD1_SAA", "JV1", "JV1 SAA coordinates out of range (lat,lon): ("},
    {"JVD2_SAA", "JV2", "JV2 SAA coordinates out of range (lat,lon): ("},
    {"WKZ1_SAA", "WK1", "WK1 SAA coordinates out of range (lat,lon): ("},
    {"WKZ2_SAA", "WK2", "WK2 SAA coordinates out of range (lat,lon): ("},
    {"ZRP_SAA", "ZRP", "ZRP SAA coordinates out of range (lat,lon): ("},
    {"QMV_SAA", "QMV", "QMV SAA coordinates out of range  (lat,lon): ("},
}};
// With 8 regions and 6 outlines this is 2, the number of regions that load_saa_data marks as built
// in.
constexpr size_t builtinCount = saaRegionCount - outlines.size();

struct Vertex {
    double latitude, longitude;
};

std::string placeOf(const std::string& fileName, qorfits::FilePtr table) {
    return " (" + fileName + ": row " + std::to_string(qorfits::currentRow(table)) + ")";
}

void addVertex(const Outline& outline, const Vertex& cell, const std::string& fileName,
               qorfits::FilePtr table, qormath::Polygon& polygon) {
    constexpr double absent = -1000;
    auto [latitude, longitude] = cell;
    // Outlines with fewer vertices than the table has rows are filled up with such pairs. A single
    // absent coordinate is different: it stands for the lower limit, so (-1000, 30) becomes (-90,
    // 30).
    if (latitude == absent && longitude == absent) return;
    if (latitude == absent) latitude = -90;
    if (longitude == absent) longitude = -180;
    // Also refuses what isn't a number.
    if (!(latitude >= -90 && latitude <= 90 && longitude >= -180 && longitude <= 180)) {
        std::ostringstream text;
        text << outline.rangeMessage << latitude << "," << longitude << ")";
        fail(text.str() + placeOf(fileName, table));
    }
    // The polygon code knows neither region nor row, so its error is raised again with both.
    try {
        qormath::addPointToPolygon(latitude, longitude, polygon);
    } catch (const std::runtime_error& error) {
        fail(std::string(outline.region) + " SAA outline: " + error.what() +
             placeOf(fileName, table));
    }
}

/// The edge from the last vertex back to the first, which is tested once all others are known.
void checkLastEdge(const SAAData& region, const std::string& fileName) {
    const auto& [npts, x, y, xmin, xmax, ymin, ymax] = region.polygon;
    // The first edge and the one before the closing edge share a vertex with it and are left out.
    // With five vertices, 0 to 4, the edges 1-2 and 2-3 are tested against 4-0. Below four
    // vertices the loop doesn't run, so back() isn't called on an empty outline.
    for (int i = 1; i + 2 < npts; ++i)
        if (qormath::segmentsIntersect(x.back(), y.back(), x[0], y[0], x[i], y[i], x[i + 1],
                                       y[i + 1]))
            fail(region.name + " SAA outline: the edge from its last vertex to the first crosses " +
                 "another (" + fileName + ")");
}

void checkVertexCount(const SAAData& region, qorfits::FilePtr table) {
    // The keyword is the region's name with NVERT behind it, such as JV1NVERT, so the name must be
    // set by now.
    if (qorfits::getKeyValLLong(table, region.name + "NVERT") != region.polygon.npts)
        fail("Invalid number of points for instrument for instrument " + region.name);
    if (!qorlog::get_debug()) return;
    logDebug() << "Instrument: " << region.name << std::endl;
    for (int i = 0; i < region.polygon.npts; ++i)
        logDebug() << "  lat: " << region.polygon.x[i] << "  lon: " << region.polygon.y[i]
                   << std::endl;
}

}  // namespace

void load_saa_data(const std::string& fileName, SAADataVec& regions) {
    // The vector must already have all its regions, with empty polygons, since vertices are only
    // added.
    regions[0].name = "PRUVEK";
    regions[1].name = "JQT";
    regions[0].builtin = regions[1].builtin = true;

    logInfo(2) << "Opening SAA data file" << std::endl;
    const qorfits::OpenFile table(fileName, "SAA_VERTICES");
    // Straight after opening, this fails when the table has no rows.
    if (!qorfits::readOK(table)) fail("failed to open SAA file: no vertices in " + fileName);
    // Each readRow refills these pairs, latitude first, through the addresses given to the router.
    std::array<std::array<double, 2>, outlines.size()> cells{};
    qorfits::Router row(table);
    for (size_t i = 0; i < outlines.size(); ++i)
        row.connectFixedLengthArray(qorfits::readOnly, outlines[i].column, cells[i].data(), nullptr,
                                    cells[i].size());
    for (; qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        for (size_t i = 0; i < outlines.size(); ++i)
            addVertex(outlines[i], {cells[i][0], cells[i][1]}, fileName, table,
                      regions[builtinCount + i].polygon);
    }
    for (size_t i = 0; i < outlines.size(); ++i) {
        SAAData& region = regions[builtinCount + i];
        region.name = outlines[i].region;
        checkVertexCount(region, table);
        checkLastEdge(region, fileName);
    }
}
