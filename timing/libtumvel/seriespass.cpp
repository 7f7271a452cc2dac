#include <algorithm>
#include <limits>
#include <vector>

#include "arithmetic/day.h"
#include "arithmetic/intervals.h"
#include "binning.h"
#include "raise.h"

using namespace tumvel;

namespace {

using intervals::Interval;

constexpr double never = std::numeric_limits<double>::infinity();

/// The points of a series in the order of their times.
class Points {
public:
    Points(const timing_input_series& input, double accuracy, int* status)
        : status_(status), accuracy_(accuracy), isOneFile_(input.nfiles == 1) {
        qyftbufinit(&buffer_, input.data_kind, input.nfiles, input.files, status);
        read();
    }
    ~Points() { qyftbufclean(&buffer_, status_); }
    Points(const Points&) = delete;
    Points& operator=(const Points&) = delete;

    /// Not valid behind the last one.
    const timing_point& ahead() const { return ahead_; }

    /// The next one. Events of one time are one, with their number as the rate.
    timing_point take() {
        timing_point point = ahead_;
        read();
        while (point.is_event && ahead_.valid && ahead_.time == point.time) {
            point.rate += ahead_.rate;
            read();
        }
        return point;
    }

private:
    void read() {
        do {
            qyftbufgetpnt(&buffer_, &ahead_, status_);
            if (*status_) ahead_.valid = 0;
            if (!ahead_.valid) return;
            checkOrder();
        } while (ahead_.valid && (isBesideGoodTimes() || isTaken()));
        latest_ = ahead_.time;
        latestFile_ = file_;
    }

    /// Events that don't count anyway, which could hide those of the next file.
    bool isBesideGoodTimes() const {
        return !isOneFile_ && file_->gti_ext != 0 &&
               (ahead_.time < file_->gti_start - accuracy_ ||
                ahead_.time > file_->gti_stop + accuracy_);
    }

    /// Whether another file had this time. Bins may reach into the next file, and files may share a
    /// frame, or what rounding makes of a moment; other events would be lost.
    bool isTaken() {
        if (ahead_.time >= latest_) return false;
        const double shared = (latest_ - ahead_.time) * day::seconds;
        if (ahead_.is_event && shared > std::max(file_->timedel, 1e-3))
            raise(status_, invalidValue, "interval/qybinseries",
                  "The events of %s begin before those of %s end; files must follow each other",
                  file_->name, latestFile_->name);
        return true;
    }

    void checkOrder() {
        if (buffer_.file != file_) latestOfFile_ = -never;
        file_ = buffer_.file;
        if (ahead_.time < latestOfFile_) {
            raise(status_, invalidValue, "interval/qybinseries",
                  "%s is not in the order of its times: row %ld", file_->name,
                  static_cast<long>(buffer_.row - 1));
            ahead_.valid = 0;
        }
        latestOfFile_ = ahead_.time;
    }

    int* status_;
    double accuracy_;
    bool isOneFile_;
    timing_read_buffer buffer_;
    timing_point ahead_{};
    const timing_file *file_ = nullptr, *latestFile_ = nullptr;
    double latest_ = -never, latestOfFile_ = -never;
};

std::vector<timing_gti> readGoodTimes(const timing_input_series& input, int* status) {
    timing_read_buffer buffer;
    qyftbufinit(&buffer, timing_gtis, input.nfiles, input.files, status);
    std::vector<Interval> good;
    timing_gti gti{};
    while (qyftbufgetpnt(&buffer, &gti, status) == 0 && gti.valid)
        good.push_back({gti.start, gti.start + gti.duration});
    qyftbufclean(&buffer, status);
    good = intervals::merged(std::move(good));
    std::vector<timing_gti> result;
    for (const auto& [start, stop] : good) result.push_back({1, start, stop - start, 1});
    // The events of a file without good times count, but nothing tells their exposure.
    for (int i = 0; i < input.nfiles; ++i)
        if (const timing_file& file = *input.files[i]; file.gti_ext == 0)
            for (const auto& [start, stop] : intervals::gaps(good, {file.start, file.stop}))
                result.push_back({1, start, stop - start, 0});
    std::ranges::sort(result, {}, &timing_gti::start);
    return result;
}

/// Bins a series in pieces, each with its point.
class Pass {
public:
    Pass(timing_bin_state& state, timing_series& table, int* status)
        : state_(state), table_(table), status_(status) {}

    void binEvents(Points& points, const std::vector<timing_gti>& good) {
        for (std::size_t i = 0; i < good.size() && *status_ == 0; ++i) {
            // A rate needs the exposure of all its events.
            if (i > 0 && good[i].weight != good[i - 1].weight)
                cutBin(state_, good[i].start, table_, status_);
            const double next = i + 1 < good.size() ? good[i + 1].start : never;
            binInterval(points, good[i], next);
        }
    }

    void binSeries(Points& points, double start, double stop) {
        requireRoom(state_, start, stop, status_);
        const timing_gti none{};
        while (points.ahead().valid && *status_ == 0) {
            const timing_point point = points.take();
            const double half = point.dt / 2 / day::seconds;
            // Bins of fixed length go on through gaps.
            if (state_.mode == timing_counts) start = std::max(start, point.time - half);
            if (point.time + half > start) bin(point, none, start, point.time + half);
        }
    }

private:
    void bin(const timing_point& point, const timing_gti& gti, double& start, double stop) {
        for (int hold = 1; hold && *status_ == 0;) {
            double end = stop;
            qybinpnt(&state_, &point, &gti, &start, &end, &hold, &table_, status_);
        }
    }

    /// Each event has the time from the middle between it and the one before to that behind it.
    void binInterval(Points& points, timing_gti gti, double next) {
        const bool isMeasured = gti.weight > 0;
        const double stop = gti.start + gti.duration;
        if (requireRoom(state_, gti.start, stop, status_)) return;
        // Intervals often begin and end with an event, whose time may be rounded another way.
        while (points.ahead().valid && points.ahead().time < gti.start - state_.accuracy &&
               isMeasured)
            points.take();
        const auto isWithin = [&](const timing_point& point) {
            return point.valid &&
                   (point.time <= stop + state_.accuracy || (!isMeasured && point.time < next));
        };
        double start = gti.start;
        if (!isMeasured && points.ahead().valid) start = std::min(start, points.ahead().time);
        if (!isWithin(points.ahead())) {
            if (isMeasured) bin({}, gti, start, stop);
            return;
        }
        while (isWithin(points.ahead()) && *status_ == 0) {
            const timing_point point = points.take();
            const bool isFollowed = isWithin(points.ahead());
            const double end =
                isFollowed ? (point.time + points.ahead().time) / 2 : std::max(stop, point.time);
            bin(point, gti, start, end);
        }
    }

    timing_bin_state& state_;
    timing_series& table_;
    int* status_;
};

}  // namespace

int qybinseries(timing_bin_state* state, const timing_input_series* input, timing_series* table,
                int* status) {
    if (*status) return *status;
    Points points(*input, state->accuracy, status);
    Pass pass(*state, *table, status);
    if (input->data_kind == timing_events)
        pass.binEvents(points, readGoodTimes(*input, status));
    else
        pass.binSeries(points, input->start, input->stop);
    return finishBin(*state, *table, status);
}
