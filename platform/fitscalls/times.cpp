/*
 * Reads and writes the time side of FITS tables: reference dates, spans, live time totals and good
 * time intervals. Values leave in seconds and are turned back into the unit of the header or
 * column when written. Tables of good times are found by ranking names, then by class, then by
 * columns. Functions with a status follow cfitsio's custom, where a code from an earlier call is
 * kept and returned, while a missing keyword mostly yields an empty optional or a default.
 */
#include "times.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "arithmetic/day.h"
#include "cfitsiostate/cfitsiostate.h"
#include "details.h"
#include "libvuq_2.9/parameters.h"
#include "text/formatted.h"
#include "text/text.h"
#include "unittexts.h"

namespace fitscalls {
namespace {

/// UTC has leap seconds. The other systems differ by what is constant, and are mixed up in files
/// that are sound otherwise.
bool haveSameSeconds(const std::string& one, const std::string& other) {
    // An empty system agrees with any. TT and TDB agree as neither is UTC, while UTC agrees only
    // with itself.
    return one.empty() || other.empty() ||
           text::isEqualNoCase(one, "UTC") == text::isEqualNoCase(other, "UTC");
}

bool isOfClass(fitsfile* file, const char* name) {
    return text::isEqualNoCase(readKey<std::string>(file, "HDUCLAS1").value_or(""), name);
}

/// The names of good times, the best first. Times after screening are in GTI or STDGTI, and those
/// before it in ALLGTI.
constexpr std::string_view goodTimes[] = {"GTI", "STDGTI", "ALLGTI"};
/// Each name has a rank of its own, and the next one with digits behind it.
constexpr int beforeScreening = 2 * 2, noRank = 2 * std::size(goodTimes);

/// The less, the better. Digits, such as a chip's in GTI0, tell that the table isn't for all
/// events.
int rankOf(std::string_view name) {
    name = text::trimmed(name);
    // For GTI0 the stem is GTI. A name of digits alone, or an empty one, has an empty stem, since
    // npos + 1 wraps to 0.
    const std::string_view stem = name.substr(0, name.find_last_not_of("0123456789") + 1);
    const auto* const found = std::ranges::find_if(
        goodTimes, [&](std::string_view each) { return text::isEqualNoCase(each, stem); });
    // GTI gives 0, GTI0 1, STDGTI 2 and ALLGTI 4. What isn't found gives 6, or 7 with digits.
    return 2 * static_cast<int>(found - std::begin(goodTimes)) + (stem.size() < name.size());
}

int rankOf(fitsfile* file, std::initializer_list<const char*> keys) {
    // Starting here caps the result, so the 7 of an unknown name with digits is no worse than 6.
    int rank = noRank;
    for (const char* key : keys)
        rank = std::min(rank, rankOf(readKey<std::string>(file, key).value_or("")));
    return rank;
}

int rankByName(fitsfile* file) { return rankOf(file, {"EXTNAME", "HDUNAME"}); }
int rankByClass(fitsfile* file) { return rankOf(file, {"HDUCLAS1"}); }

bool holdsEvents(fitsfile* file) {
    return std::ranges::any_of(std::array{"EVENTS", "EVENT"}, [&](const char* name) {
        return isCalled(file, name) || isOfClass(file, name);
    });
}

/// The best of the tables that are offered; of equal ones the first.
struct Choice {
    int rank = noRank, hdu = 0;

