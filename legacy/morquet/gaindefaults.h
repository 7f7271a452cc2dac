/// What the readers of both imagers' gain histories have in common.
#pragma once

#include <string>

#include "libjyv/messages.h"
#include "stateblocks.h"
#include "unitfile.h"

namespace morquet {

/// Histories may start that much after the events, and end that much before them.
constexpr double gainMargin = 60;

/// What a caller learns of the file.
struct GainSource {
    std::string file, date = "NOT AVAILABLE";
};

/// Says that events are converted without a history.
inline void announceNoHistory(GainSource& source, const std::string& reason) {
    transform_.pi_channels = 1;
    source = {"No temporal gain corrections applied."};
    for (const std::string& line :
         {reason, std::string("WARNING: No temporal gain corrections applied."),
          std::string("WARNING: PI column not filled")})
        jyv::error(line);
}

inline bool isNoFile(const std::string& name) { return name == "NONE" || name == "none"; }

inline void requireCapacity(long long entries) {
    if (entries > GainHistoryBlock::capacity)
        throw Failure(1, "The gain history has " + std::to_string(entries) +
                             " entries for these events, more than " +
                             std::to_string(GainHistoryBlock::capacity));
}

}  // namespace morquet
