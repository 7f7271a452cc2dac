#include "selection.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <optional>
#include <utility>

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/lists.h"
#include "fitscalls/times.h"
#include "libzwutils_2.7/inputfile.h"
#include "libzwutils_2.7/outputfile.h"

using fitscalls::readKey;

namespace plovark {
namespace {

constexpr double none = std::numeric_limits<double>::quiet_NaN();

/// A file that is read, with what to say when that fails.
class Input : public zwutils::InputFile {
public:
    explicit Input(const std::string& name) : InputFile(name), name_(name) { check("open"); }

    /// Throws when a call has failed; step is what it was for, as in "read the events of".
    void check(const std::string& step) const {
        if (!status) return;
        char reason[FLEN_STATUS];
        fits_get_errstatus(status, reason);
        throw std::runtime_error("can't " + step + " " + name_ + ": " + reason);
    }
    const std::string& name() const { return name_; }

private:
    std::string name_;
};

bool hasTimes(const Input& file) {
    int type = 0, status = 0;
    fits_get_hdu_type(file.handle, &type, &status);
    return type == BINARY_TBL && fitscalls::findColumn(file.handle, "TIME") > 0;
}

/// Moves to the table, and returns its HDU; 0 when there is none.
int findGoodTimes(Input& file) {
    int hdu = 0;
    if (fitscalls::moveToGoodTimes(file.handle, &file.status) == BAD_HDU_NUM)
        return file.status = 0;
    file.check("find the good times of");
    fits_get_hdu_num(file.handle, &hdu);
    return hdu;
}

int findEventTable(Input& file) {
    int hdu = 0;
    if (fitscalls::moveToTable(file.handle, "EVENTS", &file.status) == BAD_HDU_NUM ||
        (file.status == 0 && !hasTimes(file)))
        throw std::runtime_error(file.name() + " has no table EVENTS with a column TIME");
    fitscalls::requireUnpacked(file.handle);
    fitscalls::countRows(file.handle, &file.status);
    file.check("read the events of");
    fits_get_hdu_num(file.handle, &hdu);
    return hdu;
}

/// The good times in the current table.
std::vector<Interval> readIntervals(Input& file) {
    std::vector<Interval> list = fitscalls::readIntervals(file.handle, &file.status);
    file.check("read the good times of");
    return intervals::merged(std::move(list));
}

/// Whether tables of the current one's name follow it. Names with digits behind them, as for the
/// chips of a camera, count as the same.
bool isFirstOfSeveral(const Input& file) {
    const auto nameOfTable = [&] {
        const std::string name = readKey<std::string>(file.handle, "EXTNAME").value_or("");
        const std::size_t end = name.find_last_not_of("0123456789") + 1;
        return end < name.size() ? name.substr(0, end) + '#' : name;
    };
    int current = 0, ignored = 0;
    fits_get_hdu_num(file.handle, &current);
    const std::string name = nameOfTable();
    for (int hdu = 2; !name.empty() && fitscalls::moveTo(file.handle, hdu, &ignored); ++hdu)
        if (hdu != current && nameOfTable() == name) return hdu > current;
    return false;
}

/// From the header of the events.
Interval wholeTime(const Input& file) {
    const std::optional<Interval> span = fitscalls::readSpan(file.handle);
    if (!span)
        throw std::runtime_error(file.name() + " has neither good times nor TSTART and TSTOP");
    return *span;
}

/// Where a column begins in each row, if it holds just doubles: these needn't be read twice.
std::optional<long long> plainOffset(fitsfile* table, int number) {
    const tcolumn& column = cfitsiostate::columns(table)[number - 1];
    const bool isPlain = column.tdatatype == TDOUBLE && column.tscale == 1 && column.tzero == 0;
    return isPlain ? std::optional<long long>(column.tbcol) : std::nullopt;
}

double storedDouble(const unsigned char* bytes) {
    std::uint64_t bits = 0;
    std::memcpy(&bits, bytes, sizeof bits);
    return std::bit_cast<double>(__builtin_bswap64(bits));
}

/// Tells which times lie in a list of merged intervals. Those of events mostly lie near the last.
class Inside {
public:
    /// The intervals are parts of the events' own good times. Where these go on behind one, its
    /// very end belongs to what follows: a camera's frames may all begin at full seconds, and each
    /// counts in one choice of times alone.
    Inside(const std::vector<Interval>& merged, const std::vector<Interval>& own)
        : intervals_(merged) {
        for (Interval& interval : intervals_)
            if (!std::ranges::binary_search(own, interval.stop, {}, &Interval::stop))
                interval.stop = std::nextafter(interval.stop, interval.start);
    }

