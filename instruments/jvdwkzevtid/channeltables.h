/// The calibration tables with a row for each read-out channel: where it lies and how good it is.
#pragma once

#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "arithmetic/vector3.h"

#pragma GCC visibility push(default)
namespace jvdwkzevtid {

/// A value for each readout. It is asked for every signal, so it stands in an array, for which the
/// numbers, 16 bits wide, are small enough.
template <typename Value>
class ReadoutTable {
public:
    /// Of several values for a readout the first counts.
    void add(int readout, const Value& value) {
        if (readout < 0 || readout >= readoutEnd) return;
        const auto index = static_cast<std::size_t>(readout);
        if (index >= values_.size()) values_.resize(index + 1);
        if (!values_[index]) values_[index] = value;
    }
    /// The type's default value for a readout without one.
    const Value& operator[](int readout) const {
        const auto index = static_cast<std::size_t>(readout);
        return index < values_.size() && values_[index] ? *values_[index] : missing;
    }
    void clear() { values_.clear(); }

private:
    static constexpr int readoutEnd = 1 << 16;
    static constexpr Value missing = {};

    std::vector<std::optional<Value>> values_;
};

/// The remapping file, whose first table, or the one that its name selects, says where the
/// channels are:
///
///     INSTRUME                        keyword, the family
///     ASIC_ID, READOUT_ID             the channel as it is read out
///     ASIC_ID_RMAP, READOUT_ID_RMAP   its numbers after remapping
///     LAYER, RAWX, RAWY               its place; JVD: 0 for the coordinate that its side of the
///                                     layer doesn't measure
///
/// and of WKZ only:
///
///     SENSOR_ID, CAMERAX to CAMERAZ   its sensor, and its place in the camera, mm
///     LAYER01 to LAYER05, DISTAN01 to DISTAN05, ERROR01 to ERROR03
///                                     keywords, the members of GeomKeywords
namespace remap {

constexpr int unknown = -999;  ///< the numbers and places of a channel that isn't in the table

struct Channel {
    int readoutId = unknown, asicId = unknown;  ///< before remapping
    int layer = unknown, rawx = unknown, rawy = unknown, sensorId = unknown;
    vector3::Vector position = {NAN, NAN, NAN};  ///< CAMERAX to CAMERAZ, NaN where undefined
};
using DataType = ReadoutTable<Channel>;

/// Replaces what table holds. Of several rows for a readout the first counts.
void load(const std::string& file, const std::string& family, DataType& table);

int getREADOUT_ID(const DataType& table, int readout);
int getASIC_ID(const DataType& table, int readout);
int getSENSOR_ID(const DataType& table, int readout);
int getRAWX(const DataType& table, int readout);
int getRAWY(const DataType& table, int readout);
int getLAYER(const DataType& table, int readout);
double getCAMERAX(const DataType& table, int readout);
double getCAMERAY(const DataType& table, int readout);
double getCAMERAZ(const DataType& table, int readout);

/// The Compton camera's geometry.
struct GeomKeywords {
    /// The CdTe layers whose fluorescence reaches the silicon. Elements 0 to 3 are side layers,
    /// each the first of a pair: depth runs along x in 0 and 2, along y in 1 and 3.
    std::array<int, 5> layers = {};
    /// Least distances within which signals are merged, mm: adjacent signals, fluorescence within a
    /// CdTe layer, between CdTe layers and into silicon, scattering between silicon layers.
    std::array<double, 5> distances = {};
    // Errors of a hit's position, mm
    double siliconDepthError = 0, cdteDepthError = 0, planeError = 0;
};
void loadGeomWKZ(const std::string& file, const std::string& family, GeomKeywords& geometry);

}  // namespace remap

/// The file of bad channels, with a table BADPIX for each INSTRUME, DETNAM and DATAMODE:
///
///     NREADOUT          keyword, the number of readouts when every channel is read out
///     READOUT_ID_RMAP   the channel
///     ACTIVE            what ActiveChanVal tells
///     THRESHOLD         keV; weaker signals are noise
namespace badpix {

using ThresholdTable = ReadoutTable<double>;
/// 0 bad, 1 good, 2 strange; a readout that the table lacks is bad.
using ActiveChanVal = int;
using ActiveChanTable = ReadoutTable<ActiveChanVal>;

// Both replace what the table holds. dataMode is the end of DATAMODE, as dataModeSuffix() gives it.

/// fullReadout becomes NREADOUT, or 0 when that is missing.
void loadThreshold(const std::string& file, const std::string& instrument,
                   const std::string& detector, const std::string& dataMode, ThresholdTable& table,
                   int& fullReadout);
void loadActiveChan(const std::string& file, const std::string& instrument,
                    const std::string& detector, const std::string& dataMode,
                    ActiveChanTable& table);

}  // namespace badpix
}  // namespace jvdwkzevtid
#pragma GCC visibility pop