    void offer(int otherRank, int otherHdu) {
        // Being strict keeps the first of equals, and it never takes a table of noRank, so hdu
        // stays 0 until something matches.
        if (otherRank < rank) *this = {otherRank, otherHdu};
    }
};

/// Puts an empty column of doubles in place of one of another type, for times: in single precision
/// those of 1e8 s lose seconds, and in whole numbers their fractions.
void holdDoubles(fitsfile* table, int column, int* status) {
    int kind = 0, type = 0;
    long count = 0;
    fits_get_hdu_type(table, &kind, status);
    fits_get_coltype(table, column, &type, &count, nullptr, status);
    const bool isText = kind == ASCII_TBL;
    // A column of several doubles per row is replaced too, as a row has one start and one stop.
    if (*status || (type == TDOUBLE && count == 1 && !isText)) return;
    const std::string number = std::to_string(column);
    // Name and unit are read before the column is deleted, as its keywords go with it.
    std::string name = readKey<std::string>(table, "TTYPE" + number).value_or(""),
                format = isText ? "D25.17" : "1D";
    const auto unit = readKey<std::string>(table, "TUNIT" + number);
    fits_delete_col(table, column, status);
    fits_insert_col(table, column, name.data(), format.data(), status);
    if (unit) fits_update_key_str(table, ("TUNIT" + number).c_str(), unit->c_str(), "", status);
}

}  // namespace

// Takes the sum of a whole and a fractional keyword first, as the single one beside them may be
// rounded.
std::optional<double> readTimeKey(fitsfile* file, const std::string& name) {
    // Keyword names have at most eight characters, so TIMEZERO becomes TIMEZERI and TIMEZERF,
    // while MJDREF just gets a letter more.
    const std::string stem = name.substr(0, 7);  // as in readSplitKey
    const auto whole = readKey<double>(file, stem + "I"),
               fraction = readKey<double>(file, stem + "F");
    return whole && fraction ? *whole + *fraction : readSplitKey(file, name);
}

Epoch readEpoch(fitsfile* table) {
    Epoch epoch{readTimeKey(table, "MJDREF"), readTimeKey(table, "TIMEZERO"),
                readKey<std::string>(table, "TIMESYS").value_or("")};
    // The date is in days, but the shift is in the header's unit: a TIMEZERO of 1 with TIMEUNIT d
    // becomes 86400.
    if (epoch.shift) *epoch.shift *= timeUnit(table);
    return epoch;
}

// Positive if the second epoch begins after the first. Without a date on both sides the answer is
// 0, so unknown epochs count as equal.
double secondsBetween(const Epoch& one, const Epoch& later) {
    if (!one.tellsDate() || !later.tellsDate()) return 0;
    const double days = one.date && later.date ? *later.date - *one.date : 0;
    // For 56658.5 against 56657.5 with a shift of 86400 s this is -86400 + 86400 = 0.
    const double seconds = days * day::seconds + later.shift.value_or(0) - one.shift.value_or(0);
    // Differences of up to a second count as none.
    return std::abs(seconds) <= 1 ? 0 : seconds;
}

bool isSameEpoch(const Epoch& one, const Epoch& other) {
    return haveSameSeconds(one.system, other.system) && secondsBetween(one, other) == 0;
}

int copyTimeKeywords(fitsfile* from, fitsfile* to, int* status) {
    const Quiet quiet;
    // A keyword that the source lacks is no error: its code is cleared, so the others are still
    // copied. Other errors stay.
    for (const char* name : {"TIMESYS", "MJDREF", "MJDREFI", "MJDREFF", "TIMEZERO", "TIMEZERI",
                             "TIMEZERF", "TIMEUNIT", "TIMEREF", "TASSIGN"})
        if (copyKey(from, name, to, name, status) == KEY_NO_EXIST) *status = 0;
    return *status;
}

// Without TIMEUNIT, or with one that can't be turned into seconds, the header's numbers are taken
// as seconds.
double timeUnit(fitsfile* file) {
    return unitFactor(readKey<std::string>(file, "TIMEUNIT").value_or(""), "s").value_or(1);
}

// Needs both ends, as one alone gives no interval.
std::optional<intervals::Interval> readSpan(fitsfile* file) {
    const auto start = readTimeKey(file, "TSTART"), stop = readTimeKey(file, "TSTOP");
    if (!start || !stop) return std::nullopt;
    const double unit = timeUnit(file);
    return intervals::Interval{*start * unit, *stop * unit};
}

int updateSpan(fitsfile* file, const intervals::Interval& span, int* status) {
    const double unit = timeUnit(file);
    // Halves that stayed would win over the new TSTART and TSTOP in readTimeKey. Each is looked up
    // first, as deleting a missing key would set the status.
    for (const char* part : {"TSTARTI", "TSTARTF", "TSTOPI", "TSTOPF"})
        if (readKey<std::string>(file, part)) fits_delete_key(file, part, status);
    updateKey(file, "TSTART", span.start / unit, "Start time", status);
    return updateKey(file, "TSTOP", span.stop / unit, "Stop time", status);
}

int updateTotals(fitsfile* file, double goodTime, const LiveTime& liveTime, int* status) {
    constexpr double rounding = 1e-12;  // what differs by less keeps its digits
    // Only keywords that are there already are changed. With an old value of 0 anything else is
    // written, as the tolerance is then 0 too.
    const auto update = [&](const char* name, double value) {
        const auto old = readKey<double>(file, name);
        if (old && std::abs(value - *old) > rounding * std::abs(*old))
            updateKey(file, name, value, nullptr, status);
    };
    for (const char* name : {"LIVETIME", "EXPOSURE"}) update(name, liveTime(name));
    // DEADC is a share of the good time, so it is divided, which needs a good time above 0.
    if (goodTime > 0) update("DEADC", liveTime("DEADC") / goodTime);
    update("ONTIME", goodTime);  // the last, as the others may be read as shares of the old one
    const auto start = readTimeKey(file, "TSTART"), stop = readTimeKey(file, "TSTOP");
    // Not converted, so it stays in the unit of TSTART and TSTOP.
    if (start && stop) update("TELAPSE", *stop - *start);
    return *status;
}

// The first usable keyword wins, the asked one before the general ones. An ONTIME of 1000 and a
// LIVETIME of 900 give 0.9, while DEADC is a share already and is divided by 1.
std::optional<double> readLiveShare(fitsfile* file, const std::string& name, double goodTime) {
    const double onTime = readKey<double>(file, "ONTIME").value_or(goodTime);
    for (const std::string& key :
         {name, std::string("LIVETIME"), std::string("EXPOSURE"), std::string("DEADC")}) {
        const auto value = readKey<double>(file, key);
        const double whole = key == "DEADC" ? 1 : onTime;
        // With no time above 0 the totals are passed over, but DEADC can still answer.
        if (value && whole > 0) return *value / whole;
    }
    return std::nullopt;
}

// Leaves the file at the best table of good times, or where it was, with an error, if there is
// none.
int moveToGoodTimes(fitsfile* file, int* status) {
    if (*status) return *status;
    const int start = currentHdu(file);
    Choice named, ofClass;
    int withTimes = 0;
    bool hasEvents = false;
    // HDU 1 can't be a table. The search ends early only at rank 0, as nothing can beat a plain
    // GTI.
    for (int hdu = 2; named.rank > 0 && moveTo(file, hdu, status); ++hdu) {
        if (!isTable(file)) continue;
        named.offer(rankByName(file), hdu);
        ofClass.offer(rankByClass(file), hdu);
        // Remembers the first such table only.
        if (!withTimes && findColumn(file, "START") && findColumn(file, "STOP")) withTimes = hdu;
        hasEvents |= holdsEvents(file);
    }
    // What can't be read lies behind it, and may be the table that has the best name. Times before
    // screening don't stand for those.
    if (*status && named.rank < beforeScreening) {
        // The messages of the failed move would otherwise stay on cfitsio's stack beside a status
        // of 0.
        fits_clear_errmark();
        *status = 0;
    }
    // START and STOP alone are trusted only in a file without events, where such a table could be
    // something else, such as bursts.
    const int other = ofClass.hdu ? ofClass.hdu : hasEvents ? 0 : withTimes;
    // After an error that still stands nothing counts as found, not even ALLGTI.
    const int found = *status ? 0 : named.hdu ? named.hdu : other;
    int ignored = 0;
    // Has its own status, because cfitsio does nothing when given one that is already set, and the
    // file must be moved in any case.
    fits_movabs_hdu(file, found ? found : start, nullptr, &ignored);
    // An earlier error is kept, and BAD_HDU_NUM is set only where the search went well and found
    // nothing.
    return *status = *status || found ? *status : BAD_HDU_NUM;
}

// Searches only from the primary HDU. Any other means that the caller has chosen a table.
int selectGoodTimes(fitsfile* file, int* status) {
    return *status || currentHdu(file) != 1 ? *status : moveToGoodTimes(file, status);
}

bool isGoodTimes(fitsfile* file) { return rankByName(file) < noRank || rankByClass(file) < noRank; }

void warnOfBrokenRows(fitsfile* table, const std::vector<intervals::Interval>& list) {
    const auto isBroken = [](const intervals::Interval& each) {
        // Comparisons with NaN are false, so the negation also catches a row with one end missing.
        // Two missing ends are an empty row and pass, as do equal ends.
        return !(each.start <= each.stop) && !(std::isnan(each.start) && std::isnan(each.stop));
    };
    const auto first = std::ranges::find_if(list, isBroken);
    if (first == list.end()) return;
    // Nothing before the first is broken, so counting can start there.
    const auto count = std::count_if(first, list.end(), isBroken);
    vuq::warnOnce(text::formatted("%s: row %td is no good time, with START %.15g and STOP %.15g",
                                  cfitsiostate::fileName(table), first - list.begin() + 1,
                                  first->start, first->stop) +
                  (count > 1 ? text::formatted(" (the first of %td such rows)", count) : ""));
}

// Rows keep their place and number, broken ones too: these are reported, not dropped. A packed
// table throws, as its columns aren't the real ones.
std::vector<intervals::Interval> readIntervals(fitsfile* table, int* status) {
    if (*status) return {};
    requireUnpacked(table);
    // Nulls become NaN, which outlasts the multiplication below.
    const auto starts = readColumn<double>(table, "START", NAN, status),
               stops = readColumn<double>(table, "STOP", NAN, status);
    if (*status) return {};
    const double start = columnFactor(table, "START", "s"), stop = columnFactor(table, "STOP", "s");
    std::vector<intervals::Interval> list(starts.size());
    for (std::size_t i = 0; i < list.size(); ++i) list[i] = {starts[i] * start, stops[i] * stop};
    warnOfBrokenRows(table, list);
    return list;
}

// Replaces the rows of a table and leaves it with just START and STOP. The old rows go first, as
// holdDoubles swaps columns without carrying over their values.
int writeIntervals(fitsfile* table, const std::vector<intervals::Interval>& list, int* status) {
    fits_delete_rows(table, 1, countRows(table, status), status);
    int column = 0;
    fits_get_num_cols(table, &column, status);
    // Runs backwards, so that a deletion doesn't renumber the columns still to be visited. START
    // and STOP do move, and are looked up anew each time.
    for (; column > 0; --column)
        if (column != findColumn(table, "START") && column != findColumn(table, "STOP"))
            fits_delete_col(table, column, status);
    for (const char* name : {"START", "STOP"}) holdDoubles(table, findColumn(table, name), status);
    const long long rows = std::ssize(list);
    // Rows are added once the columns have their final types, and before the values are written
    // into them.
    fits_insert_rows(table, 0, rows, status);
    const auto write = [&](const char* name, double intervals::Interval::* end) {
        // A unit that can't be read is an input's, which has had its warning.
        const double unit = unitFactor(columnUnit(table, name, "s"), "s").value_or(1);
        std::vector<double> times;
        // The reverse of reading: 2 s in a column of ms are stored as 2 / 0.001 = 2000.
        for (const intervals::Interval& interval : list) times.push_back(interval.*end / unit);
        fits_write_col(table, TDOUBLE, findColumn(table, name), 1, 1, rows, times.data(), status);
    };
    write("START", &intervals::Interval::start);
    write("STOP", &intervals::Interval::stop);
    return *status;
}

}  // namespace fitscalls