    bool operator()(double time) {
        if (current_ < intervals_.size() && intervals::covers(intervals_[current_], time))
            return true;
        const auto behind = std::ranges::upper_bound(intervals_, time, {}, &Interval::start);
        if (behind == intervals_.begin()) return false;
        current_ = behind - intervals_.begin() - 1;
        return intervals::covers(intervals_[current_], time);
    }

private:
    std::vector<Interval> intervals_;
    std::size_t current_ = 0;
};

/// The new file, while it is written.
class Copy {
public:
    Copy(const EventFile& file, const std::vector<Interval>& good, const std::string& output)
        : file_(file), good_(good), in_(file.name), out_(output) {}

    /// The primary header also tells how long the observation is.
    void copyPrimary() {
        copyWhole(1);
        finishHeader();
    }

    /// False behind the last HDU.
    bool copyWhole(int hdu) {
        if (!moveTo(hdu)) return false;
        fits_copy_hdu(in_.handle, out_, 0, &status_);
        return requireWritten();
    }

    EventCount copyEvents() {
        moveTo(file_.events);
        startEmptyTable();
        EventCount count{0, fitscalls::countRows(in_.handle, &in_.status)};
        count.kept = copyRows(count.all);
        fitscalls::copyLists(in_.handle, out_, &in_.status);
        in_.check("copy the lists of");
        finishHeader();
        return count;
    }

    void writeGoodTimes() {
        if (file_.goodTimes) {
            moveTo(file_.goodTimes);
            startEmptyTable();
        } else {
            createGoodTimes();
        }
        fitscalls::writeIntervals(out_, good_, &status_);
        finishHeader();
    }

    void finish() { out_.finish(status_); }

private:
    bool moveTo(int hdu) {
        const bool isThere = fitscalls::moveTo(in_.handle, hdu, &in_.status);
        if (isThere && !fitscalls::isComplete(in_.handle)) in_.status = END_OF_FILE;
        in_.check("read HDU " + std::to_string(hdu) + " of");
        return isThere;
    }

    /// Throws when that failed.
    bool requireWritten() {
        if (status_) out_.finish(status_);
        return true;
    }

    /// With the header of the current input table.
    void startEmptyTable() {
        fits_copy_header(in_.handle, out_, &status_);
        for (const char* size : {"NAXIS2", "PCOUNT"})
            fits_modify_key_lng(out_, size, 0, "&", &status_);
        if (readKey<long long>(out_, "THEAP")) fits_delete_key(out_, "THEAP", &status_);
        fits_set_hdustruc(out_, &status_);
        requireWritten();
    }

    /// Twice as fast as with fitscalls::copyRows, as the times are read from the same bytes.
    long long copyRows(long long rows) {
        long width = 0;
        fits_read_key_lng(in_.handle, "NAXIS1", &width, nullptr, &in_.status);
        const long long blockRows = std::max(1LL, (1LL << 20) / std::max(width, 1L));
        std::vector<unsigned char> bytes(blockRows * width);
        Inside isInside(good_, file_.own);
        fitscalls::convertColumns(in_.handle, {"TIME"}, "s");
        const int timeColumn = fitscalls::findColumn(in_.handle, "TIME");
        const std::optional<long long> timeOffset = plainOffset(in_.handle, timeColumn);
        long long kept = 0;
        for (long long first = 1; first <= rows; first += blockRows) {
            const long long count = std::min(blockRows, rows - first + 1);
            std::vector<double> times;
            if (!timeOffset)
                times =
                    fitscalls::readCells(in_.handle, timeColumn, first, count, none, &in_.status);
            fits_read_tblbytes(in_.handle, first, 1, count * width, bytes.data(), &in_.status);
            in_.check("read the events of");
            long long fitting = 0;
            for (long long row = 0; row < count; ++row)
                if (isInside(timeOffset ? storedDouble(&bytes[row * width + *timeOffset])
                                        : times[row]))
                    std::memmove(&bytes[fitting++ * width], &bytes[row * width], width);
            if (fitting)
                fits_write_tblbytes(out_, kept + 1, 1, fitting * width, bytes.data(), &status_);
            requireWritten();
            kept += fitting;
        }
        return kept;
    }

