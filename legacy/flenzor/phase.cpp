/*
 * Divides the observation into phases and searches each for flickering pixels. dividePhases and
 * findRows prepare the phases once; PhaseSearch::run then counts a phase's events per pixel,
 * searches chip by chip and, if duration is set, narrows each pixel's interval. Counts and flags
 * lie in flat arrays with one place per pixel, for which findPixel gives the index. They are
 * filled anew in each run, so results must be taken before the next one.
 */
#include "phase.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <stdexcept>

#include "qorlog.h"

namespace flenzor {
namespace {

/// Fewer tell nothing about an interval.
constexpr int leastIntervalCounts = 4;

// This only logs; whether the event counts is decided by the caller's own tests.
void logReading(const Event& event) {
    if (event.row % 1000 == 0) qorlog_info(3, "doWork", "    Reading event %lli\n", event.row);
    if (std::isnan(event.time))
        qorlog_info(3, "doWork", " *** TIME column NULL in row %lli. skipping row.\n", event.row);
}

}  // namespace

std::vector<Phase> dividePhases(double tstart, double tstop, int count) {
    const double length = (tstop - tstart) / count;
    std::vector<Phase> phases;
    for (int number = 0; number < count; ++number) {
        const double start = tstart + number * length;
        // The last phase ends at tstop itself, which rounding could otherwise miss. Elsewhere a
        // stop is computed just as the next start, so neighbours share their border exactly: 0 to
        // 100 in 4 phases has borders at 25, 50 and 75.
        const double stop = number == count - 1 ? tstop : tstart + (number + 1) * length;
        phases.push_back({number, start, stop});
    }
    return phases;
}

void findRows(qorfits::FilePtr events, const ColumnInfo& columns, std::vector<Phase>& phases) {
    if (phases.size() < 2) return;
    // An empty range, so that a phase without events reads no rows later.
    for (Phase& phase : phases) phase.rows = {1, 0};
    ColumnInfo times;
    times.time = columns.time;
    EventReader reader(events, times, 0);
    reader.forEach([&](const Event& event) {
        // The first phase that doesn't stop before the event. The loop goes on from there because
        // a time on a border may belong to the next phase too: 50 is tried with 25 to 50 and then
        // with 50 to 75.
        auto phase = std::ranges::lower_bound(phases, event.time, {}, &Phase::stop);
        for (; phase != phases.end() && phase->holds(event.time); ++phase) {
            // Rows count from 1, so a last of 0 means that none was found yet. The events needn't
            // be in order of time: the range spans all rows of the phase and may include others,
            // which is why later passes still ask holds.
            if (phase->rows.last == 0) phase->rows.first = event.row;
            phase->rows.last = event.row;
        }
    });
}

PhaseSearch::PhaseSearch(qorfits::FilePtr events, const ColumnInfo& columns, const FlickParams& par)
    : events_(events), columns_(columns), par_(par), results_(columns.chip.size()) {
    // Multiplied as doubles, since large ranges could overflow an integer and then look small.
    const double pixels = static_cast<double>(columns.x.size()) * columns.y.size() *
                          static_cast<double>(columns.chip.size());
    try {
        // Reserving more than max_size would throw length_error, which the handler below doesn't
        // catch. Reserving here also makes a lack of memory show before the first phase is read.
        if (pixels > static_cast<double>(counts_.max_size())) throw std::bad_alloc();
        counts_.reserve(pixelCount());
        isFlickering_.reserve(pixelCount());
    } catch (const std::bad_alloc&) {
        throw std::runtime_error(
            "The ranges of chip, x and y hold more pixels than there is memory for");
    }
}

std::optional<std::size_t> PhaseSearch::findPixel(const Event& event) const {
    const RangedColumn &chip = columns_.chip, &x = columns_.x, &y = columns_.y;
    if (!chip.holds(event.chip) || !x.holds(event.x) || !y.holds(event.y)) return {};
    // Chips follow each other, within a chip the columns of x, and within those y. With x from 1
    // to 100, y from 1 to 50 and chips from 0, the event at chip 1, x 3, y 4 has column 102 and
    // index 5103. searchChip cuts its images out by the same layout.
    const std::size_t column = (event.chip - chip.minimum) * x.size() + (event.x - x.minimum);
    return column * y.size() + (event.y - y.minimum);
}

void PhaseSearch::run(const Phase& phase) {
    countEvents(phase);
    qorlog_info(2, "doWork", "  Start to search flickering pixels\n");
    isFlickering_.assign(pixelCount(), false);
    places_.clear();
    found_.clear();
    for (int chip = 0; chip < static_cast<int>(results_.size()); ++chip) searchChip(chip, phase);
    // Waits for all chips, because one pass over the events then serves every pixel in found_.
    if (par_.duration) findIntervals(phase);
}

void PhaseSearch::countEvents(const Phase& phase) {
    qorlog_info(2, "doWork", "  Start to read rows in the input file\n");
    counts_.assign(pixelCount(), 0);
    const bool isLogged = qorlog_get_chatter() >= 3;
    EventReader reader(events_, columns_, phase.middle(), phase.rows);
    reader.forEach([&](const Event& event) {
        if (isLogged) logReading(event);
        if (!phase.holds(event.time) || !columns_.isSelected(event.channel, event.grade)) return;
        if (const auto pixel = findPixel(event)) ++counts_[*pixel];
    });
}

ChipResult PhaseSearch::searchImage(ChipImage& image) const {
    if (par_.cellsize == 0) {
        qorlog_info(3, "doWork", "  cellsize = 0. Simple cutoff is applied\n");
        return cutBrightPixels(image, par_.bthresh);
    }
    qorlog_info(3, "doWork", "  cellsize = %i. Standard searching method is applied\n",
                par_.cellsize);
    const Box box = findOccupiedBox(image);
    // The empty result has no counts, by which searchChip knows that the chip was skipped.
    if (box.pixelCount() < 2) return {};
    // The parameters are powers of ten: a logprob1 of -6 is passed on as 0.000001.
    return clean_chip(image, box,
                      {std::pow(10, par_.logprob1), std::pow(10, par_.logprob2), par_.cellsize,
                       par_.impfac, par_.bthresh, par_.iterate, par_.flagedge});
}

void PhaseSearch::searchChip(int chip, const Phase& phase) {
    const int number = columns_.chip.minimum + chip;
    qorlog_info(2, "doWork", "    Searching for flickering pixels in chip %i\n", number);
    // Cleared first, so that a chip skipped below doesn't report the numbers of the phase before.
    results_[chip] = {};
    const std::size_t start = chip * chipSize();
    const auto counts = counts_.begin() + static_cast<std::ptrdiff_t>(start);
    // The image has its own copy of the counts, so counts_ still holds what was read when the loop
    // below takes each pixel's number from it.
    ChipImage image{static_cast<int>(columns_.x.size()),
                    static_cast<int>(columns_.y.size()),
                    {counts, counts + static_cast<std::ptrdiff_t>(chipSize())},
                    std::vector<char>(chipSize())};
    if (std::ranges::all_of(image.counts, [](int count) { return count == 0; })) {
        qorlog_info(1, "doWork", " *** No counts found on chip %i. Skipping chip.\n", number);
        return;
    }
    results_[chip] = searchImage(image);
    if (results_[chip].counts == 0)
        qorlog_info(1, "doWork", " *** Not enough pixels to clean, skipping chip %i\n", number);

    for (int x = 0; x < image.nx; ++x)
        for (int y = 0; y < image.ny; ++y) {
            const std::size_t pixel = start + image.index(x, y);
            if (!image.flagged[pixel - start] || counts_[pixel] == 0) continue;
            isFlickering_[pixel] = true;
            // Taken before the push, when the size is the index that the pixel is about to get.
            places_[pixel] = found_.size();
            found_.push_back({number,
                              columns_.x.minimum + x,
                              columns_.y.minimum + y,
                              counts_[pixel],
                              {phase.start, phase.stop}});
        }
}

/// In one pass for all pixels, in the order of found_.
std::vector<std::vector<double>> PhaseSearch::collectTimes(const Phase& phase) {
    std::vector<std::vector<double>> times(found_.size());
    EventReader reader(events_, columns_, phase.middle(), phase.rows);
    reader.forEach([&](const Event& event) {
        // The same tests as in countEvents, so that a pixel has as many times as counts;
        // findIntervals subtracts from those counts.
        if (!phase.holds(event.time) || !columns_.isSelected(event.channel, event.grade)) return;
        const auto pixel = findPixel(event);
        if (!pixel) return;
        if (const auto place = findFlickering(*pixel)) times[*place].push_back(event.time);
    });
    return times;
}

void PhaseSearch::findIntervals(const Phase& phase) {
    std::vector<std::vector<double>> times = collectTimes(phase);
    for (std::size_t i = 0; i < found_.size(); ++i) {
        FlickeringPixel& pixel = found_[i];
        if (pixel.counts < leastIntervalCounts) continue;
        // Rows needn't be in order of time, but find_flicker_interval needs ascending times.
        std::ranges::sort(times[i]);
        pixel.interval = find_flicker_interval(times[i], phase.start, phase.stop, par_.sigma);
        // The events outside the interval leave both the pixel's count and the chip's total, so
        // that table and report agree: 10 counts with 3 outside become 7, and detected falls by 3.
        pixel.counts -= pixel.interval.outsideCount;
        results_[pixel.chip - columns_.chip.minimum].detected -= pixel.interval.outsideCount;
    }
}

}  // namespace flenzor
