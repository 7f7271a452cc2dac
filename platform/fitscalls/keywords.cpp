#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <type_traits>

#include "arithmetic/day.h"
#include "fitscalls.h"
#include "text/text.h"

namespace fitscalls {
namespace {

/// The value as it stands in the first of several cards. CFITSIO's searches begin where the last
/// one ended, so the next one finds the same card at once.
std::string readWritten(fitsfile* file, const std::string& name, int* status) {
    char written[FLEN_VALUE] = "";
    fits_movabs_key(file, 1, status);
    if (fits_read_keyword(file, name.c_str(), written, nullptr, status) == 0)
        fits_movrel_key(file, -1, status);
    return written;
}

/// A text with all cards that continue it. CFITSIO leaves the mark of a continuation when the last
/// one holds only a piece of the comment.
std::string readLongText(fitsfile* file, const std::string& name, char* comment, int* status) {
    char *text = nullptr, last[FLEN_CARD] = "";
    int next = 0, freeing = 0;
    fits_read_key_longstr(file, name.c_str(), &text, comment, status);
    std::string whole = text && *status == 0 ? text : "";
    if (text) fits_free_memory(text, &freeing);
    if (!whole.ends_with('&')) return whole;
    fits_get_hdrpos(file, nullptr, &next, status);
    fits_read_record(file, next - 1, last, status);
    if (std::string_view(last).starts_with("CONTINUE  ''")) whole.pop_back();
    return whole;
}

int readText(fitsfile* file, const std::string& name, std::string& value) {
    int status = 0;
    // The next call would take a keyword without a value for an empty text.
    if (readWritten(file, name, &status).empty() && status == 0) return VALUE_UNDEFINED;
    value = readLongText(file, name, nullptr, &status);
    return status;
}

/// What is wrong with a number as it is written, in quotes or not. CFITSIO overruns its memory when
/// it reports a long text that is no whole number.
template <typename T>
int fault(const std::string& written) {
    if (written.empty()) return VALUE_UNDEFINED;
    if (written == "T" || written == "F") return 0;
    std::string number = written.substr(std::min(written.find_first_not_of("' +"), written.size()));
    std::ranges::replace(number, 'D', 'E');
    double value = HUGE_VAL;  // kept where it is out of range
    // Callers may have a locale with another decimal point.
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    const bool isNumber =
        error != std::errc::invalid_argument && (*end == '\0' || *end == ' ' || *end == '\'');
    if (!isNumber) return BAD_DOUBLEKEY;
    constexpr double limit = 0x1p63;
    return std::is_integral_v<T> && !(std::abs(value) < limit) ? NUM_OVERFLOW : 0;
}

template <typename T>
int readNumber(fitsfile* file, const std::string& name, T& value) {
    constexpr int type = std::is_same_v<T, int>         ? TINT
                         : std::is_same_v<T, long long> ? TLONGLONG
                         : std::is_same_v<T, float>     ? TFLOAT
                                                        : TDOUBLE;
    int status = 0;
    const std::string written = readWritten(file, name, &status);
    if (status == 0) status = fault<T>(written);
    fits_read_key(file, type, name.c_str(), &value, nullptr, &status);
    return status;
}

int readFlag(fitsfile* file, const std::string& name, bool& value) {
    int flag = 0, status = 0;
    fits_movabs_key(file, 1, &status);
    fits_read_key(file, TLOGICAL, name.c_str(), &flag, nullptr, &status);
    value = flag != 0;
    return status;
}

/// Where the times of a table begin.
struct Epoch {
    std::optional<double> date, shift;  ///< MJDREF, days; TIMEZERO, seconds
    std::string system;                 ///< TIMESYS
};

Epoch readEpoch(fitsfile* table) {
    Epoch epoch{readTimeKey(table, "MJDREF"), readTimeKey(table, "TIMEZERO"),
                readKey<std::string>(table, "TIMESYS").value_or("")};
    if (epoch.shift) *epoch.shift *= timeUnit(table);
    return epoch;
}

/// The fewest that read back as the same number.
int significantDigits(double value) {
    for (int digits = 15; digits < 17; ++digits) {
        char text[40];
        std::snprintf(text, sizeof text, "%.*g", digits, value);
        if (std::strtod(text, nullptr) == value) return digits;
    }
    return 17;
}

/// 0 where one tells nothing, or where they differ by less than a second: dates may be rounded.
double secondsBetween(const Epoch& one, const Epoch& later) {
    const auto tellsNeither = [](const Epoch& epoch) { return !epoch.date && !epoch.shift; };
    if (tellsNeither(one) || tellsNeither(later)) return 0;
    const double days = one.date && later.date ? *later.date - *one.date : 0;
    const double seconds = days * day::seconds + later.shift.value_or(0) - one.shift.value_or(0);
    return std::abs(seconds) <= 1 ? 0 : seconds;
}

/// UTC has leap seconds. The other systems differ by what is constant, and are mixed up in files
/// that are sound otherwise.
bool haveSameSeconds(const std::string& one, const std::string& other) {
    return one.empty() || other.empty() ||
           text::isEqualNoCase(one, "UTC") == text::isEqualNoCase(other, "UTC");
}

}  // namespace

template <typename T>
std::optional<T> readKey(fitsfile* file, const std::string& name, int* reason) {
    const Quiet quiet;
    T value{};
    int failed = 0;
    if constexpr (std::is_same_v<T, std::string>)
        failed = readText(file, name, value);
    else if constexpr (std::is_same_v<T, bool>)
        failed = readFlag(file, name, value);
    else
        failed = readNumber(file, name, value);
    if (reason) *reason = failed;
    return failed ? std::nullopt : std::optional(value);
}

template std::optional<std::string> readKey(fitsfile*, const std::string&, int*);
template std::optional<bool> readKey(fitsfile*, const std::string&, int*);
template std::optional<int> readKey(fitsfile*, const std::string&, int*);
template std::optional<long long> readKey(fitsfile*, const std::string&, int*);
template std::optional<float> readKey(fitsfile*, const std::string&, int*);
template std::optional<double> readKey(fitsfile*, const std::string&, int*);

std::optional<double> readSplitKey(fitsfile* file, const std::string& name, int* reason) {
    int failed = 0;
    const auto whole = readKey<double>(file, name, &failed);
    if (reason) *reason = failed;
    if (failed != KEY_NO_EXIST) return whole;
    // The letter behind a name of eight characters, the longest, takes the place of its last.
    const std::string stem = name.substr(0, 7);
    int noDays = 0, noFraction = 0;
    const auto days = readKey<double>(file, stem + "I", &noDays);
    const auto fraction = readKey<double>(file, stem + "F", &noFraction);
    const bool isThere = days || fraction;
    for (const int part : {noDays, noFraction})
        if (part != 0 && (part != KEY_NO_EXIST || !isThere)) {
            if (reason) *reason = part;
            return std::nullopt;
        }
    if (reason) *reason = 0;
    return days.value_or(0) + fraction.value_or(0);
}

std::optional<double> readTimeKey(fitsfile* file, const std::string& name) {
    const std::string stem = name.substr(0, 7);  // as in readSplitKey
    const auto whole = readKey<double>(file, stem + "I"),
               fraction = readKey<double>(file, stem + "F");
    return whole && fraction ? *whole + *fraction : readSplitKey(file, name);
}

bool haveSameEpoch(fitsfile* table, fitsfile* other) {
    const Epoch one = readEpoch(table), two = readEpoch(other);
    return haveSameSeconds(one.system, two.system) && secondsBetween(two, one) == 0;
}

double secondsBetweenEpochs(fitsfile* table, fitsfile* later) {
    return secondsBetween(readEpoch(table), readEpoch(later));
}

int copyKey(fitsfile* from, const std::string& name, fitsfile* to, const std::string& newName,
            int* status) {
    char card[FLEN_CARD] = "", value[FLEN_VALUE] = "", comment[FLEN_COMMENT] = "";
    if (readWritten(from, name, status).ends_with("&'")) {
        const std::string text = readLongText(from, name, comment, status);
        return fits_update_key_longstr(to, newName.c_str(), text.c_str(), comment, status);
    }
    if (text::isEqualNoCase(name, newName)) {
        fits_read_card(from, name.c_str(), card, status);
    } else {
        fits_read_keyword(from, name.c_str(), value, comment, status);
        fits_make_key(newName.c_str(), value, comment, card, status);
    }
    return fits_update_card(to, newName.c_str(), card, status);
}

int copyTimeKeywords(fitsfile* from, fitsfile* to, int* status) {
    const Quiet quiet;
    for (const char* name : {"TIMESYS", "MJDREF", "MJDREFI", "MJDREFF", "TIMEZERO", "TIMEZERI",
                             "TIMEZERF", "TIMEUNIT", "TIMEREF", "TASSIGN"})
        if (copyKey(from, name, to, name, status) == KEY_NO_EXIST) *status = 0;
    return *status;
}

int updateKey(fitsfile* file, const std::string& name, double value, const char* comment,
              int* status) {
    return fits_update_key_dbl(file, name.c_str(), value, -significantDigits(value), comment,
                               status);
}

int addEquinox(fitsfile* file, int* status) {
    for (const char* name : {"EQUINOX", "RADESYS", "RADECSYS"})
        if (readKey<std::string>(file, name)) return *status;
    return fits_update_key_fixdbl(file, "EQUINOX", 2000, 1, "Equinox of the sky coordinates",
                                  status);
}

double timeUnit(fitsfile* file) {
    return unitFactor(readKey<std::string>(file, "TIMEUNIT").value_or(""), "s").value_or(1);
}

std::optional<intervals::Interval> readSpan(fitsfile* file) {
    const auto start = readTimeKey(file, "TSTART"), stop = readTimeKey(file, "TSTOP");
    if (!start || !stop) return std::nullopt;
    const double unit = timeUnit(file);
    return intervals::Interval{*start * unit, *stop * unit};
}

int updateSpan(fitsfile* file, const intervals::Interval& span, int* status) {
    const double unit = timeUnit(file);
    for (const char* part : {"TSTARTI", "TSTARTF", "TSTOPI", "TSTOPF"})
        if (readKey<std::string>(file, part)) fits_delete_key(file, part, status);
    updateKey(file, "TSTART", span.start / unit, "Start time", status);
    return updateKey(file, "TSTOP", span.stop / unit, "Stop time", status);
}

int updateTotals(fitsfile* file, double goodTime, const LiveTime& liveTime, int* status) {
    constexpr double rounding = 1e-12;  // what differs by less keeps its digits
    const auto update = [&](const char* name, double value) {
        const auto old = readKey<double>(file, name);
        if (old && std::abs(value - *old) > rounding * std::abs(*old))
            updateKey(file, name, value, nullptr, status);
    };
    for (const char* name : {"LIVETIME", "EXPOSURE"}) update(name, liveTime(name));
    if (goodTime > 0) update("DEADC", liveTime("DEADC") / goodTime);
    update("ONTIME", goodTime);  // the last, as the others may be read as shares of the old one
    const auto start = readTimeKey(file, "TSTART"), stop = readTimeKey(file, "TSTOP");
    if (start && stop) update("TELAPSE", *stop - *start);
    return *status;
}

std::optional<double> readLiveShare(fitsfile* file, const std::string& name, double goodTime) {
    const double onTime = readKey<double>(file, "ONTIME").value_or(goodTime);
    for (const std::string& key :
         {name, std::string("LIVETIME"), std::string("EXPOSURE"), std::string("DEADC")}) {
        const auto value = readKey<double>(file, key);
        const double whole = key == "DEADC" ? 1 : onTime;
        if (value && whole > 0) return *value / whole;
    }
    return std::nullopt;
}

}  // namespace fitscalls
