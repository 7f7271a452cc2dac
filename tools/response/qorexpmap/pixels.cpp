/*
 * Turns images into flags for the detector's pixels, marks the good pixels that were off at times,
 * and works out which share of an exposure each pixel saw. The flags are made first, then
 * flagPartialPixels drops the times outside the image and sets partial. exposedShares relies on
 * both steps: it indexes with the remaining times unchecked and subtracts only from partial
 * pixels. DETX and DETY count from 1, while rows and columns of the vectors count from 0.
 */
#include "pixels.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using qorlog::logRow;
using qorlog::logWarning;

namespace qorexpmap {
namespace {

struct PixelState {
    short value;
    PixelFlag flag;
};

/// What isn't among the states becomes inactive.
FlagImage translated(const PixelRows<double>& image, const std::vector<PixelState>& states,
                     const char* values) {
    FlagImage flags;
    for (const std::vector<double>& row : image) {
        flags.emplace_back();
        for (const double pixel : row) {
            // The short values are compared with the double itself, so fractions and NaN match no
            // state.
            const auto state = std::ranges::find(states, pixel, &PixelState::value);
            if (state == states.end())
                logInfo(2) << "image value is supposed to be " << values << ".\n";
            flags.back().push_back(state == states.end() ? short{inactive} : short{state->flag});
        }
    }
    return flags;
}

// Null for a pixel outside the image. The pointer leads into flags and holds until a row is
// resized.
short* findPixel(FlagImage& flags, const PixelTime& pixel) {
    const auto rows = static_cast<long long>(flags.size());
    if (pixel.dety < 1 || pixel.dety > rows) return nullptr;
    std::vector<short>& row = flags[pixel.dety - 1];
    if (pixel.detx < 1 || pixel.detx > static_cast<long long>(row.size())) return nullptr;
    return &row[pixel.detx - 1];
}

/// How much of an exposure with pauses had passed by a time.
class ExposureClock {
public:
    explicit ExposureClock(const std::vector<Interval>& intervals) : intervals_(intervals) {
        // The leading 0 makes passed_ one longer than the intervals: 0 to 10, 20 to 30 and 30 to
        // 50 give 0, 10, 20, 40.
        for (const Interval& interval : intervals)
            passed_.push_back(passed_.back() + (interval.stop - interval.start));
    }
    double total() const { return passed_.back(); }
    double at(double time) const {
        // The interval before the first one that starts later is under way or was the last to end.
        // With the intervals above, time 25 finds 20 to 30 and gives 10 + 5 = 15; time 15 lies in
        // the pause, where min stops the clock at 10.
        const auto next = std::ranges::upper_bound(intervals_, time, {}, &Interval::start);
        // Nothing has passed before the first interval, and there is no interval to step back to.
        if (next == intervals_.begin()) return 0;
        const Interval& last = next[-1];
        return passed_[next - intervals_.begin() - 1] + (std::min(time, last.stop) - last.start);
    }

private:
    // Only a reference, so the intervals must outlive the clock.
    const std::vector<Interval>& intervals_;
    std::vector<double> passed_{0};  ///< before each interval, and at the end
};

}  // namespace

FlagImage flagsOfBadPixels(const PixelRows<double>& image, bool maskcalsrc) {
    return translated(image, {{0, good}, {1, maskcalsrc ? bad : good}, {2, bad}, {-1, inactive}},
                      "0, 1, 2, or -1");
}

FlagImage flagsOfInstrumentMap(const PixelRows<double>& image) {
    return translated(image, {{0, inactive}, {1, good}}, "0 or 1");
}

void flagPartialPixels(FlagImage& flags, std::vector<PixelTime>& pixelTimes) {
    // Erasing comes first, so that findPixel can't return null in the loop below.
    std::erase_if(pixelTimes, [&flags](const PixelTime& pixel) {
        if (findPixel(flags, pixel)) return false;
        logWarning(2) << "Pixel " << pixel.detx << " " << pixel.dety
                      << " of the pixel GTI lies outside the detector\n";
        return true;
    });
    for (const PixelTime& pixel : pixelTimes) {
        short& flag = *findPixel(flags, pixel);
        // A pixel with several times off comes here again when it is partial already.
        if (flag == good || flag == partial) {
            flag = partial;
            logRow() << "Pixel " << pixel.detx << " " << pixel.dety
                     << " flagged for partial exposure\n";
            continue;
        }
        // Times of bad and inactive pixels stay in the list; exposedShares passes over them.
        const char* const status = flag == bad ? "BAD" : "INACTIVE";
        logInfo(2) << "Pixel " << pixel.detx << " " << pixel.dety << " is both " << status
                   << " and present in PIXEL_GTI\n";
        logInfo(2) << status << " status prevails - pixel flagged " << status << " \n";
    }
}

PixelRows<double> exposedShares(const FlagImage& flags, const std::vector<PixelTime>& pixelTimes,
                                const std::vector<Interval>& exposure) {
    PixelRows<double> shares(flags.size());
    for (size_t y = 0; y < flags.size(); ++y) {
        shares[y].resize(flags[y].size());
        // Partial pixels start with the whole exposure and lose their times off below.
        std::ranges::transform(flags[y], shares[y].begin(), [](short flag) {
            return flag == good || flag == partial ? 1.0 : 0.0;
        });
    }

    const ExposureClock clock(exposure);
    // Rounding may take a pixel this far beyond what it can be.
    constexpr double tolerance = 1e-10;
    for (const auto& [detx, dety, off] : pixelTimes) {
        if (flags[dety - 1][detx - 1] != partial) continue;
        double& share = shares[dety - 1][detx - 1];
        // Only time off within the exposure counts. Off from 5 to 25 in the intervals above takes
        // 15 - 5 = 10 of 40 s and leaves 0.75.
        share -= (clock.at(off.stop) - clock.at(off.start)) / clock.total();
        logRow() << "Stored " << share << " in DET pixel " << detx << " " << dety
                 << " in offaxis_image; timeinterval=" << clock.total() << "\n";
        // Times off that overlap are subtracted twice, which can bring the share below 0.
        if (share >= -tolerance) continue;
        logError() << "The times when pixel " << detx << " " << dety << " was off overlap"
                   << std::endl;
        fail("Partial pixel total is less than 0 or greater than 1.  Exiting.");
    }
    return shares;
}

}  // namespace qorexpmap
