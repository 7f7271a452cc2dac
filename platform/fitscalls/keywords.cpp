#include <cmath>
#include <type_traits>

#include "fitscalls.h"

namespace fitscalls {
namespace {

constexpr double secondsPerDay = 86400;

int readText(fitsfile* file, const std::string& name, std::string& value) {
    char *text = nullptr, written[FLEN_VALUE] = "";
    int status = 0, freeing = 0;
    fits_read_keyword(file, name.c_str(), written, nullptr, &status);
    // The next call would take a keyword without a value for an empty text.
    if (status == 0 && *written == '\0') return VALUE_UNDEFINED;
    fits_read_key_longstr(file, name.c_str(), &text, nullptr, &status);
    if (status == 0) value = text;
    if (text) fits_free_memory(text, &freeing);
    return status;
}

template <typename T>
int readNumber(fitsfile* file, const std::string& name, T& value) {
    constexpr int type = std::is_same_v<T, int>         ? TINT
                         : std::is_same_v<T, long long> ? TLONGLONG
                         : std::is_same_v<T, float>     ? TFLOAT
                                                        : TDOUBLE;
    int status = 0;
    fits_read_key(file, type, name.c_str(), &value, nullptr, &status);
    return status;
}

int readFlag(fitsfile* file, const std::string& name, bool& value) {
    int flag = 0, status = 0;
    fits_read_key(file, TLOGICAL, name.c_str(), &flag, nullptr, &status);
    value = flag != 0;
    return status;
}

/// Where the times of a table begin.
struct Epoch {
    std::optional<double> date, shift;  ///< MJDREF, days; TIMEZERO, seconds
};

/// The two parts are exact, while MJDREF beside them may be rounded to whole days.
std::optional<double> readDate(fitsfile* table) {
    const auto days = readKey<double>(table, "MJDREFI");
    const auto fraction = readKey<double>(table, "MJDREFF");
    return days && fraction ? *days + *fraction : readSplitKey(table, "MJDREF");
}

Epoch readEpoch(fitsfile* table) {
    Epoch epoch{readDate(table), readSplitKey(table, "TIMEZERO")};
    if (epoch.shift && readKey<std::string>(table, "TIMEUNIT").value_or("").starts_with('d'))
        *epoch.shift *= secondsPerDay;
    return epoch;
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

bool haveSameEpoch(fitsfile* table, fitsfile* other) {
    const Epoch one = readEpoch(table), two = readEpoch(other);
    const auto tellsNeither = [](const Epoch& epoch) { return !epoch.date && !epoch.shift; };
    if (tellsNeither(one) || tellsNeither(two)) return true;
    const double days = one.date && two.date ? *one.date - *two.date : 0;
    // Dates may be rounded, by less than a second.
    return std::abs(days * secondsPerDay + one.shift.value_or(0) - two.shift.value_or(0)) <= 1;
}

int copyTimeKeywords(fitsfile* from, fitsfile* to, int* status) {
    for (const char* name : {"TIMESYS", "MJDREF", "MJDREFI", "MJDREFF", "TIMEZERO", "TIMEZERI",
                             "TIMEZERF", "TIMEUNIT", "TIMEREF", "TASSIGN"}) {
        char card[FLEN_CARD] = "";
        int missing = 0;
        const Quiet quiet;
        if (fits_read_card(from, name, card, &missing) == 0)
            fits_update_card(to, name, card, status);
    }
    return *status;
}

}  // namespace fitscalls
