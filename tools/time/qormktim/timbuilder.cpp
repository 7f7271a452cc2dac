#include "timbuilder.h"

#include "debugmessage.h"

using clockfiles::Precise;
using qorlog::logInfo;

namespace qormktim {

TimBuilder::TimBuilder(const ClockSettings& settings, ClockKnowledge& knowledge, GpsRows& input,
                       TimRows& table, GtiRows& intervals)
    : settings_(settings),
      knowledge_(knowledge),
      input_(input),
      table_(table),
      intervals_(intervals) {}

void TimBuilder::run() {
    for (NextPoint point = read(); point;) {
        if (isSynchronized(point->mode)) {
            addSynchronized(*point);
            point = read();
            continue;
        }
        closeInterval();
        if (point->mode == GpsMode::illegal) {
            addIllegal(*point);
            point = read();
        } else {
            point = addGroup(*point);
        }
    }
    logInfo(2) << "Finished processing HK GPS rows" << std::endl;
    closeInterval();
}

TimBuilder::NextPoint TimBuilder::read() {
    const NextPoint point = input_.next();
    rows_ += point.has_value();
    return point;
}

void TimBuilder::addSynchronized(ClockPoint point) {
    ++synchronizedRows_;
    synchronizedTime_ = calcGPSTime(point.counter, settings_.gpsOffset, point.time);
    if (!intervalStart_) {
        intervalStart_ = synchronizedTime_;
        ++intervalCount_;
    }
    if (previous_ && previous_->counter == point.counter) {
        debugMessage("  Current row has same L32TI value as previous row; flagging as duplicate");
        debugMessage("  Previous row: S_TIME, L32TI = ", previous_->time, ", ", previous_->counter);
        debugMessage("  Current row: S_TIME, L32TI =  ", point.time, ", ", point.counter);
        setDuplicateFlag(point.status);
        setIllegalFlag(point.status);
    }
    table_.write(synchronizedTime_, point.counter, point.status);
    previous_ = point;
}

void TimBuilder::addIllegal(ClockPoint point) {
    ++illegalRows_;
    table_.write(point.time, point.counter, point.status);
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
    if (previous_ && isSynchronized(previous_->mode)) group.points.push_back(*previous_);
    NextPoint next = first;
    for (; next && !isSynchronized(next->mode); next = read()) {
        ++unsynchronizedRows_;
        group.points.push_back(*next);
        previous_ = next;
    }
    group.endsTable = !next;
    if (next) group.points.push_back(*next);
    debugMessage("Size of Pruvek-mode group: ", group.points.size());
    return next;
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
    for (const ClockPoint& point : group.points)
        if (!isSynchronized(point.mode)) table_.write(point.time, point.counter, point.status);
    debugMessage("Finished processing Pruvek-mode group");
}

void TimBuilder::closeInterval() {
    if (intervalStart_) intervals_.write(*intervalStart_, synchronizedTime_);
    intervalStart_.reset();
}

void TimBuilder::logStatistics() const {
    const struct {
        const char* label;
        long long count;
    } counts[] = {
        {"Number of HK GPS rows processed:       ", rows_},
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
