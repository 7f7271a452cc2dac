/*
 * Turns the housekeeping's clock rows into the clock table, one row for each point loaded and in
 * the same order, and into the intervals of synchronised time. run() loads and flags the whole
 * input, then goes through it once. Synchronised rows take their time from the counter and are
 * written at once; a stretch of unsynchronised rows is gathered with its synchronised neighbours,
 * corrected, rebuilt between anchors and written as a group. next_ tells how far the points are
 * read and written_ how far they are written: read() passes over repetitions, and the writing side
 * puts them back in their places.
 */
#include "timbuilder.h"

#include <algorithm>

#include "debugmessage.h"

using clockfiles::Precise;
using qorlog::logInfo;

namespace qormktim {

// The settings are copied; all else is held by reference and has to outlive the builder.
TimBuilder::TimBuilder(const ClockSettings& settings, ClockKnowledge& knowledge, GpsRows& input,
                       TimRows& table, GtiRows& intervals)
    : settings_(settings),
      knowledge_(knowledge),
      input_(input),
      table_(table),
      intervals_(intervals) {}

void TimBuilder::run() {
    while (const NextPoint point = input_.next()) points_.push_back(*point);
    // All points are loaded and flagged before the first read, because read() goes by the status
    // and latenessFrom() looks at rows beyond the current one.
    flagStrays(points_);
    flagRepetitions(points_);
    for (NextPoint point = read(); point;) {
        if (isSynchronized(point->mode)) {
            addSynchronized(*point);
            point = read();
            continue;
        }
        // Any row that isn't synchronised ends the interval. In a run of such rows only the first
        // call writes something, as closing resets the start.
        closeInterval();
        if (point->mode == GpsMode::illegal) {
            addIllegal(*point);
            point = read();
        } else {
            // The group has already read the synchronised row that ended it, so that row is
            // handled next without another read, which would lose it.
            point = addGroup(*point);
        }
    }
    // Repetitions are otherwise written just before the next row, so those at the end of the table
    // are still waiting here.
    writeRepetitions();
    logInfo(2) << "Finished processing HK GPS rows" << std::endl;
    closeInterval();
}

/// Passes over repetitions. What the clock did then is known: neither intervals nor groups end
/// there.
TimBuilder::NextPoint TimBuilder::read() {
    for (; next_ < points_.size(); ++next_) {
        const ClockPoint& point = points_[next_];
        if (!isRepetition(point.status)) return points_[next_++];
        ++(isSynchronized(point.mode) ? synchronizedRows_ : unsynchronizedRows_);
    }
    return std::nullopt;
}

void TimBuilder::addSynchronized(const ClockPoint& point) {
    ++synchronizedRows_;
    // This moves on with each row and becomes the stop of the interval: synchronised rows at 10,
    // 11 and 12 s give 10 to 12, and a lone row gives an interval of no length.
    synchronizedTime_ = timeOf(point);
    if (!intervalStart_) {
        intervalStart_ = synchronizedTime_;
        ++intervalCount_;
    }
    write(point);
    synchronized_ = point;
}

void TimBuilder::addIllegal(const ClockPoint& point) {
    ++illegalRows_;
    write(point);
}

TimBuilder::NextPoint TimBuilder::addGroup(const ClockPoint& first) {
    ++groups_;
    PruvekGroup group;
    const NextPoint next = collect(first, group);
    continueCounters(group.points);
    flagEnds(group.points);
    debugMessage("Pruvek mode step 2: Flag skip and duplicate regions");
    flagSkips(group.points, settings_.gapTicks);
    flagDuplicates(group.points);
    rebuild(group);
    write(group);
    return next;
}

/// Takes the rows up to the next synchronised one, and returns that.
TimBuilder::NextPoint TimBuilder::collect(const ClockPoint& first, PruvekGroup& group) {
    debugMessage("Pruvek mode step 1: Collect unsynchronized points");
    // next_ is already one past the first row of the group, so the row before the group is at
    // next_ - 2. If the group opens the table that is -1, and no lateness is found.
    const std::optional<double> lateBefore =
        latenessFrom(static_cast<std::ptrdiff_t>(next_) - 2, -1);
    std::optional<double> lateAfter;
    // The synchronised neighbours enter the group as copies, so points_ keeps the housekeeping's
    // own times. The leading one can lie further back, as illegal rows don't reset it.
    if (synchronized_) group.points.push_back(*synchronized_);
    NextPoint next = first;
    for (; next && !isSynchronized(next->mode); next = read()) {
        ++unsynchronizedRows_;
        group.points.push_back(*next);
    }
    group.endsTable = !next;
    if (next) {
        group.points.push_back(*next);
        lateAfter = latenessFrom(static_cast<std::ptrdiff_t>(next_) - 1, 1);
    }
    correctTimes(group.points, lateBefore, lateAfter);
    debugMessage("Size of Pruvek-mode group: ", group.points.size());
    return next;
}

/// How late housekeeping's times are in the synchronised rows from there on, if there are any. Of
/// several it is the median, as a single time can be wrong.
std::optional<double> TimBuilder::latenessFrom(std::ptrdiff_t row, int step) const {
    std::vector<double> late;
    for (; row >= 0 && row < std::ssize(points_) && late.size() < 5; row += step) {
        const ClockPoint& point = points_[row];
        if (isIllegal(point.status)) continue;
        if (!isSynchronized(point.mode)) break;
        late.push_back(point.time - timeOf(point));
    }
    if (late.empty()) return std::nullopt;
    // With an even number of values this takes the upper of the middle two: index 2 of 4, index 1
    // of 2.
    const auto median = late.begin() + std::ssize(late) / 2;
    std::ranges::nth_element(late, median);
    return *median;
}

/// Between two synchronised rows the lateness changes evenly.
void TimBuilder::correctTimes(std::vector<ClockPoint>& points, std::optional<double> lateBefore,
                              std::optional<double> lateAfter) const {
    if (!lateBefore && !lateAfter) return;
    for (ClockPoint& point : points) point.time = timeOf(point);
    // Start and length are on the housekeeping's late scale, as are the times to be corrected.
    // With ends at 1000 and 1100 s, late by 2 and 4 s, start is 1002, length 102 and growth 2/102;
    // a row at 1053 is then 3 s late and becomes 1050. If only one side is known, change is 0 and
    // all rows shift equally.
    const double late = lateBefore ? *lateBefore : *lateAfter,
                 change = lateAfter.value_or(late) - late, start = points.front().time + late,
                 length = points.back().time + late + change - start,
                 growth = length > 0 ? change / length : 0;
    for (ClockPoint& point : points)
        if (!isSynchronized(point.mode)) point.time -= late + growth * (point.time - start);
}

namespace {
void describe(const char* which, const PruvekGroup& group, size_t index) {
    debugMessage("  ", which, " point: index, TIME, L32TI = ", index, ", ",
                 Precise{group.points[index].time}, ", ", Precise{group.points[index].counter});
}
}  // namespace

void TimBuilder::rebuild(PruvekGroup& group) {
    debugMessage("Pruvek mode step 3: Get list of anchor points");
    const std::vector<Anchor> anchors =
        findAnchors(group, knowledge_.packets, settings_.anchorSpacing, settings_.gpsOffset);
    debugMessage("Pruvek mode step 4: Define regions based on anchor points");
    // Region i lies between anchors i and i + 1, so there must be at least one more anchor than
    // there are regions. A region's end is one past its last point.
    const std::vector<Region> regions = cutAtAnchors(group.points, anchors);
    debugMessage("Pruvek mode step 5: Process each region");
    for (size_t i = 0; i < regions.size(); ++i) {
        if (regions[i].begin == regions[i].end) continue;
        debugMessage("Perform drift integral for group ", i + 1);
        describe("first", group, regions[i].begin);
        describe("last", group, regions[i].end - 1);
        debugMessage("  leading anchor: TIME, L32TI = ", Precise{anchors[i].time}, ", ",
                     Precise{anchors[i].counter});
        debugMessage("  trailing anchor: TIME, L32TI = ", Precise{anchors[i + 1].time}, ", ",
                     Precise{anchors[i + 1].counter});
        debugMessage("  skip trailing slope adjustment? ", anchors[i + 1].skipTrailing);
        drift_integral(group.points, regions[i], anchors[i], anchors[i + 1],
                       knowledge_.temperatures, knowledge_.frequencies);
    }
}

/// Synchronised points at the ends have rows of their own.
void TimBuilder::write(const PruvekGroup& group) {
    debugMessage("Writing processed Pruvek-mode points to output TIM file");
    // The leading synchronised point is already written, and run() passes the trailing one to
    // addSynchronized(). Writing them here too would double their rows and push written_ ahead of
    // the points.
    for (const ClockPoint& point : group.points)
        if (!isSynchronized(point.mode)) write(point);
    debugMessage("Finished processing Pruvek-mode group");
}

/// Each row of the housekeeping has its own in the clock table, in the same order.
void TimBuilder::write(const ClockPoint& point) {
    writeRepetitions();
    writeRow(point);
}

void TimBuilder::writeRepetitions() {
    // written_ serves as an index into points_, which holds only while each point is written
    // exactly once and in order.
    while (written_ < points_.size() && isRepetition(points_[written_].status))
        writeRow(points_[written_]);
}

void TimBuilder::writeRow(const ClockPoint& point) {
    table_.write(timeOf(point), point.counter, point.status);
    ++written_;
}

/// The housekeeping's time where the clock wasn't synchronised.
double TimBuilder::timeOf(const ClockPoint& point) const {
    return isSynchronized(point.mode) ? calcGPSTime(point.counter, settings_.gpsOffset, point.time)
                                      : point.time;
}

void TimBuilder::closeInterval() {
    if (intervalStart_) intervals_.write(*intervalStart_, synchronizedTime_);
    intervalStart_.reset();
}

void TimBuilder::logStatistics() const {
    // After run() the synchronised, unsynchronised and illegal rows add up to the rows processed,
    // as read() counts the repetitions too.
    const struct {
        const char* label;
        long long count;
    } counts[] = {
        {"Number of HK GPS rows processed:       ", std::ssize(points_)},
        {"Number of GPS synchronized rows:       ", synchronizedRows_},
        {"Number of GPS unsynchronized rows:     ", unsynchronizedRows_},
        {"Number of rows with illegal GPS flags: ", illegalRows_},
        {"Number of Pruvek-mode regions:         ", groups_},
        {"Number of GPS synch GTIs:              ", intervalCount_},
    };
    logInfo(2) << std::endl;
    for (const auto& [label, count] : counts) logInfo(2) << label << count << std::endl;
    if (input_.nullRows() > 0)
        logInfo(2) << "Number of rows left out for a null:    " << input_.nullRows() << std::endl;
}

}  // namespace qormktim
