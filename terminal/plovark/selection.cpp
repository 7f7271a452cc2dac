#include "selection.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <numeric>
#include <optional>
#include <utility>

#include "cfitsiostate/cfitsiostate.h"
#include "fits.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"

using fitscalls::readKey;

namespace plovark {
namespace {

void open(Fits& file) {
    zwutils::openInput(file.name(), &file.handle, &file.status);
    file.check("open");
}

bool hasColumns(fitsfile* file, const char* one, const char* other) {
    return fitscalls::findColumn(file, one) && fitscalls::findColumn(file, other);
}

/// The first binary table that has both columns; 0 when there is none.
int findTable(Fits& file, const char* first, const char* second) {
    int count = 0, type = 0;
    fits_get_num_hdus(file.handle, &count, &file.status);
    for (int hdu = 2; hdu <= count; ++hdu) {
        fits_movabs_hdu(file.handle, hdu, &type, &file.status);
        file.check("read");
        if (type == BINARY_TBL && hasColumns(file.handle, first, second)) return hdu;
    }
    return 0;
}

/// Goes to the extension that the file's name chose, as in "times.fits[NIGHT]", or else to the
/// first with good times. False when that has none.
bool goToGoodTimes(Fits& file) {
    int chosen = 0;
    fits_get_hdu_num(file.handle, &chosen);
    if (chosen == 1) return findTable(file, "START", "STOP");
    return hasColumns(file.handle, "START", "STOP");
}

int findEventTable(Fits& file) {
    const fitscalls::Quiet quiet;
    int status = 0, hdu = 0;
    fits_movnam_hdu(file.handle, BINARY_TBL, const_cast<char*>("EVENTS"), 0, &status);
    fits_get_hdu_num(file.handle, &hdu);
    if (status || !fitscalls::findColumn(file.handle, "TIME"))
        throw std::runtime_error(file.name() + " has no table EVENTS with a column TIME");
    fitscalls::countRows(file.handle, &file.status);
    file.check("read the events of");
    return hdu;
}

constexpr double none = std::numeric_limits<double>::quiet_NaN();

std::vector<double> readColumn(Fits& file, const char* name) {
    std::vector<double> values = fitscalls::readColumn(file.handle, name, none, &file.status);
    file.check(std::string("read the column ") + name + " of");
    return values;
}

/// Of the current table.
std::vector<Interval> readIntervals(Fits& file) {
    const std::vector<double> starts = readColumn(file, "START"), stops = readColumn(file, "STOP");
    std::vector<Interval> result;
    for (std::size_t i = 0; i < starts.size(); ++i) result.push_back({starts[i], stops[i]});
    return intervals::merged(std::move(result));
}

Interval wholeTime(Fits& file) {
    const auto start = readKey<double>(file.handle, "TSTART"),
               stop = readKey<double>(file.handle, "TSTOP");
    if (!start || !stop)
        throw std::runtime_error(file.name() + " has neither good times nor TSTART and TSTOP");
    return {*start, *stop};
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
    explicit Inside(const std::vector<Interval>& merged) : intervals_(merged) {}

    bool operator()(double time) {
        if (current_ < intervals_.size() && intervals::covers(intervals_[current_], time))
            return true;
        const auto behind = std::ranges::upper_bound(intervals_, time, {}, &Interval::start);
        if (behind == intervals_.begin()) return false;
        current_ = behind - intervals_.begin() - 1;
        return intervals::covers(intervals_[current_], time);
    }

private:
    const std::vector<Interval>& intervals_;
    std::size_t current_ = 0;
};

class Copy {
public:
    Copy(const EventFile& file, const std::vector<Interval>& good, const std::string& path,
         const std::string& name)
        : file_(file), good_(good), in_(file.name), out_(name) {
        open(in_);
        fitscalls::createNamed(path, &out_.handle, &out_.status);
        out_.check("create");
    }

    void copyWhole(int hdu) {
        moveTo(hdu);
        fits_copy_hdu(in_.handle, out_.handle, 0, &out_.status);
        out_.check("write");
    }

    EventCount copyEvents() {
        moveTo(file_.events);
        EventCount count{0, fitscalls::countRows(in_.handle, &in_.status)};
        const bool hasHeap = readKey<double>(in_.handle, "PCOUNT").value_or(0) > 0;
        count.kept = hasHeap ? copyWithHeap(count.all) : copyRows(count.all);
        finishTable();
        return count;
    }

    void writeGoodTimes() {
        if (file_.goodTimes) {
            moveTo(file_.goodTimes);
            startEmptyTable();
        } else {
            createGoodTimes();
        }
        std::vector<double> starts, stops;
        for (const Interval& interval : good_) {
            starts.push_back(interval.start);
            stops.push_back(interval.stop);
        }
        writeColumn("START", starts);
        writeColumn("STOP", stops);
        finishTable();
    }

    void close() {
        zwutils::closeWritten(std::exchange(out_.handle, nullptr), &out_.status);
        out_.check("write");
    }

    int countHdus() {
        int count = 0;
        fits_get_num_hdus(in_.handle, &count, &in_.status);
        return count;
    }

private:
    void moveTo(int hdu) {
        fits_movabs_hdu(in_.handle, hdu, nullptr, &in_.status);
        if (in_.status == 0 && !fitscalls::isComplete(in_.handle)) in_.status = END_OF_FILE;
        in_.check("read");
    }