    void createGoodTimes() {
        fitscalls::appendTable(out_, "GTI", 0, {{"START", "1D", "s"}, {"STOP", "1D", "s"}},
                               &status_);
        moveTo(file_.events);
        for (const char* key : {"TELESCOP", "INSTRUME"})
            if (readKey<std::string>(in_.handle, key))
                fitscalls::copyKey(in_.handle, key, out_, key, &status_);
        fitscalls::copyTimeKeywords(in_.handle, out_, &status_);
        const std::vector<Interval>& told = good_.empty() ? file_.own : good_;
        fitscalls::updateSpan(out_, {told.front().start, told.back().stop}, &status_);
    }

    /// Makes the header true again.
    void finishHeader() {
        const double kept = intervals::length(good_), all = intervals::length(file_.own);
        const auto liveTime = [&](const std::string& name) {
            return kept * fitscalls::readLiveShare(out_, name, all).value_or(1);
        };
        fitscalls::updateTotals(out_, kept, liveTime, &status_);
        if (readKey<std::string>(out_, "DATASUM")) fits_write_chksum(out_, &status_);
        requireWritten();
    }

    const EventFile& file_;
    const std::vector<Interval>& good_;
    Input in_;
    zwutils::OutputFile out_;
    int status_ = 0;  ///< of the output
};

/// The end of an own good time that a time stands for. Light curves count in days, which puts their
/// times off by less than a microsecond, and the first and the last event lie on such ends.
double settled(double time, const std::vector<Interval>& own) {
    constexpr double rounding = 1e-6;
    const auto near = std::ranges::lower_bound(own, time - rounding, {}, &Interval::stop);
    if (near != own.end())
        for (const double end : {near->start, near->stop})
            if (std::abs(end - time) <= rounding) return end;
    return time;
}

}  // namespace

EventFile findEvents(const std::string& name) {
    Input file(name);
    EventFile found{name, findEventTable(file), 0, {}};
    found.goodTimes = findGoodTimes(file);
    if (found.goodTimes) {
        found.own = readIntervals(file);
        found.hasMoreGoodTimes = isFirstOfSeveral(file);
    } else {
        fits_movabs_hdu(file.handle, found.events, nullptr, &file.status);
        found.own = {wholeTime(file)};
    }
    return found;
}

GoodTimes readGoodTimes(const std::string& name, const EventFile& events) {
    Input file(name), reference(events.name);
    if (fitscalls::selectGoodTimes(file.handle, &file.status) == BAD_HDU_NUM)
        throw std::runtime_error(name + " has no table of good times");
    file.check("find the good times of");
    fits_movabs_hdu(reference.handle, events.events, nullptr, &reference.status);
    reference.check("read");
    if (!fitscalls::isSameEpoch(fitscalls::readEpoch(reference.handle),
                                fitscalls::readEpoch(file.handle)))
        throw std::runtime_error("the times of " + name + " and " + events.name +
                                 " count from different dates (MJDREF, TIMEZERO)");
    std::vector<Interval> list = readIntervals(file);
    for (Interval& interval : list)
        interval = {settled(interval.start, events.own), settled(interval.stop, events.own)};
    return {std::move(list), isFirstOfSeveral(file)};
}

EventCount saveEvents(const EventFile& file, const std::vector<Interval>& good, bool isComplete,
                      const std::string& output) {
    Copy copy(file, good, output);
    copy.copyPrimary();
    const EventCount count = copy.copyEvents();
    copy.writeGoodTimes();
    for (int hdu = 2; isComplete; ++hdu)
        if (hdu != file.events && hdu != file.goodTimes && !copy.copyWhole(hdu)) break;
    copy.finish();
    return count;
}

}  // namespace plovark
