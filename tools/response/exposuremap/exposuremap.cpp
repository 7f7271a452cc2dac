/*
 * Writes and reads the tables of an exposure map, one row at a time, through a local variable
 * whose fields are bound to the columns. A writer adds the columns, binds the variable and then
 * copies each element of its list into it before the row goes out. A reader works the other way
 * round: it goes to its table, binds, and keeps a copy of the variable for each row. The readers
 * leave the file at another table than before, so whoever reads keywords afterwards has to know
 * where it stands. Bins count from 0 in the calls but from 1 in the names of the tables.
 */
#include "exposuremap.h"

#include <cmath>
#include <cstdio>

#include "fitscalls/times.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"

using intervals::Interval;
using qorlog::fail;

namespace exposuremap {
namespace {

// Bin 0 of GTIEXP gives GTIEXP001. The 3 is a least width, so bin 1000 gives GTIEXP1001 with four
// digits.
std::string numbered(const char* name, std::size_t bin) {
    char extension[40];
    std::snprintf(extension, sizeof extension, "%s%03zu", name, bin + 1);
    return extension;
}

// The reference points into one particular OffAxisBin, which has to live as long as the column is
// used.
struct BinColumn {
    const char *name, *description;
    double& value;
};

// The one list from which writeBins both creates and connects its columns, so that the two can't
// disagree on a name. A new column needs an entry here and nothing else.
std::vector<BinColumn> columnsOf(OffAxisBin& bin) {
    return {{"OFFAXISLO", "Lower bound of theta bin", bin.thetaLow},
            {"OFFAXISHI", "Upper bound of theta bin", bin.thetaHigh},
            {"OFFAXISVAL", "Average theta in bin", bin.place.theta},
            {"AZIMUTHLO", "Lower bound of phi bin", bin.azimuthLow},
            {"AZIMUTHHI", "Upper bound of phi bin", bin.azimuthHigh},
            {"AZIMUTH", "Average phi in bin", bin.place.azimuth},
            {"TIMEINTERVAL", "Time with pointing in bin", bin.seconds},
            {"FRACTION", "Fraction of time in bin", bin.place.fraction},
            {"RANOMXP", "Average spacecraft RA in bin", bin.ra},
            {"DECNOMXP", "Average spacecraft Dec in bin", bin.dec},
            {"PA_NOMXP", "Average spacecraft Roll in bin", bin.roll},
            {"RA_PNT", "Average optical axis RA in bin", bin.axisRa},
            {"DEC_PNT", "Average optical axis Dec in bin", bin.axisDec}};
}

/// row is bound to the table's columns.
template <typename Row>
void writeRows(qorfits::FilePtr table, const std::vector<Row>& rows, Row& row) {
    // Writing starts at the first row and moves on after each one, so the table should hold no
    // rows that are still wanted.
    qorfits::firstRow(table);
    for (const Row& each : rows) {
        // Assigns to the bound variable instead of writing each directly, because the router knows
        // the addresses of row's fields and not those of the list's elements.
        row = each;
        qorfits::writeRow(table);
        qorfits::nextRow(table);
    }
}

void connectPixel(qorfits::Router& row, int mode, PartialPixel& pixel) {
    // A null coordinate becomes 0, which is no pixel as they count from 1, so readPartialPixels
    // rejects it.
    row.connectScalar(mode, "DETX", pixel.x, qorfits::ifNull(0));
    row.connectScalar(mode, "DETY", pixel.y, qorfits::ifNull(0));
    row.connectScalar(mode, "FRACTION", pixel.fraction);
}

}  // namespace

std::string intervalsName(std::size_t bin) { return numbered("GTIEXP", bin); }
std::string partialPixelsName(std::size_t bin) { return numbered("PARTIALEXP", bin); }

void writeBins(qorfits::FilePtr table, const std::vector<OffAxisBin>& bins) {
    // Declared before columns and row, which both refer to its fields, and so destroyed after
    // them.
    OffAxisBin bin;
    const std::vector<BinColumn> columns = columnsOf(bin);
    for (const auto& [name, description, value] : columns)
        outputcolumns::addColumn(table, {name, "1D", description});
    // The columns have to be there by now, as they are connected by name.
    qorfits::Router row(table);
    for (const auto& [name, description, value] : columns)
        row.connectScalar(qorfits::writeOnly, name, value);
    writeRows(table, bins, bin);
}

void writeIntervals(qorfits::FilePtr table, const std::vector<Interval>& list) {
    outputcolumns::addColumns(table, {{"START", "1D", "Lower bound of GTI", "s"},
                                      {"STOP", "1D", "Upper bound of GTI", "s"}});
    Interval interval;
    qorfits::Router row(table);
    row.connectScalar(qorfits::writeOnly, "START", interval.start);
    row.connectScalar(qorfits::writeOnly, "STOP", interval.stop);
    writeRows(table, list, interval);
}

void writePartialPixels(qorfits::FilePtr table, const std::vector<PartialPixel>& pixels) {
    outputcolumns::addColumns(table, {{"DETX", "1I", "DET X coordinate"},
                                      {"DETY", "1I", "DET Y coordinate"},
                                      {"FRACTION", "1E", "Fractional exposure time"}});
    PartialPixel pixel;
    qorfits::Router row(table);
    connectPixel(row, qorfits::writeOnly, pixel);
    writeRows(table, pixels, pixel);
}

void moveToDate(qorfits::FilePtr map) {
    // OFFAXISHIST comes first; the first bin's intervals are tried when it has neither keyword. If
    // both tables lack them, the file is left at the last one that exists.
    for (const std::string& name : {std::string("OFFAXISHIST"), intervalsName(0)}) {
        if (!qorfits::HDUExists(map, name)) continue;
        qorfits::move(map, name);
        if (qorfits::keywordExists(map, "MJDREFI") || qorfits::keywordExists(map, "MJDREF")) return;
    }
}

keywordcheck::Epoch readEpoch(qorfits::FilePtr map) {
    // A map without OFFAXISHIST gets the default Epoch, even if it has a GTIEXP001 that moveToDate
    // would accept.
    if (!qorfits::HDUExists(map, "OFFAXISHIST")) return {};
    moveToDate(map);
    return keywordcheck::Epoch(map);
}

std::vector<OffAxisPlace> readPlaces(qorfits::FilePtr map) {
    std::vector<OffAxisPlace> places;
    if (!qorfits::HDUExists(map, "OFFAXISHIST")) return places;
    qorfits::move(map, "OFFAXISHIST");
    // Conversion is set up before the rows are read, so that the places get the arcmin and degrees
    // that OffAxisPlace promises.
    qorfits::convertColumns(map, {"OFFAXISVAL"}, "arcmin");
    qorfits::convertColumns(map, {"AZIMUTH"}, "deg");
    OffAxisPlace place;
    qorfits::Router row(map);
    row.connectScalar(qorfits::readOnly, "FRACTION", place.fraction);
    row.connectScalar(qorfits::readOnly, "OFFAXISVAL", place.theta);
    row.connectScalar(qorfits::readOnly, "AZIMUTH", place.azimuth);
    // The router refills the same place for each row, hence the copy.
    qorfits::forEachRow(map, [&] { places.push_back(place); });
    return places;
}

std::vector<Pointing> readPointings(qorfits::FilePtr map) {
    std::vector<Pointing> pointings;
    // Unlike readPlaces, this doesn't ask first whether the table exists, so the map must have
    // OFFAXISHIST.
    qorfits::move(map, "OFFAXISHIST");
    // RANOMXP answers for all three columns; a table that has it is expected to have DECNOMXP and
    // PA_NOMXP too.
    if (!qorfits::haveColumn(map, "RANOMXP")) return pointings;
    qorfits::convertColumns(map, {"RANOMXP", "DECNOMXP", "PA_NOMXP"}, "deg");
    Pointing pointing;
    qorfits::Router row(map);
    row.connectScalar(qorfits::readOnly, "RANOMXP", pointing.ra);
    row.connectScalar(qorfits::readOnly, "DECNOMXP", pointing.dec);
    row.connectScalar(qorfits::readOnly, "PA_NOMXP", pointing.roll);
    qorfits::forEachRow(map, [&] {
        // One test does for three values, since a NaN or an infinity in any of them carries over
        // to the sum. The rows kept so far plus one give the number of the bad row, counted from
        // 1.
        if (!std::isfinite(pointing.ra + pointing.dec + pointing.roll))
            fail(qorfits::fileName(map) + ": row " + std::to_string(pointings.size() + 1) +
                 " of OFFAXISHIST has no pointing");
        pointings.push_back(pointing);
    });
    return pointings;
}

std::vector<double> readFractions(qorfits::FilePtr map) {
    qorfits::move(map, "OFFAXISHIST");
    return qorfits::readColumn<double>(map, "FRACTION");
}

std::vector<Interval> readIntervals(qorfits::FilePtr map, std::size_t bin) {
    const std::string name = intervalsName(bin);
    qorfits::move(map, name);
    // fitscalls reports failure in a status, as CFITSIO does, and not by throwing. It has to start
    // at 0, as CFITSIO's routines do nothing when handed an earlier error.
    int status = 0;
    std::vector<Interval> list =
        fitscalls::readIntervals(qorfits::cfitsioForKeywords(map), &status);
    if (status) fail(qorfits::fileName(map) + ": can't read START and STOP of " + name);
    // An interval of no length passes: 5 to 5 is valid, 6 to 5 is not. Neither the order of the
    // rows nor an overlap between them is checked.
    for (std::size_t i = 0; i < list.size(); ++i)
        if (!(list[i].start <= list[i].stop))  // true for nulls
            fail(qorfits::fileName(map) + ": row " + std::to_string(i + 1) + " of " + name +
                 " has no valid START and STOP");
    return list;
}

std::vector<PartialPixel> readPartialPixels(qorfits::FilePtr map, std::size_t bin,
                                            std::size_t detectorWidth, std::size_t detectorHeight) {
    const std::string name = partialPixelsName(bin);
    std::vector<PartialPixel> pixels;
    if (!qorfits::HDUExists(map, name)) return pixels;
    qorfits::move(map, name);
    // With a size of 60 the coordinates 1 to 60 pass, while 0 and 61 fail. Testing against 1 first
    // keeps negative numbers out of the cast to an unsigned type.
    const auto isWithin = [](int coordinate, std::size_t size) {
        return coordinate >= 1 && static_cast<std::size_t>(coordinate) <= size;
    };
    PartialPixel pixel;
    qorfits::Router row(map);
    connectPixel(row, qorfits::readOnly, pixel);
    // Captures pixel by reference, so the text names the pixel of the row being read when the
    // check fails.
    const auto placeOfPixel = [&] {
        return "(" + std::to_string(pixel.x) + ", " + std::to_string(pixel.y) + ")";
    };
    qorfits::forEachRow(map, [&] {
        if (!isWithin(pixel.x, detectorWidth) || !isWithin(pixel.y, detectorHeight))
            fail(name + " has a pixel " + placeOfPixel() + " outside the detector");
        // Put as a negation so that NaN fails like a negative number does. Fractions above 1 pass.
        if (!(pixel.fraction >= 0))
            fail(name + " has no valid FRACTION for pixel " + placeOfPixel());
        pixels.push_back(pixel);
    });
    return pixels;
}

}  // namespace exposuremap
