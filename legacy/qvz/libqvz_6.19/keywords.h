/// Keywords and columns of the current HDU.
#pragma once

#include <fitsio.h>

#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/zwutils.h"

namespace qvz {

/// Makes a call whose failure is no error to report.
template <typename Call>
int quietly(Call call) {
    const fitscalls::Quiet quiet;
    int status = 0;
    call(&status);
    return status;
}

/// A text, a number or a flag. Nothing when it can't be read; then status tells why.
template <typename Value>
std::optional<Value> readKey(fitsfile* file, const std::string& name, int* status = nullptr) {
    int failed = 0;
    Value found{};
    if constexpr (std::is_same_v<Value, std::string>) {
        char text[FLEN_VALUE] = "";
        failed = quietly([&](int* s) { fits_read_key_str(file, name.c_str(), text, nullptr, s); });
        found = text;
    } else {
        constexpr int type = std::is_same_v<Value, bool>    ? TLOGICAL
                             : std::is_same_v<Value, int>   ? TINT
                             : std::is_same_v<Value, float> ? TFLOAT
                                                            : TDOUBLE;
        std::conditional_t<std::is_same_v<Value, bool>, int, Value> value{};
        failed =
            quietly([&](int* s) { fits_read_key(file, type, name.c_str(), &value, nullptr, s); });
        found = static_cast<Value>(value);
    }
    if (status) *status = failed;
    return failed == 0 ? std::optional(found) : std::nullopt;
}

/// One that may be split, such as TSTART in TSTARTI and TSTARTF.
inline std::optional<double> readTime(fitsfile* file, const std::string& name) {
    double value = 0;
    const int failed = quietly([&](int* s) { value = ZWget_frac_time(file, name.c_str(), s); });
    return failed == 0 ? std::optional(value) : std::nullopt;
}

/// Throws cfaces::Failure when it can't be read.
template <typename Value>
Value requireKey(fitsfile* file, const std::string& name) {
    int status = 0;
    const auto value = readKey<Value>(file, name, &status);
    if (!value) throw cfaces::Failure(status, "error getting " + name + " value");
    return *value;
}

/// The sum of the two parts, or else the whole one.
inline double requireTime(fitsfile* file, const std::string& name) {
    const std::string stem = name.substr(0, 7);
    int status = 0;
    if (const auto whole = readKey<double>(file, stem + "I", &status))
        return *whole + requireKey<double>(file, stem + "F");
    if (status != KEY_NO_EXIST) throw cfaces::Failure(status, "error getting " + stem + "I value");
    return requireKey<double>(file, name);
}

/// The reference date may be missing, and is 0 then.
inline double requireReference(fitsfile* file) {
    const bool isThere = readKey<double>(file, "MJDREFI") || readKey<double>(file, "MJDREF");
    return isThere ? requireTime(file, "MJDREF") : 0;
}

/// A column's number, whatever the case of its name; 0 when there is none.
inline int findColumn(fitsfile* file, const std::string& name) {
    int column = 0;
    std::string pattern = name;
    if (name.empty()) return 0;
    const int failed =
        quietly([&](int* s) { fits_get_colnum(file, CASEINSEN, pattern.data(), &column, s); });
    return failed == 0 ? column : 0;
}

/// The first elements of so many rows, with a value in place of undefined ones.
template <typename Number>
std::vector<Number> readColumn(fitsfile* file, int column, long long firstRow, long long count,
                               Number ifUndefined, int* status) {
    constexpr int type = std::is_same_v<Number, float> ? TFLOAT : TDOUBLE;
    std::vector<Number> values(count);
    std::vector<char> isNull(count);
    int anyNull = 0;
    if (count > 0)
        fits_read_colnull(file, type, column, firstRow, 1, count, values.data(), isNull.data(),
                          &anyNull, status);
    for (long long i = 0; anyNull && i < count; ++i)
        if (isNull[i]) values[i] = ifUndefined;
    return values;
}

}  // namespace qvz
