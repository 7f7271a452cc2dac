#pragma once

#include <optional>

#include "pulsetable.h"

namespace qmvseccor {

/// A pulse; without a height where it couldn't be corrected.
struct Pulse {
    long long row = 0;
    double time = 0;
    std::optional<int> pha;
};

/// A primary pulse of a pixel and the secondaries behind it. Each leaves a tail under those that
/// follow.
class PulseChain {
public:
    PulseChain(int pixel, const std::vector<PulseInfo>& tails) : pixel_(pixel), tails_(tails) {}

    bool isEmpty() const { return links_.empty(); }
    void clear() { links_.clear(); }
    void add(const Pulse& pulse);
    /// The height of a pulse without the tails of the chain. Nothing when it leaves the range of
    /// pulse heights or a tail isn't known. skipped grows by the number of pulses too far away.
    std::optional<int> correct(const Pulse& pulse, long long& skipped) const;

private:
    struct Link {
        Pulse pulse;
        const PulseInfo* tail;  ///< null where no range of the table has its height
    };
    const PulseInfo* findTail(const Pulse& pulse) const;
    /// What a pulse of the chain adds to a later one.
    long long tailUnder(const Pulse& pulse, const Link& earlier, long long& skipped) const;

    int pixel_;
    const std::vector<PulseInfo>& tails_;
    std::vector<Link> links_;
};

}  // namespace qmvseccor
