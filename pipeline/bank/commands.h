/// The commands of the bank's protocol, as a client sends them; frames.h tells what they mean.
#pragma once

#include <netinet/in.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "bankblock.h"
#include "frames.h"

namespace brekton {

constexpr int defaultPort = 5000;

inline int portOrDefault(long port) {
    return port == 0 ? defaultPort : static_cast<int>(port % 65536);
}

inline bool sendText(int fd, const char* text) {
    return sized_write(fd, text, static_cast<int>(std::strlen(text))) >= 0;
}

inline bool sendNumber(int fd, int number) {
    const std::uint32_t value = htonl(static_cast<std::uint32_t>(number));
    return sized_write(fd, &value, sizeof value) >= 0;
}

inline bool receiveNumber(int fd, int& number) {
    std::uint32_t value = 0;
    if (sized_read(fd, &value, sizeof value) != sizeof value) return false;
    number = static_cast<int>(ntohl(value));
    return true;
}

/// Returns as sized_read_skip does. A peer that goes halfway leaves the old value as it was.
inline int receiveValue(int fd, Block& block, const KeyRecord& key, int& length) {
    std::vector<char> value(key.definedSize);
    const int kept = sized_read_skip(fd, value.data(), key.definedSize, &length);
    if (kept > 0) std::copy_n(value.begin(), kept, block.slot(key));
    return kept;
}

}  // namespace brekton
