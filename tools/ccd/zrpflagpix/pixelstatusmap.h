#pragma once

#include <algorithm>
#include <vector>

#include "ccdstatus.h"

namespace zrpflagpixlib {

enum { ccdCount = 4, ccdSize = 640, segmentWidth = ccdSize / 2 };

/// Flags of a pixel: bit n - 1 is flag n.
using StatusWord = long long;

constexpr StatusWord bitOf(ccdstatus::Flag flag) { return 1LL << (flag - 1); }

template <typename... Flags>
constexpr StatusWord bitsOf(Flags... flags) {
    return (bitOf(flags) | ...);
}

/// Pixels from the first to the last ACTX and ACTY, both included.
struct Area {
    long long firstX, lastX, firstY, lastY;

    bool contains(int x, int y) const {
        return firstX <= x && x <= lastX && firstY <= y && y <= lastY;
    }
    bool hasOnBorder(int x, int y) const {
        return contains(x, y) && (x == firstX || x == lastX || y == firstY || y == lastY);
    }
};

inline constexpr Area wholeCcd{1, ccdSize, 1, ccdSize};

/// The flags of every pixel, by CCD_ID (0 to 3), ACTX and ACTY (1 to 640).
class PixelStatusMap {
public:
    PixelStatusMap() : words_(ccdCount * ccdSize * ccdSize) {}

    static bool contains(int ccd, int x, int y) {
        return 0 <= ccd && ccd < ccdCount && wholeCcd.contains(x, y);
    }
    StatusWord& at(int ccd, long long x, long long y) { return words_[index(ccd, x, y)]; }
    StatusWord at(int ccd, long long x, long long y) const { return words_[index(ccd, x, y)]; }

    /// Adds flags to the pixels of an area, which may reach beyond the CCD or be empty.
    void mark(int ccd, const Area& area, StatusWord flags) {
        const long long firstX = std::max(area.firstX, wholeCcd.firstX);
        const long long lastX = std::min(area.lastX, wholeCcd.lastX);
        const long long firstY = std::max(area.firstY, wholeCcd.firstY);
        const long long lastY = std::min(area.lastY, wholeCcd.lastY);
        for (long long x = firstX; x <= lastX; ++x)
            for (long long y = firstY; y <= lastY; ++y) at(ccd, x, y) |= flags;
    }

private:
    static size_t index(int ccd, long long x, long long y) {
        return (ccd * ccdSize + x - 1) * ccdSize + y - 1;
    }

    std::vector<StatusWord> words_;
};

}  // namespace zrpflagpixlib
