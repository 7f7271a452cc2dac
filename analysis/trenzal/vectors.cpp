/*
 * Computes wrapped sums, extremes, medians and deviations, reads lists of intervals from text, and
 * searches ascending arrays. The extreme functions share one template, and so do the two variadic
 * statistics functions, which hand it their argument list by pointer. Text goes from the list
 * splitter to a reader of one interval and on to a reader of one bound; a failure below ends the
 * whole list. The searches don't check that their arrays ascend.
 */
#include "vectors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdarg>
#include <limits>
#include <new>
#include <optional>
#include <string>
#include <vector>

#include "reports/messages.h"
#include "text/plainlocale.h"
#include "text/text.h"
#include "vmqmisc/median.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

template <typename T, typename IsBetter>
unsigned placeOfBest(const T* values, unsigned count, T* best, IsBetter isBetter) {
    // Place 0 is read without a check, hence at least one value is needed. A strict comparison in
    // isBetter keeps the first of equal values.
    unsigned place = 0;
    for (unsigned i = 1; i < count; ++i)
        if (isBetter(values[i], values[place])) place = i;
    *best = values[place];
    return place;
}

template <typename T>
int describe(const T* values, unsigned count, double stats[2], int flag, va_list* bounds) {
    stats[0] = stats[1] = 0;
    if (flag != 0) return 2;
    std::vector<double> counted(values, values + count);
    const auto isSpecial = [](double value) { return !std::isfinite(value); };
    // The two bounds are fetched just when a value is infinite or NaN, so a caller with finite
    // data may leave them out. Once fetched, they also drop finite values outside them; the bounds
    // themselves count.
    if (std::ranges::any_of(counted, isSpecial)) {
        const double lower = va_arg(*bounds, double), upper = va_arg(*bounds, double);
        std::erase_if(counted, [&](double value) {
            return isSpecial(value) || !(lower <= value && value <= upper);
        });
    }
    if (counted.empty()) return 2;
    const auto number = double(counted.size());
    double sum = 0, squares = 0;
    for (const double value : counted) sum += value;
    const double mean = sum / number;
    for (const double value : counted) squares += (value - mean) * (value - mean);
    stats[0] = mean;
    // Divides by the number of values, not by one less: 1 and 3 give mean 2 and deviation 1.
    stats[1] = std::sqrt(squares / number);
    return 0;
}

/// A bound as told; nothing for what isn't a number.
std::optional<double> boundIn(std::string_view text, double ifEmpty) {
    const std::string bound(text::trimmed(text));
    if (bound.empty()) return ifEmpty;
    const text::PlainLocale plain;
    char* end = nullptr;
    const double number = std::strtod(bound.c_str(), &end);
    // Characters left behind the number make the bound invalid, so "3x" is refused.
    return *end ? std::nullopt : std::optional(number);
}

/// Nothing, after a message, for one that can't be understood.
std::optional<DoubleInterval> intervalIn(std::string_view token) {
    const char* routine = "ExpandDoubleIntervals";
    // The first dash splits the token, so a bound can't have a minus sign: "-3" means 0 to 3.
    // Without a dash there is a message, yet the token still counts as a lower bound, and "5"
    // gives 5 to infinity.
    const std::size_t dash = token.find('-');
    if (dash == token.npos) Error(routine, "Missing upper boundary");
    const auto lower = boundIn(token.substr(0, dash), 0);
    const auto upper = boundIn(dash == token.npos ? "" : token.substr(dash + 1), infinity);
    if (!lower || !upper) {
        Error(routine, "`%s' is no interval", std::string(token).c_str());
        return std::nullopt;
    }
    // Equal bounds are refused too, as is NaN.
    if (*lower < *upper) return DoubleInterval{*lower, *upper};
    Error(routine, "lower boundary is larger than upper one");
    return std::nullopt;
}

}  // namespace

// With 4 bits, 14 + 3 gives 17 & 15 = 1, and 1 - 2 gives 15.
std::uint64_t WrapAdd(unsigned nbits, std::uint64_t value, std::int64_t step) {
    // Unsigned sums wrap at a multiple of the counter's range.
    return (value + static_cast<std::uint64_t>(step)) & ((std::uint64_t{1} << nbits) - 1);
}

// 5 gives 8, a power of two stays as it is, and 0 gives 1.
unsigned CeilPow2(unsigned n) {
    constexpr unsigned highest = 32768;
    return n > highest ? 0 : std::bit_ceil(n);
}

