#pragma once

#include <memory>
#include <string>

#include "libtrasvfits/teldef.h"

namespace opticalbench {

/// The telescope definition that the parameter names or, where it says "QUIRN", the calibration
/// database has for the instrument. Its name becomes the parameter's value.
std::string resolveDefinition(const std::string& parameter, const std::string& value,
                              const std::string& instrument);

struct DestroyDefinition {
    void operator()(TELDEF2* definition) const { destroyTelDef2(definition); }
};
using CoordinateDefinition = std::unique_ptr<TELDEF2, DestroyDefinition>;

/// An imager unit's coordinate systems; in debug mode they are printed on the error stream.
/// shownName stands for the file in messages.
CoordinateDefinition readCoordinateDefinition(const std::string& file,
                                              const std::string& shownName);

/// Warns of data that seem to belong to another instrument than the one they are used for. place is
/// for the message.
void warnOfOtherInstrument(const std::string& instrument, const std::string& expected,
                           const std::string& place);

}  // namespace opticalbench
