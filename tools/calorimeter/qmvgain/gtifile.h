#pragma once

#include <array>
#include <optional>
#include <string>

#include "missiontimes/goodtimes.h"
#include "qorqmv.h"

namespace qmvgain {

/// Good times for all pixels, or for single ones.
struct GTIFile {
    std::optional<missiontimes::GoodTimes> general;
    std::array<std::optional<missiontimes::GoodTimes>, qorqmv::pixelCount> pixels;

    /// The good times of a pixel; null when all times are good for it.
    missiontimes::GoodTimes* timesOf(int pixel);
};

/// Reads the tables of a file, or the one that its name selects. DETNAM tells whose good times they
/// are: none or PIXEL is everybody's, five letters that end in two digits that pixel's. Throws when
/// the file has no such table, or both kinds.
GTIFile loadGTIFile(const std::string& file);

}  // namespace qmvgain
