/*
 * Takes from a pulse's height the tails that earlier pulses of its pixel left under it. add()
 * looks up the table entry for a pulse's height once and keeps a pointer to it, so the table
 * handed to the constructor must stay alive and unchanged while the chain has links. correct()
 * changes nothing in the chain: the caller adds the corrected pulse itself, so that the tails of
 * later ones are reckoned from its corrected height.
 */
#include "pulsechain.h"

#include <cmath>

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;
using qorlog::logInfo;
using qorlog::logRow;

namespace {

constexpr double binWidth = 8e-5;  // s
constexpr long long amplitudeScale = 32767, highestPha = 32767;

}  // namespace

const qmvseccor::PulseInfo* qmvseccor::PulseChain::findTail(const Pulse& pulse) const {
    for (const PulseInfo& tail : tails_)
        if (pulse.pha >= tail.lowestPha && pulse.pha <= tail.highestPha) return &tail;
    return nullptr;
}

void qmvseccor::PulseChain::add(const Pulse& pulse) {
    links_.push_back({pulse, pulse.pha ? findTail(pulse) : nullptr});
}

long long qmvseccor::PulseChain::tailUnder(const Pulse& pulse, const Link& earlier,
                                           long long& skipped) const {
    constexpr double farAway = 1e9;  // bins that an int still holds
    const double time = pulse.time - earlier.pulse.time;
    const PulseInfo& tail = *earlier.tail;
    // Clamped before the cast, since a double beyond the range of int has no defined conversion.
    // The cast cuts toward zero, so -0.5 still counts as bin 0.
    const int bin =
        static_cast<int>(std::fmin(std::fmax(time / binWidth + tail.offset, -farAway), farAway));
    debugLine("  ipulse: ", &tail - tails_.data());
    debugLine("  j, dt, idt: ", &earlier - links_.data(), ", ", time, ", ", bin);
    if (bin < 0 || bin >= timeBins) {
        ++skipped;
        logRow() << "Event in row " << pulse.row << " not being corrected by event in row "
                 << earlier.pulse.row << " since they are too far apart in time; dt = " << time
                 << " seconds; time bin = " << bin
                 << (bin < 0 ? " (less than 0)\n" : " (greater than 1023)\n");
        return 0;
    }
    // Multiplied as long long, since 100000 * 30000 passes the range of int. The division cuts
    // off: 3277 * 9999 / 32767 gives 999.
    const long long height =
        static_cast<long long>(tail.pulse[bin]) * *earlier.pulse.pha / amplitudeScale;
    debugLine(" correction: ", height);
    return height;
}

std::optional<int> qmvseccor::PulseChain::correct(const Pulse& pulse, long long& skipped) const {
    debugLine("make correction for pixel, k = ", pixel_, ", ", links_.size());
    long long pha = *pulse.pha;
    for (const Link& earlier : links_) {
        // One pulse without a height leaves all later ones of the chain without one, until
        // clear().
        if (!earlier.pulse.pha) return {};
        if (!earlier.tail) {
            logInfo(2) << "Encountered PHA value not defined in energy range in SECPULSE QUIRN "
                          "file\n";
            logInfo(2) << "row, pixel, PHA: " << earlier.pulse.row << ", " << pixel_ << ", "
                       << *earlier.pulse.pha << '\n';
            logInfo(2) << "Setting corrected PHA to NULL\n";
            logInfo(2) << "Note: the PHA value above may have been corrected and not match the "
                          "original value\n";
            return {};
        }
        pha -= tailUnder(pulse, earlier, skipped);
        debugLine("  new PHA: ", pha);
    }
    if (pha < 0 || pha > highestPha) return {};
    return static_cast<int>(pha);
}
