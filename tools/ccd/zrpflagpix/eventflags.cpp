#include "eventflags.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <iterator>

#include "regionrules.h"

namespace zrpflagpixlib {
namespace {

void copyPhas(const FlagSettings& settings, Event& event) {
    std::ranges::transform(event.phasInner, event.phas, [&](int value) {
        return value == settings.innerNull ? settings.phasNull : value;
    });
}

/// Clears what an earlier run set and keeps the flags of the other CCD tools.
void resetFlags(Event& event) {
    std::ranges::fill(event.phasMask, 0);
    for (int flag = 1; flag <= ccdstatus::flagCount; ++flag)
        if (flag < ccdstatus::outerRingMissing || flag > ccdstatus::nullCorrection)
            event.status.bits[flag - 1] = 0;
}

/// Whether the event's segment is read out against ACTX.
bool isMirrored(const Event& event) {
    return (event.segment == 0 && event.readnode == 1) ||
           (event.segment == 1 && event.readnode == 0);
}

/// Like PHAS, PHAS_MASK holds the event's own pixel and then the eight around it in readout order.
/// Pixels beyond the CCD or on its first row or column are left out.
void markBadNeighbours(const PixelStatusMap& map, Event& event) {
    constexpr struct {
        int x, y;
    } steps[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};
    constexpr Area examined{2, ccdSize, 2, ccdSize};
    const int direction = isMirrored(event) ? -1 : 1;
    for (size_t i = 0; i < std::size(steps); ++i) {
        const int x = event.actx + direction * steps[i].x, y = event.acty + steps[i].y;
        if (examined.contains(x, y) && (map.at(event.ccdid, x, y) & badNeighbourFlags))
            event.phasMask[i + 1] = 1;
    }
}

}  // namespace

void addFlags(StatusWord flags, Event& event, FlagTotals& totals) {
    for (auto rest = static_cast<std::uint64_t>(flags); rest; rest &= rest - 1) {
        const int bit = std::countr_zero(rest);
        event.status.bits[bit] = 1;
        ++totals[bit];
    }
}

bool isListed(StatusWord pixelFlags) {
    using namespace ccdstatus;
    return pixelFlags & bitsOf(selectedBadStatus, badPixel, badColumn, hotPixel, flickeringPixel,
                               windowBoundary, segmentBoundary, badSurroundingPixel,
                               chargeInjectionTrailing, chargeInjectionPreceding, restOfBadColumn,
                               nearBadPixel, nearRestOfBadColumn, nearOuterBoundary,
                               nearSegmentBoundary);
}

StatusWord flagEvent(const PixelStatusMap& map, const FlagSettings& settings, Event& event,
                     FlagTotals& totals) {
    if (settings.copyPhas) copyPhas(settings, event);
    if (settings.resetFlags) resetFlags(event);
    markBadNeighbours(map, event);
    StatusWord flags = map.at(event.ccdid, event.actx, event.acty);
    if (flags & settings.badStatusMask) flags |= bitOf(ccdstatus::selectedBadStatus);
    addFlags(flags, event, totals);
    return flags;
}

}  // namespace zrpflagpixlib
