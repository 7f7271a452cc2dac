/*
 * Fills arrays indexed by the remapped readout number from calibration files, and answers lookups
 * in them. The loaders share one pattern: find and check the table, convert units, connect
 * variables to columns, then add the variables' values to the array row by row. The old contents
 * go only just before the rows are read, so a file that fails the checks leaves the table as it
 * was. A lookup doesn't fail for an unknown readout but gives the default value.
 */
#include "channeltables.h"

#include <stdexcept>

#include "familytable.h"
#include "libqorfits_1.0/readtable.h"
#include "libqormission/calibrationtable.h"

using jvdwkzevtid::remap::Channel;

void jvdwkzevtid::remap::load(const std::string& fileName, const std::string& family,
                              DataType& table) {
    const FamilyTable file(fileName, family);
    int readout = 0;
    // One object serves all rows, and table.add stores a copy. Without the columns of WKZ its
    // sensor and position keep their defaults.
    Channel channel;
    qorfits::Router row(file);
    // A null becomes -999. For the readout itself that is a negative index, so add() drops the
    // row.
    const auto connect = [&row](const char* column, int& value) {
        row.connectScalar(qorfits::readOnly, column, value, qorfits::ifNull(unknown));
    };
    // This is the index of the table, while READOUT_ID below is part of the value: lookups lead
    // from the number after remapping to the one before.
    connect("READOUT_ID_RMAP", readout);
    connect("READOUT_ID", channel.readoutId);
    connect("ASIC_ID", channel.asicId);
    connect("LAYER", channel.layer);
    connect("RAWX", channel.rawx);
    connect("RAWY", channel.rawy);
    if (family == "WKZ") {
        // Has to come before the rows are read, so that the positions arrive in mm whatever unit
        // the file uses.
        qorfits::convertColumns(file, {"CAMERAX", "CAMERAY", "CAMERAZ"}, "mm");
        connect("SENSOR_ID", channel.sensorId);
        row.connectScalar(qorfits::readOnly, "CAMERAX", channel.position.x);
        row.connectScalar(qorfits::readOnly, "CAMERAY", channel.position.y);
        row.connectScalar(qorfits::readOnly, "CAMERAZ", channel.position.z);
    }
    table.clear();
    qorfits::forEachRow(file, [&] { table.add(readout, channel); });
}

// Gives -999 for a readout without a row. A negative number is covered as well: converted to an
// unsigned index it lies beyond the array's end. The other integer lookups work likewise.
int jvdwkzevtid::remap::getREADOUT_ID(const DataType& table, int readout) {
    return table[readout].readoutId;
}
int jvdwkzevtid::remap::getASIC_ID(const DataType& table, int readout) {
    return table[readout].asicId;
}
int jvdwkzevtid::remap::getSENSOR_ID(const DataType& table, int readout) {
    return table[readout].sensorId;
}
int jvdwkzevtid::remap::getRAWX(const DataType& table, int readout) { return table[readout].rawx; }
int jvdwkzevtid::remap::getRAWY(const DataType& table, int readout) { return table[readout].rawy; }
int jvdwkzevtid::remap::getLAYER(const DataType& table, int readout) {
    return table[readout].layer;
}
// NaN for a channel without a place. NaN is unequal even to itself, so test for it with
// std::isnan; the same holds for y and z.
double jvdwkzevtid::remap::getCAMERAX(const DataType& table, int readout) {
    return table[readout].position[0];
}
double jvdwkzevtid::remap::getCAMERAY(const DataType& table, int readout) {
    return table[readout].position[1];
}
double jvdwkzevtid::remap::getCAMERAZ(const DataType& table, int readout) {
    return table[readout].position[2];
}

void jvdwkzevtid::remap::loadGeomWKZ(const std::string& fileName, const std::string& family,
                                     GeomKeywords& geometry) {
    const FamilyTable file(fileName, family);
    // Keywords count from 1 and elements from 0: LAYER01 and DISTAN01 go to element 0, LAYER05 and
    // DISTAN05 to element 4.
    for (int i = 0; i < 5; ++i) {
        geometry.layers[i] =
            static_cast<int>(qorfits::getKeyValLLong(file, keywordName("LAYER", i + 1)));
        geometry.distances[i] = qorfits::getKeyValDbl(file, keywordName("DISTAN", i + 1));
    }
    geometry.siliconDepthError = qorfits::getKeyValDbl(file, "ERROR01");
    geometry.cdteDepthError = qorfits::getKeyValDbl(file, "ERROR02");
    geometry.planeError = qorfits::getKeyValDbl(file, "ERROR03");
}

namespace {
/// Fills table with a column of the table for that mode, which file is left at. A null counts like
/// a channel that isn't there.
template <typename Value>
void loadChannels(qorfits::FilePtr file, const std::string& instrument, const std::string& detector,
                  const std::string& dataMode, const char* column,
                  jvdwkzevtid::ReadoutTable<Value>& table) {
    // The three keywords together select one of several tables with the same name.
    qormission::moveToTable(
        file, "BADPIX", {{"INSTRUME", instrument}, {"DETNAM", detector}, {"DATAMODE", dataMode}});
    if (qorfits::numRows(file) == 0)  // every channel would be bad
        throw std::runtime_error(qorfits::fileName(file) + ": the table BADPIX for " + instrument +
                                 " " + detector + " " + dataMode + " has no rows");
    // Done for ACTIVE too, whose values it doesn't touch.
    qorfits::convertColumns(file, {"THRESHOLD"}, "keV");
    int readout = 0;
    Value value{};
    char isNull = 0;
    qorfits::Router row(file);
    // A row with a null readout gets -1, which add() ignores.
    row.connectScalar(qorfits::readOnly, "READOUT_ID_RMAP", readout, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, column, value, &isNull);
    table.clear();
    qorfits::forEachRow(file, [&] {
        // A skipped null leaves the place free: if readout 7 has a null and then a row with 5, it
        // gets 5. In remap::load the first row would count, with -999 for its nulls.
        if (!isNull) table.add(readout, value);
    });
}
}  // namespace

// A readout without a threshold gets 0 from the table, the default of a double.
void jvdwkzevtid::badpix::loadThreshold(const std::string& fileName, const std::string& instrument,
                                        const std::string& detector, const std::string& dataMode,
                                        ThresholdTable& table, int& fullReadout) {
    const qorfits::OpenFile file(fileName);
    loadChannels(file, instrument, detector, dataMode, "THRESHOLD", table);
    // Must follow loadChannels, which leaves the file at the BADPIX table whose header has the
    // keyword.
    fullReadout = qorfits::keywordExists(file, "NREADOUT")
                      ? static_cast<int>(qorfits::getKeyValLLong(file, "NREADOUT"))
                      : 0;
}

// A missing or null entry reads as 0, which means bad.
void jvdwkzevtid::badpix::loadActiveChan(const std::string& fileName, const std::string& instrument,
                                         const std::string& detector, const std::string& dataMode,
                                         ActiveChanTable& table) {
    const qorfits::OpenFile file(fileName);
    loadChannels(file, instrument, detector, dataMode, "ACTIVE", table);
}