    /// With the header of the current input table.
    void startEmptyTable() {
        fits_copy_header(in_.handle, out_.handle, &out_.status);
        fits_modify_key_lng(out_.handle, "NAXIS2", 0, nullptr, &out_.status);
        fits_set_hdustruc(out_.handle, &out_.status);
        out_.check("write");
    }

    long long copyRows(long long rows) {
        startEmptyTable();
        long width = 0;
        fits_read_key_lng(in_.handle, "NAXIS1", &width, nullptr, &in_.status);
        const long long blockRows = std::max(1LL, (1LL << 20) / std::max(width, 1L));
        std::vector<unsigned char> bytes(blockRows * width);
        Inside isInside(good_);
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
                fits_write_tblbytes(out_.handle, kept + 1, 1, fitting * width, bytes.data(),
                                    &out_.status);
            out_.check("write the events of");
            kept += fitting;
        }
        return kept;
    }

    /// Cells of variable length lie behind the rows, which CFITSIO keeps together.
    long long copyWithHeap(long long rows) {
        fits_copy_hdu(in_.handle, out_.handle, 0, &out_.status);
        const std::vector<double> times = readColumn(in_, "TIME");
        Inside isInside(good_);
        std::vector<LONGLONG> left;
        for (long long row = 0; row < rows; ++row)
            if (!isInside(times[row])) left.push_back(row + 1);
        const long long count = static_cast<long long>(left.size());
        if (count) fits_delete_rowlistll(out_.handle, left.data(), count, &out_.status);
        out_.check("write the events of");
        return rows - count;
    }

    void createGoodTimes() {
        const char *names[] = {"START", "STOP"}, *formats[] = {"1D", "1D"}, *units[] = {"s", "s"};
        fits_create_tbl(out_.handle, BINARY_TBL, 0, 2, const_cast<char**>(names),
                        const_cast<char**>(formats), const_cast<char**>(units), "GTI",
                        &out_.status);
        moveTo(file_.events);
        for (const char* key : {"TELESCOP", "INSTRUME"})
            if (const auto value = readKey<std::string>(in_.handle, key))
                fits_write_key_longstr(out_.handle, key, value->c_str(), nullptr, &out_.status);
        fitscalls::copyTimeKeywords(in_.handle, out_.handle, &out_.status);
    }

    void writeColumn(const char* name, std::vector<double>& values) {
        int column = 0;
        fits_get_colnum(out_.handle, CASEINSEN, const_cast<char*>(name), &column, &out_.status);
        if (!values.empty())
            fits_write_col(out_.handle, TDOUBLE, column, 1, 1,
                           static_cast<long long>(values.size()), values.data(), &out_.status);
        out_.check("write the good times of");
    }

    /// Makes the header true again.
    void finishTable() {
        const auto total = [](const std::vector<Interval>& list) {
            return std::accumulate(
                list.begin(), list.end(), 0.0,
                [](double sum, const Interval& i) { return sum + (i.stop - i.start); });
        };
        const double duration = total(good_);
        const double old = readKey<double>(out_.handle, "ONTIME").value_or(total(file_.own));
        for (const char* key : {"ONTIME", "LIVETIME", "EXPOSURE"})
            if (const std::optional<double> value = readKey<double>(out_.handle, key);
                value && old > 0)
                fits_modify_key_dbl(out_.handle, key, *value * (duration / old), -15, nullptr,
                                    &out_.status);
        if (readKey<std::string>(out_.handle, "DATASUM"))
            fits_write_chksum(out_.handle, &out_.status);
        out_.check("write");
    }

    const EventFile& file_;
    const std::vector<Interval>& good_;
    Fits in_, out_;
};

}  // namespace

EventFile findEvents(const std::string& name) {
    Fits file(name);
    open(file);
    EventFile found;
    found.name = name;
    found.events = findEventTable(file);
    const Interval* whole = nullptr;
    Interval span;
    if (!(found.goodTimes = findTable(file, "START", "STOP"))) {
        fits_movabs_hdu(file.handle, found.events, nullptr, &file.status);
        span = wholeTime(file);
        whole = &span;
    }
    found.own = whole ? std::vector{span} : readIntervals(file);
    return found;
}

std::vector<Interval> readGoodTimes(const std::string& name, const EventFile& events) {
    Fits file(name), reference(events.name);
    open(file);
    open(reference);
    if (!goToGoodTimes(file))
        throw std::runtime_error(name + " has no table with the columns START and STOP");
    fits_movabs_hdu(reference.handle, events.events, nullptr, &reference.status);
    reference.check("read");
    if (!fitscalls::haveSameEpoch(reference.handle, file.handle))
        throw std::runtime_error("the times of " + name + " and " + events.name +
                                 " count from different dates (MJDREF, TIMEZERO)");
    return readIntervals(file);
}

EventCount saveEvents(const EventFile& file, const std::vector<Interval>& good, bool isComplete,
                      const std::string& output) {
    if (zwutils::namesFile(file.name, output.substr(output.starts_with('!'))))
        throw std::runtime_error("output file " + output + " is also an input");
    zwutils::OutputDraft draft(output);
    Copy copy(file, good, draft.path(), draft.name());
    copy.copyWhole(1);
    const EventCount count = copy.copyEvents();
    copy.writeGoodTimes();
    for (int hdu = 2; isComplete && hdu <= copy.countHdus(); ++hdu)
        if (hdu != file.events && hdu != file.goodTimes) copy.copyWhole(hdu);
    copy.close();
    draft.finish();
    return count;
}

}  // namespace plovark
