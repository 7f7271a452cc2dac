#pragma once

#include <string>
#include <string_view>

namespace qorexpmap {

/// What differs between the instruments.
struct Instrument {
    const char* name;
    const char* detector;          ///< DETNAM
    const char* mapCode;           ///< the calibration database's name for the instrument map
    const char *axisRa, *axisDec;  ///< housekeeping columns with the optical axis
    /// Table of the times when single pixels were off. None for the strip imager, whose map has no
    /// image either.
    const char* pixelTimes;

    bool hasImage() const { return pixelTimes != nullptr; }
    bool isCalorimeter() const { return std::string_view(name) == "QMV"; }
};

/// By INSTRUME in any case.
const Instrument& findInstrument(const std::string& instrume);

}  // namespace qorexpmap