// For b = 100 and tol = 1, a = 101 is just close enough. With b = 0 the quotient is infinite or
// NaN, so a finite tol gives 0.
int IsClose(double a, double b, double tol) { return tol >= 100 * std::abs(a - b) / std::abs(b); }

unsigned MaxVector(const unsigned* v, unsigned n, unsigned* max) {
    return placeOfBest(v, n, max, std::greater());
}

unsigned MaxDVector(const double* v, unsigned n, double* max) {
    return placeOfBest(v, n, max, std::greater());
}

unsigned MinDVector(const double* v, unsigned n, double* min) {
    return placeOfBest(v, n, min, std::less());
}

int VectorMedian(const double* v, unsigned n, double* median) {
    // The exception must not leave through the C interface; *median then keeps its old value.
    try {
        *median = vmqmisc::medianOf({v, v + n});
        return 0;
    } catch (const std::bad_alloc&) {
        Error("VectorMedian",
              "Failed to allocate %4.1lf Mb for data vector in file \"vmqmisc/misc\" line #795",
              n * sizeof(double) / double(1 << 20));
        return 1;
    }
}

int VectorStatistics_F(const float* v, unsigned n, double stats[2], int flag, ...) {
    va_list bounds;
    va_start(bounds, flag);
    const int result = describe(v, n, stats, flag, &bounds);
    va_end(bounds);
    return result;
}

int VectorStatistics_D(const double* v, unsigned n, double stats[2], int flag, ...) {
    va_list bounds;
    va_start(bounds, flag);
    const int result = describe(v, n, stats, flag, &bounds);
    va_end(bounds);
    return result;
}

int ExpandDoubleIntervals(const char* text, DoubleInterval* out, int maxn) {
    const std::string_view list = text ? text : "";
    // No text means one interval from 0 to infinity, whereas a text of separators alone gives 0
    // intervals.
    if (list.empty()) {
        if (maxn == 0) return -1;
        out[0] = {0, infinity};
        return 1;
    }
    constexpr const char* separators = ",;";
    int count = 0;
    for (std::size_t start = 0; (start = list.find_first_not_of(separators, start)) != list.npos;) {
        const std::size_t end = std::min(list.find_first_of(separators, start), list.size());
        // Tested before the token is read, so out is not written past maxn. Intervals stored
        // earlier stay in out when the result is -1.
        if (count == maxn) {
            Error("ExpandDoubleIntervals", "Too many intervals");
            return -1;
        }
        const auto interval = intervalIn(list.substr(start, end - start));
        if (!interval) return -1;
        out[count++] = *interval;
        start = end;
    }
    return count;
}

int InWhichIntInterval(int v, int n, const int* edges) {
    // edges needs n + 1 ascending entries, since edges[n] closes the last interval. For edges 0,
    // 10, 20 and n = 2, the value 10 gives place 1 and 20 gives -1.
    if (n < 1 || v < edges[0] || v >= edges[n]) return -1;
    return int(std::upper_bound(edges, edges + n, v) - edges) - 1;
}

const IndexRange* FindInterval(const double* x, unsigned n, double lo, double hi) {
    static IndexRange range;
    if (!(lo < hi) || n < 2 || lo >= x[n - 1]) return nullptr;
    const double *end = x + n, *above = std::upper_bound(x, end, lo);
    // The last place not above lo, or 0 when lo lies before the array. For x = 1, 2, 3, 4 and the
    // range 2.5 to 3.5, first is 1 and last is 3. A call that returns null below has already
    // changed the shared range.
    range.first = above == x ? 0 : unsigned(above - x) - 1;
    if (hi <= x[range.first]) return nullptr;
    range.last = std::min(unsigned(std::lower_bound(x + range.first + 1, end, hi) - x), n - 1);
    return &range;
}

int Next4PointsClose(const double* p, double x, double tol) {
    return std::all_of(p, p + 4, [&](double point) { return std::abs(point - x) <= tol; });
}

int AdjustIndex4Points(const double* v, int idx, unsigned n, double x, double tol) {
    // The first start that fits wins, beginning with the four points around idx. 3LL makes the
    // comparison signed and wide, so start + 3 can't overflow.
    for (const int start : {idx - 2, idx - 4, idx - 3, idx - 1, idx})
        if (start >= 0 && start + 3LL < n && Next4PointsClose(v + start, x, tol)) return start;
    return -1;
}
